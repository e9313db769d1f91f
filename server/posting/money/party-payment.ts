import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import {
  account,
  bookingDayOf,
  type EntryLine,
  firstOpenDay,
  lockParties,
  type PostedEntry,
  postEntry,
  settle,
} from '../books/ledger.ts'
import { recordLooseCash } from './loose-cash.ts'
import { correctClosedShift, shiftFor } from './shifts.ts'
import { type TenderMethod, takeTender } from './tenders.ts'

/** Money that comes in from somebody or goes out to somebody, with its entry and what it settles. */
export interface MoneyDocument {
  sourceType:
    | 'customer_payment'
    | 'supplier_payment'
    | 'receipt_voucher'
    | 'payment_voucher'
    | 'expense'
    | 'salary'
    | 'employee_advance'
  id: string
  userId: string
  /** Above zero the money comes in. */
  amount: number
  method: TenderMethod
  description: string
  date: string
  at: string
  /** The other side of the entry: what the money is for. */
  counter: Omit<EntryLine, 'debit' | 'credit' | 'balances'>
  /** What else the entry moves to or from that account. */
  further?: readonly EntryLine[]
  /** Entries that it pays before the oldest ones. Null: it is kept for what comes, and pays no debt that is there. */
  pays?: readonly string[] | null
}

/** Half a cent is forgiven: a balance may hold fractions that no money has. */
export const exceedsBalance = (amount: number, balance: number): boolean => amount > balance + 0.005

/**
 * The day that the books give a payment, and the moment that lists show with it. Somebody may have `chosen` an earlier day;
 * the money still counts in the drawer that is open as it is recorded.
 */
export async function datesOfPayment(
  db: Db,
  recorded: string,
  chosen: string | null,
): Promise<{ day: string; at: string }> {
  const noon = await db.value<string>`
    select app.day_start(${chosen}::date) + interval '12 hours' where ${chosen}::date < app.local_date(${recorded})`
  if (!noon || !chosen) return { day: await bookingDayOf(db, recorded), at: recorded }
  return { day: await firstOpenDay(db, chosen), at: noon }
}

export interface BookedMoney {
  entry: PostedEntry | null
  moneyAccount: string
  shiftId: string | null
}

export async function bookMoney(db: Db, document: MoneyDocument): Promise<BookedMoney> {
  const { sourceType, id, userId, amount, method, at, date } = document
  await lockParties(db, [document.counter.partyId])
  const shiftId = await shiftFor(db, { shiftId: null, userId, at })
  if (shiftId === null && sourceType === 'customer_payment' && method === 'cash') {
    await recordLooseCash(db, { userId, amount, documentId: id })
  }
  const accounts = await takeTender(db, { sourceType, sourceId: id, userId, shiftId, day: date, at }, [
    { method, amount },
  ])
  const moneyAccount = accounts.get(method) ?? account.cash
  // Its entry would say nothing, while the money leaves the drawer.
  if (document.counter.account === moneyAccount) {
    throw new Refusal('الحساب المقابل هو حساب النقد نفسه — اختر حساباً آخر', { code: 'same_account' })
  }
  const entry = await postEntry(db, {
    sourceType,
    sourceId: id,
    userId,
    date,
    description: document.description,
    journalType: moneyAccount === account.cash ? 'cash' : 'bank',
    lines: [
      { account: moneyAccount, debit: amount },
      ...(document.further ?? []),
      { ...document.counter, balances: true },
    ],
  })
  if (entry && document.pays !== null) await settle(db, entry.id, { first: document.pays ?? [] })
  await correctClosedShift(db, shiftId)
  return { entry, moneyAccount, shiftId }
}

/**
 * Takes the money of a deleted document back out of the shift that had it, also when that shift has been counted since: it
 * never held this money. The entry is reversed by the caller, and `correctClosedShift` called for each answered shift.
 */
export async function unbookMoney(db: Db, documentId: string): Promise<string[]> {
  // So long as this runs, nobody closes the drawer with the money still in it.
  await db.rows`
    select id from shifts where id in (select shift_id from tenders where source_id = ${documentId}) order by id for share`
  const taken = await db.rows<{ shift_id: string | null }>`
    insert into tenders (source_type, source_id, shift_id, user_id, day, created_at, method, account_code, amount)
    select source_type, source_id, shift_id, app.user_id(), app.today(), app.now(), method, account_code, -sum(amount)
      from tenders where source_id = ${documentId}
     group by source_type, source_id, shift_id, method, account_code having sum(amount) <> 0
    returning shift_id`
  return [...new Set(taken.flatMap(({ shift_id }) => shift_id ?? []))]
}
