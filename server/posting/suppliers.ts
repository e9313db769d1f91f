import { randomUUID } from 'node:crypto'
import { roundMoney } from '#src/core/rounding.ts'
import { recordActivity } from '../activity.ts'
import type { Db } from '../database/connection.ts'
import { notFound, Refusal } from '../refusal.ts'
import { leavingGoods } from './batches.ts'
import { account, bookingDayOf, postEntry, settle } from './ledger.ts'
import { nextNumber } from './numbers.ts'
import { bookMoney, datesOfPayment, exceedsBalance } from './party-payment.ts'
import { assertLiesThere, placeOf } from './places.ts'
import { moveStock, stockChange } from './stock.ts'
import { tenderMethod } from './tenders.ts'

/** Every posting that changes what a supplier gets locks the supplier before goods and counters. */
export async function lockSupplier(db: Db, id: string): Promise<{ name: string; balance: number }> {
  const supplier = await db.row<{ name: string; balance: number }>`
    select name, balance from suppliers where id = ${id} for no key update`
  if (!supplier) throw new Refusal('المورد غير موجود', { status: 409, code: '23503' })
  return supplier
}

export interface SupplierPayment {
  id: string
  supplierId: string
  userId: string
  amount: number
  method: string
  /** More may be paid than the store owes. */
  isAdvance: boolean
  notes: string | null
  at: string
  /** The day it was paid on, where it is recorded later. */
  date: string | null
}

/** Pays a supplier, what is owed longest first. The same payment again answers the first one. */
export async function paySupplier(db: Db, payment: SupplierPayment): Promise<unknown> {
  const { id, supplierId, userId, at } = payment
  const supplier = await lockSupplier(db, supplierId)
  const before = await paymentReply(db, id)
  if (before) return before
  const amount = (await db.value<number>`select app.money(${payment.amount}::numeric)`) as number
  const dated = await datesOfPayment(db, at, payment.date)
  if (!payment.isAdvance && exceedsBalance(amount, supplier.balance)) {
    throw new Refusal('المبلغ يزيد عن الرصيد المستحق', { status: 409, code: 'more_than_due' })
  }
  const { entry } = await bookMoney(db, {
    sourceType: 'supplier_payment',
    id,
    userId,
    amount: -amount,
    method: tenderMethod(payment.method),
    description: `دفعة إلى ${supplier.name}`,
    date: dated.day,
    at,
    counter: { account: account.payables, partyType: 'supplier', partyId: supplierId },
  })
  await db.rows`
    insert into supplier_payments (id, supplier_id, user_id, amount, payment_method, notes, entry_id, day, created_at)
    values (${id}, ${supplierId}, ${userId}, ${amount}, ${payment.method}, ${payment.notes}, ${entry?.id ?? null}, ${dated.day},
      ${dated.at})`
  await recordActivity(db, {
    action: 'supplier_payment',
    entityType: 'supplier',
    entityId: supplierId,
    details: `${supplier.name}: ${amount}`,
  })
  return { ...(await paymentReply(db, id)), entry_number: entry?.entry_number ?? null }
}

const paymentReply = (db: Db, id: string) => db.row`
  select p.id, p.amount, p.entry_id as journal_entry_id, e.entry_number, s.balance as balance_after
    from supplier_payments p join suppliers s on s.id = p.supplier_id left join journal_entries e on e.id = p.entry_id
   where p.id = ${id}`

/** Names the product that was deleted, or is a service by now, among what may be hundreds of lines. */
export function assertAllKnown(
  lines: readonly { product_id: string; product_name: string }[],
  written: readonly { product_id: string }[],
): void {
  const known = new Set(written.map((line) => line.product_id))
  const missing = lines.find((line) => !known.has(line.product_id))
  if (missing) throw notFound(`الصنف «${missing.product_name}» حُذف أو صار خدمة — أزله من القائمة`)
}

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
  const moved = await moveStock(db, { type: 'supplier_return', sourceId: id, sourceLabel: number }, leaving)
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
