/*
 * Defines what a quotation is and how it is reckoned, judged by date, stored and passed to the
 * till. Zod schemas describe the rows and the report as they arrive, and the types are derived
 * from them. A form's draft goes through rowOf, which adds the totals, and then to the server by
 * way of quotationsService. The date rules take `now` as a parameter that defaults to presentTime,
 * so a caller can fix the moment.
 */
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { addDays, type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { numberOrZero, optionalText, textOr, wholeListOf } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { createNumbered } from '#src/domain/documents/create-numbered.ts'
import { quotationMarks } from '#src/domain/documents/seen-marks.ts'
import { writeCartHandoff } from '#src/domain/sales/handoff-record.ts'
import { statusTable } from '#src/ui/status-table.ts'

/**
 * Kept apart from the table because quotationStatusInfo also falls back on it. `as const` keeps
 * the key a literal, which QuotationStatus is built from.
 */
const draftStatus = { key: 'draft', label: 'مسودة', tone: 'neutral' } as const
export const quotationStatuses = statusTable([
  draftStatus,
  { key: 'accepted', label: 'مقبول', tone: 'primary' },
  { key: 'converted', label: 'محوّل لفاتورة', tone: 'success' },
  { key: 'expired', label: 'منتهي', tone: 'danger' },
])
export type QuotationStatus = (typeof quotationStatuses)['rows'][number]['key']

/** A status from a newer server looks like a draft. */
export const quotationStatusInfo = (status: string) =>
  quotationStatuses.rows.find(({ key }) => key === status) ?? draftStatus

/**
 * Zod's default fills in a missing value only: an item without a quantity counts as 1, but a null
 * quantity fails the schema.
 */
const quotationItem = z.object({
  product_id: z.string().default(''),
  product_name: z.string().default(''),
  quantity: z.number().default(1),
  unit_price: numberOrZero,
  /** Off the whole line. */
  discount: numberOrZero,
})
export type QuotationItem = z.output<typeof quotationItem>

const quotation = z.object({
  id: z.string(),
  quote_number: z.string().default(''),
  customer_id: optionalText,
  customer_name: textOr(''),
  items_json: wholeListOf(quotationItem),
  subtotal: numberOrZero,
  discount: numberOrZero,
  tax: numberOrZero,
  total: numberOrZero,
  notes: optionalText,
  status: z.string().default('draft'),
  /** The last day on which its prices hold. */
  valid_until: optionalText,
  /** Its invoice, while that stands. */
  sale_id: optionalText,
  user_id: optionalText,
  created_at: z.string(),
  updated_at: optionalText,
})
export type Quotation = z.output<typeof quotation>

/**
 * Carries no totals, number or status: rowOf works out the totals, and create adds the rest.
 */
export type QuotationDraft = {
  customerName: string
  items: QuotationItem[]
  notes: string | null
  validUntil: string | null
}

/**
 * The discount comes off once and not per unit: 3 at 10 with a discount of 5 make 25.
 */
export const quotationLineTotal = ({
  unit_price,
  quantity,
  discount,
}: Pick<QuotationItem, 'unit_price' | 'quantity' | 'discount'>): number => unit_price * quantity - discount

/** `rate` in percent. Nothing is rounded here: screens and paper do that. */
export function computeQuotationTotals(
  items: readonly Pick<QuotationItem, 'unit_price' | 'quantity' | 'discount'>[],
  rate: number,
) {
  const subtotal = items.reduce((sum, item) => sum + item.unit_price * item.quantity, 0)
  const discount = items.reduce((sum, item) => sum + item.discount, 0)
  // Tax is taken on what remains after the line discounts: (35 - 5) × 15 / 100 = 4.5.
  const tax = ((subtotal - discount) * rate) / 100
  return { subtotal, discount, tax, total: subtotal - discount + tax }
}

/** Says of a quotation that waits for its answer whether its last day is over, or near. */
export function quotationValidityFlag(
  { status, valid_until: lastDay }: Pick<Quotation, 'status' | 'valid_until'>,
  now: Date = presentTime(),
): 'lapsed' | 'soon' | null {
  // Converted and expired quotations are settled, so their last day no longer matters.
  if (!lastDay || (status !== 'draft' && status !== 'accepted')) return null
  // Both days are reduced to their midnights, so the hour of `now` has no effect: at 23:30 on the
  // last day the difference is still 0, which is soon and not lapsed.
  const midnights = [lastDay.slice(0, 10), todayIso(now)].map((day) => localMidnight(day).getTime())
  // Rounding absorbs a clock change: a day of 23 hours gives 0.96 and must count as 1.
  const days = Math.round(((midnights[0] ?? 0) - (midnights[1] ?? 0)) / 86_400_000)
  if (days < 0) return 'lapsed'
  return days <= 3 ? 'soon' : null
}

/**
 * Gives empty text, not null, when no day is proposed, whereas a draft's validUntil may be null.
 */
export const proposedValidity = (days: number, now: Date = presentTime()): string =>
  days > 0 ? todayIso(addDays(now, days)) : ''

/**
 * Leaves the lines for the till. Their prices are agreed until the last day, and for one sale; after that the till sells
 * at its present ones, without the discounts.
 */
export function sendQuotationToTill(
  quoted: Quotation,
  stock: ReadonlyMap<string, number>,
  now: Date = presentTime(),
): { isAgreed: boolean } {
  const { id, quote_number, customer_name, valid_until, sale_id } = quoted
  // Days written as YYYY-MM-DD sort as text in the order of the calendar, so no parsing is needed.
  // The comparison is strict: the last day itself still holds the prices.
  const isOver = valid_until !== null && valid_until.slice(0, 10) < todayIso(now)
  // A quotation without an id is a template, not yet offered to anyone, so neither a past day nor
  // a sale can end its prices.
  const isAgreed = id === '' || !(isOver || sale_id)
  // The quoted unit prices are sent even when they no longer hold; atPresentPrices tells the
  // reader which case it is. The discounts are zeroed here already. A product that the stock map
  // lacks is passed on with 0.
  writeCartHandoff({
    source: 'quotation',
    refId: id,
    refLabel: quote_number,
    quotationId: id,
    quoteNumber: quote_number,
    seen: quotationMarks(quoted.items_json),
    customerName: customer_name,
    validUntil: valid_until,
    atPresentPrices: !isAgreed,
    items: quoted.items_json.map((item) => ({
      productId: item.product_id,
      productName: item.product_name,
      unitPrice: item.unit_price,
      quantity: item.quantity,
      discount: isAgreed ? item.discount : 0,
      stockQty: stock.get(item.product_id) ?? 0,
    })),
  })
  return { isAgreed }
}

export type QuotationFilter = { search: string; date: DateRange }

const filtersOf = ({ search, date }: QuotationFilter): Filters => ({
  ...dateRangeFilter(date),
  ...searchFilter(search, ['quote_number', 'customer_name']),
})

/**
 * The counts draft, accepted, converted and expired bear the keys of quotationStatuses, because
 * the report card looks them up by key. A new status needs its field here too.
 */
const quotationsReport = z.object({
  total: numberOrZero,
  draft: numberOrZero,
  accepted: numberOrZero,
  converted: numberOrZero,
  expired: numberOrZero,
  amount_total: numberOrZero,
  amount_converted: numberOrZero,
  conversion_pct: numberOrZero,
  lapsed: numberOrZero,
  pending_now: numberOrZero,
  expiring_soon: z
    .array(
      z.object({
        id: z.string(),
        quote_number: z.string().default(''),
        customer_name: optionalText,
        total: numberOrZero,
        status: z.string().default('draft'),
        valid_until: optionalText,
      }),
    )
    .default([]),
})
export type QuotationsReport = z.output<typeof quotationsReport>
/**
 * A null reply is read as an empty object, which lets the fields' fallbacks apply; z.object would
 * reject null itself.
 */
const readReport = rpcObject(
  'report_quotations',
  z.preprocess((reply) => reply ?? {}, quotationsReport),
)

const rows = tableCrud('quotations', quotation)

/**
 * Totals are worked out from the lines on each create and update, so they cannot drift from the
 * items stored beside them.
 */
const rowOf = ({ customerName, items, notes, validUntil }: QuotationDraft, taxRate: number) => ({
  customer_name: customerName,
  items_json: items,
  ...computeQuotationTotals(items, taxRate),
  notes,
  valid_until: validUntil,
})

export const quotationsService = {
  // Ordering by id after created_at settles ties, so rows made at the same instant keep their
  // place from one page to the next.
  page: (
    api: ApiClient,
    { page, pageSize, ...filter }: QuotationFilter & { page: number; pageSize: number },
  ) => rows.page(api, { page, pageSize, filters: filtersOf(filter), order: 'created_at.desc,id.asc' }),

  /** `id` is the device's own. Its number comes from the server. */
  async create(
    api: ApiClient,
    {
      id,
      draft,
      taxRate,
      userId,
    }: { id: string; draft: QuotationDraft; taxRate: number; userId: string | null },
  ): Promise<Quotation | null> {
    const row = { id, ...rowOf(draft, taxRate), status: 'draft', user_id: userId }
    const series = { table: rows.table, kind: 'QT', column: 'quote_number' } as const
    // Null means that no row came through the check. By then createNumbered has already finished,
    // so it does not tell that nothing was stored.
    return validateRows(quotation, [await createNumbered(api, series, row)])[0] ?? null
  },

  get: rows.get,

  /**
   * Writes what the form has changed, measured against the quotation that it was opened on. Lines that are sent have the
   * server ask anew who has allowed their prices.
   */
  async update(api: ApiClient, opened: Quotation, draft: QuotationDraft, taxRate: number): Promise<void> {
    // The totals are recomputed at the given taxRate. A rate other than the one used before
    // changes tax and total even if only the notes were edited.
    await rows.save(api, opened, rowOf(draft, taxRate))
  },

  async setStatus(api: ApiClient, shown: Quotation, status: QuotationStatus): Promise<void> {
    // Sends the status alone; lines and totals stay out of it, so no prices are put up for
    // approval again.
    await rows.save(api, shown, { status })
  },

  remove: rows.remove,

  report: (
    api: ApiClient,
    { from, to }: { from: string | null; to: string | null },
  ): Promise<QuotationsReport> => readReport(api, { p_from: from, p_to: to }),
}
