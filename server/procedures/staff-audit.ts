import { z } from 'zod'
import { businessTypeById } from '#src/access/business-types.ts'
import { round4 } from '#src/core/rounding.ts'
import { allows, managersWith, people, seesPay } from '../access.ts'
import type { Caller } from '../caller.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport } from '../reporting.ts'
import { type MonthPay, monthPay } from '../workforce/month-pay.ts'
import { type StaffWork, spanOf, staffTasks, staffWork } from '../workforce/staff-work.ts'

const seesWork = managersWith('employee_performance')
/** Payroll stands on the audit too. */
const seesAudit = (caller: Caller) => seesWork(caller) || seesPay(caller)

/** Everybody's sales, drawers, attendance and work in a period, and the pay of the month in which it begins. */
export const hr_comprehensive_audit = procedure({
  may: seesAudit,
  reads: true,
  args: z.object(period),
  run: async (db, { p_from, p_to }, caller) => {
    await beginReport(db)
    const store = await db.row<{
      from: string
      to: string
      period: string
      business_type: string
      country: string
      auto_deduct_shortage: boolean
    }>`
      select coalesce(${p_from}::date, app.local_date(created_at)) as "from", coalesce(${p_to}::date, app.today()) as "to",
             to_char(coalesce(${p_from}::date, app.today()), 'YYYY-MM') as period, business_type, country,
             coalesce(app.setting('hr_auto_deduct_shortage') = '1', false) as auto_deduct_shortage
        from stores where id = app.store_id()`
    if (!store) return null
    const span = await spanOf(db, p_from, p_to)
    const [work, tasks, months] = await Promise.all([
      staffWork(db, span),
      staffTasks(db, span),
      monthPay(db, store.period),
    ])
    const payOf = new Map(months.map((pay) => [pay.user_id, pay]))
    const tasksOf = new Map(tasks.map((row) => [row.user_id, row.tasks]))
    const employees = work
      .filter((person) => person.is_active || payOf.has(person.user_id) || hasWorked(person))
      .map((person) => {
        const pay = payOf.get(person.user_id)
        return {
          ...person,
          email: allows(caller, people) ? person.email : null,
          commission_rate: pay?.commission_rate ?? 0,
          commission_earned: pay?.commission ?? 0,
          vertical: tasksOf.get(person.user_id) ?? {},
          ...(seesPay(caller) && payFigures(pay)),
        }
      })
    return {
      ...store,
      vertical_group: verticalOf(store.business_type),
      totals: totalsOf(employees),
      employees,
    }
  },
})

const hasWorked = ({ sales_count, net_sales, shift_count, attendance_days }: StaffWork) =>
  sales_count > 0 || net_sales !== 0 || shift_count > 0 || attendance_days > 0

const payFigures = (pay: MonthPay | undefined) => ({
  /** Worked here in the month, or something of it is still open. */
  is_on_payroll: pay !== undefined,
  base_salary: pay?.base_salary ?? 0,
  bonuses: pay?.bonuses ?? 0,
  deductions: pay?.deductions ?? 0,
  advances: pay?.advances ?? 0,
  carried: pay?.carried ?? 0,
  paid_salary: pay?.paid ?? 0,
  net_due: pay?.due ?? 0,
  net_remaining: pay?.remaining ?? 0,
})

type Audited = StaffWork & { commission_earned: number } & Partial<ReturnType<typeof payFigures>>

function totalsOf(employees: readonly Audited[]) {
  const sum = (figure: keyof Audited) =>
    round4(employees.reduce((total, person) => total + Number(person[figure] ?? 0), 0))
  return {
    staff_count: employees.length,
    sales_count: sum('sales_count'),
    sales_total: sum('sales_total'),
    refund_total: sum('refund_total'),
    net_sales: sum('net_sales'),
    commission_total: sum('commission_earned'),
    shortage_shifts_count: sum('shortage_shifts_count'),
    shortage_total: sum('shortage_total'),
    shortage_settled_total: sum('shortage_settled_total'),
    shortage_unsettled_total: sum('shortage_unsettled_total'),
    surplus_total: sum('surplus_total'),
    attendance_hours: round4(sum('attendance_minutes') / 60),
    base_salary_total: sum('base_salary'),
    bonuses_total: sum('bonuses'),
    deductions_total: sum('deductions'),
    advances_total: sum('advances'),
    paid_salary_total: sum('paid_salary'),
    net_due_total: sum('net_due'),
    net_remaining_total: sum('net_remaining'),
  }
}

const verticals: Readonly<Record<string, string>> = {
  pharmacy: 'medical',
  electronics: 'workshop_serial',
  spare_parts: 'workshop_serial',
  jewelry_gifts: 'workshop_serial',
  wholesale: 'wholesale_trade',
  building_materials: 'wholesale_trade',
}

/** Which work beside selling matters in a business of this type. */
function verticalOf(businessType: string): string {
  const group = businessTypeById(businessType)?.group
  return verticals[businessType] ?? (group === 'food' || group === 'medical' ? group : 'retail')
}

export const report_employee_performance = procedure({
  may: seesWork,
  reads: true,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    const today = await beginReport(db)
    const rates = new Map(
      (await monthPay(db, (p_from ?? today).slice(0, 7))).map((pay) => [pay.user_id, pay.commission_rate]),
    )
    return (await staffWork(db, await spanOf(db, p_from, p_to))).map((person) => ({
      user_id: person.user_id,
      name: person.name,
      role: person.role,
      sales_count: person.sales_count,
      sales_total: person.sales_total,
      discount_total: person.discount_total,
      cash_total: person.cash_total,
      card_total: person.card_total,
      credit_total: person.credit_total,
      biggest_sale: person.biggest_sale,
      last_sale_at: person.last_sale_at,
      refund_count: person.refund_count,
      refund_total: person.refund_total,
      expense_total: person.expense_total,
      void_count: person.void_count,
      shift_count: person.shift_count,
      shift_hours: person.shift_hours,
      commission_rate: rates.get(person.user_id) ?? null,
    }))
  },
})

const ofOne = z.object({ p_user_id: z.guid(), ...period })

export const report_employee_top_products = procedure({
  may: seesWork,
  reads: true,
  args: ofOne,
  run: async (db, { p_user_id, p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
      select min(i.product_name) as pn, sum(i.quantity) as qty, sum(i.total) as t
        from sales s cross join lateral (select product_id, product_name, quantity, total from sale_items where sale_id = s.id offset 0) i
       where s.day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity') and s.status = 'completed'
         and s.user_id = ${p_user_id}
       group by coalesce(i.product_id::text, i.product_name) order by t desc, pn limit 10`
  },
})

export const report_employee_hourly = procedure({
  may: seesWork,
  reads: true,
  args: ofOne,
  run: async (db, { p_user_id, p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
      select to_char(created_at at time zone (select app.time_zone()), 'HH24') as h, count(*) as cnt from sales
       where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity') and status = 'completed'
         and user_id = ${p_user_id}
       group by h order by h`
  },
})

declare module './contract.ts' {
  interface Areas {
    staffAudit: typeof import('./staff-audit.ts')
  }
}
