import { z } from 'zod'
import { recordActivity } from '../../activity.ts'
import { amountAboveZero, clockBehind } from '../../arguments.ts'
import { type Caller, momentOf } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { postingFor } from '../../rights.ts'
import { account } from '../books/ledger.ts'
import { addDeposit, depositDocument, lockDepositDocument } from './deposits.ts'
import { assertAtMost, bookMoney, datesOfPayment, heldAdvances } from './party-payment.ts'
import { tenderMethod } from './tenders.ts'

export const customerPayment = z.object({
  id: z.guid(),
  customer_id: z.guid(),
  amount: amountAboveZero,
  payment_method: z.string().nullish(),
  type: z.enum(['payment', 'deposit']).nullish(),
  notes: z.string().nullish(),
  user_id: z.guid().nullish(),
  shift_id: z.guid().nullish(),
  clock_behind: clockBehind,
  created_at: z.iso.datetime({ offset: true }).optional(),
  /** The day it was paid on, where it is recorded later. */
  payment_date: z.iso.date().nullish(),
  /** The ticket or preorder that a deposit is for. */
  document: depositDocument.nullish(),
})

/** Takes money from a customer, for what they owe or as a deposit. The same payment again answers what the first one did. */
export async function takeCustomerPayment(
  db: Db,
  caller: Caller,
  payment: z.output<typeof customerPayment>,
  { upToDebt = false } = {},
) {
  const userId = await postingFor(db, caller, payment.user_id)
  const before = await paymentReply(db, payment.id)
  if (before) return before
  const document = (payment.type === 'deposit' && payment.document) || null
  await lockDepositDocument(db, document)
  const customer = await db.row<{ name: string; balance: number }>`
    select name, balance from customers where id = ${payment.customer_id} for no key update`
  if (!customer) throw noCustomer()
  if (upToDebt) {
    const open = customer.balance + (await heldAdvances(db, account.receivables, payment.customer_id))
    assertAtMost(payment.amount, open, 'المبلغ أكبر من المديونية — اختر «أمانة» لتسجيل الزائد رصيداً')
  }
  const at = momentOf(caller, payment.created_at)
  const dated = await datesOfPayment(db, at, payment.payment_date ?? null)
  const written = await db.row`
    insert into customer_payments (id, customer_id, user_id, amount, payment_method, type, notes, day, created_at)
    values (${payment.id}, ${payment.customer_id}, ${userId}, app.money(${payment.amount}::numeric),
            ${payment.payment_method || 'cash'}, ${payment.type ?? 'payment'}, ${payment.notes?.trim() || null}, ${dated.day}, ${dated.at})
    on conflict do nothing returning id`
  if (!written) return paymentReply(db, payment.id)
  const amount =
    (await db.value<number>`select amount from customer_payments where id = ${payment.id}`) as number
  const { entry } = await bookMoney(db, {
    sourceType: 'customer_payment',
    id: payment.id,
    userId,
    amount,
    method: tenderMethod(payment.payment_method),
    description: `${payment.type === 'deposit' ? 'دفعة مقدمة من' : 'تحصيل من'} ${customer.name}`,
    date: dated.day,
    at,
    till: payment,
    counter: { account: account.receivables, partyType: 'customer', partyId: payment.customer_id },
    ...(document && { pays: null }),
  })
  await db.query('update customer_payments set entry_id = $2 where id = $1', [payment.id, entry?.id])
  if (document) {
    const { id, customer_id: customerId, payment_method: method } = payment
    await addDeposit(db, { id, customerId, amount, method: method || 'cash', at, document })
  }
  await recordActivity(db, {
    action: 'customer_payment',
    entityType: 'customer',
    entityId: payment.customer_id,
    details: `${customer.name}: ${amount}`,
  })
  return { ...(await paymentReply(db, payment.id)), entry_number: entry?.entry_number ?? null }
}

export const noCustomer = () => new Refusal('العميل غير موجود', { status: 409, code: '23503' })

const paymentReply = (db: Db, id: string) => db.row`
  select p.id, p.amount, p.entry_id as journal_entry_id, e.entry_number, c.balance as balance_after
    from customer_payments p join customers c on c.id = p.customer_id left join journal_entries e on e.id = p.entry_id
   where p.id = ${id}`
