/*
 * Counts delivery notes by status, once for the whole store and once for a period. Both procedures
 * answer with a single row, and the report adds the average delivery time and a list of drivers
 * inside that row.
 */
import { z } from 'zod'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport, reports } from '../reporting.ts'

/** How many notes there are in each state, whatever a list is filtered by. */
export const delivery_counts = procedure({
  may: 'delivery_notes',
  args: z.object({}),
  // Without a grouping the query gives one row even when there are no notes, with zeros in it.
  run: (db) => db.row`
    select count(*) as total, count(*) filter (where status = 'pending') as pending,
           count(*) filter (where status = 'delivered') as delivered,
           count(*) filter (where status = 'cancelled') as cancelled
      from delivery_notes`,
})

/** Notes count by the day on which they were written. */
export const report_deliveries = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    // The period includes the whole of p_to, since it ends where the next day starts. Hours are
    // averaged over delivered notes: 1.5 and 2.5 give 2. Notes without a driver count in the
    // totals but not in by_driver, so its sum may be lower. pending_now reads the table again and
    // ignores the period.
    return db.row`
    with written as (
      select status, coalesce(trim(driver_name), '') as driver_name,
             extract(epoch from delivered_at - created_at) / 3600 as hours
        from delivery_notes
       where created_at >= coalesce(app.day_start(${p_from}), '-infinity')
         and created_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')
    )
    select count(*) as total, count(*) filter (where status = 'pending') as pending,
           count(*) filter (where status = 'delivered') as delivered,
           count(*) filter (where status = 'cancelled') as cancelled,
           coalesce(round(avg(hours) filter (where status = 'delivered'), 2), 0) as avg_hours,
           (select count(*) from delivery_notes where status = 'pending') as pending_now,
           (select coalesce(jsonb_agg(d), '[]') from (
              select driver_name, count(*) as notes, count(*) filter (where status = 'delivered') as delivered
                from written where driver_name <> '' group by driver_name order by notes desc, driver_name) d) as by_driver
      from written`
  },
})

declare module './contract.ts' {
  interface Areas {
    delivery: typeof import('./delivery.ts')
  }
}
