/*
 * Records stock changes made by hand and passes them on as movements, so that quantity and value
 * change together. Additions go in as they are, while everything else is first spread over batches
 * by `leavingGoods`, which also turns the sign.
 */
import { randomUUID } from 'node:crypto'
import type { Db } from '../../database/connection.ts'
import { bookingDayOf } from '../books/ledger.ts'
import { leavingGoods } from './batches.ts'
import type { StockAfter } from './stock.ts'
import { moveByHand } from './stock-value.ts'

export interface Adjustment {
  productId: string
  type: 'add' | 'remove' | 'damage'
  /** Above zero: the type says whether goods come or go. */
  quantity: number
}

export interface AdjustmentSource {
  branchId: string
  reason: string | null
  at: string
  /** What the ledger says. */
  description: string
  isLoss?: boolean
}

/** Stock that people change by hand, with its value. All of it is one entry. */
export async function adjustStock(
  db: Db,
  adjustments: readonly Adjustment[],
  { branchId, reason, at, description, isLoss = false }: AdjustmentSource,
): Promise<StockAfter[]> {
  // The ids are made here because each serves twice: as key of the adjustment row and as `lineId`
  // of its movements. The first also stands as source of the whole entry, so an empty list ends
  // before anything is written.
  const rows = adjustments.map((adjustment) => ({ ...adjustment, id: randomUUID() }))
  const sourceId = rows[0]?.id
  if (!sourceId) return []
  await db.rows`
    insert into stock_adjustments (id, product_id, branch_id, type, quantity, reason, created_at)
    select id, "productId", ${branchId}, type, quantity, ${reason}, ${at}
      from jsonb_to_recordset(${JSON.stringify(rows)}::jsonb) as a (id uuid, "productId" uuid, type text, quantity numeric)`
  const line = ({ id, productId, quantity }: (typeof rows)[number]) => ({ productId, quantity, lineId: id })
  const coming = rows.filter(({ type }) => type === 'add').map((row) => ({ ...line(row), branchId }))
  // Removing 3 with batches of 2 and 5 gives two movements, -2 and -1, with the same `lineId`.
  const leaving = await leavingGoods(db, branchId, rows.filter(({ type }) => type !== 'add').map(line))
  return moveByHand(db, { type: 'adjustment', sourceId, sourceLabel: reason }, [...coming, ...leaving], {
    sourceType: isLoss ? 'inventory_loss' : 'stock_adjustment',
    date: await bookingDayOf(db, at),
    description,
  })
}
