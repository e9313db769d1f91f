import { z } from 'zod'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { recordActivity } from '../activity.ts'
import { customerPayment, noCustomer, takeCustomerPayment } from '../posting/money/customer-payment.ts'
import { heldDeposit, heldDeposits } from '../posting/money/deposits.ts'
import { movePoints } from '../posting/sale/loyalty.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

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
    p_payment: customerPayment,
    /** Somebody else may have taken the debt meanwhile. What waited on a device has been paid, and does not ask. */
    p_up_to_debt: z.boolean().default(false),
  }),
  run: (db, { p_payment, p_up_to_debt }, caller) =>
    takeCustomerPayment(db, caller, p_payment, { upToDebt: p_up_to_debt }),
})

/** What a customer has left of the deposits for a ticket or a preorder: so much can pay its sale. */
export const deposit_left = procedure({
  may: ['pos', 'repairs'],
  args: z.object({ p_document_id: z.guid() }),
  run: (db, { p_document_id }) => heldDeposit(db, p_document_id),
})

/** The same of many documents at once, by how it was paid; those that hold nothing are left out. */
export const deposits_left = procedure({
  may: ['pos', 'repairs'],
  args: z.object({ p_document_ids: z.array(z.guid()).max(500) }),
  run: (db, { p_document_ids }) => heldDeposits(db, p_document_ids),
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

declare module './contract.ts' {
  interface Areas {
    customers: typeof import('./customers.ts')
  }
}
