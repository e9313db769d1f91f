import { z } from 'zod'
import { partExpression } from '#src/core/search-filter.ts'
import { amountAboveZero, text } from '../arguments.ts'
import { holds } from '../caller.ts'
import { Conditions } from '../conditions.ts'
import { period } from '../period.ts'
import { account } from '../posting/books/ledger.ts'
import { allocatePayment, releasePayment } from '../posting/money/allocation.ts'
import { heldAdvances } from '../posting/money/party-payment.ts'
import { procedure } from '../procedure.ts'
import { forbidden } from '../refusal.ts'

const partyAccount = z.enum([account.receivables, account.payables])

/** What customers owe, or what is owed to suppliers, the oldest first. Advances are not owed. */
export const open_items = procedure({
  may: ['payments', 'vouchers'],
  args: z.object({ p_account_code: partyAccount, p_party_id: z.guid().nullish() }),
  reads: true,
  run: (db, { p_account_code: code, p_party_id: party }) => db.rows`
    select e.id as entry_id, e.entry_number, e.posting_date as entry_date, e.description, l.party_id, l.party_type,
           (select name from customers where id = l.party_id union all
            select name from suppliers where id = l.party_id) as party_name,
           sum(l.debit + l.credit) as amount, sum(l.amount_residual) as residual, min(l.due_date) as due_date
      from journal_entry_lines l join journal_entries e on e.id = l.entry_id
     where l.account_code = ${code} and l.amount_residual > 0 and (l.debit > 0) = (${code} = ${account.receivables})
       and (${party ?? null}::uuid is null or l.party_id = ${party ?? null})
     group by e.id, e.entry_number, e.posting_date, e.description, l.party_id, l.party_type
     order by e.posting_date, min(l.sequence)`,
})

const whoPays = {
  [account.receivables]: ['customers', 'payments', 'pos'],
  [account.payables]: ['suppliers', 'payments'],
} as const

/** What lies on a party's account for something else: so much more than the balance can be paid. */
export const held_advances = procedure({
  may: Object.values(whoPays).flat(),
  reads: true,
  args: z.object({ p_account_code: partyAccount, p_party_id: z.guid() }),
  run: (db, { p_account_code: code, p_party_id: party }, caller) => {
    if (!holds(caller, whoPays[code])) throw forbidden()
    return heldAdvances(db, code, party)
  },
})

export const payment_allocate = procedure({
  may: 'payments',
  args: z.object({
    p_invoice_entry_id: z.guid(),
    p_account_code: partyAccount,
    p_amount: amountAboveZero,
    p_payment_entry_id: z.guid(),
    p_party_id: z.guid(),
    p_party_type: z.enum(['customer', 'supplier']),
    /** Otherwise an invoice that somebody else has paid meanwhile refuses, and the payment stays settled as it was. */
    p_may_exceed: z.boolean().default(true),
  }),
  run: (db, args) =>
    allocatePayment(db, {
      paymentId: args.p_payment_entry_id,
      invoiceId: args.p_invoice_entry_id,
      accountCode: args.p_account_code,
      partyId: args.p_party_id,
      amount: args.p_amount,
      mayExceed: args.p_may_exceed,
    }),
})

export const payment_deallocate = procedure({
  may: 'payments',
  args: z.object({ p_payment_entry_id: z.guid() }),
  run: (db, { p_payment_entry_id: id }) => releasePayment(db, id),
})

/**
 * What the register's rows of a selection come to. A cheque that bounced or was cancelled stands in the list and has
 * brought nothing.
 */
export const payments_register_totals = procedure({
  may: 'payments_register',
  args: z.object({
    ...period,
    p_kind: z.string().default('all'),
    p_method: text,
    p_party_id: z.guid().nullish(),
    p_search: text,
  }),
  reads: true,
  run: (db, args) => {
    const asked = new Conditions()
    if (args.p_from) asked.add('paid_day >= ?::date', args.p_from)
    if (args.p_to) asked.add('paid_day <= ?::date', args.p_to)
    if (args.p_kind !== 'all') asked.add('kind = ?', args.p_kind)
    if (args.p_method) asked.add('method = ?', args.p_method)
    if (args.p_party_id) asked.add('party_id = ?::uuid', args.p_party_id)
    const part = partExpression(args.p_search ?? '')
    if (part) {
      // As the list searches, so that both have the same rows.
      const expression = asked.value(part)
      asked.add(`(party_name ~* ${expression} or reference ~* ${expression})`)
    }
    return db.query(
      `select direction, kind, method,
              coalesce(sum(amount) filter (where status is null or status not in ('bounced', 'cancelled')), 0) as total
         from payments_register ${asked.where} group by direction, kind, method`,
      asked.values,
    )
  },
})

declare module './contract.ts' {
  interface Areas {
    payments: typeof import('./payments.ts')
  }
}
