/*
 * Checks the period summary in both of its forms, as printable HTML and as rows of label and
 * value. Raw report objects go through the real mapping first, so the expected amounts cover
 * mapping, arithmetic and money format together.
 */
import { expect, it } from 'vitest'
import { currencyByCode, MoneyFormatter } from '#src/core/money.ts'
import { mapReportOverview, type ReportPdfDetails } from '#src/domain/reports/reports.ts'
import { buildReportsSummaryHtml, reportSummaryRows } from './reports-summary.ts'

const money = new MoneyFormatter(currencyByCode('USD'))
/**
 * The smallest valid details, with each list empty. The markup in the business name is there to
 * prove that names are escaped.
 */
const details: ReportPdfDetails = {
  businessName: 'متجر <b>',
  taxNumber: null,
  topCustomers: [],
  topSuppliers: [],
  expenseCats: [],
  recentSales: [],
  lowStockList: [],
  shiftsSummary: [],
}
/**
 * Merges the given parts over empty defaults, so a test names only the fields it is about.
 */
const printed = (summary: object, report: object, more: Partial<typeof details> & object = {}) =>
  buildReportsSummaryHtml({
    overview: mapReportOverview({ ...summary }, { ...report }, []),
    details: { ...details, ...more },
    money,
    caption: 'اليوم',
    sellsWholesale: false,
  })

// The one heading left is that of the summary, since tables without rows are dropped.
it('an empty period is its summary alone, and names are texts', () => {
  const html = printed({}, {})
  expect(html.match(/<h2>/g)).toHaveLength(1)
  expect(html).toContain('متجر &lt;b&gt;')
  expect(html).not.toContain('الرقم الضريبي')
})

// One amount is a number and the other a text: 10 + 2.5 must give 12.50. The row without a name
// still gets a label.
it('lists come with their sums', () => {
  const html = printed({}, { category_sales: [{ nm: 'ألبان', v: 10 }, { v: '2.5' }] }, { taxNumber: null })
  expect(html.match(/<h2>/g)).toHaveLength(2)
  expect(html).toContain('بدون')
  expect(html).toMatch(/class="totals".*12\.50/s)
})

// The categories list 70 of 72.5, so a row of 2.50 has to close the gap before the total.
it('expenses by category add up to the expenses of the summary', () => {
  const expenseCats = [{ category: 'إيجار', cnt: 1, total: 70 }]
  const html = printed({ today_expenses: 72.5 }, {}, { expenseCats })
  expect(html).toMatch(/70\.00.*قيود أخرى.*2\.50.*class="totals".*72\.50/s)
})

// The profit is 80 of exchange sales less 100 of exchanges less 30 of cost, which is -50.
it('exchanges count in the profit, and each line is said once', () => {
  const overview = mapReportOverview(
    { today_exchange_sales: 80, today_exchanges: '100', today_exchange_count: 1, today_cogs: 30 },
    { wholesale_count: 2 },
    [],
  )
  const rows = reportSummaryRows(overview, { money, sellsWholesale: true, cardSalesLabel: 'مبيعات بنكك' })
  // A map keeps one entry for each label, so equal sizes prove that no label occurs twice.
  const values = new Map(rows)
  expect(rows).toHaveLength(values.size)
  expect(values.get('المبيعات')).toBe('0.00 $')
  expect(values.get('المرتجعات النقدية')).toBe('0.00 $')
  expect(values.get('الاستبدالات (1)')).toBe('100.00 $')
  expect(values.get('مبيعات الاستبدال')).toBe('80.00 $')
  expect(values.get('صافي الربح')).toBe('-50.00 $')
  expect(reportSummaryRows(overview, { money, sellsWholesale: false })).toHaveLength(22)
})
