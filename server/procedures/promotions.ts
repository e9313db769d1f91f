/*
 * Sums the stored daily figures of promotions into one row: a list of rules, the totals and the
 * number of promotions active today. The period limits the list and the totals, but not the active
 * count. A rule whose promotion is gone stays in the list under the name kept with its days.
 */
import { z } from 'zod'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport, reports } from '../reporting.ts'

/** What promotions gave in a period. What came back or was voided counts against them, on its own day. */
export const report_promotions = procedure({
  may: reports,
  args: z.object(period),
  // A missing bound leaves the period open on that side. Rules whose applications and discount
  // both come to zero are dropped from the list.
  run: async (db, { p_from, p_to }) => {
    // Needed for the active count, whose first and last days both still count as active.
    const today = await beginReport(db)
    return db.row`
    with given as (
      select rule_id, max(name) as name, sum(invoices) as invoices, sum(applications) as applications, sum(discount) as discount,
             sum(quantity) as qty, sum(revenue) as revenue
        from promotion_days where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
       group by rule_id
    )
    select (select coalesce(jsonb_agg(r), '[]') from (
              select rule_id, coalesce(p.name, g.name) as name, p.discount_type as kind, p.is_active, applications, discount, qty,
                     revenue
                from given g left join promotions p on p.id::text = g.rule_id
               where applications <> 0 or discount <> 0 order by discount desc, name) r) as rules,
           (select coalesce(sum(discount), 0) from given) as total_discount,
           (select coalesce(sum(invoices), 0) from given) as sales_with_promotions,
           (select count(*) from promotions
             where is_active and (start_date = '' or start_date <= ${today}) and (end_date = '' or end_date >= ${today})
           ) as active_promotions`
  },
})

declare module './contract.ts' {
  interface Areas {
    promotions: typeof import('./promotions.ts')
  }
}
