/*
 * Reads and writes delivery notes and defines the shapes they take on the way. Rows from the
 * server pass through zod schemas, from which the exported types are derived, so a schema change
 * reaches the screens as a type change. A note usually starts as a draft, prefilled from a sale or
 * typed by hand; create gives it a number, update writes the fields that differ, and setStatus
 * moves it on condition that nobody else has. The pure helpers for drivers, prefill and returns
 * need no connection.
 */
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { changedFields, changedMeanwhile } from '#src/core/changed-fields.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText, textOr, wholeListOf } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { createNumbered } from '#src/domain/documents/create-numbered.ts'
import type { RefundItemRow, SaleItemRow } from '#src/domain/sales/sale-records.ts'
import { statusTable } from '#src/ui/status-table.ts'

const underWay = { key: 'pending', label: 'قيد التوصيل', tone: 'primary' } as const
export const deliveryStatuses = statusTable([
  underWay,
  { key: 'delivered', label: 'تم التسليم', tone: 'success' },
  { key: 'cancelled', label: 'ملغي', tone: 'danger' },
])
/**
 * Derived from the table above, so a row added there widens this type too.
 */
export type DeliveryStatus = (typeof deliveryStatuses)['rows'][number]['key']

/** A status from a newer server looks like one that is under way. */
export const deliveryStatusInfo = (status: string) =>
  deliveryStatuses.rows.find(({ key }) => key === status) ?? underWay

/**
 * Zod's defaults stand in for an absent field, not for null: a missing quantity reads as 1, a null
 * one does not parse.
 */
const deliveryNoteItem = z.object({
  name: z.string().default(''),
  quantity: z.number().default(1),
  unit: textOr(''),
  note: z.string().nullish(),
})
export type DeliveryNoteItem = z.output<typeof deliveryNoteItem>

/**
 * `status` stays a plain string, so a note with a status unknown here still parses;
 * deliveryStatusInfo then finds it a label.
 */
const deliveryNote = z.object({
  id: z.string(),
  note_number: z.string().default(''),
  customer_id: optionalText,
  /** Or the site that the goods go to. */
  customer_name: textOr(''),
  /** The sale whose goods it lists. */
  sale_id: optionalText,
  address: textOr(''),
  driver_name: textOr(''),
  vehicle_no: textOr(''),
  items_json: wholeListOf(deliveryNoteItem),
  notes: optionalText,
  status: z.string().default('pending'),
  total: numberOrZero,
  created_at: z.string(),
  delivered_at: optionalText,
})
export type DeliveryNote = z.output<typeof deliveryNote>

/**
 * What the form may write. Number, status and the links to sale and customer are left out, so an
 * edit cannot carry them.
 */
export type DeliveryNoteDraft = Pick<
  DeliveryNote,
  'customer_name' | 'address' | 'driver_name' | 'vehicle_no' | 'items_json' | 'notes'
>

/** The drivers that the store has written down, each once. A note may name anybody. */
export const parseDriverList = (text: string | null | undefined): string[] => [
  ...new Set(
    (text ?? '')
      .split(/[,\n،;]/)
      .map((name) => name.trim())
      .filter(Boolean),
  ),
]

/** A sale as the beginning of its delivery note. */
export const buildDeliveryPrefill = (
  sale: { invoiceNumber: string; customerName: string | null; address: string | null },
  items: readonly Pick<SaleItemRow, 'product_name' | 'quantity' | 'unit_name'>[],
): DeliveryNoteDraft => ({
  customer_name: sale.customerName ?? '',
  address: sale.address ?? '',
  driver_name: '',
  vehicle_no: '',
  items_json: items.map((item) => ({
    name: item.product_name,
    quantity: item.quantity,
    unit: item.unit_name ?? '',
  })),
  // untranslated: stored with the note
  notes: `من الفاتورة ${sale.invoiceNumber}`,
})

type SoldItem = Pick<SaleItemRow, 'id' | 'quantity'>

/** What the customer still has: without the pieces that came back. */
export function withoutReturned<Item extends SoldItem>(
  items: readonly Item[],
  returned: readonly Pick<RefundItemRow, 'sale_item_id' | 'quantity'>[],
): Item[] {
  // Several returns may point at one sold line, so they are all subtracted. Rounding comes before
  // the comparison because 0.8 − 0.7 − 0.1 leaves about 8e-17 in floating point, which would list
  // a line that has fully come back.
  return items.flatMap((item) => {
    const back = returned.filter((piece) => piece.sale_item_id === item.id)
    const quantity = round4(back.reduce((left, piece) => left - piece.quantity, item.quantity))
    return quantity > 0 ? { ...item, quantity } : []
  })
}

export type DeliveryFilter = { status: 'all' | DeliveryStatus; search: string; date: DateRange }

/**
 * Each part yields its own filter keys or none. Status 'all' spreads `false`, which adds nothing,
 * while 'pending' gives `eq.pending`.
 */
const filtersOf = ({ status, search, date }: DeliveryFilter): Filters => ({
  ...(status !== 'all' && { status: `eq.${status}` }),
  ...dateRangeFilter(date),
  ...searchFilter(search, ['note_number', 'customer_name', 'driver_name', 'vehicle_no']),
})

const counts = z.object({
  total: numberOrZero,
  pending: numberOrZero,
  delivered: numberOrZero,
  cancelled: numberOrZero,
})
export type DeliveryCounts = z.output<typeof counts>
const readCounts = rpcObject('delivery_counts', counts)

const deliveryReport = counts.extend({
  /** From the writing of a note to its delivery. */
  avg_hours: numberOrZero,
  pending_now: numberOrZero,
  by_driver: z
    .array(z.object({ driver_name: textOr(''), notes: numberOrZero, delivered: numberOrZero }))
    .default([]),
})
export type DeliveryReport = z.output<typeof deliveryReport>
/**
 * A null reply is read as an empty object, so that the fallbacks of the fields apply, such as []
 * for by_driver, instead of the whole report failing.
 */
const readReport = rpcObject(
  'report_deliveries',
  z.preprocess((reply) => reply ?? {}, deliveryReport),
)

const rows = tableCrud('delivery_notes', deliveryNote)
/**
 * The id settles the order of notes with the same created_at; without it, a row could show up on
 * two pages or on none.
 */
const newestFirst = 'created_at.desc,id.asc'
/**
 * Takes the time from the server-clock module instead of the device's own Date, for the stamps
 * written below.
 */
const now = () => presentTime().toISOString()

export type NewDeliveryNote = {
  id: string
  draft: DeliveryNoteDraft
  userId: string | null
  saleId?: string | null
  customerId?: string | null
}

export const deliveryNotesService = {
  page: (
    api: ApiClient,
    { page, pageSize, ...filter }: DeliveryFilter & { page: number; pageSize: number },
  ) => rows.page(api, { page, pageSize, filters: filtersOf(filter), order: newestFirst }),

  bySale: (api: ApiClient, saleId: string): Promise<DeliveryNote[]> =>
    rows.list(api, { filters: { sale_id: `eq.${saleId}` }, order: newestFirst }),

  /** Of all notes, whatever a list is filtered by. */
  counts: (api: ApiClient): Promise<DeliveryCounts> => readCounts(api, {}),

  // Asks for a count alone, without loading rows or the other figures of `counts`.
  pendingCount: (api: ApiClient): Promise<number> => api.count(rows.table, { status: 'eq.pending' }),

  /** `id` is the device's own. Its number comes from the server. */
  async create(
    api: ApiClient,
    { id, draft, userId, saleId, customerId }: NewDeliveryNote,
  ): Promise<DeliveryNote> {
    // Status and links come after the draft, so nothing spread from it can replace them. A note
    // written without a sale or customer stores null there.
    const row = {
      id,
      ...draft,
      status: 'pending',
      user_id: userId,
      sale_id: saleId ?? null,
      customer_id: customerId ?? null,
    }
    const series = { table: rows.table, kind: 'DN', column: 'note_number' } as const
    // The reply goes through the same schema as listed notes. If no valid row is left, that is an
    // error, as the caller needs the note with its number.
    const [created] = validateRows(deliveryNote, [await createNumbered(api, series, row)])
    if (!created) throw new Error('لم يُرجِع الخادم السند المُنشأ')
    return created
  },

  /** Writes what the form has changed, measured against the note that it was opened on. */
  async update(api: ApiClient, opened: DeliveryNote, draft: DeliveryNoteDraft): Promise<void> {
    // Sending just the differing columns keeps what somebody else has meanwhile written in the
    // others. With no difference there is no request, and updated_at stays as it was.
    const changes = changedFields(draft, opened)
    if (Object.keys(changes).length === 0) return
    await api.update(rows.table, { ...changes, updated_at: now() }, { id: `eq.${opened.id}` })
  },

  /** Only from the status that the screen shows: a note that was delivered meanwhile is not cancelled unseen. */
  async setStatus(api: ApiClient, shown: DeliveryNote, status: DeliveryStatus): Promise<void> {
    // Any status other than delivered clears the time, so a note taken back to pending does not
    // keep its old one.
    const delivered_at = status === 'delivered' ? now() : null
    // Having the shown status in the filter makes check and write one request. If the screen shows
    // pending but the note was delivered meanwhile, `eq.pending` matches nothing and no row
    // changes.
    const filters = { id: `eq.${shown.id}`, status: `eq.${shown.status}` }
    const moved = await api.update(rows.table, { status, delivered_at, updated_at: now() }, filters)
    // Read again only when no row was changed. If the note already has the wanted status, or is no
    // longer found, the call ends quietly; any other status is reported as changed meanwhile.
    const present = moved.length > 0 ? null : await rows.get(api, shown.id)
    if (present && present.status !== status) throw new Error(changedMeanwhile)
  },

  get: rows.get,

  remove: rows.remove,

  report: (
    api: ApiClient,
    { from, to }: { from: string | null; to: string | null },
  ): Promise<DeliveryReport> => readReport(api, { p_from: from, p_to: to }),

  async addressOf(api: ApiClient, customerId: string): Promise<string | null> {
    const [row] = await api.select('customers', {
      select: 'address',
      filters: { id: `eq.${customerId}` },
      limit: 1,
    })
    // Null stands both for a customer who isn't found and for one without an address.
    return (row as { address?: string | null } | undefined)?.address ?? null
  },
}
