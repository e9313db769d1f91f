import { z } from 'zod'
import { type DateRange, inDateRange } from '#src/core/date-presets.ts'
import { lenientFlag, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { searched } from '#src/core/search-filter.ts'

/** A customer as the till reads one. */
export const customer = z.object({
  id: z.string(),
  name: z.string(),
  phone: optionalText,
  email: optionalText,
  address: optionalText,
  /** What the customer owes the store. */
  balance: numberOrZero,
  /** 0 is no limit. */
  credit_limit: numberOrZero,
  /** `retail` or `wholesale`. */
  customer_type: textOr('retail'),
  vat_number: optionalText,
  loyalty_points: numberOrZero,
  notes: optionalText,
  is_active: lenientFlag,
  price_list_id: optionalText,
  /** `terms_days`: the days after which a credit sale is due, when they are not the store's own. */
  attrs: z.record(z.string(), z.unknown()).nullish(),
})
export type Customer = z.output<typeof customer>

export const customerRecord = customer.extend({
  is_active: z.boolean().default(true),
  created_at: z.string(),
  updated_at: optionalText,
})
export type CustomerRecord = z.output<typeof customerRecord>

/** Just enough for balances and statistics over all customers. */
export const customerBalanceRow = z.object({
  id: z.string(),
  balance: numberOrZero,
  credit_limit: numberOrZero,
  customer_type: z.string().nullable().default('retail'),
})
export type CustomerBalanceRow = z.output<typeof customerBalanceRow>

export type CustomerFilter = {
  search: string
  date: DateRange
  filter: 'all' | 'debtors' | 'no_debt' | 'over_limit'
}

/** What is wrong with a phone number, or nothing; it may be left out. */
export function validatePhone(text: string): string | undefined {
  const digits = text.replace(/[\s()-]/g, '')
  return digits === '' || (digits.length >= 9 && digits.length <= 15) ? undefined : 'رقم الهاتف غير صحيح'
}

export const isOverCreditLimit = ({ balance, credit_limit }: Pick<Customer, 'balance' | 'credit_limit'>) =>
  credit_limit > 0 && balance >= credit_limit

/** What the server leaves of a list, for the copy that a device keeps. */
export function customerMatches({ search, date, filter }: CustomerFilter) {
  const isFound = searched(search)
  const owes: Record<CustomerFilter['filter'], (one: Customer) => boolean> = {
    all: () => true,
    debtors: ({ balance }) => balance > 0,
    over_limit: isOverCreditLimit,
    no_debt: ({ balance }) => balance <= 0,
  }
  return (one: CustomerRecord) =>
    isFound(one.name, one.phone) && owes[filter](one) && inDateRange(date, one.created_at)
}

export function customerStats(customers: readonly CustomerBalanceRow[]) {
  const stats = { total: customers.length, totalBalance: 0, debtors: 0, overLimit: 0, wholesale: 0 }
  for (const each of customers) {
    stats.totalBalance += each.balance
    if (each.balance > 0) stats.debtors += 1
    if (isOverCreditLimit(each)) stats.overLimit += 1
    if (each.customer_type === 'wholesale') stats.wholesale += 1
  }
  return stats
}
