import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { listOf, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { statusTable } from '#src/ui/status-table.ts'

export const inventoryCountStatuses = statusTable([
  { key: 'completed', label: 'مكتمل', tone: 'success' },
  { key: 'in_progress', label: 'قيد التنفيذ', tone: 'warning' },
  { key: 'draft', label: 'مسودة', tone: 'warning' },
])

export const inventoryCountStatusLabel = (status: string | null | undefined): string =>
  inventoryCountStatuses.label(
    inventoryCountStatuses.rows.some(({ key }) => key === status) ? status : 'draft',
  )

const inventoryCountRow = z
  .object({
    id: z.string(),
    created_at: z.string(),
    status: textOr('in_progress'),
    user_id: optionalText,
    notes: optionalText,
    completed_at: optionalText,
    branch_id: optionalText,
    total_items: numberOrZero,
    matched: numberOrZero,
    over: numberOrZero,
    short: numberOrZero,
    branches: z.object({ name: optionalText }).nullable().default(null),
  })
  .transform(({ branches, ...count }) => ({ ...count, branch_name: branches?.name ?? null }))
export type InventoryCountRow = z.output<typeof inventoryCountRow>

const inventoryCountItem = z.object({
  id: z.string(),
  count_id: z.string(),
  product_id: z.string(),
  product_name: z.string(),
  /** What the place held when the count began; once counted, when the quantity was entered. */
  expected_qty: numberOrZero,
  /** Null while it is not counted. */
  actual_qty: z.number().nullable().default(null),
  difference: numberOrZero,
  /** Which entry the quantity came with; null before the first. */
  entry_id: optionalText,
})

const inventoryCountItemRow = inventoryCountItem
  .extend({
    products: z
      .object({ barcode: optionalText, units_json: listOf(z.object({ barcode: optionalText })) })
      .nullable()
      .default(null),
  })
  .transform(({ products, ...item }) => ({
    ...item,
    /** Of the product and its packs. */
    barcodes: [products, ...(products?.units_json ?? [])].flatMap((each) => each?.barcode || []),
  }))
export type InventoryCountItemRow = z.output<typeof inventoryCountItemRow>

/** An item as the server has it once its quantity was entered. */
export type CountedItem = z.output<typeof inventoryCountItem>

/** A quantity that somebody has found. */
export interface CountEntry {
  /** Made by the sheet, so that it knows its own entry again when the answer was lost. */
  id: string
  itemId: string
  actual: number
  /** The entries of this item that its sheet has read or sent: only over one of these is it written. */
  known: readonly (string | null)[]
  /** When it was entered, where it did not get through at once. */
  at?: string | undefined
}

export type InventoryCountInput = {
  notes: string | null
  /** The main branch when null. */
  branchId: string | null
}

const createCount = rpcObject(
  'create_inventory_count',
  z.object({ id: textOr(''), total_items: numberOrZero }),
)
const completeCount = rpcObject(
  'complete_inventory_count',
  z.object({ matched: numberOrZero, over: numberOrZero, short: numberOrZero }),
)

const table = 'inventory_counts'
const select = '*,branches(name)'
const itemSelect =
  'id,count_id,product_id,product_name,expected_qty,actual_qty,difference,entry_id,products(barcode,units_json)'

export const inventoryCountsApi = {
  table,

  /** Newest first. */
  async list(api: ApiClient): Promise<InventoryCountRow[]> {
    return validateRows(
      inventoryCountRow,
      await api.select(table, { select, order: 'created_at.desc', limit: 200 }),
    )
  },

  async get(api: ApiClient, id: string): Promise<InventoryCountRow | null> {
    const rows = await api.select(table, { select, filters: { id: `eq.${id}` }, limit: 1 })
    return validateRows(inventoryCountRow, rows)[0] ?? null
  },

  /** By product name. */
  async items(api: ApiClient, countId: string): Promise<InventoryCountItemRow[]> {
    const rows = await api.select('inventory_count_items', {
      select: itemSelect,
      filters: { count_id: `eq.${countId}` },
      order: 'product_name.asc,id.asc',
    })
    return validateRows(inventoryCountItemRow, rows)
  },

  create(
    api: ApiClient,
    { notes, branchId }: InventoryCountInput,
    idempotencyKey?: string,
  ): Promise<{ id: string; total_items: number }> {
    return createCount(api, { p_count: { notes, branch_id: branchId } }, { idempotencyKey })
  },

  /**
   * The server compares it with what the place holds at this moment: goods sold during the count are not missing.
   * Answers the item as it stands then. Where somebody else has counted it meanwhile it bears their entry, and nothing was
   * written: a second shelf may hold the same goods, and only people know.
   */
  async setActual(api: ApiClient, entry: CountEntry): Promise<CountedItem> {
    const { id, itemId, actual, known, at } = entry
    const row = { id: `eq.${itemId}` }
    const patch = { actual_qty: actual, entry_id: id, ...(at && { counted_at: at }) }
    const isKnown = known.map((each) => (each === null ? 'entry_id.is.null' : `entry_id.eq.${each}`))
    const written = await api.update('inventory_count_items', patch, { ...row, or: `(${isKnown.join(',')})` })
    const rows = written.length > 0 ? written : await api.select('inventory_count_items', { filters: row })
    const [counted] = validateRows(inventoryCountItem, rows)
    if (!counted) throw new Error('لم يعد هذا الصنف في الجرد — ربما حُذف الجرد')
    // An earlier entry of the same sheet, held up until now, has come between the two requests.
    const isLate = counted.entry_id !== id && known.includes(counted.entry_id)
    return isLate ? this.setActual(api, entry) : counted
  },

  complete(
    api: ApiClient,
    countId: string,
    idempotencyKey?: string,
  ): Promise<{ matched: number; over: number; short: number }> {
    return completeCount(api, { p_count_id: countId }, { idempotencyKey })
  },

  /** The server refuses it, in words, when the count was completed. */
  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },
}
