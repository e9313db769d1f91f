/*
 * Lets staff who may see pay read the employees' ledger, pay an advance, delete a movement, charge
 * a shift's shortage and switch automatic charging on or off. Advances, deletions and shortages go
 * to the posting functions with the same db, while the ledger query and the setting are written
 * here in SQL. The declaration at the end makes the procedures' types known to the contract.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { seesPay } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { amountAboveZero, text } from '../arguments.ts'
import { period } from '../period.ts'
import { advancePay } from '../posting/money/advances.ts'
import { deleteMovement } from '../posting/money/delete-movement.ts'
import { chargeShortage } from '../posting/money/shortages.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

/**
 * The month needs both digits because hr_ledger compares periods as text: 2024-09 sorts before
 * 2024-10, but 2024-9 would sort after it. 2024-00 and 2024-13 are refused.
 */
const month = z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/)

/** The movements of every month that the days touch, on whatever day each was made. */
export const hr_ledger = procedure({
  may: seesPay,
  reads: true,
  args: z.object({ ...period, p_period: month.nullish() }),
  // A filter whose argument is null lets every row through. The days are cut to their months
  // first, so 2024-03-20 to 2024-04-02 gives the whole of 2024-03 and 2024-04. The id settles the
  // order of movements made at one moment.
  run: (db, { p_from, p_to, p_period = null }) => db.rows`
    select l.id, l.user_id, u.display_name, type, amount, period, note, shift_id, l.created_by, l.created_at
      from employee_ledger l join staff u on u.user_id = l.user_id
     where (${p_from}::date is null or period >= to_char(${p_from}::date, 'YYYY-MM'))
       and (${p_to}::date is null or period <= to_char(${p_to}::date, 'YYYY-MM'))
       and (${p_period}::text is null or period = ${p_period})
     order by l.created_at desc, l.id`,
})

export const post_employee_advance = procedure({
  may: seesPay,
  args: z.object({
    p_ledger: z.object({
      /** Made by the dialog: the same one again pays nothing twice. */
      id: z.guid().nullish(),
      user_id: z.guid(),
      employee_id: z.guid().nullish(),
      amount: amountAboveZero,
      period: month,
      note: text,
      payment_method: z.enum(['cash', 'card']).default('cash'),
      /** What the dialog knew as paid and advanced for the month. */
      seen: z.number().nullish(),
      shift_id: z.guid().nullish(),
    }),
  }),
  run: async (db, { p_ledger: advance }, caller) => {
    // The advance goes to user_id, and employee_id may only repeat it. A request that names two
    // people is refused before advancePay is called.
    if (advance.employee_id && advance.employee_id !== advance.user_id) {
      throw new Refusal('البيانات المرسلة غير صالحة', { code: '22023' })
    }
    await advancePay(
      db,
      {
        id: advance.id ?? randomUUID(),
        employeeId: advance.user_id,
        amount: advance.amount,
        period: advance.period,
        note: advance.note,
        method: advance.payment_method,
        seen: advance.seen,
        shift_id: advance.shift_id,
      },
      caller,
    )
    return null
  },
})

export const delete_employee_ledger = procedure({
  may: seesPay,
  args: z.object({ p_id: z.guid() }),
  run: async (db, { p_id }) => {
    await deleteMovement(db, p_id)
    return null
  },
})

export const charge_shift_shortage = procedure({
  may: seesPay,
  args: z.object({ p_shift_id: z.guid(), p_note: text }),
  run: async (db, { p_shift_id, p_note }) => {
    const { amount, isKnown } = await chargeShortage(db, p_shift_id, p_note)
    return { ok: true, shift_id: p_shift_id, amount, already_charged: isKnown }
  },
})

/** Whether shifts that are closed from now on charge their cashier for what is missing. */
export const set_hr_auto_deduct_shortage = procedure({
  may: seesPay,
  args: z.object({ p_enabled: z.boolean() }),
  run: async (db, { p_enabled }) => {
    // The update skips a row that already holds this value, so returning gives nothing and no
    // activity is recorded for a switch that didn't move. A first insert does count as a change.
    const changed = await db.rows`
      insert into settings (key, value) values ('hr_auto_deduct_shortage', ${p_enabled ? '1' : '0'})
      on conflict (tenant_id, key) do update set value = excluded.value where settings.value <> excluded.value
      returning key`
    if (changed.length > 0) {
      await recordActivity(db, {
        action: 'settings_updated',
        entityType: 'settings',
        details: `خصم عجز الصندوق تلقائياً: ${p_enabled ? 'نعم' : 'لا'}`,
      })
    }
    return { ok: true, auto_deduct_shortage: p_enabled }
  },
})

declare module './contract.ts' {
  interface Areas {
    payroll: typeof import('./payroll.ts')
  }
}
