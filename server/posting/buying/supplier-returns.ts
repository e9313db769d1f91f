import { randomUUID } from 'node:crypto'
import { roundMoney } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { account, bookingDayOf, postEntry, settle } from '../books/ledger.ts'
import { nextNumber } from '../books/numbers.ts'
import { leavingGoods } from '../goods/batches.ts'
import { assertLiesThere, placeOf } from '../goods/places.ts'
import { moveStock, stockChange } from '../goods/stock.ts'
import { assertAllKnown, lockSupplier } from '../money/pay-supplier.ts'

export interface SupplierReturn {
  supplierId: string
  notes: string | null
  /** Inside the prices. */
  tax: number
  at: string
  items: readonly { product_id: string; product_name: string; quantity: number; unit_price: number }[]
}

/** Sends goods back: they leave at the price that the supplier gives for them. */
export async function returnToSupplier(
  db: Db,
  { supplierId, notes, at, ...request }: SupplierReturn,
): Promise<{ id: string; total: number }> {
  const supplier = await lockSupplier(db, supplierId)
  const decimals = (await db.value<number>`select app.decimals()`) ?? 2
  const goods = request.items.reduce((sum, item) => sum + item.quantity * item.unit_price, 0)
  const total = roundMoney(goods, decimals)
  const tax = roundMoney(request.tax, decimals)
  if (tax > total) throw new Refusal('الضريبة أكبر من إجمالي المرتجع', { code: 'tax_too_high' })

  const branchId = await placeOf(db, null)
  const lines = request.items.map((item) => ({ ...item, id: randomUUID() }))
  await assertLiesThere(
    db,
    branchId,
    lines.map(({ product_id: productId, quantity }) => ({ productId, quantity })),
  )
  const leaving = await leavingGoods(
    db,
    branchId,
    lines.map((line) => ({
      productId: line.product_id,
      quantity: line.quantity,
      lineId: line.id,
      unitCost: goods > 0 ? (line.unit_price * (total - tax)) / goods : 0,
    })),
  )
  const id = randomUUID()
  const day = await bookingDayOf(db, at)
  const number = await nextNumber(db, 'supplier_return', 'SR')
  const written = await db.rows<{ product_id: string }>`
    with header as (
      insert into supplier_returns (id, return_number, supplier_id, branch_id, total, tax_amount, notes, day, created_at)
      values (${id}, ${number}, ${supplierId}, ${branchId}, ${total}, ${tax}, ${notes}, ${day}, ${at})
    ), goods as (
      select l.* from jsonb_to_recordset(${JSON.stringify(lines)}::jsonb)
          as l (id uuid, product_id uuid, product_name text, quantity numeric, unit_price numeric)
        join products p on p.id = l.product_id and not p.is_service
    ), adjustments as (
      insert into stock_adjustments (product_id, branch_id, type, quantity, reason, created_at)
      select product_id, ${branchId}, 'supplier_return', quantity, ${`مرتجع مورد ${number}`}, ${at} from goods
    )
    insert into supplier_return_items (id, return_id, product_id, product_name, quantity, unit_price, total)
    select id, ${id}, product_id, product_name, quantity, unit_price, app.money(quantity * unit_price) from goods
    returning product_id`
  assertAllKnown(lines, written)
  const moved = await moveStock(
    db,
    { type: 'supplier_return', sourceId: id, sourceLabel: number, day },
    leaving,
  )
  const document = { sourceId: id, date: day }
  const entry = await postEntry(db, {
    ...document,
    sourceType: 'supplier_return',
    description: `مرتجع ${number} إلى ${supplier.name}`,
    lines: [
      { account: account.payables, debit: total, partyType: 'supplier', partyId: supplierId },
      { account: account.vatInput, credit: tax },
      { account: account.inventory, credit: -stockChange(moved) },
      // The supplier gives another price for them than they had cost.
      { account: account.cogs, balances: true },
    ],
  })
  if (entry) await settle(db, entry.id)
  return { id, total }
}
