/*
 * Turns sales from the offline queue into register rows, so that they can be listed, searched and
 * opened beside those from the server. `queuedSaleToRow` reads the loosely typed payload through
 * `text` and `number`, which replace gaps with null or 0. Filtering and merging then work on
 * finished rows. `isSame` links a queued row to its posted one, both when merging and when
 * `currentRow` looks up what an opened row has become.
 */
import { type DateRange, inDateRange } from '#src/core/date-presets.ts'
import { searched } from '#src/core/search-filter.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import type { SaleItemRow } from '#src/domain/sales/sale-records.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'

const text = (value: unknown) =>
  value === null || value === undefined || value === '' ? null : String(value)
/**
 * Missing, unreadable and infinite values all become 0, so the sums built on them stay finite:
 * '11.5' gives 11.5, 'abc' gives 0.
 */
const number = (value: unknown) => {
  const read = Number(value ?? 0)
  return Number.isFinite(read) ? read : 0
}

/**
 * A line without an id gets one from the sale and its position, such as `01:0`, which stays the
 * same as long as the order of the items does.
 */
export function queuedItemsToRows({ id, items }: Pick<QueuedSale, 'id' | 'items'>): SaleItemRow[] {
  return items.map((item, position) => ({
    id: text(item.id) ?? `${id}:${position}`,
    sale_id: id,
    product_id: text(item.product_id) ?? '',
    product_name: text(item.product_name) ?? '—',
    quantity: number(item.quantity),
    unit_price: number(item.unit_price),
    discount: number(item.discount),
    total: number(item.total),
    free_qty: number(item.free_qty),
    tax_rate: number(item.tax_rate),
    tax_amount: number(item.tax_amount),
    cost_price: 0,
    unit_name: text(item.unit_name),
    tax_rate_id: text(item.tax_rate_id),
    serials_json: item.serials_json,
  }))
}

/** A sale that the server doesn't have yet, as the register lists it. */
export function queuedSaleToRow(
  queued: QueuedSale,
  { customerName = null, userName = null }: { customerName?: string | null; userName?: string | null } = {},
): SalesRegisterRow {
  // `offlineRef` fills both `invoice_number` and `offline_ref`; `isSame` relies on the former. The
  // status is 'completed' whatever the queue says, so `offline_pending` is what tells the row from
  // a posted one, and it must be set even for a sale already synced, which shows there as
  // 'pending'.
  const { sale, status, lastError, attempts } = queued
  return {
    id: queued.id,
    invoice_number: queued.offlineRef,
    customer_id: text(sale.customer_id),
    shift_id: text(sale.shift_id),
    branch_id: text(sale.branch_id),
    notes: text(sale.notes),
    due_date: text(sale.due_date),
    sale_channel: text(sale.sale_channel),
    coupon_code: text(sale.coupon_code),
    credit_party_id: text(sale.credit_party_id),
    user_id: queued.userId ?? text(sale.user_id),
    subtotal: number(sale.subtotal),
    discount: number(sale.discount),
    line_discount: queued.items.reduce((sum, item) => sum + number(item.discount), 0),
    tax: number(sale.tax),
    total: number(sale.total),
    paid: number(sale.paid),
    change_amount: number(sale.change_amount),
    extra_fee: number(sale.extra_fee),
    payment_method: text(sale.payment_method) ?? 'cash',
    status: 'completed',
    payment_details: sale.payment_details,
    prev_balance:
      sale.prev_balance === null || sale.prev_balance === undefined ? null : number(sale.prev_balance),
    offline_ref: queued.offlineRef,
    created_at: queued.createdAt,
    customers: null,
    customer_name: customerName,
    customer_phone: null,
    customer_vat: null,
    user_name: userName,
    offline_pending: {
      items: queuedItemsToRows(queued),
      status: status === 'synced' ? 'pending' : status,
      lastError,
      attempts,
    },
  }
}

export type RegisterFilters = { search: string; payment: string; date: DateRange; userId: string | null }

export function queuedRowMatchesFilters(row: SalesRegisterRow, filters: RegisterFilters): boolean {
  const { search, payment, date, userId } = filters
  // A transfer awaits its check from the moment when the server has it.
  if (payment !== 'all' && row.payment_method !== payment) return false
  // Without a `userId` the sales of all users pass.
  if ((userId && row.user_id !== userId) || !inDateRange(date, row.created_at)) return false
  return searched(search)(row.invoice_number, row.customer_name)
}

/**
 * The reference is compared because a posted sale may carry another id. The null check keeps sales
 * that were never offline from matching through it.
 */
const isSame = (queued: SalesRegisterRow, posted: SalesRegisterRow) =>
  posted.id === queued.id || (posted.offline_ref !== null && posted.offline_ref === queued.invoice_number)

/** The waiting sales on top, without those that have just arrived. */
export function mergeQueuedRows(
  queued: readonly SalesRegisterRow[],
  posted: readonly SalesRegisterRow[],
): SalesRegisterRow[] {
  // `filter` returns a new array, so the sort below leaves the caller's rows alone. The posted
  // rows keep the order in which they came.
  const waiting = queued.filter((row) => !posted.some((other) => isSame(row, other)))
  return [...waiting.sort((a, b) => b.created_at.localeCompare(a.created_at)), ...posted]
}

/** What a chosen row has become since: a sale from the queue gets its number, a posted one may be voided by somebody. */
export const currentRow = (chosen: SalesRegisterRow, rows: readonly SalesRegisterRow[]): SalesRegisterRow =>
  rows.find((row) => row.id === chosen.id) ?? rows.find((row) => isSame(chosen, row)) ?? chosen
