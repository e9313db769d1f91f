/*
 * Fetches report figures by remote calls, turns the loosely typed replies into fixed shapes, and
 * derives profit, totals and labels from those. `reportsApi` makes the date range into parameters
 * and runs the readers; the larger replies then pass through a mapper, while the tax and aging
 * replies are already shaped by their schemas. The small field readers near the top decide what a
 * missing or odd field becomes, so the mappers need no checks of their own. The functions at the
 * end make no requests and work on mapped values.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { getBusinessName } from '#src/core/brand/business-name.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { rpcFigures, rpcObject } from '#src/core/rpc.ts'
import { todayNetProfit } from './dashboard-figures.ts'

/**
 * The default replaces undefined alone, so an absent reply reads as one without fields; null still
 * fails here.
 */
const record = z.record(z.string(), z.unknown()).default({})
type Reply = Readonly<Record<string, unknown>>

/** Numbers come as numbers or as texts, and one that is missing is 0. */
const figure = (row: Reply, field: string) => toNumber(row[field] as NumberInput)
/**
 * Cuts toward zero: 2.9 gives 2 and -2.9 gives -2.
 */
const count = (row: Reply, field: string) => Math.trunc(figure(row, field))
/**
 * Zero, false and null become '' just as a missing field does, so callers can chain `||` to a
 * fallback or to null.
 */
const text = (row: Reply, field: string) => (row[field] ? String(row[field]) : '')
/**
 * A field that is no array gives an empty list, and null or scalar entries are dropped, so the
 * mappers can read fields from a row without a check.
 */
const rows = (row: Reply, field: string): Reply[] => {
  const list = row[field]
  return Array.isArray(list) ? list.filter((item) => typeof item === 'object' && item !== null) : []
}

/**
 * Stricter than `figure`: an absent qty or amt becomes 0, but null or a number written as text
 * fails this schema.
 */
const topProduct = z.object({
  product_id: z.string().nullish(),
  pn: z.string().default(''),
  qty: z.number().default(0),
  amt: z.number().default(0),
})
export type TopProductRow = z.output<typeof topProduct>

/** What a period brought. Amounts are without VAT, but for what was paid. */
export type ReportOverview = ReturnType<typeof mapReportOverview>

/** `summary` answers `dashboard_summary`, whose names begin with `today_` for every period. */
export function mapReportOverview(summary: Reply, overview: Reply, topProducts: readonly TopProductRow[]) {
  // Read ahead because both exchange figures are returned alone and also folded into a sum. With
  // today_refunds 50 and today_exchanges 30, refunds is 80, and `pureRefunds` gets the 50 back by
  // subtracting. A change to the sums must be matched there and in `profitBreakdown`.
  const exchanges = figure(summary, 'today_exchanges')
  const exchangeSales = figure(summary, 'today_exchange_sales')
  return {
    /** Goods given out in exchanges included. */
    sales: figure(summary, 'today_sales') + exchangeSales,
    tax: figure(summary, 'today_tax'),
    invoiceCount: count(summary, 'today_invoices'),
    cogs: figure(summary, 'today_cogs'),
    expenses: figure(summary, 'today_expenses'),
    /** Goods that came back in exchanges included. */
    refunds: figure(summary, 'today_refunds') + exchanges,
    refundsCogs: figure(summary, 'today_refunds_cogs'),
    exchanges,
    exchangeCount: count(summary, 'today_exchange_count'),
    exchangeSales,
    purchases: figure(overview, 'purchases_received'),
    productCount: count(summary, 'product_count'),
    lowStock: count(summary, 'low_stock_count'),
    weekData: rows(summary, 'week_chart').map((row) => ({
      label: text(row, 'label'),
      value: figure(row, 'value'),
    })),
    catData: rows(overview, 'category_sales').map((row) => ({
      label: text(row, 'nm') || 'بدون',
      value: figure(row, 'v'),
    })),
    topProducts,
    custPayments: figure(summary, 'today_cust_payments'),
    suppPayments: figure(summary, 'today_supp_payments'),
    suppReturns: figure(summary, 'today_supp_returns'),
    discounts: figure(summary, 'today_discounts'),
    cashSales: figure(summary, 'cash_sales'),
    cardSales: figure(summary, 'card_sales'),
    creditSales: figure(summary, 'credit_sales'),
    custBalance: figure(summary, 'customer_balance'),
    suppBalance: figure(summary, 'supplier_balance'),
    invValue: figure(summary, 'inventory_value'),
    pendingPO: count(summary, 'pending_po_count'),
    wholesaleSales: figure(overview, 'wholesale_sales'),
    wholesaleCount: count(overview, 'wholesale_count'),
    retailSales: figure(overview, 'retail_sales'),
    retailCount: count(overview, 'retail_count'),
    stagnantValue: figure(overview, 'stagnant_value'),
    stagnantList: rows(overview, 'stagnant_list').map((row) => ({
      name: text(row, 'name'),
      stock_qty: figure(row, 'stock_qty'),
      cost_price: figure(row, 'cost_price'),
      tied: figure(row, 'tied'),
      last_sale: text(row, 'last_sale') || null,
    })),
  }
}

/**
 * A business name of blanks alone must also fall back to `getBusinessName`, hence the trim before
 * `||`.
 */
const mapPdfDetails = (reply: Reply) => ({
  businessName: text(reply, 'business_name').trim() || getBusinessName(),
  taxNumber: text(reply, 'tax_number') || null,
  topCustomers: rows(reply, 'top_customers').map((row) => ({
    name: text(row, 'name'),
    cnt: count(row, 'cnt'),
    total: figure(row, 'total'),
    balance: figure(row, 'balance'),
  })),
  topSuppliers: rows(reply, 'top_suppliers').map((row) => ({
    name: text(row, 'name'),
    total: figure(row, 'total'),
    balance: figure(row, 'balance'),
  })),
  expenseCats: rows(reply, 'expense_cats').map((row) => ({
    category: text(row, 'category') || 'بدون تصنيف',
    cnt: count(row, 'cnt'),
    total: figure(row, 'total'),
  })),
  recentSales: rows(reply, 'recent_sales').map((row) => ({
    invoice_number: text(row, 'invoice_number'),
    created_at: text(row, 'created_at'),
    customer_name: text(row, 'customer_name') || null,
    total: figure(row, 'total'),
    payment_method: text(row, 'payment_method'),
  })),
  lowStockList: rows(reply, 'low_stock_list').map((row) => ({
    name: text(row, 'name'),
    stock_qty: figure(row, 'stock_qty'),
    min_stock: figure(row, 'min_stock'),
  })),
  shiftsSummary: rows(reply, 'shifts_summary').map((row) => ({
    display_name: text(row, 'display_name') || '؟',
    total_sales: figure(row, 'total_sales'),
    total_refunds: figure(row, 'total_refunds'),
    total_expenses: figure(row, 'total_expenses'),
    difference: figure(row, 'difference'),
  })),
})
/** What the printed report has beyond the screen. */
export type ReportPdfDetails = ReturnType<typeof mapPdfDetails>

/**
 * The total is read as sent, not added up from taxable and vat, so nothing here makes the three
 * agree.
 */
const taxSummary = record.transform((reply) => ({
  taxable: figure(reply, 'taxable'),
  vat: figure(reply, 'vat'),
  total: figure(reply, 'total'),
  count: count(reply, 'count'),
}))
export type ReportTaxSummary = z.output<typeof taxSummary>

/**
 * The literal types feed AgingFigures, so a part added here must also be filled in `agingRow` and
 * in the starting totals, or the types no longer check.
 */
const agingParts = ['b0_30', 'b31_60', 'b61_90', 'b90_plus'] as const
type AgingFigures = Record<(typeof agingParts)[number] | 'balance', number>
export type CustomerAgingRow = AgingFigures & { party_id: string | null; name: string }

/**
 * The balance comes from the reply, not from adding up the four parts. An empty party_id becomes
 * null, while an empty name stays ''.
 */
const agingRow = record.transform(
  (reply): CustomerAgingRow => ({
    party_id: text(reply, 'party_id') || null,
    name: text(reply, 'name'),
    balance: figure(reply, 'balance'),
    b0_30: figure(reply, 'b0_30'),
    b31_60: figure(reply, 'b31_60'),
    b61_90: figure(reply, 'b61_90'),
    b90_plus: figure(reply, 'b90_plus'),
  }),
)

/**
 * Readers made with rpcObject yield one value, those with rpcFigures a list. Schemas with a
 * transform give the final shape at once; replies read with plain `record` still need a mapper.
 */
const readSummary = rpcObject('dashboard_summary', record)
const readOverview = rpcObject('report_overview', record)
const readTopProducts = rpcFigures('report_top_products', topProduct)
const readPdfDetails = rpcObject('report_pdf_details', record)
const readTax = rpcObject('report_tax', taxSummary)
const readAging = rpcFigures('report_aging', agingRow)

export const reportsApi = {
  async overview(api: ApiClient, range: DateRange): Promise<ReportOverview> {
    const period = dateRangeParams(range)
    // The requests run side by side for the same period. If one rejects, the whole overview does,
    // so no report is built from partial figures.
    const [summary, overview, topProducts] = await Promise.all([
      readSummary(api, period),
      readOverview(api, period),
      readTopProducts(api, { ...period, p_limit: 8 }),
    ])
    return mapReportOverview(summary, overview, topProducts)
  },
  pdfDetails: async (api: ApiClient, range: DateRange): Promise<ReportPdfDetails> =>
    mapPdfDetails(await readPdfDetails(api, dateRangeParams(range))),
  taxSummary: (api: ApiClient, range: DateRange): Promise<ReportTaxSummary> =>
    readTax(api, dateRangeParams(range)),
  /** What customers owed on a day, by the age of their invoices. */
  customerAging: (api: ApiClient, asOf: string): Promise<CustomerAgingRow[]> =>
    readAging(api, { p_as_of: asOf, p_account_code: '1103', p_basis: 'posting' }),
}

/** Refunds paid back in money. */
export const pureRefunds = ({ refunds, exchanges }: Pick<ReportOverview, 'refunds' | 'exchanges'>): number =>
  refunds - exchanges

/** What came back had cost so much, less what went out for it in exchanges. */
export const returnedCostLabel = (cost: number): string =>
  cost < 0 ? 'فرق تكلفة البضاعة المستبدلة' : 'تكلفة البضاعة المرتجعة'

/** From sales to the net profit of the income statement. */
export function profitBreakdown(overview: ReportOverview) {
  // Sales already include goods given out in exchanges, so these come off again: 1200 with 200 in
  // exchanges gives 1000, and cogs of 600 leave a grossProfit of 400. `todayNetProfit` takes
  // exchanges as separate fields, so handing it the summed sales or refunds would bring them in
  // twice.
  const netSales = overview.sales - overview.exchangeSales
  return {
    netSales,
    grossProfit: netSales - overview.cogs,
    pureRefunds: pureRefunds(overview),
    netProfit: todayNetProfit({
      today_sales: netSales,
      today_exchange_sales: overview.exchangeSales,
      today_cogs: overview.cogs,
      today_expenses: overview.expenses,
      today_refunds: pureRefunds(overview),
      today_exchanges: overview.exchanges,
      today_refunds_cogs: overview.refundsCogs,
    }),
  }
}

/**
 * An empty list gives zeros, and the rows are left unchanged.
 */
export function customerAgingTotals(list: readonly CustomerAgingRow[]): AgingFigures {
  const totals: AgingFigures = { balance: 0, b0_30: 0, b31_60: 0, b61_90: 0, b90_plus: 0 }
  // The balance is summed beside the parts, not from them: balances of 100 and 50 give 150
  // whatever the parts hold.
  for (const row of list) for (const part of [...agingParts, 'balance'] as const) totals[part] += row[part]
  return totals
}

/**
 * `now` is a parameter so that a caller can fix the clock. Null and an empty text both count as no
 * sale.
 */
export function lastSaleAgoText(lastSale: string | null, now: number = Date.now()): string {
  if (!lastSale) return 'لم يُبع مطلقاً'
  // Counts full spans of 24 hours, not calendar dates: a sale 47 hours ago gives 1.
  const days = Math.floor((now - Date.parse(lastSale)) / 86_400_000)
  // Date.parse gives NaN for a text it cannot read, and that carries through the arithmetic to
  // here, where it yields an empty text.
  return Number.isNaN(days) ? '' : `آخر بيع قبل ${days} يوم`
}
