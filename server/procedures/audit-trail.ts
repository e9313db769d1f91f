import { z } from 'zod'
import { text } from '../arguments.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'

/** What the log calls everything that happens to the books themselves. */
const ofTheBooks = '^(journal|period|fiscal|voucher|cheque|bank|recurring|budget|allocation|opening|asset)_'
/** Deletions are written down by the database, under one name for all. */
const recordsOfTheBooks = [
  'account',
  'cost_center',
  'fiscal_period',
  'recurring_entry',
  'budget',
  'bank_statement',
]

/** What has happened, newest first; of the books alone unless asked otherwise. */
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
  run: (db, args) => db.rows`
    with hits as materialized (
      select id, created_at, sequence from activity_log
       where created_at >= coalesce(app.day_start(${args.p_from}::date), '-infinity')
         and created_at < coalesce(app.day_start(${args.p_to}::date + 1), 'infinity')
         and (${args.p_user_id ?? null}::uuid is null or user_id = ${args.p_user_id ?? null}::uuid)
         and (${args.p_action}::text is null or action = ${args.p_action}::text)
         and (not ${args.p_accounting_only}::boolean or action ~ ${ofTheBooks}
              or action = 'delete' and entity_type = any(${recordsOfTheBooks}::text[]))
         and (${args.p_search}::text is null or strpos(lower(details), lower(${args.p_search}::text)) > 0)
    )
    select l.id, l.created_at, l.user_id, l.user_name, l.action, l.entity_type, l.entity_id, l.details,
           (select count(*) from hits) as total_count
      from (select id from hits order by created_at desc, sequence desc limit ${args.p_limit} offset ${args.p_offset}) page
      join activity_log l on l.id = page.id order by l.created_at desc, l.sequence desc`,
})

const ofWhat = z.object({ p_accounting_only: z.boolean().default(true) })

export const audit_trail_actions = procedure({
  may: 'audit_trail',
  args: ofWhat,
  run: (db, { p_accounting_only }) => db.rows`
    select action from activity_log where not ${p_accounting_only}::boolean or action ~ ${ofTheBooks}
        or action = 'delete' and entity_type = any(${recordsOfTheBooks}::text[])
     group by action order by action`,
})

export const audit_trail_users = procedure({
  may: 'audit_trail',
  args: ofWhat,
  run: (db, { p_accounting_only }) => db.rows`
    select l.user_id, coalesce(max(s.display_name), max(l.user_name)) as user_name
      from activity_log l left join staff s on s.user_id = l.user_id
     where l.user_id is not null and (not ${p_accounting_only}::boolean or action ~ ${ofTheBooks})
     group by l.user_id order by user_name`,
})

declare module './contract.ts' {
  interface Areas {
    auditTrail: typeof import('./audit-trail.ts')
  }
}
