import { type Activity, recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound } from '../../refusal.ts'
import { account, lockParties, settle, unsettle } from '../books/ledger.ts'
import { assertAtMost } from './party-payment.ts'

/** Entries whose money pays what a party owes or is owed; of all others the settlement is no one's choice. */
const payments = [
  'customer_payment',
  'supplier_payment',
  'receipt_voucher',
  'payment_voucher',
  'cheque_received',
  'cheque_issued',
]

interface Payment {
  partyId: string | null
  partyType: 'customer' | 'supplier' | null
  /** Not settled with anything yet. */
  open: number
  /** All that it brought. */
  amount: number
}

export interface Allocation {
  paymentId: string
  invoiceId: string
  accountCode: typeof account.receivables | typeof account.payables
  partyId: string
  /** At most so much of the payment goes to the invoice. */
  amount: number
  /** The invoice may take less than that. */
  mayExceed: boolean
}

/**
 * Settles a payment with one chosen invoice in place of what it was settled with by itself, and answers how much of the
 * invoice that has paid. The rest of the payment stays open, as an advance.
 */
export async function allocatePayment(db: Db, wanted: Allocation): Promise<number> {
  const { paymentId, invoiceId, accountCode, partyId, amount, mayExceed } = wanted
  await lockParties(db, [partyId])
  const payment = await paymentOf(db, paymentId, accountCode)
  if (payment?.partyId !== partyId) throw notFound('الدفعة غير موجودة')
  if (payment.open < Math.min(amount, payment.amount)) await unsettle(db, paymentId)
  const settled = await settle(db, paymentId, { only: invoiceId, upTo: amount })
  if (settled === 0 || !mayExceed) assertAtMost(amount, settled, 'المتبقّي على هذا البند أقل من الدفعة')
  await record(db, 'allocation_created', payment, settled)
  return settled
}

/** Opens again what a payment has paid, and answers how much that was. The payment itself is then an advance. */
export async function releasePayment(db: Db, paymentId: string): Promise<number> {
  const party = await paymentOf(db, paymentId)
  if (!party) throw notFound('الدفعة غير موجودة')
  await lockParties(db, [party.partyId])
  const payment = (await paymentOf(db, paymentId)) ?? party
  const released = payment.amount - payment.open
  if (released === 0) return 0
  await unsettle(db, paymentId)
  await record(db, 'allocation_removed', payment, released)
  return released
}

/** A voucher that was cancelled and a cheque that bounced are none any more. */
const paymentOf = (db: Db, entryId: string, accountCode: string | null = null) => db.row<Payment & object>`
  select l.party_id as "partyId", l.party_type as "partyType", sum(l.amount_residual) as open, sum(l.debit + l.credit) as amount
    from journal_entries e join journal_entry_lines l on l.entry_id = e.id
   where e.id = ${entryId} and e.source_type = any(${payments}::text[])
     and l.account_code in (${account.receivables}, ${account.payables})
     and (${accountCode}::text is null or l.account_code = ${accountCode})
     and not exists (select from journal_entries r where r.reversal_of = e.id)
   group by l.party_id, l.party_type`

async function record(db: Db, action: Activity['action'], { partyId, partyType }: Payment, amount: number) {
  const name = await db.value<string>`
    select coalesce((select name from customers where id = ${partyId}), (select name from suppliers where id = ${partyId}))`
  await recordActivity(db, {
    action,
    entityType: partyType,
    entityId: partyId,
    details: `${name ?? '—'}: ${amount}`,
  })
}
