/*
 * Reads the audit of a store's staff over a range of dates and the details of one person, and
 * sends the writes that concern drawer shortages. Replies to the reads pass through zod schemas
 * first, so absent lists and flags have their defaults before a page sees them. `isShortage` and
 * `isChargeable` judge the shifts nested in the audit's employees. The writes refresh nothing
 * themselves; `shortageQueries` names what a caller has to refresh after them.
 */
import { type QueryKey, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { payQueries } from './pay.ts'

/**
 * Takes a string, null or an absent field, and leaves null and undefined as they came.
 */
const text = z.string().nullish()

const shortageShift = z.object({
  shift_id: z.string(),
  opened_at: text,
  closed_at: text,
  expected_balance: numberOrZero,
  actual_balance: numberOrZero,
  /** What was counted less what should have been there. */
  difference: numberOrZero,
  /** Zero where something was over, or no more is missing than small change. */
  shortage_amount: numberOrZero,
  notes: text,
  /** Taken off the cashier's pay. */
  is_charged: z.boolean().default(false),
  ledger_id: text,
})
/** A counted drawer in which cash was missing or over. */
export type ShortageShift = z.output<typeof shortageShift>

/**
 * Goes by `shortage_amount`, not by the sign of `difference`: a drawer that lacks only small
 * change has a negative difference but an amount of zero, and is no shortage here.
 */
export const isShortage = ({ shortage_amount }: Pick<ShortageShift, 'shortage_amount'>): boolean =>
  shortage_amount > 0
/**
 * A surplus fails the first test and a shift already charged the second. A shift whose reply lacks
 * `is_charged` counts as not charged.
 */
export const isChargeable = (shift: Pick<ShortageShift, 'shortage_amount' | 'is_charged'>): boolean =>
  isShortage(shift) && !shift.is_charged

/**
 * Each counter has to accept an absent field: `staffAuditEmployee` makes its default by parsing
 * `{}` when the module loads, and a counter that insisted on a value would throw there.
 */
const verticalCounters = z.object({
  orders_total_count: numberOrZero,
  dine_in_count: numberOrZero,
  takeaway_count: numberOrZero,
  delivery_orders_count: numberOrZero,
  production_batches_count: numberOrZero,
  prescriptions_dispensed_count: numberOrZero,
  repairs_received_count: numberOrZero,
  repairs_completed_count: numberOrZero,
  repairs_revenue: numberOrZero,
  serials_sold_count: numberOrZero,
  quotations_count: numberOrZero,
  quotations_total: numberOrZero,
  delivery_notes_count: numberOrZero,
  po_created_count: numberOrZero,
  inventory_counts_done: numberOrZero,
  inventory_short_items: numberOrZero,
  inventory_over_items: numberOrZero,
  stock_transfers_count: numberOrZero,
  stock_adjustments_count: numberOrZero,
})
/** What somebody did beside selling. */
export type VerticalCounters = z.output<typeof verticalCounters>

/**
 * Two spans of time stand side by side. For a range from 20 March to 10 April the sales are of
 * those days, but the pay is of all March, so `net_sales` times `commission_rate` needn't give
 * `commission_earned`. The defaults stand in for absent fields only; a null `name` or `is_active`
 * fails the parse.
 */
const staffAuditEmployee = z.object({
  user_id: z.string(),
  name: z.string().default('—'),
  email: text,
  role: text,
  is_active: z.boolean().default(true),
  sales_count: numberOrZero,
  sales_total: numberOrZero,
  discount_total: numberOrZero,
  cash_total: numberOrZero,
  card_total: numberOrZero,
  credit_total: numberOrZero,
  bankak_total: numberOrZero,
  biggest_sale: numberOrZero,
  last_sale_at: text,
  refund_count: numberOrZero,
  refund_total: numberOrZero,
  net_sales: numberOrZero,
  void_count: numberOrZero,
  expense_total: numberOrZero,
  bankak_matched_count: numberOrZero,
  bankak_pending_count: numberOrZero,
  bankak_pending_total: numberOrZero,
  bankak_rejected_count: numberOrZero,
  bankak_rejected_total: numberOrZero,
  shift_count: numberOrZero,
  open_shifts_count: numberOrZero,
  shift_hours: numberOrZero,
  expected_cash_total: numberOrZero,
  actual_cash_total: numberOrZero,
  shortage_shifts_count: numberOrZero,
  shortage_total: numberOrZero,
  shortage_settled_total: numberOrZero,
  shortage_unsettled_total: numberOrZero,
  surplus_shifts_count: numberOrZero,
  surplus_total: numberOrZero,
  shortage_shifts: z.array(shortageShift).default([]),
  attendance_days: numberOrZero,
  attendance_minutes: numberOrZero,
  attendance_hours: numberOrZero,
  is_checked_in_now: z.boolean().default(false),
  commission_rate: numberOrZero,
  /** Like all figures of pay below, of the whole month in which the period begins. */
  commission_earned: numberOrZero,
  is_on_payroll: z.boolean().default(false),
  base_salary: numberOrZero,
  bonuses: numberOrZero,
  deductions: numberOrZero,
  advances: numberOrZero,
  /** Zero, or below it what the months before were paid too much. */
  carried: numberOrZero,
  paid_salary: numberOrZero,
  net_due: numberOrZero,
  net_remaining: numberOrZero,
  vertical: verticalCounters.default(verticalCounters.parse({})),
})
/**
 * Taken from the schema's output, so fields with a default are never undefined here.
 */
export type StaffAuditEmployee = z.output<typeof staffAuditEmployee>

/**
 * `totals` has no default, so a reply without it is refused, while one without `employees` reads
 * as an audit with nobody in it.
 */
const staffAudit = z.object({
  from: z.string(),
  to: z.string(),
  /** The month, as `YYYY-MM`, whose pay it holds. */
  period: z.string(),
  business_type: z.string().default('general'),
  country: z.string().default('SA'),
  vertical_group: z.string().default('retail'),
  /** Whoever closes a shift with something missing is charged for it at once. */
  auto_deduct_shortage: z.boolean().default(false),
  totals: z.object({
    staff_count: numberOrZero,
    sales_count: numberOrZero,
    sales_total: numberOrZero,
    refund_total: numberOrZero,
    net_sales: numberOrZero,
    commission_total: numberOrZero,
    shortage_shifts_count: numberOrZero,
    shortage_total: numberOrZero,
    shortage_settled_total: numberOrZero,
    shortage_unsettled_total: numberOrZero,
    surplus_total: numberOrZero,
    attendance_hours: numberOrZero,
    base_salary_total: numberOrZero,
    bonuses_total: numberOrZero,
    deductions_total: numberOrZero,
    advances_total: numberOrZero,
    paid_salary_total: numberOrZero,
    net_due_total: numberOrZero,
    net_remaining_total: numberOrZero,
  }),
  /** Best sellers first. */
  employees: z.array(staffAuditEmployee).default([]),
})
export type StaffAudit = z.output<typeof staffAudit>

const readAudit = rpcObject('hr_comprehensive_audit', staffAudit)
const readTops = rpcRows(
  'report_employee_top_products',
  z.object({ pn: text, qty: numberOrZero, t: numberOrZero }),
)
/**
 * `h` is accepted only as a string; a bare number there fails the parse.
 */
const readHours = rpcRows('report_employee_hourly', z.object({ h: z.string(), cnt: numberOrZero }))
const charged = rpcObject(
  'charge_shift_shortage',
  z.object({ shift_id: z.string(), amount: numberOrZero, already_charged: z.boolean().default(false) }),
)

export function useStaffAudit(range: DateRange) {
  const api = useApi()
  const params = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.rpc('hr_comprehensive_audit', params),
    // Sends the same `params` that the key is built from. A parameter sent but left out of the key
    // would let one range show the figures of another.
    queryFn: () => readAudit(api, params),
  })
}

/** What one person sold most, and when. */
export function useEmployeeDetails(userId: string, range: DateRange) {
  const api = useApi()
  const params = dateRangeParams(range)
  return useQuery({
    queryKey: ['rpc', 'report_employee_details', userId, params],
    // One query covers two reports, and its key names neither: a refresh by
    // `report_employee_hourly` doesn't reach it, one by `report_employee_details` does.
    queryFn: async () => {
      const asked = { p_user_id: userId, ...params }
      // Both are asked at once with the same person and range. If either fails the whole query
      // fails, so the products never come without the hours.
      const [tops, hours] = await Promise.all([readTops(api, asked), readHours(api, asked)])
      return { tops, hours }
    },
  })
}

/** Takes what was missing in a drawer off its cashier's pay, once. */
export const chargeShortage = (api: ApiClient, shiftId: string) =>
  charged(api, { p_shift_id: shiftId, p_note: null })

/**
 * The reply isn't parsed. A page that shows `auto_deduct_shortage` from the audit has to read the
 * audit again to see the change.
 */
export const setAutoDeductShortage = (api: ApiClient, isOn: boolean): Promise<unknown> =>
  api.rpc('set_hr_auto_deduct_shortage', { p_enabled: isOn })

/** Whatever shows shortages and what became of them. */
export const shortageQueries: readonly QueryKey[] = payQueries
