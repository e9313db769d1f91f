import { round4 } from '#src/core/rounding.ts'
import type { Db } from '../database/connection.ts'

/*
 * The one place that works out what somebody is owed for a month. Only who `seesPay` hears of it, and lines of the activity
 * log about pay have the entity type `pay`. Money for staff is paid by `salary.ts` and `advances.ts` in
 * `server/posting/money/`, and taken back by `delete-movement.ts` there alone, with its expense, its entry and what it settled.
 * A shift with `charges_cashier` keeps its deduction equal to what its drawer lacks.
 */

/** What somebody is owed for one month: payroll, salary dialogs, the dashboard and the audit all show these figures. */
export interface MonthPay {
  user_id: string
  /** `YYYY-MM` */
  period: string
  /** Whether they worked here on any day of the month. */
  is_employed: boolean
  /** The salary of the whole month, or of the days until they left. */
  base_salary: number
  /** In percent, as it stood on the month's last day or stands today. */
  commission_rate: number
  /** What they sold, as the sales report counts it: without VAT, less what came back. */
  net_sales: number
  commission: number
  bonuses: number
  deductions: number
  advances: number
  /** Zero, or below it what the months before were paid too much. */
  carried: number
  paid: number
  /** All of the above but what was paid. */
  due: number
  remaining: number
}

type MonthFigures = Omit<MonthPay, 'carried' | 'due' | 'remaining'>

/** Of everybody who worked here in the month or has figures in it; of one person when they are named. */
export async function monthPay(db: Db, period: string, userId: string | null = null): Promise<MonthPay[]> {
  const people = Map.groupBy(await monthFigures(db, period, userId), (month) => month.user_id)
  return [...people.values()].flatMap((months) => {
    const pay = carriedOn(months).at(-1)
    return pay && (pay.is_employed || pay.due !== 0 || pay.paid !== 0 || pay.advances !== 0) ? [pay] : []
  })
}

/** One person's months in a row: what one ends with below zero is taken off the next one's pay. */
export function carriedOn(months: readonly MonthFigures[]): MonthPay[] {
  let carried = 0
  return months.map((month) => {
    const due = round4(
      month.base_salary + month.commission + month.bonuses - month.deductions - month.advances + carried,
    )
    const remaining = round4(due - month.paid)
    const pay = { ...month, carried, due, remaining }
    carried = Math.min(0, remaining)
    return pay
  })
}

/** Every month of each person from their first one to this, in order. */
const monthFigures = (db: Db, period: string, userId: string | null) =>
  db.rows<MonthFigures>`
    with asked as (select (${period} || '-01')::date as wanted, ${userId}::uuid as person),
    terms as (
      select user_id, starts_on, salary, commission_rate, is_active,
             lead(starts_on) over (partition by user_id order by starts_on) as until
        from asked cross join staff_terms where person is null or user_id = person
    ), moved as (
      select user_id, period, coalesce(sum(amount) filter (where type = 'bonus'), 0) as bonuses,
             coalesce(sum(amount) filter (where type = 'deduction'), 0) as deductions,
             coalesce(sum(amount) filter (where type = 'advance'), 0) as advances,
             coalesce(sum(amount) filter (where type = 'salary'), 0) as paid
        from asked cross join employee_ledger l
       where l.period <= ${period} and (person is null or user_id = person)
       group by 1, 2
    ), months as (
      select user_id, n::date as first, (n + interval '1 month')::date - 1 as last, to_char(n, 'YYYY-MM') as period
        from (select user_id, min(starts_on) as joined, (select min(period) from moved m where m.user_id = t.user_id) as moved
                from terms t group by user_id) p
       cross join asked
       cross join generate_series(least(date_trunc('month', joined::timestamp), (p.moved || '-01')::timestamp), wanted::timestamp,
                                  interval '1 month') n
    ), sold as materialized (
      select user_id, month, net from asked cross join app.net_sales_by_month((select max(last) from months))
       where person is null or user_id = person
    )
    select m.user_id, m.period, employed.days > 0 as is_employed,
           app.money(coalesce(t.salary, 0) * employed.days / (m.last - m.first + 1)) as base_salary,
           coalesce(t.commission_rate, 0) as commission_rate, coalesce(s.net, 0) as net_sales,
           app.money(coalesce(s.net * t.commission_rate / 100, 0)) as commission,
           coalesce(l.bonuses, 0) as bonuses, coalesce(l.deductions, 0) as deductions, coalesce(l.advances, 0) as advances,
           coalesce(l.paid, 0) as paid
      from months m
      left join sold s on s.user_id = m.user_id and s.month = m.first
      left join moved l on l.user_id = m.user_id and l.period = m.period
      left join lateral (
        select salary, commission_rate from terms
         where user_id = m.user_id and starts_on <= least(m.last, app.today()) order by starts_on desc limit 1) t on true
     cross join lateral (
       -- Who joins within a month has the whole of it; of who leaves, the days count.
       select case when min(starts_on) > m.last then 0
                   else m.last - m.first + 1 - coalesce(sum(least(until, m.last + 1) - greatest(starts_on, m.first))
                     filter (where not is_active and starts_on <= m.last and (until is null or until > m.first)), 0) end as days
         from terms where user_id = m.user_id) employed
     order by m.user_id, m.first`
