import { randomUUID } from 'node:crypto'
import { round4 } from '#src/core/rounding.ts'
import { transferRefusal } from '#src/domain/stock/transfer-rules.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { nextNumber } from '../books/numbers.ts'
import { placeOf } from './places.ts'
import { lockProducts, moveStock } from './stock.ts'

interface TransferLine {
  id: string
  product_id: string
  qty: number
}

export interface NewTransfer {
  from: string
  to: string
  notes: string | null
  items: readonly Omit<TransferLine, 'id'>[]
}

/** A draft: its goods stay where they are. */
export async function createTransfer(
  db: Db,
  { from, to, notes, items }: NewTransfer,
): Promise<{ id: string; transfer_number: string }> {
  if (from === to) throw new Refusal('لا يمكن التحويل إلى نفس الفرع', { code: 'same_branch' })
  await placeOf(db, from)
  await assertTakesGoods(db, to)
  await assertInPlace(db, from, items)
  const id = randomUUID()
  const number = await nextNumber(db, 'stock_transfer', 'TR')
  await db.rows`
    with transfer as (
      insert into stock_transfers (id, transfer_number, from_branch_id, to_branch_id, notes)
      values (${id}, ${number}, ${from}, ${to}, ${notes})
    )
    insert into stock_transfer_items (transfer_id, product_id, qty)
    select ${id}, product_id, qty
      from jsonb_to_recordset(${JSON.stringify(items)}::jsonb) as i (product_id uuid, qty numeric)`
  return { id, transfer_number: number }
}

/** Moves the goods of a transfer from its source to its target. They keep their cost, so no entry is made. */
export async function executeTransfer(db: Db, transferId: string): Promise<void> {
  const transfer = await db.row<{
    transfer_number: string
    from_branch_id: string
    to_branch_id: string
    status: string
  }>`
    select transfer_number, from_branch_id, to_branch_id, status from stock_transfers where id = ${transferId} for update`
  if (!transfer) throw notFound('التحويل غير موجود')
  if (transfer.status === 'completed' || transfer.status === 'cancelled') {
    const reason = transfer.status === 'completed' ? 'نُفِّذ هذا التحويل مسبقاً' : 'التحويل ملغى — لا يمكن تنفيذه'
    throw new Refusal(reason, { status: 409, code: 'transfer_closed' })
  }
  await assertTakesGoods(db, transfer.to_branch_id)
  const lines = await db.rows<TransferLine>`
    select id, product_id, qty from stock_transfer_items where transfer_id = ${transferId}`
  await assertInPlace(db, transfer.from_branch_id, lines)
  await moveStock(
    db,
    { type: 'transfer', sourceId: transferId, sourceLabel: transfer.transfer_number },
    lines.flatMap(({ id: lineId, product_id: productId, qty }) => [
      { productId, lineId, branchId: transfer.from_branch_id, quantity: -qty },
      { productId, lineId, branchId: transfer.to_branch_id, quantity: qty },
    ]),
  )
  await db.query(`update stock_transfers set status = 'completed' where id = $1`, [transferId])
  await recordActivity(db, {
    action: 'stock_transferred',
    entityType: 'stock_transfer',
    entityId: transferId,
    details: transfer.transfer_number,
  })
}

/** What goes to a stopped place comes back from nowhere: no screen offers it as a source. */
async function assertTakesGoods(db: Db, branchId: string): Promise<void> {
  const place = await db.row<{ name: string; is_active: boolean }>`
    select name, is_active from branches where id = ${await placeOf(db, branchId)}`
  if (place?.is_active) return
  throw new Refusal(`«${place?.name}» موقوف — لا تُنقل إليه بضاعة`, { status: 409, code: 'branch_stopped' })
}

/** Refuses more than the place holds of a product, over all its lines. The products stay locked. */
async function assertInPlace(
  db: Db,
  branchId: string,
  lines: readonly Omit<TransferLine, 'id'>[],
): Promise<void> {
  const wanted = new Map<string, number>()
  for (const { product_id, qty } of lines) wanted.set(product_id, round4((wanted.get(product_id) ?? 0) + qty))
  const ids = [...wanted.keys()]
  await lockProducts(db, ids)
  const held = await db.rows<{ id: string; name: string; is_service: boolean; available: number }>`
    select p.id, p.name, p.is_service, coalesce(s.qty, 0) as available
      from products p left join branch_stock s on s.product_id = p.id and s.branch_id = ${branchId}
     where p.id = any(${ids}::uuid[]) order by p.name`
  if (held.length < ids.length) throw notFound('المنتج غير موجود')
  for (const { id, name, is_service, available } of held) {
    if (is_service) throw new Refusal(`«${name}» خدمة بلا مخزون`, { status: 409, code: 'is_service' })
    const reason = transferRefusal({ name, available, qty: wanted.get(id) ?? 0 })
    if (reason) throw new Refusal(reason, { status: 409, code: 'out_of_stock' })
  }
}
