import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'

export interface ShortageCharge {
  amount: number
  /** It was on the cashier's account before. */
  isKnown: boolean
}

/** Takes what is missing in a counted drawer off its cashier's pay, in the month in which the shift was opened. */
export async function chargeShortage(db: Db, shiftId: string, note: string | null): Promise<ShortageCharge> {
  const shift = await db.row<{ user_id: string }>`select user_id from shifts where id = ${shiftId} for update`
  if (!shift) throw notFound('الوردية غير موجودة')
  const known = await chargeOf(db, shiftId)
  if (known !== undefined) return { amount: known, isKnown: true }
  await db.rows`update shifts set charges_cashier = true where id = ${shiftId} and status = 'closed' and difference < -app.small_change() / 2`
  await followShortage(db, shiftId, note)
  const amount = await chargeOf(db, shiftId)
  if (amount === undefined) {
    throw new Refusal('لا يوجد في هذه الوردية عجز يُحمَّل على الموظف', { status: 409, code: 'no_shortage' })
  }
  await recordActivity(db, {
    action: 'shortage_charged',
    entityType: 'pay',
    entityId: shift.user_id,
    details: `تحميل عجز وردية: ${amount}`,
  })
  return { amount, isKnown: false }
}

const chargeOf = (db: Db, shiftId: string) =>
  db.value<number>`select amount from employee_ledger where shift_id = ${shiftId}`

/** Keeps the deduction equal to what is missing: a document that arrives after the closing corrects or removes it. */
export const followShortage = (db: Db, shiftId: string, note: string | null = null) => db.rows`
  with shift as (
    select id, user_id, app.local_date(opened_at) as day,
           case when charges_cashier and difference < -app.small_change() / 2 then app.money(-difference) end as missing
      from shifts where id = ${shiftId}
  ), gone as (
    delete from employee_ledger l using shift
     where l.tenant_id = app.store_id() and l.shift_id = shift.id and missing is null
  )
  insert into employee_ledger (user_id, type, amount, period, note, shift_id)
  select user_id, 'deduction', missing, to_char(day, 'YYYY-MM'),
         coalesce(${note}, 'عجز وردية ' || to_char(day, 'YYYY/MM/DD')), id
    from shift where missing is not null
  on conflict (tenant_id, shift_id) where shift_id is not null do update set amount = excluded.amount`
