/*
 * Reads how customers stand with their credit, what each representative has sold and which staff
 * can be named on a sale, and words the notice for the cashier. Rows from the server go through
 * the zod schemas here before anybody uses them. Balances, overdue sums and the hold come ready
 * from the database; the code here only adds the due date and the text.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { numberOrZero, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcRows } from '#src/core/rpc.ts'

const salesRep = z.object({
  user_id: z.string(),
  display_name: textOr(''),
})
export type SalesRep = z.output<typeof salesRep>

/**
 * A default of zod fills in for undefined, not for null: a row without `terms_days` gets 30, while
 * one where it is null is invalid. `customer_id` has no fallback at all.
 */
const creditStatus = z.object({
  customer_id: z.string(),
  customer_name: textOr(''),
  /** From the sale to the day on which it is due. */
  terms_days: z.number().default(30),
  /** 0 is no limit. */
  credit_limit: numberOrZero,
  balance: numberOrZero,
  open_total: numberOrZero,
  overdue_total: numberOrZero,
  /** Of the oldest unpaid invoice. */
  max_overdue_days: numberOrZero,
  /** How late the store lets a customer be; 0 is without end. */
  hold_days: numberOrZero,
  /** Gets no new debt. */
  on_hold: z.boolean().default(false),
})
/**
 * The type after the defaults have been filled in, so no field is optional to its users.
 */
export type CustomerCreditStatus = z.output<typeof creditStatus>

const salesByRepRow = z.object({
  rep_user_id: z.string(),
  rep_name: textOr(''),
  invoices: numberOrZero,
  total: numberOrZero,
  discount: numberOrZero,
  cogs: numberOrZero,
  profit: numberOrZero,
  /** Percent. */
  commission_rate: numberOrZero,
  commission: numberOrZero,
})
export type SalesByRepRow = z.output<typeof salesByRepRow>

/**
 * Each reader ties a database function to the schema of its rows, so a call passes only the
 * parameters.
 */
const readStatuses = rpcRows('customer_credit_status', creditStatus)
const readSalesByRep = rpcRows('report_sales_by_rep', salesByRepRow)

export const tradeCreditService = {
  // The function answers with a list even for one customer. The first row is taken, and an empty
  // list becomes null, which the checkout treats as having no terms to show.
  creditStatus: async (api: ApiClient, customerId: string): Promise<CustomerCreditStatus | null> =>
    (await readStatuses(api, { p_customer_id: customerId, p_as_of: null }))[0] ?? null,

  /** Of everybody who owes something. */
  creditStatuses: (api: ApiClient): Promise<CustomerCreditStatus[]> =>
    readStatuses(api, { p_customer_id: null, p_as_of: null }),

  // A null at either end is passed on as it is, not replaced by a date.
  salesByRep: (
    api: ApiClient,
    { from, to }: { from: string | null; to: string | null },
  ): Promise<SalesByRepRow[]> => readSalesByRep(api, { p_from: from, p_to: to }),

  async reps(api: ApiClient): Promise<SalesRep[]> {
    // Staff without a `user_id` are filtered out on the server, because the schema demands one and
    // it is what the sale keeps.
    const rows = await api.select('staff', {
      select: 'user_id,display_name',
      filters: { is_active: 'is.true', user_id: 'not.is.null' },
      order: 'display_name.asc',
    })
    return validateRows(salesRep, rows)
  },
}

/**
 * Days are rounded and held at zero or more, so the due date is not before today: 30 from 1 March
 * gives 31 March, and -3 gives today.
 */
export const dueDateFromTerms = (today: Date, days: number): string =>
  todayIso(addDays(today, Math.max(0, Math.round(days))))

/** What the cashier has to know of a customer who is late. */
export function creditHoldText(status: CustomerCreditStatus, money: MoneyFormatter): string | null {
  const { on_hold, overdue_total, max_overdue_days: days, hold_days: hold, terms_days: terms } = status
  const overdue = money.format(overdue_total)
  // The hold is the database's decision and is asked first; `hold_days` only appears in the text
  // and is not compared with the days here.
  if (on_hold) {
    return `ائتمان محجوز: على العميل متأخّرات ${overdue} منذ ${days} يوماً (تتجاوز ${hold} يوماً المسموحة) — حصّل المتأخّر قبل بيع آجل جديد`
  }
  // Late but not held gets the milder text. Null means there is nothing to warn of, and callers
  // choose their tone by it.
  return overdue_total > 0
    ? `على العميل متأخّرات ${overdue} تجاوزت شروطه (${terms} يوماً) بـ ${days} يوماً`
    : null
}
