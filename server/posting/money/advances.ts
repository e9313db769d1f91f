import { recordActivity } from '../../activity.ts'
import type { Caller } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { monthPay } from '../../workforce/month-pay.ts'
import { account, firstOpenDay, postEntry } from '../books/ledger.ts'
import { bookMoney } from './party-payment.ts'
import { assertSeen, isBooked, lockPay, openAdvances, type SalaryPayment } from './salary.ts'

export interface Advance extends Omit<SalaryPayment, 'periodLabel'> {
  note: string | null
}

/** Money that somebody has of a month's pay beforehand: a debt of theirs until that pay covers it. */
export async function advancePay(db: Db, advance: Advance, caller: Caller): Promise<void> {
  const { id, employeeId, period, method, note } = advance
  const name = await lockPay(db, employeeId)
  const amount = (await db.value<number>`select app.money(${advance.amount}::numeric)`) as number
  if (amount <= 0) throw new Refusal('أدخل مبلغاً صحيحاً', { code: 'amount' })
  if (await isBooked(db, { id, employeeId, amount })) return
  assertSeen((await monthPay(db, period, employeeId))[0], advance)

  const title = `سلفة — ${name}`
  const { entry } = await bookMoney(db, {
    sourceType: 'employee_advance',
    id,
    userId: caller.userId,
    amount: -amount,
    method,
    description: title,
    date: await firstOpenDay(db),
    at: caller.at ?? new Date().toISOString(),
    till: advance.shift_id ? advance : undefined,
    counter: { account: account.employeeAdvances, partyType: 'employee', partyId: employeeId },
  })
  await db.rows`
    insert into employee_ledger (id, user_id, type, amount, period, note, entry_id)
    values (${id}, ${employeeId}, 'advance', ${amount}, ${period}, ${note}, ${entry?.id})`
  await recordActivity(db, {
    action: 'advance_paid',
    entityType: 'pay',
    entityId: employeeId,
    details: `${title}: ${amount}`,
  })
}

/**
 * Once the month is over and no salary is left to cover them, its advances become a cost. Where some pay is still owed they
 * wait for it.
 */
export async function settleAdvances(db: Db, employeeId: string, period: string): Promise<void> {
  const name = await lockPay(db, employeeId)
  const [pay] = await monthPay(db, period, employeeId)
  if (pay && pay.remaining > 0) return
  const employee = { partyType: 'employee', partyId: employeeId } as const
  for (const { id, amount } of await openAdvances(db, employeeId, period)) {
    // Never before the advance itself: one may be given for a month that is over.
    const day = await db.value<string>`
      select greatest((${period} || '-01')::date + interval '1 month' - interval '1 day', e.posting_date)::date
        from employee_ledger l left join journal_entries e on e.id = l.entry_id where l.id = ${id}`
    const entry = await postEntry(db, {
      sourceType: 'employee_advance_settlement',
      sourceId: id,
      date: await firstOpenDay(db, day),
      description: `تسوية سلفة — ${name}`,
      lines: [
        { account: account.salaries, debit: amount, ...employee },
        { account: account.employeeAdvances, credit: amount, ...employee },
      ],
    })
    await db.rows`update employee_ledger set settled_entry_id = ${entry?.id} where id = ${id}`
  }
}
