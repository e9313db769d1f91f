import {
  type ChequeDirection,
  type ChequeMove,
  type ChequeStatus,
  mayMoveCheque,
} from '#src/domain/accounting/cheque-rules.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { account, assertOpenDay, firstOpenDay, postEntry, reverseEntry, settle } from '../books/ledger.ts'
import { lockDocument } from '../lock-document.ts'

export interface NewCheque {
  /** The dialog's own: the same one again answers what the first press has recorded. */
  id: string
  direction: ChequeDirection
  partyId: string
  number: string
  amount: number
  chequeDate: string
  /** When it changed hands. */
  receivedDate: string | null
  bankAccount: string | null
  bankName: string | null
  notes: string | null
}

/**
 * The debt is settled as soon as the cheque has changed hands; the bank moves only when it pays. In between the amount
 * stands on the account of cheques to come in or to be paid.
 */
export async function recordCheque(db: Db, cheque: NewCheque): Promise<unknown> {
  const { id, direction, partyId, number } = cheque
  await lockDocument(db, id)
  const before = await chequeReply(db, id)
  if (before) return before
  const isIncoming = direction === 'in'
  const party = isIncoming
    ? await db.value<string>`select name from customers where id = ${partyId} for no key update`
    : await db.value<string>`select name from suppliers where id = ${partyId} for no key update`
  if (party === undefined) {
    throw new Refusal(isIncoming ? 'العميل غير موجود' : 'المورد غير موجود', { status: 409, code: '23503' })
  }
  if (cheque.bankAccount) await bankName(db, cheque.bankAccount)
  const { amount, day } = (await db.row<{ amount: number; day: string }>`
    select app.money(${cheque.amount}::numeric) as amount,
           least(coalesce(${cheque.receivedDate}::date, app.today()), app.today()) as day`) as {
    amount: number
    day: string
  }
  if (amount <= 0) throw new Refusal('مبلغ الشيك يجب أن يكون موجباً')
  if (cheque.receivedDate) await assertOpenDay(db, day)
  const lines = isIncoming
    ? [
        { account: account.notesReceivable, debit: amount },
        { account: account.receivables, credit: amount, partyType: 'customer' as const, partyId },
      ]
    : [
        { account: account.payables, debit: amount, partyType: 'supplier' as const, partyId },
        { account: account.notesPayable, credit: amount },
      ]
  const entry = await postEntry(db, {
    sourceType: isIncoming ? 'cheque_received' : 'cheque_issued',
    sourceId: id,
    date: await firstOpenDay(db, day),
    description: isIncoming ? `شيك ${number} من ${party}` : `شيك ${number} إلى ${party}`,
    lines,
  })
  if (entry) await settle(db, entry.id)
  await db.rows`
    insert into cheques (id, cheque_number, direction, party_type, party_id, party_name, bank_name, amount, cheque_date,
      received_date, bank_account_code, status_date, received_entry_id, notes)
    values (${id}, ${number}, ${direction}, ${isIncoming ? 'customer' : 'supplier'}, ${partyId}, ${party}, ${cheque.bankName},
      ${amount}, ${cheque.chequeDate}, ${day}, ${cheque.bankAccount}, ${day}, ${entry?.id ?? null}, ${cheque.notes})`
  return chequeReply(db, id)
}

/** Takes the cheque to the bank. It stays a cheque to come in until the bank has collected it. */
export async function depositCheque(db: Db, id: string, bank: string, date: string | null): Promise<unknown> {
  const cheque = await chequeToMove(db, id, 'deposit')
  const name = await bankName(db, bank)
  const day = (await db.value<string>`
    select least(coalesce(${date}::date, app.today()), app.today())`) as string
  if (day < cheque.received_date) {
    throw new Refusal('تاريخ الإيداع يسبق تاريخ استلام الشيك', { code: 'before_receipt' })
  }
  if (date) await assertOpenDay(db, day)
  // Nothing changes but where it lies: the entry keeps the day on record.
  const entry = await postEntry(db, {
    sourceType: 'cheque_deposited',
    sourceId: id,
    date: await firstOpenDay(db, day),
    description: `إيداع الشيك ${cheque.cheque_number} في ${name}`,
    lines: [
      { account: account.notesReceivable, debit: cheque.amount },
      { account: account.notesReceivable, credit: cheque.amount },
    ],
  })
  await db.rows`
    update cheques set status = 'deposited', status_date = ${day}, bank_account_code = ${bank},
           deposit_entry_id = ${entry?.id ?? null}
     where id = ${id}`
  return chequeReply(db, id)
}

/** The bank has collected a customer's cheque, or paid one of the store's own. */
export async function clearCheque(db: Db, id: string): Promise<unknown> {
  const cheque = await chequeToMove(db, id, 'clear')
  const { amount, cheque_number: number, bank_account_code: bank } = cheque
  if (!bank) throw new Refusal('الشيك بلا حساب بنكي', { status: 409 })
  const isIncoming = cheque.direction === 'in'
  const entry = await postEntry(db, {
    sourceType: 'cheque_cleared',
    sourceId: id,
    date: await firstOpenDay(db),
    journalType: 'bank',
    description: isIncoming ? `تحصيل الشيك ${number}` : `صرف الشيك ${number}`,
    lines: [
      { account: isIncoming ? bank : account.notesPayable, debit: amount },
      { account: isIncoming ? account.notesReceivable : bank, credit: amount },
    ],
  })
  await db.rows`
    update cheques set status = 'cleared', status_date = app.today(), clear_entry_id = ${entry?.id ?? null}
     where id = ${id}`
  return chequeReply(db, id)
}

/** The debt that a received or issued cheque had settled is open again, under the dates that it had. */
export async function undoCheque(
  db: Db,
  id: string,
  move: 'bounce' | 'cancel',
  notes: string | null,
): Promise<unknown> {
  const cheque = await chequeToMove(db, id, move)
  const hasBounced = move === 'bounce'
  const entry = cheque.received_entry_id
    ? await reverseEntry(db, cheque.received_entry_id, {
        sourceType: hasBounced ? 'cheque_bounced' : 'cheque_cancelled',
        sourceId: id,
        date: await firstOpenDay(db),
        description: hasBounced
          ? `ارتداد الشيك ${cheque.cheque_number}`
          : `إلغاء الشيك ${cheque.cheque_number}`,
      })
    : null
  await db.rows`
    update cheques set status = ${hasBounced ? 'bounced' : 'cancelled'}, status_date = app.today(),
           bounce_entry_id = ${hasBounced ? (entry?.id ?? null) : null},
           notes = nullif(concat_ws(' — ', notes, ${notes}::text), '')
     where id = ${id}`
  return chequeReply(db, id)
}

interface StoredCheque {
  cheque_number: string
  direction: ChequeDirection
  status: ChequeStatus
  amount: number
  received_date: string
  bank_account_code: string | null
  received_entry_id: string | null
}

const becameOf: Record<ChequeStatus, string> = {
  pending: 'لم يودع بعد',
  deposited: 'أُودع من قبل',
  cleared: 'دفعه البنك من قبل',
  bounced: 'ارتد من قبل',
  cancelled: 'أُلغي من قبل',
}

/** Whoever presses second waits here, and reads what the first one has done. */
async function chequeToMove(db: Db, id: string, move: ChequeMove): Promise<StoredCheque> {
  const cheque = await db.row<StoredCheque>`
    select cheque_number, direction, status, amount, received_date, bank_account_code, received_entry_id
      from cheques where id = ${id} for update`
  if (!cheque) throw notFound('الشيك غير موجود')
  if (!mayMoveCheque(cheque, move)) {
    throw new Refusal(`لا يمكن ذلك — الشيك ${cheque.cheque_number} ${becameOf[cheque.status]}`, {
      status: 409,
      code: 'cheque_state',
    })
  }
  return cheque
}

/** A cheque never passes through a cash box: what lies there is counted with the drawers. */
async function bankName(db: Db, code: string): Promise<string> {
  const name = await db.value<string>`
    select name from accounts
     where code = ${code} and is_active and account_subtype = 'bank'`
  if (!name) throw new Refusal(`الحساب ${code} ليس حساباً بنكياً نشطاً`, { code: 'no_bank_account' })
  return name
}

const chequeReply = (db: Db, id: string) => db.row`
  select id, cheque_number, direction, party_type, party_id, party_name, bank_name, amount, cheque_date, received_date,
         bank_account_code, status, status_date, received_entry_id, deposit_entry_id, clear_entry_id, bounce_entry_id,
         cost_center_id, notes, created_at
    from cheques where id = ${id}`
