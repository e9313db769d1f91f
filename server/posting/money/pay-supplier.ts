import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { account } from '../books/ledger.ts'
import { assertAtMost, bookMoney, datesOfPayment, heldAdvances } from './party-payment.ts'
import { type TillShift, tenderMethod } from './tenders.ts'

/** Every posting that changes what a supplier gets locks the supplier before goods and counters. */
export async function lockSupplier(db: Db, id: string): Promise<{ name: string; balance: number }> {
  const supplier = await db.row<{ name: string; balance: number }>`
    select name, balance from suppliers where id = ${id} for no key update`
  if (!supplier) throw new Refusal('المورد غير موجود', { status: 409, code: '23503' })
  return supplier
}

export interface SupplierPayment extends TillShift {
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
  if (!payment.isAdvance) {
    const open = supplier.balance + (await heldAdvances(db, account.payables, supplierId))
    assertAtMost(amount, open, 'المبلغ يزيد عن الرصيد المستحق')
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
    till: payment,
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
