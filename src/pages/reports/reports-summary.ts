/*
 * Turns the mapped figures of a period into rows of label and formatted amount, and into a
 * complete printable HTML document. The rows serve both the exported table and the first table on
 * paper, so the two cannot drift apart in their lines. The document sets the summary beside three
 * sales tables and puts the detail tables below, leaving out those without rows. Where a list
 * covers only part of a known whole, an extra row closes the gap so that the column adds up to its
 * total.
 */
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { paymentMethodShortLabel } from '#src/domain/reports/dashboard-figures.ts'
import {
  profitBreakdown,
  type ReportOverview,
  type ReportPdfDetails,
  returnedCostLabel,
} from '#src/domain/reports/reports.ts'
import { documentHead, documentPage, type PrintedTable, printedTable } from '#src/ui/printable-document.ts'
import type { PrintedStore } from '#src/ui/printed-store.ts'
import { printedText } from '#src/ui/report-print.ts'

export interface SummaryRowOptions {
  money: MoneyFormatter
  sellsWholesale: boolean
  /**
   * Names the card line. The reports page passes another wording for Sudan; without one the
   * default of reportSummaryRows applies.
   */
  cardSalesLabel?: string
  tax?: TaxWords | undefined
}

/** What sales say of their tax, as `useTaxWords` has it. */
export type TaxWords = { withTax?: string; beforeTax?: string }

/**
 * Appends the tax wording in brackets. Undefined or empty words leave the label bare, so no empty
 * brackets appear.
 */
const taxed = (label: string, words: string | undefined) => (words ? `${label} (${words})` : label)

/** The lines of the period, for the exported table and for paper. */
export function reportSummaryRows(
  overview: ReportOverview,
  { money, sellsWholesale, cardSalesLabel = 'مبيعات شبكة', tax = {} }: SummaryRowOptions,
): [label: string, value: string][] {
  // Net sales, gross profit, refunds and net profit come from this shared calculation. Working any
  // of them out again here could make the paper disagree with the payment card on the page, which
  // takes its net sales from the same function.
  const profit = profitBreakdown(overview)
  const { withTax, beforeTax } = tax
  const amount = (label: string, value: number): [string, string] => [label, money.format(value)]
  // Optional lines are spread in as an empty or a filled array, which keeps the order fixed and
  // leaves no gaps. The exchange sales and returned cost lines drop out at exactly zero, the two
  // wholesale lines with the feature: an overview with exchange sales, no returned cost and no
  // wholesale has 22 rows, and wholesale makes it 24. Labels have to stay unique, because readers
  // such as the tests look a value up by its label.
  return [
    amount(taxed('المبيعات', beforeTax), profit.netSales),
    ['عدد الفواتير', String(overview.invoiceCount)],
    amount('التكلفة', overview.cogs),
    amount('إجمالي الربح', profit.grossProfit),
    amount('المصروفات', overview.expenses),
    amount('المرتجعات النقدية', profit.pureRefunds),
    amount(`الاستبدالات (${overview.exchangeCount})`, overview.exchanges),
    // Without them, who adds up the lines misses the profit.
    ...(overview.exchangeSales === 0 ? [] : [amount('مبيعات الاستبدال', overview.exchangeSales)]),
    ...(overview.refundsCogs === 0
      ? []
      : [amount(returnedCostLabel(overview.refundsCogs), overview.refundsCogs)]),
    amount('صافي الربح', profit.netProfit),
    amount('المشتريات', overview.purchases),
    amount('الضريبة', overview.tax),
    amount('الخصومات', overview.discounts),
    amount(taxed('مبيعات نقدية', withTax), overview.cashSales),
    amount(taxed(cardSalesLabel, withTax), overview.cardSales),
    amount(taxed('مبيعات آجل/أخرى', withTax), overview.creditSales),
    ...(sellsWholesale
      ? [
          amount(taxed(`مبيعات الجملة (${overview.wholesaleCount})`, beforeTax), overview.wholesaleSales),
          amount(taxed(`مبيعات التجزئة (${overview.retailCount})`, beforeTax), overview.retailSales),
        ]
      : []),
    amount('قيمة البضاعة الراكدة', overview.stagnantValue),
    amount('تحصيل عملاء', overview.custPayments),
    amount('دفع موردين', overview.suppPayments),
    amount('مرتجعات موردين', overview.suppReturns),
    amount('ديون العملاء', overview.custBalance),
    amount('مستحقات الموردين', overview.suppBalance),
    amount('قيمة المخزون', overview.invValue),
  ]
}

export interface ReportsSummary {
  overview: ReportOverview
  /**
   * Fetched apart from the overview, so the caller must ask for both with the same period.
   */
  details: ReportPdfDetails
  money: MoneyFormatter
  /** Names the period. */
  caption: string
  sellsWholesale: boolean
  tax?: TaxWords | undefined
  logo?: PrintedStore['logo']
}

/** The whole period on paper: the lines of the summary beside what sold, and below them who and what stood behind it. */
// untranslated: reports are Arabic documents, whatever the language of the screen
export function buildReportsSummaryHtml(report: ReportsSummary, now: Date = new Date()): string {
  // The time of printing is a parameter with a default, so a caller can fix the date in the footer
  // and get a repeatable document.
  const { overview, details, money, caption, sellsWholesale, tax, logo } = report
  const amount = (value: number) => money.format(value)
  // Rounds a quantity to a whole number, so 2.6 prints as 3. The low stock table uses formatQty
  // instead of this.
  const whole = (value: number) => String(Math.round(value))
  // Adds the raw numbers and formats once at the end, so rounding in the single cells does not
  // pile up in the total: 10 and 2.5 give 12.50. The type parameter admits only columns that hold
  // numbers in each row.
  const sum = <Column extends string>(rows: readonly Record<Column, number>[], column: Column) =>
    amount(rows.reduce((all, row) => all + row[column], 0))
  const title = 'ملخص التقارير'
  const total = 'الإجمالي'
  const sales = taxed('المبيعات', tax?.beforeTax)
  // A missing tax number arrives as null and is turned into undefined here; the head then prints
  // no line for it.
  const store = { name: details.businessName, taxNumber: details.taxNumber ?? undefined, logo }

  // Categories and days are totalled from their own rows. The best sellers carry no total, as a
  // sum would cover just the products listed.
  const beside: PrintedTable[] = [
    {
      heading: 'الأكثر مبيعاً',
      columns: ['الصنف', 'الكمية', sales],
      rows: overview.topProducts.map((row) => [row.pn, whole(row.qty), amount(row.amt)]),
    },
    {
      heading: 'المبيعات حسب القسم',
      columns: ['القسم', sales],
      rows: overview.catData.map((row) => [row.label, amount(row.value)]),
      totals: [total, sum(overview.catData, 'value')],
    },
    {
      heading: 'مبيعات آخر 7 أيام',
      columns: ['اليوم', sales],
      rows: overview.weekData.map((row) => [row.label, amount(row.value)]),
      totals: [total, sum(overview.weekData, 'value')],
    },
  ]
  // Expenses and stagnant stock take their totals from the overview, not from the rows, so restOf
  // adds a row for the difference: categories worth 70 against expenses of 72.5 get one of 2.50.
  // The shift totals are summed column by column, and the order of those column names must match
  // the headings. Cells left as empty texts keep the totals under the right columns.
  const below: PrintedTable[] = [
    {
      heading: 'أعلى العملاء',
      columns: ['العميل', 'الفواتير', sales, 'الرصيد'],
      rows: details.topCustomers.map((row) => [
        row.name,
        String(row.cnt),
        amount(row.total),
        amount(row.balance),
      ]),
    },
    {
      heading: 'أعلى الموردين',
      columns: ['المورد', 'المشتريات', 'الرصيد'],
      rows: details.topSuppliers.map((row) => [row.name, amount(row.total), amount(row.balance)]),
    },
    {
      heading: 'المصروفات حسب الفئة',
      columns: ['الفئة', 'العدد', 'الإجمالي'],
      rows: [
        ...details.expenseCats.map((row) => [row.category, String(row.cnt), amount(row.total)]),
        ...restOf(
          overview.expenses,
          details.expenseCats.map((row) => row.total),
        ).map((rest) => ['رواتب وفروق جرد وقيود أخرى', '', amount(rest)]),
      ],
      totals: [total, '', amount(overview.expenses)],
    },
    {
      heading: 'آخر الفواتير',
      columns: ['الفاتورة', 'التاريخ', 'العميل', 'طريقة الدفع', 'الإجمالي'],
      rows: details.recentSales.map((row) => [
        row.invoice_number,
        formatDateTime(row.created_at),
        row.customer_name ?? 'عميل نقدي',
        paymentMethodShortLabel(row.payment_method),
        amount(row.total),
      ]),
    },
    {
      heading: 'تحت الحد الأدنى',
      columns: ['الصنف', 'الكمية', 'الحد الأدنى'],
      rows: details.lowStockList.map((row) => [row.name, formatQty(row.stock_qty), formatQty(row.min_stock)]),
    },
    {
      heading: 'ملخص الورديات',
      columns: ['الموظف', taxed('المبيعات', tax?.withTax), 'المرتجعات', 'المصروفات', 'الفرق'],
      rows: details.shiftsSummary.map((row) => [
        row.display_name,
        amount(row.total_sales),
        amount(row.total_refunds),
        amount(row.total_expenses),
        amount(row.difference),
      ]),
      totals: [
        total,
        ...(['total_sales', 'total_refunds', 'total_expenses', 'difference'] as const).map((column) =>
          sum(details.shiftsSummary, column),
        ),
      ],
    },
    {
      heading: 'البضاعة الراكدة (90 يوماً)',
      columns: ['الصنف', 'الكمية', 'التكلفة', 'رأس مال مجمّد'],
      rows: [
        ...overview.stagnantList.map((row) => [
          row.name,
          whole(row.stock_qty),
          amount(row.cost_price),
          amount(row.tied),
        ]),
        ...restOf(
          overview.stagnantValue,
          overview.stagnantList.map((row) => row.tied),
        ).map((rest) => ['أصناف أخرى', '', '', amount(rest)]),
      ],
      totals: [total, '', '', amount(overview.stagnantValue)],
    },
  ]
  // Drops a table with no rows together with its heading and its totals, so an empty period prints
  // the summary alone.
  const sections = (tables: readonly PrintedTable[]) =>
    tables
      .filter((table) => table.rows.length > 0)
      .map(printedTable)
      .join('\n')

  // The caption and the printing time are placed in the markup by hand, so they pass through
  // printedText first, while table cells are left to printedTable. The style asks the browser not
  // to split a section across two pages and sets the last cell of each summary line, its value, in
  // bold.
  return documentPage({
    title,
    style: `@page { margin: 10mm; }
.pair { display: grid; grid-template-columns: 1fr 1fr; gap: 16px; margin-bottom: 12px; align-items: start; }
.pair > div { display: grid; gap: 12px; }
.lines td:last-child { text-align: end; font-weight: 700; }
section { break-inside: avoid; }`,
    body: `${documentHead(store, `<h1>${title}</h1><p>${printedText(`الفترة: ${caption}`)}</p>`)}
<div class="pair">
<div class="lines">${sections([
      { heading: 'الملخص', rows: reportSummaryRows(overview, { money, sellsWholesale, tax }) },
    ])}</div>
<div>${sections(beside)}</div>
</div>
<main>${sections(below)}</main>
<footer>${printedText(formatDateTime(now))}</footer>`,
  })
}

/** What a whole holds beyond the rows that are listed; nothing when there is no list. */
function restOf(whole: number, listed: readonly number[]): number[] {
  // Returns an array of none or one so that callers can map and spread it. Differences below half
  // a hundredth are noise of binary fractions: 0.3 less 0.1 and 0.2 leaves about
  // -0.00000000000000006 and must not become a row of zero. A negative rest is kept, so 70 listed
  // against a whole of 60 gives -10. An empty list gives nothing, otherwise the lone rest would
  // bring back a table that should be left out.
  const rest = whole - listed.reduce((sum, value) => sum + value, 0)
  return listed.length > 0 && Math.abs(rest) >= 0.005 ? [rest] : []
}
