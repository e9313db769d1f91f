/*
 * Shows what staff are owed for a month and pays a salary, both behind the same seesPay check. The
 * reading hands out figures, and the payment takes back what the dialog knew of them, so that
 * paySalary can refuse when they have changed meanwhile.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { seesPay } from '../access.ts'
import { amountAboveZero } from '../arguments.ts'
import { paySalary } from '../posting/money/salary.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'
import { monthPay } from '../workforce/month-pay.ts'

/**
 * Year and month with a leading zero: 2025-03 passes, 2025-3 and 2025-13 do not.
 */
const period = z.string().regex(/^\d{4}-(0[1-9]|1[0-2])$/)

/** What everybody, or one person, is owed for a month. */
export const month_pay = procedure({
  may: seesPay,
  reads: true,
  args: z.object({ p_period: period, p_user_id: z.guid().nullish() }),
  run: (db, { p_period, p_user_id }) => monthPay(db, p_period, p_user_id),
})

export const post_salary_payment = procedure({
  may: seesPay,
  args: z.object({
    p_pay: z.object({
      id: z.guid().nullish(),
      user_id: z.guid(),
      employee_id: z.guid().nullish(),
      amount: amountAboveZero,
      period,
      period_label: z.string().trim().max(60),
      payment_method: z.enum(['cash', 'card']).default('cash'),
      /** What the dialog knew as paid and advanced for the month. */
      seen: z.number().nullish(),
      /** The bonuses that it knew, less the deductions. */
      seen_extras: z.number().nullish(),
      shift_id: z.guid().nullish(),
    }),
  }),
  run: async (db, { p_pay: pay }, caller) => {
    // The employee_id may be left out, but when sent it must name the same person as user_id, who
    // is the one paid.
    if (pay.employee_id && pay.employee_id !== pay.user_id) {
      throw new Refusal('البيانات المرسلة غير صالحة', { code: '22023' })
    }
    // A caller that may retry must send its own id, since without one every call gets a new UUID
    // and counts as another payment.
    await paySalary(
      db,
      {
        id: pay.id ?? randomUUID(),
        employeeId: pay.user_id,
        amount: pay.amount,
        period: pay.period,
        periodLabel: pay.period_label,
        method: pay.payment_method,
        seen: pay.seen,
        seenExtras: pay.seen_extras,
        shift_id: pay.shift_id,
      },
      caller,
    )
    return null
  },
})

declare module './contract.ts' {
  interface Areas {
    salaries: typeof import('./salaries.ts')
  }
}
