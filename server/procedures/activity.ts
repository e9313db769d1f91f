import { z } from 'zod'
import { partExpression } from '#src/core/search-filter.ts'
import { untoldTypes } from '../access.ts'
import { type Caller, isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { procedure } from '../procedure.ts'

const text = z.string().trim().max(200).nullish()
const moment = z.iso.datetime({ offset: true }).nullish()
const keys = z.array(z.string().max(100)).max(500).nullish()
const page = {
  p_limit: z.number().int().min(1).max(1000).default(100),
  p_offset: z.number().int().min(0).default(0),
  p_from: moment,
  /** The midnight that closes the period: it is no longer part of it. */
  p_to: moment,
}

export const activity_search = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({
    ...page,
    p_user_id: text,
    p_action: text,
    p_actions: keys,
    p_device_id: text,
    p_search: text,
    /** Actions whose names hold the text that is searched for. */
    p_search_actions: keys,
  }),
  run: (db, args, caller) => {
    const { p_search: search, p_user_id: user } = args
    const where = new Conditions(caller)
    if (args.p_from) where.add`created_at >= ${args.p_from}`
    if (args.p_to) where.add`created_at < ${args.p_to}`
    if (user) where.add`user_id = app.as_uuid(${user})`
    if (args.p_device_id) where.add`device_id = ${args.p_device_id}`
    if (args.p_action) where.add`action = ${args.p_action}`
    if (args.p_actions) where.add`action = any(${args.p_actions}::text[])`
    if (search) {
      const expression = partExpression(search)
      where.add`(app.activity_text(details, user_name, ip) ~* ${expression} or action = any(${args.p_search_actions ?? []}::text[]))`
    }
    return readPage(db, where, args, { isSearch: Boolean(search) })
  },
})

export const activity_recent = procedure({
  may: 'staff',
  rights: 'platform',
  args: z.object({ ...page, p_entity_type: text }),
  run: (db, args, caller) => {
    const where = new Conditions(caller)
    if (args.p_from) where.add`created_at >= ${args.p_from}`
    if (args.p_to) where.add`created_at < ${args.p_to}`
    if (args.p_entity_type) where.add`entity_type = ${args.p_entity_type}`
    return readPage(db, where, args)
  },
})

export const activity_actions = procedure({
  may: 'manager',
  args: z.object({}),
  run: (db, _args, caller) =>
    db.rows`
      select action, count(*) as cnt from activity_log
       where coalesce(entity_type, '') <> all(${untoldTypes(caller)}::text[]) group by action order by cnt desc, action`,
})

/** What entries have to fulfil. Whoever looks after nobody else's work sees their own alone. */
class Conditions {
  readonly values: unknown[] = []
  readonly #texts: string[] = []

  constructor(caller: Caller) {
    // Once for the indexes that are sorted, once for the one of texts, which holds no other form.
    this.add`tenant_id = ${caller.storeId}::uuid`
    this.add`tenant_id::text = ${caller.storeId}`
    if (!isManager(caller)) this.add`user_id = ${caller.userId}::uuid`
    this.add`coalesce(entity_type, '') <> all(${untoldTypes(caller)}::text[])`
  }

  add(sql: TemplateStringsArray, ...values: unknown[]): void {
    this.#texts.push(sql.raw.reduce((before, part, at) => `${before}$${this.values.length + at}${part}`))
    this.values.push(...values)
  }

  toString(): string {
    return this.#texts.join(' and ')
  }
}

/**
 * Newest first, each with the number of all that fulfil the conditions. What a text finds is collected first, however the
 * database guesses its number; everything else is quicker read along the order and counted apart.
 */
function readPage(
  db: Db,
  where: Conditions,
  { p_limit, p_offset }: { p_limit: number; p_offset: number },
  { isSearch = false } = {},
): Promise<object[]> {
  const { length } = where.values
  return db.query(
    `with hits as ${isSearch ? '' : 'not '}materialized (select id, created_at, sequence from activity_log where ${where}),
          page as (select id from hits order by created_at desc, sequence desc limit $${length + 1} offset $${length + 2})
     select l.id, l.user_id, l.user_name, l.action, l.entity_type, l.entity_id, l.details, l.created_at, l.device_id, l.ip,
            -- A device that was taken off the list left its name in the log.
            coalesce(d.name, d.label, (select f.details from activity_log f where f.tenant_id = $1 and f.action = 'device_forgotten'
                                          and f.entity_id = l.device_id limit 1)) as device_name, (select count(*) from hits) as total_count
       from page join activity_log l on l.tenant_id = $1 and l.id = page.id
            left join platform.devices d on d.tenant_id = $1 and d.id::text = l.device_id
      order by l.created_at desc, l.sequence desc`,
    [...where.values, p_limit, p_offset],
  )
}

declare module './contract.ts' {
  interface Areas {
    activity: typeof import('./activity.ts')
  }
}
