/*
 * Fetches the dashboard's figures from the server's report procedures and describes the shape of
 * each answer. Each reader pairs a procedure name with a zod schema, and `dashboardApi` wraps the
 * readers so that callers don't meet the procedures' parameter names, apart from those of the
 * period. The sums are the server's work; here only gaps are filled with zeros, empty lists and
 * substitute names.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import type { dateRangeParams } from '#src/core/date-presets.ts'
import { rpcFigures, rpcObject } from '#src/core/rpc.ts'

/**
 * A figure that is missing from the answer counts as 0. A null isn't missing to zod and fails the
 * check.
 */
const figure = z.number().default(0)
/**
 * The same for lists: a missing one becomes empty, so screens can map over it without asking.
 */
const list = <Row>(row: z.ZodType<Row>) => z.array(row).default([])

/** Figures whose names begin with `today_` are those of the period that was asked for, whatever it is. */
const dashboardSummary = z.object({
  today_sales: figure,
  today_discounts: figure,
  today_invoices: figure,
  today_cogs: figure,
  today_refunds_cogs: figure,
  today_expenses: figure,
  today_refunds: figure,
  today_exchanges: figure,
  today_exchange_sales: figure,
  today_exchange_count: figure,
  today_cust_payments: figure,
  today_supp_payments: figure,
  today_purchases: figure,
  today_supp_returns: figure,
  cash_sales: figure,
  card_sales: figure,
  credit_sales: figure,
  product_count: figure,
  customer_count: figure,
  supplier_count: figure,
  sale_count: figure,
  low_stock_count: figure,
  /** The ones that miss most. */
  low_stock_products: list(
    z.object({
      id: z.string(),
      name: z.string(),
      stock_qty: figure,
      min_stock: figure,
      unit: z.string().nullish(),
    }),
  ),
  week_chart: list(z.object({ date: z.string(), label: z.string(), value: figure })),
  recent_sales: list(
    z.object({
      id: z.string(),
      invoice_number: z.string(),
      total: figure,
      payment_method: z.string(),
      created_at: z.string(),
    }),
  ),
  top_products: list(z.object({ product_id: z.string().nullish(), pn: z.string(), qty: figure })),
  this_month_sales: figure,
  prev_month_sales: figure,
  /** As many days of it as this month has had. */
  prev_month_so_far: figure,
  all_sales: figure,
  all_expenses: figure,
  all_refunds: figure,
  all_exchanges: figure,
  all_net_profit: figure,
  customer_balance: figure,
  supplier_balance: figure,
  inventory_value: figure,
  pending_po_count: figure,
  pending_po_total: figure,
  pending_transfers_count: figure,
  pending_transfers_total: figure,
})
export type DashboardSummary = z.output<typeof dashboardSummary>

/**
 * `key` stays text here; `hourlySalesBuckets` turns it into a number and skips what is no hour.
 */
const hourlySalesRow = z.object({
  /** The hour of the store's day, `0` to `23`. */
  key: z.string(),
  invoices: figure,
  total: figure,
})
export type HourlySalesRow = z.output<typeof hourlySalesRow>

/**
 * A name that is missing, null or empty is replaced by the words for "not specified", so the type
 * of `party_name` is always a string.
 */
const agingRow = z.object({
  party_id: z.string().nullish(),
  party_name: z
    .string()
    .nullish()
    .transform((name) => name || 'غير محدد'),
  current_due: figure,
  d1_30: figure,
  d31_60: figure,
  d61_90: figure,
  d90_plus: figure,
  total: figure,
})
export type AgingRow = z.output<typeof agingRow>

/**
 * Here a missing name becomes an empty string. `last_sale` is null both when it is null and when
 * it is absent, which `lastPurchaseText` words as never having bought.
 */
const inactiveCustomerRow = z.object({
  name: z
    .string()
    .nullish()
    .transform((name) => name ?? ''),
  last_sale: z.string().nullable().default(null),
})

/**
 * Derived from `dateRangeParams`, so the parameters that it builds can be passed on as they are.
 */
type Period = ReturnType<typeof dateRangeParams>

const readSummary = rpcObject('dashboard_summary', dashboardSummary)
const readHours = rpcFigures('report_sales', hourlySalesRow)
const readAging = rpcFigures('report_aging_buckets', agingRow)
const readInactive = rpcFigures('customers_inactive', inactiveCustomerRow)

export const dashboardApi = {
  // Called without a period, it sends null for both dates.
  summary: (api: ApiClient, period: Period = { p_from: null, p_to: null }) => readSummary(api, period),
  // `p_group` follows the spread and asks for one row per hour; the same schema wouldn't describe
  // the keys of another grouping.
  hourly: (api: ApiClient, period: Period) => readHours(api, { ...period, p_group: 'hour' }),
  /** What customers owe, by the day on which it is due. */
  agingBuckets: (api: ApiClient) => readAging(api, { p_as_of: null, p_account_code: '1103', p_basis: 'due' }),
  inactiveCustomers: (api: ApiClient, days = 60, limit = 8) =>
    readInactive(api, { p_days: days, p_limit: limit }),
}
