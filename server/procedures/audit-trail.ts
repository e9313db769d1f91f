/*
 * Reads the activity log as a page of entries, as the distinct actions in it and as the people who
 * appear in it. All three keep to the books by default. The entries and the actions gather their
 * conditions and values in one object, which then supplies both the where clause and its
 * parameters.
 */
import { z } from 'zod'
import { partExpression } from '#src/core/search-filter.ts'
import { untoldTypes } from '../access.ts'
import { text } from '../arguments.ts'
import { Conditions } from '../conditions.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'

/** In these words its index is asked for. */
const ofBooks = 'app.of_books(action, entity_type)'

/** What people are paid and treated for is on record for those who may know it. */
const told = `coalesce(entity_type, '') <> all(?::text[])`

/** What has happened, newest first; to the books alone unless asked otherwise. */
export const audit_trail = procedure({
  may: 'audit_trail',
  args: z.object({
    ...period,
    p_user_id: z.guid().nullish(),
    p_action: text,
    p_search: text,
    p_accounting_only: z.boolean().default(true),
    p_limit: z.number().int().min(1).max(5000).default(50),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: (db, args, caller) => {
    const asked = new Conditions()
    if (args.p_accounting_only) asked.add(ofBooks)
    else asked.add(told, untoldTypes(caller))
    if (args.p_from) asked.add('created_at >= app.day_start(?::date)', args.p_from)
    // The end day counts in full: for 31 March the bound is the start of 1 April, itself excluded.
    if (args.p_to) asked.add('created_at < app.day_start(?::date + 1)', args.p_to)
    if (args.p_user_id) asked.add('user_id = ?::uuid', args.p_user_id)
    if (args.p_action) asked.add('action = ?', args.p_action)
    if (args.p_search) asked.add('details ~* ?', partExpression(args.p_search))
    // The hits carry only what counting and sorting need; the other columns are joined for the
    // page alone. Sequence settles entries of the same moment, so pages neither repeat nor skip
    // one. The order is stated again because a join does not keep it. The total stands on each
    // row, so an offset past the end brings no total either.
    return db.query(
      `with hits as materialized (select id, created_at, sequence from activity_log ${asked.where})
       select l.id, l.created_at, l.user_id, l.user_name, l.action, l.entity_type, l.entity_id, l.details,
              (select count(*) from hits) as total_count
         from (select id from hits order by created_at desc, sequence desc limit ${args.p_limit} offset ${args.p_offset}) page
         join activity_log l on l.id = page.id order by l.created_at desc, l.sequence desc`,
      asked.values,
    )
  },
})

const ofWhat = z.object({ p_accounting_only: z.boolean().default(true) })

export const audit_trail_actions = procedure({
  may: 'audit_trail',
  args: ofWhat,
  run: (db, { p_accounting_only: only }, caller) => {
    const asked = new Conditions()
    if (only) asked.add(ofBooks)
    else asked.add(told, untoldTypes(caller))
    return db.query(
      `select action from activity_log ${asked.where} group by action order by action`,
      asked.values,
    )
  },
})

export const audit_trail_users = procedure({
  may: 'audit_trail',
  args: ofWhat,
  // The log is reduced to one row per user before staff is joined. The staff name wins, and the
  // logged one remains for users without a staff row.
  run: (db, { p_accounting_only: only }) =>
    db.query(
      `select l.user_id, coalesce(max(s.display_name), max(l.user_name)) as user_name
         from (select user_id, max(user_name) as user_name from activity_log
                where user_id is not null ${only ? `and ${ofBooks}` : ''} group by user_id) l
         left join staff s on s.user_id = l.user_id
        group by l.user_id order by user_name`,
    ),
})

declare module './contract.ts' {
  interface Areas {
    auditTrail: typeof import('./audit-trail.ts')
  }
}
