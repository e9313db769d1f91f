/*
 * Reads transfers of stock between branches and sends their changes to the server. Rows that come
 * back pass through zod schemas, which flatten the joined branches, items and products into plain
 * fields for the screens. `list` and `page` build their query with the same `newestOf`, so both
 * give the same shape and order. A transfer is created as a draft with its lines in one call, and
 * from then on it is executed or cancelled by its id alone. `validateTransferLines` calls nothing
 * on the server and can run before `create`.
 */
import { z } from 'zod'
import type { ApiClient, SelectOptions } from '#src/core/api-client.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { type ListPage, windowOf } from './list-page.ts'
import { transferRefusal } from './transfer-rules.ts'

export const transferStatuses = statusTable([
  { key: 'draft', label: 'مسودة' },
  { key: 'in_transit', label: 'قيد النقل', tone: 'primary' },
  { key: 'completed', label: 'مكتمل', tone: 'success' },
  { key: 'cancelled', label: 'ملغى', tone: 'danger' },
])
/**
 * Null, undefined and an empty status give an empty text without a lookup in the table.
 */
export const transferStatusLabel = (status: string | null | undefined): string =>
  status ? transferStatuses.label(status) : ''

/** Those that may still be executed or cancelled. */
export const isOpenTransfer = ({ status }: { status: string }): boolean =>
  status === 'draft' || status === 'in_transit'

/**
 * A joined branch that is left out or null ends up as null, so the transform below needs just one
 * fallback for its name.
 */
const named = z.object({ name: optionalText }).nullable().default(null)

/**
 * Swaps the nested joins for names and sums. Items of 1.5 and 2 give `items_count` 2 and
 * `total_qty` 3.5; no items give 0 and 0. The count is of lines, not of units. The sum is rounded
 * because adding fractions leaves residue: 0.1 + 0.2 is 0.30000000000000004 in JavaScript.
 */
const stockTransferRow = z
  .object({
    id: z.string(),
    from_branch_id: z.string(),
    to_branch_id: z.string(),
    created_at: z.string(),
    transfer_number: optionalText,
    status: textOr('draft'),
    notes: optionalText,
    user_id: optionalText,
    updated_at: optionalText,
    from_branch: named,
    to_branch: named,
    stock_transfer_items: z.array(z.object({ qty: numberOrZero })).default([]),
  })
  .transform(({ from_branch, to_branch, stock_transfer_items: items, ...transfer }) => ({
    ...transfer,
    from_branch_name: from_branch?.name ?? null,
    to_branch_name: to_branch?.name ?? null,
    items_count: items.length,
    total_qty: round4(items.reduce((sum, item) => sum + item.qty, 0)),
  }))
export type StockTransferRow = z.output<typeof stockTransferRow>

/**
 * A line whose product doesn't come along still passes, with empty texts for name and unit, so one
 * such line doesn't cost the whole list.
 */
const stockTransferItemRow = z
  .object({
    id: z.string(),
    transfer_id: z.string(),
    product_id: z.string(),
    qty: numberOrZero,
    products: z.object({ name: optionalText, unit: optionalText }).nullable().default(null),
  })
  .transform(({ products, ...item }) => ({
    ...item,
    product_name: products?.name ?? '',
    unit: products?.unit ?? '',
  }))
export type StockTransferItemRow = z.output<typeof stockTransferItemRow>

export type StockTransferInput = {
  fromBranchId: string
  toBranchId: string
  notes: string | null
  items: readonly { product_id: string; qty: number }[]
}

export type TransferLineCheck = {
  name: string
  /**
   * Null while there is no usable number; `transferRefusal` turns it down just as it does zero.
   */
  qty: number | null
  /** What the source branch holds. */
  available: number
}

/** The first line that can't be transferred, in words. */
export function validateTransferLines(lines: readonly TransferLineCheck[]): string | null {
  // Stops at the first refusal, so the order of the lines decides which message is shown. An empty
  // list gives null too.
  for (const line of lines) {
    const refusal = transferRefusal(line)
    if (refusal) return refusal
  }
  return null
}

const createTransfer = rpcObject(
  'create_stock_transfer',
  z.object({ id: textOr(''), transfer_number: textOr('') }),
)

const table = 'stock_transfers'

export const stockTransfersApi = {
  table,

  /** All in this state, newest first. */
  async list(api: ApiClient, status: string | null): Promise<StockTransferRow[]> {
    return validateRows(stockTransferRow, await api.select(table, newestOf(status)))
  },

  async page(
    api: ApiClient,
    { status, ...page }: ListPage & { status: string | null },
  ): Promise<{ rows: StockTransferRow[]; total: number | null }> {
    // The window is spread last, so its fields would win over any of the same name from
    // `newestOf`. `total` is handed on as it came and may be null.
    const { rows, total } = await api.page(table, { ...newestOf(status), ...windowOf(page) })
    return { rows: validateRows(stockTransferRow, rows), total }
  },

  async items(api: ApiClient, transferId: string): Promise<StockTransferItemRow[]> {
    const rows = await api.select('stock_transfer_items', {
      select: '*,products(name,unit)',
      filters: { transfer_id: `eq.${transferId}` },
      order: 'created_at.asc',
    })
    return validateRows(stockTransferItemRow, rows)
  },

  /** A draft: nothing moves before it is executed. */
  create(
    api: ApiClient,
    { fromBranchId, toBranchId, notes, items }: StockTransferInput,
    idempotencyKey?: string,
  ): Promise<{ id: string; transfer_number: string }> {
    // The state is fixed here and is no part of the input, so a caller can't create a transfer
    // that is already under way.
    const transfer = {
      from_branch_id: fromBranchId,
      to_branch_id: toBranchId,
      notes,
      status: 'draft' as const,
    }
    // The input's items are readonly; the call gets an array of its own.
    return createTransfer(api, { p_transfer: transfer, p_items: [...items] }, { idempotencyKey })
  },

  async execute(api: ApiClient, transferId: string, idempotencyKey?: string): Promise<void> {
    await api.rpc('execute_stock_transfer', { p_transfer_id: transferId }, undefined, idempotencyKey)
  },

  /** The server refuses it, in words, when another device has executed the transfer meanwhile. */
  async cancel(api: ApiClient, transferId: string): Promise<void> {
    await api.update(table, { status: 'cancelled' }, { id: `eq.${transferId}` })
  },
}

/**
 * Declared below the API that uses it, which works because the methods call it only after the
 * module has loaded. Both branch joins name their column, since two columns of a transfer point to
 * `branches`. `id` breaks ties between transfers of the same moment, so that their order holds
 * from one page to the next. Without a status nothing is filtered; with `draft` the filter reads
 * `eq.draft`.
 */
const newestOf = (status: string | null): SelectOptions => ({
  select:
    '*,from_branch:branches!from_branch_id(name),to_branch:branches!to_branch_id(name),stock_transfer_items(qty)',
  filters: status ? { status: `eq.${status}` } : {},
  order: 'created_at.desc,id.desc',
})
