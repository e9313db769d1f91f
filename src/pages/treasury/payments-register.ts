/*
 * Reads the payments register, a list of money movements in and out, and names its kinds and
 * methods for the screen. One `RegisterFilter` drives both the paged rows and the totals, but by
 * two routes: `page` turns it into column filters on the `payments_register` source, while
 * `totals` passes it as arguments to a stored function. A condition added to one route must be
 * added to the other, or the sums no longer describe the listed rows.
 */
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { type DateRange, dateRangeParams, dayRangeFilter } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { type ListPage, windowOf } from '#src/domain/stock/list-page.ts'

/**
 * A row whose `direction` is neither `in` nor `out` does not fit this schema, whereas the totals
 * below take the direction as free text.
 */
const registerRow = z.object({
  id: z.string(),
  paid_at: z.string(),
  paid_day: optionalText,
  kind: z.string(),
  direction: z.enum(['in', 'out']),
  party_id: optionalText,
  party_name: textOr('—'),
  method: textOr('cash'),
  amount: numberOrZero,
  reference: optionalText,
  user_name: optionalText,
  /** The document whose entries can be shown. */
  source_id: optionalText,
  /** Of cheques. */
  status: optionalText,
})
export type PaymentsRegisterRow = z.output<typeof registerRow>

const kindLabels: Readonly<Record<string, string>> = {
  customer_payment: 'تحصيل من عميل',
  customer_deposit: 'أمانة/دفعة مقدمة',
  supplier_payment: 'دفعة لمورد',
  voucher_receipt: 'سند قبض',
  voucher_payment: 'سند صرف',
  cheque_in: 'شيك مقبوض',
  cheque_out: 'شيك صادر',
}
/**
 * Taken from the labels, so a kind added there is offered here too, in the same order.
 */
export const paymentsRegisterKinds = Object.keys(kindLabels)
/**
 * A kind without a label is shown by its own code.
 */
export const paymentsRegisterKindLabel = (kind: string): string => kindLabels[kind] ?? kind

/**
 * Some codes share a label: `transfer` and `bank_transfer` read the same, as do `cheque` and
 * `check`, yet a filter on one does not find the other.
 */
const methodLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  card: 'شبكة',
  transfer: 'تحويل بنكي',
  bank_transfer: 'تحويل بنكي',
  wallet: 'محفظة إلكترونية',
  bank: 'بنك',
  cheque: 'شيك',
  check: 'شيك',
  credit: 'آجل',
  mixed: 'مختلط',
}
export const paymentsRegisterMethodLabel = (method: string): string => methodLabels[method] ?? method

export interface RegisterFilter {
  date: DateRange
  /** `all`, or one kind. */
  kind: string
  /** Empty for all. */
  method: string
  search: string
}

export interface RegisterTotals {
  inTotal: number
  outTotal: number
  net: number
}

/**
 * One row for each group of direction, kind and method that the function sums; `totals` and
 * `methods` both read it.
 */
const readTotals = rpcFigures(
  'payments_register_totals',
  z.object({ direction: textOr(''), kind: textOr(''), method: textOr(''), total: z.number() }),
)

/**
 * A condition that is not set spreads `false` or an empty string, which adds no key, so the column
 * stays unfiltered.
 */
const filtersOf = ({ date, kind, method, search }: RegisterFilter): Filters => ({
  ...dayRangeFilter(date, 'paid_day'),
  ...(kind !== 'all' && { kind: `eq.${kind}` }),
  ...(method && { method: `eq.${method}` }),
  ...searchFilter(search, ['party_name', 'reference']),
})

export const paymentsRegisterService = {
  /** Newest first, by the day that the books give a movement. */
  async page(
    api: ApiClient,
    filter: RegisterFilter,
    page: ListPage,
  ): Promise<{ rows: PaymentsRegisterRow[]; total: number }> {
    // Movements of one day can share the same moment too. The `id` settles their order, without
    // which a row could appear on two pages or on none.
    const { rows, total } = await api.page('payments_register', {
      filters: filtersOf(filter),
      order: 'paid_day.desc,paid_at.desc,id.desc',
      ...windowOf(page),
    })
    return { rows: validateRows(registerRow, rows), total: total ?? 0 }
  },

  /** Of the whole selection, whatever page is shown. */
  async totals(api: ApiClient, { date, kind, method, search }: RegisterFilter): Promise<RegisterTotals> {
    // Here `all` is sent as it is, while an empty method and a blank search become null.
    const rows = await readTotals(api, {
      ...dateRangeParams(date),
      p_kind: kind,
      p_method: method || null,
      p_search: search.trim() || null,
    })
    // Adds the rows on one side. Whatever is not `in` counts as out, so no group is lost from both
    // sums.
    const sum = (isIn: boolean) =>
      round4(rows.reduce((all, row) => all + ((row.direction === 'in') === isIn ? row.total : 0), 0))
    const [inTotal, outTotal] = [sum(true), sum(false)]
    // Rounded once more, since subtracting two rounded fractions can leave a tail: 0.3 - 0.1 gives
    // 0.19999999999999998.
    return { inTotal, outTotal, net: round4(inTotal - outTotal) }
  },

  /** All that have ever been used. */
  async methods(api: ApiClient): Promise<string[]> {
    const rows = await readTotals(api, { p_kind: 'all' })
    // Groups differing only in kind or direction repeat a method, so the set keeps one of each; an
    // empty method becomes an empty array and vanishes.
    return [...new Set(rows.flatMap(({ method }) => method || []))].sort()
  },
}

/**
 * The day in the books comes first, cut to its date part: `2026-05-05T00:00:00` gives
 * `2026-05-05`. Without one, the moment of payment is used.
 */
export const registerRowDate = ({ paid_day, paid_at }: Pick<PaymentsRegisterRow, 'paid_day' | 'paid_at'>) =>
  formatDate(paid_day?.slice(0, 10) || paid_at)
