import { z } from 'zod'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { recordActivity } from '../activity.ts'
import { amountAboveZero } from '../arguments.ts'
import { momentOf } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { addDeposit, depositDocument, lockDepositDocument } from '../posting/deposits.ts'
import { account } from '../posting/ledger.ts'
import { movePoints } from '../posting/loyalty.ts'
import { bookMoney, datesOfPayment, exceedsBalance } from '../posting/party-payment.ts'
import { tenderMethod } from '../posting/tenders.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'
import { postingFor } from '../rights.ts'

export const customer_statement = procedure({
  may: 'customers',
  args: z.object({ p_customer_id: z.guid() }),
  run: (db, { p_customer_id }) => db.rows`
    select l.posting_date as entry_date, e.description, l.debit, l.credit, e.entry_number as reference
      from journal_entry_lines l join journal_entries e on e.id = l.entry_id
     where l.account_code = '1103' and l.party_id = ${p_customer_id}
     order by l.posting_date, l.sequence`,
})

export const post_customer_payment = procedure({
  may: ['customers', 'payments', 'pos'],
  args: z.object({
    p_payment: z.object({
      id: z.guid(),
      customer_id: z.guid(),
      amount: amountAboveZero,
      payment_method: z.string().nullish(),
      type: z.enum(['payment', 'deposit']).nullish(),
      notes: z.string().nullish(),
      user_id: z.guid().nullish(),
      created_at: z.iso.datetime({ offset: true }).optional(),
      /** The day it was paid on, where it is recorded later. */
      payment_date: z.iso.date().nullish(),
      /** The ticket or preorder that a deposit is for. */
      document: depositDocument.nullish(),
    }),
    /** Somebody else may have taken the debt meanwhile. What waited on a device has been paid, and does not ask. */
    p_up_to_debt: z.boolean().default(false),
  }),
  run: async (db, { p_payment: payment, p_up_to_debt }, caller) => {
    const userId = await postingFor(db, caller, payment.user_id)
    const before = await paymentReply(db, payment.id)
    if (before) return before
    const document = (payment.type === 'deposit' && payment.document) || null
    await lockDepositDocument(db, document)
    const customer = await db.row<{ name: string; balance: number }>`
      select name, balance from customers where id = ${payment.customer_id} for no key update`
    if (!customer) throw noCustomer()
    if (p_up_to_debt && exceedsBalance(payment.amount, customer.balance)) {
      throw new Refusal('المبلغ أكبر من المديونية — اختر «أمانة» لتسجيل الزائد رصيداً', {
        status: 409,
        code: 'more_than_due',
      })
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
      counter: { account: account.receivables, partyType: 'customer', partyId: payment.customer_id },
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
  },
})

export const loyalty_adjust = procedure({
  may: 'loyalty',
  args: z.object({
    p_customer_id: z.guid(),
    /** Below zero they are taken off. */
    p_points: z.coerce.number().refine((points) => points !== 0),
    p_note: z.string().trim().min(1),
    p_kind: z.literal('adjust').optional(),
  }),
  run: async (db, { p_customer_id, p_points, p_note }) => {
    const customer = await db.row<{ name: string; loyalty_points: number }>`
      select name, loyalty_points from customers where id = ${p_customer_id} for no key update`
    if (!customer) throw noCustomer()
    if (p_points < 0 && customer.loyalty_points + p_points < 0) {
      throw new Refusal(`الخصم يتجاوز الرصيد (${formatQtyCompact(customer.loyalty_points)})`, { status: 409 })
    }
    const balance = await movePoints(db, {
      customerId: p_customer_id,
      kind: 'adjust',
      points: p_points,
      note: p_note,
    })
    await recordActivity(db, {
      action: 'loyalty_adjust',
      entityType: 'customer',
      entityId: p_customer_id,
      details: `${customer.name}: ${p_points} — ${p_note}`,
    })
    return balance
  },
})

export const lead_status_counts = procedure({
  may: 'leads',
  args: z.object({}),
  run: (db) => db.rows`select status, count(*)::int as c from leads group by status`,
})

export const convert_lead = procedure({
  may: 'leads',
  args: z.object({ p_lead_id: z.guid() }),
  run: async (db, { p_lead_id }) => {
    const lead = await db.row<{ converted_customer_id: string | null }>`
      select converted_customer_id from leads where id = ${p_lead_id} for update`
    if (!lead) throw new Refusal('العميل المحتمل غير موجود', { status: 409, code: '23503' })
    if (lead.converted_customer_id) throw new Refusal('محوَّل مسبقاً إلى عميل', { status: 409 })
    const customer = await db.row<{ id: string; name: string }>`
      insert into customers (name, phone, email, notes) select name, phone, email, notes from leads where id = ${p_lead_id}
      returning id, name`
    await db.rows`
      update leads set converted_customer_id = ${customer?.id ?? null}, status = 'won', updated_at = app.now()
       where id = ${p_lead_id}`
    await recordActivity(db, {
      action: 'convert_lead',
      entityType: 'lead',
      entityId: p_lead_id,
      details: customer?.name ?? null,
    })
    return customer
  },
})

const noCustomer = () => new Refusal('العميل غير موجود', { status: 409, code: '23503' })

const paymentReply = (db: Db, id: string) => db.row`
  select p.id, p.amount, p.entry_id as journal_entry_id, e.entry_number, c.balance as balance_after
    from customer_payments p join customers c on c.id = p.customer_id left join journal_entries e on e.id = p.entry_id
   where p.id = ${id}`

declare module './contract.ts' {
  interface Areas {
    customers: typeof import('./customers.ts')
  }
}
