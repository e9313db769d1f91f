/*
 * Lets a till start, stop and cancel the timing of a table, and sums up the ended sessions for
 * those who may read reports. The three till procedures check their arguments and hand over to the
 * posting code; only the report queries the sessions itself.
 */
import { z } from 'zod'
import { amountAboveZero, text } from '../arguments.ts'
import { period } from '../period.ts'
import { cancelSession, startSession, stopSession } from '../posting/orders/table-sessions.ts'
import { procedure } from '../procedure.ts'
import { beginReport, reports } from '../reporting.ts'

/** Begins to count the time of a table's guests. */
export const session_start = procedure({
  may: 'pos',
  args: z.object({
    p_table_id: z.guid(),
    p_rate_per_hour: amountAboveZero,
    p_min_minutes: z.number().int().min(0).max(100_000).default(0),
    p_per_head: z.boolean().default(false),
    p_guests: z.number().int().min(1).max(10_000).default(1),
    p_notes: text,
  }),
  // A minimum, head or guest count left out arrives as 0, false and 1. These defaults are fixed
  // here and do not come from the store's settings.
  run: (db, args) =>
    startSession(db, {
      table_id: args.p_table_id,
      rate_per_hour: args.p_rate_per_hour,
      min_minutes: args.p_min_minutes,
      per_head: args.p_per_head,
      guests: args.p_guests,
      notes: args.p_notes,
    }),
})

export const session_stop = procedure({
  may: 'pos',
  // Pages say which product they have read; the store's own counts.
  args: z.object({ p_session_id: z.guid(), p_product_id: z.guid().nullish() }),
  run: (db, { p_session_id }) => stopSession(db, p_session_id),
})

export const session_cancel = procedure({
  may: 'pos',
  args: z.object({ p_session_id: z.guid() }),
  run: (db, { p_session_id }) => cancelSession(db, p_session_id),
})

/** The sessions that ended in the period, by table, by the hour in which they ended, or by day. */
export const report_sessions = procedure({
  may: reports,
  args: z.object({ ...period, p_group: z.enum(['table', 'hour', 'day']).default('table') }),
  run: async (db, { p_from, p_to, p_group: group }) => {
    await beginReport(db)
    // Both ends of the period are optional, and its last day is included: a p_to on the 5th reads
    // up to the start of the 6th. Hours are local, and the same hour of different days falls into
    // one group: 14:05 and 14:50 both go under '14:00'. The left join keeps sessions whose table
    // is not found. Only tables have a place, so hours and days are sorted by their label.
    return db.rows`
      with ended as (
        select s.minutes, s.amount, s.ended_at at time zone app.time_zone() as at, s.table_id, t.name, t.sort_order
          from table_sessions s left join dining_tables t on t.id = s.table_id
         where s.status = 'ended' and s.ended_at >= coalesce(app.day_start(${p_from}), '-infinity')
           and s.ended_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')
      ), grouped as (
        select minutes, amount,
               case ${group} when 'table' then table_id::text when 'hour' then to_char(at, 'HH24') else to_char(at, 'YYYY-MM-DD') end as key,
               case ${group} when 'table' then name when 'hour' then to_char(at, 'HH24') || ':00' else to_char(at, 'YYYY-MM-DD') end as label,
               case ${group} when 'table' then sort_order end as place
          from ended
      )
      select key, label, count(*) as sessions, sum(minutes) as minutes, sum(amount) as revenue,
             round(avg(minutes)) as avg_minutes
        from grouped group by key, label, place order by place, label, key`
  },
})

/**
 * Adds the types of this module's exports to the shared contract. It has no effect at run time.
 */
declare module './contract.ts' {
  interface Areas {
    sessions: typeof import('./sessions.ts')
  }
}
