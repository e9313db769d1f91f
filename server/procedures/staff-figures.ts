import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { seesPay } from '../access.ts'
import { type Caller, can, isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { procedure } from '../procedure.ts'
import { type MonthPay, monthPay } from '../workforce/month-pay.ts'

const seesStaff = (caller: Caller) =>
  isManager(caller) &&
  (can(caller, 'employees') || can(caller, 'hr_dashboard') || can(caller, 'employee_performance'))

const days = { p_from: z.iso.date().nullish(), p_to: z.iso.date().nullish() }

export const hr_sales_perf = procedure({
  may: seesStaff,
  reads: true,
  args: z.object({}),
  run: (db) => db.rows`
    with sold as (
      select user_id, sum(invoices) filter (where day = today) as today_count, sum(total) filter (where day = today) as today_total,
             sum(invoices) as month_count, sum(total) as month_total
        from (select app.today() as today offset 0) t join seller_days on day between date_trunc('month', today::timestamp)::date and today
       group by user_id
    )
    select m.user_id, coalesce(today_count, 0) as today_count, coalesce(today_total, 0) as today_total,
           coalesce(month_count, 0) as month_count, coalesce(month_total, 0) as month_total,
           (select created_at from sales s where s.user_id = m.user_id and status = 'completed' order by created_at desc limit 1)
             as last_sale_at
      from staff m left join sold on sold.user_id = m.user_id`,
})

export const employee_profile = procedure({
  may: 'admin',
  reads: true,
  args: z.object({ p_user_id: z.guid() }),
  run: (db, { p_user_id }) => db.row`
    select (select coalesce(jsonb_agg(t), '[]') from (
              select invoice_number, total, payment_method, created_at from sales
               where user_id = ${p_user_id} and status = 'completed' order by created_at desc limit 10) t) as recent_sales,
           (select coalesce(jsonb_agg(t), '[]') from (
              select amount, period, created_at from employee_ledger
               where user_id = ${p_user_id} and type = 'salary' order by created_at desc limit 12) t) as salary_log,
           (select coalesce(jsonb_agg(t), '[]') from (
              select action, details, created_at from activity_log
               where user_id = ${p_user_id} order by created_at desc, sequence desc limit 15) t) as activity`,
})

export const hr_dashboard_stats = procedure({
  may: (caller) => isManager(caller) && can(caller, 'hr_dashboard'),
  reads: true,
  args: z.object(days),
  run: async (db, { p_from, p_to }, caller) => {
    const from = p_from ?? null
    const to = p_to ?? null
    const figures = await db.row<{ period: string }>`
      select ${from}::date as "from", ${to}::date as "to",
             to_char(coalesce(${from}::date, app.today()), 'YYYY-MM') as period,
             (select coalesce(jsonb_agg(t), '[]') from (
                select d.user_id, sum(invoices) as cnt, sum(total) as total,
                       (select created_at from sales s
                         where s.user_id = d.user_id and status = 'completed'
                           and created_at < coalesce(app.day_start(${to}::date + 1), 'infinity')
                         order by created_at desc limit 1) as last_at
                  from seller_days d
                 where day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
                 group by d.user_id having sum(invoices) > 0 order by total desc) t) as sales,
             (select count(distinct (user_id, date)) from employee_attendance
               where check_in is not null and date between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity'))
               as attendance_days,
             (select count(*) from staff where is_active and app.presence_under_way(user_id) is not null) as present,
             short.*
        from (select count(*) as shortage_shifts_count, coalesce(sum(shortage), 0) as shortage_total,
                     coalesce(sum(shortage) filter (where ledger_id is null), 0) as shortage_unsettled_total
                from app.cash_differences(${from}, ${to}) where shortage > 0) short`
    if (!figures || !seesPay(caller)) return figures
    return { ...figures, ...(await payOf(db, figures.period)) }
  },
})

/** The whole staff's pay of a month, in the words of the dashboard. */
async function payOf(db: Db, period: string) {
  const staff = await monthPay(db, period)
  const sum = (figure: keyof MonthPay) =>
    round4(staff.reduce((total, pay) => total + (pay[figure] as number), 0))
  return {
    ledger: {
      salary: sum('paid'),
      bonus: sum('bonuses'),
      deduction: sum('deductions'),
      advance: sum('advances'),
    },
    base_salary: sum('base_salary'),
    commission: sum('commission'),
    net_due: sum('due'),
    net_remaining: sum('remaining'),
  }
}

declare module './contract.ts' {
  interface Areas {
    staffFigures: typeof import('./staff-figures.ts')
  }
}
