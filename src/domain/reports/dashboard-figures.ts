/*
 * Turns the dashboard's raw figures into what is shown: percentages, sums by age and hour, short
 * texts and a table for export. The functions are pure and share no state, and only
 * `lastPurchaseText` reads the clock, unless a time is passed. Empty or zero input gives a plain
 * answer, such as 0, null or a dash, so that screens needn't guard against division by zero.
 */
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { AgingRow, DashboardSummary, HourlySalesRow } from './dashboard.ts'

/**
 * Only the fields that the profit needs, so that a caller or test can pass them without a whole
 * summary.
 */
type Trade = Pick<
  DashboardSummary,
  | 'today_sales'
  | 'today_exchange_sales'
  | 'today_cogs'
  | 'today_expenses'
  | 'today_refunds'
  | 'today_exchanges'
  | 'today_refunds_cogs'
>

/** The same as the income statement of the period. */
export const todayNetProfit = (s: Trade): number =>
  s.today_sales +
  s.today_exchange_sales -
  s.today_cogs -
  s.today_expenses -
  s.today_refunds -
  s.today_exchanges +
  s.today_refunds_cogs

/**
 * Takes a share such as 0.29 and gives whole percent. `Math.round` takes halves upwards, also
 * below zero: -0.125 becomes -12.
 */
const roundPercent = (share: number) => Math.round(share * 100)

/**
 * From 200 to 500 is 150. With nothing before there is no base to compare with, and the answer is
 * 0, not infinity.
 */
export const growthPercent = (current: number, previous: number): number =>
  previous > 0 ? roundPercent((current - previous) / previous) : 0

/**
 * Sales of 200 that cost 142 leave 58, which is 29 percent. Goods sold below cost give a negative
 * margin.
 */
export const grossMarginPercent = (sales: number, cogs: number): number =>
  sales > 0 ? roundPercent((sales - cogs) / sales) : 0

export const percentOf = (part: number, total: number): number => (total > 0 ? roundPercent(part / total) : 0)

/** What the store gave back for exchanged goods beyond the new ones; below 0 the customers paid more. */
export const exchangeDifference = (
  summary: Pick<DashboardSummary, 'today_exchanges' | 'today_exchange_sales'>,
): number => summary.today_exchanges - summary.today_exchange_sales

/** Debts of more than ninety days. */
export const over90Days = () => withEnglish('+90', '90+')

/**
 * The order is from the newest debt to the oldest. `AgingTotals` takes its keys from here, so a
 * new bucket must also be added to the sums in `agingBucketTotals`.
 */
export const agingBuckets = ['current', 'd1_30', 'd31_60', 'd61_90', 'd90_plus'] as const
export type AgingTotals = Record<(typeof agingBuckets)[number] | 'total', number>

export function agingBucketTotals(rows: readonly AgingRow[]): AgingTotals {
  const totals: AgingTotals = { current: 0, d1_30: 0, d31_60: 0, d61_90: 0, d90_plus: 0, total: 0 }
  for (const row of rows) {
    // Added apart from the loop because the row calls it `current_due` and the totals `current`.
    totals.current += row.current_due
    // `total` is the sum of the rows' own totals; it isn't worked out from the buckets.
    for (const bucket of ['d1_30', 'd31_60', 'd61_90', 'd90_plus', 'total'] as const)
      totals[bucket] += row[bucket]
  }
  return totals
}

export type HourBucket = { hour: number; total: number; invoices: number }

/** All 24 hours of a day, and the one that sold most. */
export function hourlySalesBuckets(rows: readonly HourlySalesRow[]): {
  buckets: HourBucket[]
  peak: number | null
} {
  // One bucket for each hour, so that a bucket's index is its hour and hours without sales still
  // show as zero.
  const buckets = Array.from({ length: 24 }, (_, hour) => ({ hour, total: 0, invoices: 0 }))
  for (const row of rows) {
    // The key is text: '09' and '9' both lead to bucket 9. '24', '-1' and 'x' (NaN) find no
    // bucket, and their rows are skipped.
    const bucket = buckets[Number.parseInt(row.key, 10)]
    if (!bucket) continue
    bucket.total += row.total
    bucket.invoices += row.invoices
  }
  let best: HourBucket | null = null
  // Starting from 0 with a strict comparison, an hour must have sold something to win, and of two
  // equal ones the earlier stays.
  for (const bucket of buckets) if (bucket.total > (best?.total ?? 0)) best = bucket
  // `??` and not `||`, as midnight is hour 0 and a valid peak.
  return { buckets, peak: best?.hour ?? null }
}

export const hourText = (hour: number): string => `${String(hour).padStart(2, '0')}:00`

export function lastPurchaseText(lastSale: string | null, now: number = Date.now()): string {
  if (!lastSale) return 'لم يشترِ بعد'
  const moment = Date.parse(lastSale)
  if (Number.isNaN(moment)) return '—'
  // Counts full spans of 24 hours, not calendar dates: 49 hours make 2. A moment ahead of `now`
  // would give -1 and is held at 0, so it reads as today.
  const days = Math.max(0, Math.floor((now - moment) / 86_400_000))
  if (days === 0) return 'اليوم'
  if (days === 1) return 'منذ يوم'
  if (days === 2) return 'منذ يومَين'
  // Arabic takes the plural noun from 3 to 10 and the singular from 11 on; one and two have words
  // of their own above.
  return days <= 10 ? `منذ ${days} أيام` : `منذ ${days} يوماً`
}

const shortLabels: Readonly<Record<string, string>> = {
  cash: 'نقد',
  card: 'شبكة',
  transfer: 'شبكة',
  bankak: 'بنكك',
  credit: 'آجل',
  split: 'مقسّم',
  mixed: 'مقسّم',
  wallet: 'محفظة',
}

/**
 * No method, null or empty, gives a dash; a method that isn't in the table gives the word for
 * "other".
 */
export const paymentMethodShortLabel = (method: string | null | undefined): string =>
  method ? (shortLabels[method] ?? 'أخرى') : '—'

/**
 * Amounts go through the caller's `format`, counts are written as bare numbers. The profit is
 * worked out by `todayNetProfit`, so the export agrees with whatever else uses that function.
 */
export function dashboardExportTable(
  summary: DashboardSummary,
  periodLabel: string,
  format: MoneyFormatter['format'],
): ExportTable {
  return {
    title: 'إحصائيات لوحة التحكم',
    fileBaseName: 'dashboard_statistics',
    subtitle: `الفترة: ${periodLabel}`,
    columns: ['البند', 'القيمة'],
    rows: [
      ['المبيعات', format(summary.today_sales)],
      ['عدد الفواتير', String(summary.today_invoices)],
      ['صافي الربح', format(todayNetProfit(summary))],
      ['المصروفات', format(summary.today_expenses)],
      ['المرتجعات النقدية', format(summary.today_refunds)],
      [`الاستبدالات (${summary.today_exchange_count})`, format(summary.today_exchanges)],
      ['مبيعات نقدية', format(summary.cash_sales)],
      ['مبيعات شبكة', format(summary.card_sales)],
      ['مبيعات آجل/أخرى', format(summary.credit_sales)],
      ['تحصيل عملاء', format(summary.today_cust_payments)],
      ['دفع موردين', format(summary.today_supp_payments)],
      ['المشتريات', format(summary.today_purchases)],
      ['مرتجعات موردين', format(summary.today_supp_returns)],
      ['الخصومات', format(summary.today_discounts)],
      ['ديون العملاء', format(summary.customer_balance)],
      ['مستحقات الموردين', format(summary.supplier_balance)],
      ['قيمة المخزون', format(summary.inventory_value)],
      ['أوامر شراء معلقة', String(summary.pending_po_count)],
    ],
  }
}
