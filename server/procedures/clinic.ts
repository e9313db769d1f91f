import { z } from 'zod'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport, figures, reports } from '../reporting.ts'

/**
 * What each doctor earned in a period. A void or a refund comes off on its own day, at the rate that its sale had brought.
 * Doctors who have sold nothing come with zeros; who was deleted keeps what was sold under their name, and earns nothing on it.
 */
export const doctor_commissions = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
    with sold as (
      select doctor_id, date_trunc('month', day::timestamp) - make_interval(months => slot / 100) as sold_in, max(doctor_name) as doctor_name, sum(invoices) as invoices, sum(gross) as gross, sum(net) as net,
             sum(services_gross) as services_gross, sum(services_net) as services_net
        from doctor_days where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
       group by 1, 2
    ), earned as (
      select s.*, commission_pct, case when commission_scope = 'services'
                                       then case when commission_base = 'gross' then services_gross else services_net end
                                       else case when commission_base = 'gross' then gross else net end end as base_amount
        from sold s left join lateral (
          select commission_pct, commission_base, commission_scope from doctor_terms t
           where t.doctor_id = s.doctor_id and starts_on < s.sold_in + interval '1 month' order by starts_on desc limit 1) t on true
    ), total as (
      select doctor_id, max(doctor_name) as doctor_name, sum(invoices) as invoices, sum(gross) as gross, sum(net) as net,
             sum(services_net) as services, sum(base_amount) as base_amount,
             sum(round(base_amount * commission_pct / 100, app.decimals())) as commission,
             jsonb_agg(distinct commission_pct) filter (where commission_pct is not null) as rates
        from earned group by doctor_id
    )
    select coalesce(d.id, s.doctor_id) as doctor_id, coalesce(d.name, s.doctor_name, '') as doctor_name, d.specialty,
           coalesce(d.commission_pct, 0) as commission_pct, coalesce(d.commission_base, 'net') as commission_base,
           coalesce(d.commission_scope, 'all') as commission_scope, coalesce(s.rates, '[]') as rates,
           coalesce(s.invoices, 0) as invoices, round(coalesce(s.gross, 0), 4) as gross, round(coalesce(s.net, 0), 4) as net,
           round(coalesce(s.services, 0), 4) as services, round(coalesce(s.base_amount, 0), 4) as base_amount,
           coalesce(s.commission, 0) as commission
      from doctors d full join total s on s.doctor_id = d.id
     where d.is_active or s.invoices <> 0 or s.gross <> 0
     order by commission desc, gross desc, doctor_name`
  },
})

/** What today's invoices with a doctor come to, less what was taken back today. */
export const doctors_today = procedure({
  may: figures,
  args: z.object({}),
  run: (db) => db.rows`
    select s.doctor_id, coalesce(d.name, s.doctor_name, '') as doctor_name, s.invoices, s.total
      from (select doctor_id, max(doctor_name) as doctor_name, sum(invoices) as invoices, sum(gross) as total
              from doctor_days where day = app.today() group by doctor_id) s
      left join doctors d on d.id = s.doctor_id
     where s.invoices <> 0 or s.total <> 0 order by s.total desc, doctor_name`,
})

/**
 * The appointments of a period by their status. Revenue is what their invoices came to, whenever they were paid, less what
 * came back of them since.
 */
export const report_appointments = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
    select status, count(*) as total, count(sale_id) as billed,
           -- Two appointments may have been paid by one invoice.
           coalesce(sum(revenue) filter (where is_first), 0) as revenue
      from (select a.status, a.sale_id, row_number() over (partition by a.sale_id order by a.scheduled_at, a.id) = 1 as is_first,
                   case when s.status = 'completed'
                        then s.total - coalesce((select sum(total) from refunds r where r.sale_id = s.id), 0) end as revenue
              from appointments a left join sales s on s.id = a.sale_id
             where a.scheduled_at >= coalesce(app.day_start(${p_from}), '-infinity')
               and a.scheduled_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')) a
     group by status order by total desc, status`
  },
})

declare module './contract.ts' {
  interface Areas {
    clinic: typeof import('./clinic.ts')
  }
}
