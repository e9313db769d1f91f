import { validatePaymentAmount } from '#src/domain/accounting/payment-amount.ts'
import { toleratedMs } from '../../caller.ts'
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
import { correctClosedShift, madeAtTill, shiftFor } from './shifts.ts'
import {
  type MovedTender,
  madeNow,
  moveTenders,
  type TenderMethod,
  type TillShift,
  takeTender,
} from './tenders.ts'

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
  /** What its till says of itself; without that the server has dated the document. */
  till?: TillShift | undefined
  /** The other side of the entry: what the money is for. */
  counter: Omit<EntryLine, 'debit' | 'credit' | 'balances'>
  /** What else the entry moves to or from that account. */
  further?: readonly EntryLine[]
  /** Entries that it pays before the oldest ones. Null: it is kept for what comes, and pays no debt that is there. */
  pays?: readonly string[] | null
}

/** Refuses to pay more than is open, in the words of whoever offers another way. */
export function assertAtMost(amount: number, open: number, tooMuch: string): void {
  const fault = validatePaymentAmount(amount, open, false, String, () => tooMuch)
  if (fault) throw new Refusal(fault, { status: 409, code: 'more_than_due' })
}

/** What lies on a party's account for something else, as a deposit for a repair: it has paid no invoice. */
export const heldAdvances = async (db: Db, accountCode: string, partyId: string): Promise<number> =>
  (await db.value<number>`
    select coalesce(sum(amount_residual), 0) from journal_entry_lines
     where account_code = ${accountCode} and party_id = ${partyId} and amount_residual > 0
       and (credit > 0) = (${accountCode} = ${account.receivables})`) ?? 0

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
  const { sourceType, id, userId, amount, method, at, date, till } = document
  await lockParties(db, [document.counter.partyId])
  const made = till ? madeAtTill(till, at, hasWaited(till, at)) : madeNow
  const shiftId = await shiftFor(db, { userId, at, till, made })
  // What somebody receives who has no drawer at all lies in the cash box, unless a customer has brought it.
  const isDrawers = sourceType === 'customer_payment' || Boolean(till?.shift_id)
  if (shiftId === null && isDrawers && method === 'cash') {
    await recordLooseCash(db, { userId, amount, documentId: id, sourceType })
  }
  const source = { sourceType, sourceId: id, userId, shiftId, till, made, day: date, at }
  const accounts = await takeTender(db, source, [{ method, amount }])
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

/** Older pages don't say so: two clocks never differ by more. */
const hasWaited = ({ clock_behind: behind }: TillShift, at: string) =>
  behind !== undefined || Date.now() - Date.parse(at) > toleratedMs

/**
 * Undoes the money of a deleted document. It leaves the drawer that had it while that shift runs. One that has been counted
 * stays as it was counted: the money comes back into the drawer that the caller has open, or leaves it there, else the cash
 * box. The entry is reversed by the caller, and `correctClosedShift` called for each answered shift.
 */
export async function unbookMoney(db: Db, documentId: string): Promise<string[]> {
  const held = await db.rows<MovedTender>`
    select source_type as "sourceType", source_id as "sourceId", shift_id as "shiftId", method, account_code as account, sum(amount) as amount
      from tenders where source_id = ${documentId} group by 1, 2, 3, 4, 5 having sum(amount) <> 0 order by shift_id`
  const undone: typeof held = []
  for (const money of held) {
    const isCounted =
      money.method === 'cash' && money.shiftId !== null && !(await isRunning(db, money.shiftId))
    undone.push(isCounted ? { ...money, shiftId: await drawerOfCaller(db) } : money)
  }
  await moveTenders(
    db,
    undone.map((money) => ({ ...money, amount: -money.amount })),
  )
  return [...new Set([...undone, ...held].flatMap(({ shiftId }) => shiftId ?? []))]
}

/** Nobody closes it before this transaction has ended. */
const isRunning = async (db: Db, shiftId: string): Promise<boolean> =>
  (await db.row`select id from shifts where id = ${shiftId} and status = 'open' for share`) !== undefined

async function drawerOfCaller(db: Db): Promise<string | null> {
  const present = await db.row<{
    userId: string | null
    at: string
  }>`select app.user_id() as "userId", app.now() as at`
  return present?.userId ? shiftFor(db, { ...present, made: madeNow }) : null
}
