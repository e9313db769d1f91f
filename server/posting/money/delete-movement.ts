import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { firstOpenDay, reverseEntry } from '../books/ledger.ts'
import { unbookMoney } from './party-payment.ts'
import { lockPay } from './salary.ts'
import { correctClosedShift } from './shifts.ts'

const kinds: Readonly<Record<string, string>> = {
  salary: 'صرف راتب',
  bonus: 'مكافأة',
  deduction: 'خصم',
  advance: 'سلفة',
}

/** Takes back a movement of somebody's pay with all that it has booked. One that is gone already is no mistake. */
export async function deleteMovement(db: Db, id: string): Promise<void> {
  const known = await db.row<{ user_id: string; shift_id: string | null }>`
    select user_id, shift_id from employee_ledger where id = ${id}`
  if (!known) return
  const name = await lockPay(db, known.user_id)
  // A shortage that somebody forgave stays forgiven, whatever arrives late.
  if (known.shift_id) await db.rows`update shifts set charges_cashier = false where id = ${known.shift_id}`
  const movement = await db.row<{
    type: string
    amount: number
    period: string
    entry_id: string | null
    settled_by: string | null
    settled_entry_id: string | null
  }>`
    select type, amount, period, entry_id, settled_by, settled_entry_id from employee_ledger where id = ${id} for update`
  if (!movement) return
  if (movement.settled_by) {
    throw new Refusal('سُوّيت هذه السلفة ضمن راتب مصروف — احذف صرف الراتب أولاً', {
      status: 409,
      code: 'advance_settled',
    })
  }
  const title = `حذف ${kinds[movement.type]} — ${name}`
  // Bonuses and deductions have moved no money, whatever else may bear their identifier.
  const isPaid = movement.type === 'salary' || movement.type === 'advance'
  const shifts = isPaid ? await unbookMoney(db, id) : []
  const reversal = {
    sourceType: 'reversal',
    sourceId: id,
    description: title,
    date: await firstOpenDay(db),
  }
  for (const entryId of [movement.settled_entry_id, movement.entry_id]) {
    if (entryId) await reverseEntry(db, entryId, reversal)
  }
  await db.rows`update employee_ledger set settled_by = null, settled_entry_id = null where settled_by = ${id}`
  await db.rows`delete from employee_ledger where id = ${id}`
  if (movement.type === 'salary') await db.rows`delete from expenses where id = ${id}`
  for (const shift of shifts) await correctClosedShift(db, shift)
  await recordActivity(db, {
    action: 'pay_deleted',
    entityType: 'pay',
    entityId: known.user_id,
    details: `${title}: ${movement.amount} (${movement.period})`,
  })
}
