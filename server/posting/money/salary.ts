import { extras, moneyOut } from '#src/domain/workforce/pay-sums.ts'
import { recordActivity } from '../../activity.ts'
import type { Caller } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { type MonthPay, monthPay } from '../../workforce/month-pay.ts'
import { account, firstOpenDay } from '../books/ledger.ts'
import { bookMoney } from './party-payment.ts'
import type { TillShift } from './tenders.ts'

export interface SalaryPayment extends TillShift {
  /** Made by the dialog: the same one again pays nothing twice. */
  id: string
  employeeId: string
  amount: number
  /** `YYYY-MM` */
  period: string
  /** The month in words. */
  periodLabel: string
  method: 'cash' | 'card'
  /** `moneyOut` and `extras` of the figures that the dialog showed. */
  seen?: number | null | undefined
  seenExtras?: number | null | undefined
}

/**
 * Locks somebody's pay, so that two people who pay or charge at once come one after the other. Answers their name; whoever
 * moves money refuses with `assertSeen` what was decided on older figures.
 */
export async function lockPay(db: Db, employeeId: string): Promise<string> {
  const name = await db.value<string>`
    select display_name from staff where user_id = ${employeeId} for no key update`
  if (name === undefined) throw notFound('الموظف غير موجود')
  return name
}

export function assertSeen(
  pay: MonthPay | undefined,
  { seen, seenExtras }: Pick<SalaryPayment, 'seen' | 'seenExtras'>,
): void {
  const isOther = (now: number, known: number | null | undefined) =>
    known != null && Math.abs(now - known) >= 0.00005
  const reason = isOther(moneyOut(pay), seen)
    ? 'صُرف لهذا الموظف مبلغ آخر منذ فتحت النافذة — راجع المتبقي ثم أعد المحاولة'
    : isOther(extras(pay), seenExtras) &&
      'سُجّلت لهذا الموظف مكافأة أو خصم منذ فتحت النافذة — راجع المتبقي ثم أعد المحاولة'
  if (reason) throw new Refusal(reason, { status: 409, code: 'pay_changed' })
}

/** Pays a month's salary, or a part of it: its money, its expense, its entry and what it settles of the month's advances. */
export async function paySalary(db: Db, payment: SalaryPayment, caller: Caller): Promise<void> {
  const { id, employeeId, period, periodLabel, method } = payment
  const name = await lockPay(db, employeeId)
  const amount = (await db.value<number>`select app.money(${payment.amount}::numeric)`) as number
  if (amount <= 0) throw new Refusal('أدخل مبلغاً صحيحاً', { code: 'amount' })
  if (await isBooked(db, { ...payment, amount })) return
  const [pay] = await monthPay(db, period, employeeId)
  assertSeen(pay, payment)

  // Advances that took more than the whole pay wait for the month's end.
  const covered = (pay?.due ?? -1) >= 0 ? await openAdvances(db, employeeId, period) : []
  const at = caller.at ?? new Date().toISOString()
  const employee = { partyType: 'employee', partyId: employeeId } as const
  const title = `راتب ${periodLabel} — ${name}`
  const date = await firstOpenDay(db)
  const { entry, shiftId } = await bookMoney(db, {
    sourceType: 'salary',
    id,
    userId: caller.userId,
    amount: -amount,
    method,
    description: title,
    date,
    at,
    till: payment.shift_id ? payment : undefined,
    counter: { account: account.salaries, ...employee },
    further: covered.map((advance) => ({
      account: account.employeeAdvances,
      credit: advance.amount,
      ...employee,
    })),
  })
  await db.rows`
    insert into expenses (id, title, amount, category, payment_method, expense_date, user_id, employee_id, shift_id, entry_id)
    values (${id}, ${title}, ${amount}, 'رواتب', ${method}, ${date}, ${caller.userId}, ${employeeId}, ${shiftId}, ${entry?.id})`
  await db.rows`
    insert into employee_ledger (id, user_id, type, amount, period, note, expense_id, entry_id)
    values (${id}, ${employeeId}, 'salary', ${amount}, ${period}, ${`راتب ${periodLabel}`}, ${id}, ${entry?.id})`
  await db.rows`
    update employee_ledger set settled_by = ${id}, settled_entry_id = ${entry?.id}
     where id = any(${covered.map((advance) => advance.id)}::uuid[])`
  await recordActivity(db, {
    action: 'salary_paid',
    entityType: 'pay',
    entityId: employeeId,
    details: `${title}: ${amount}`,
  })
}

/** Whether this very payment was booked before. With another amount, or deleted since, somebody has to look at it. */
export async function isBooked(
  db: Db,
  { id, employeeId, amount }: Pick<SalaryPayment, 'id' | 'employeeId' | 'amount'>,
): Promise<boolean> {
  const known = await db.row<{ user_id: string | null; amount: number | null }>`
    select l.user_id, l.amount from (select ${id}::uuid as id) asked left join employee_ledger l on l.id = asked.id
     where l.id is not null or exists (select from tenders where source_id = asked.id)`
  if (!known) return false
  if (known.user_id === employeeId && known.amount === amount) return true
  const reason =
    known.amount === null
      ? 'سُجّل هذا الصرف ثم حُذف — راجع المتبقي ثم افتح النافذة من جديد'
      : `سُجّل هذا الصرف من قبل بمبلغ ${known.amount} — راجع المتبقي ثم افتح النافذة من جديد`
  throw new Refusal(reason, { status: 409, code: 'already_paid' })
}

/** What was advanced on a month's pay and is still owed. */
export const openAdvances = (db: Db, employeeId: string, period: string) =>
  db.rows<{ id: string; amount: number }>`
    select id, amount from employee_ledger
     where user_id = ${employeeId} and period = ${period} and type = 'advance' and settled_entry_id is null
     order by created_at, id for update`
