import { randomUUID } from 'node:crypto'
import { storeItself } from './caller.ts'
import type { Database, Db } from './database/connection.ts'
import { isPassing } from './database/outage.ts'
import { failureOf } from './http/failure.ts'
import { logLine } from './log.ts'
import { runNextDue } from './posting/books/recurring.ts'
import { settleAdvances } from './posting/money/advances.ts'

/** How often a server looks for entries that are due. */
const pause = 60_000
/** So many days of one template are posted at a time: one that began years ago keeps no other store waiting. */
const mostAtOnce = 50

/** The advances of months that are over may wait for a salary for long: they are looked at less often. */
const pauseForAdvances = 3_600_000

interface Due {
  store: string
  /** The store's name in its address. */
  slug: string
  name: string
  /** Posts what is due, or its oldest part. Says whether there may be more. */
  post: (db: Db) => Promise<boolean>
}

/**
 * Posts the recurring entries that are marked for it once they are due, and what was advanced on the pay of months that are
 * over; every server does, and each is posted once.
 */
export function startRecurring(database: Database, { every = pause } = {}): { stop(): Promise<void> } {
  let timer: NodeJS.Timeout | undefined
  let running = Promise.resolve()
  let isStopped = false
  let advancesAt = 0
  const work = async () => {
    try {
      const due = await dueEverywhere(database)
      if (Date.now() >= advancesAt) {
        due.push(...(await openAdvancesEverywhere(database)))
        advancesAt = Date.now() + pauseForAdvances
      }
      for (const entries of due) {
        if (isStopped) break
        await runAll(database, entries)
      }
    } catch (error) {
      if (!database.isOut(error)) logLine('Recurring entries wait', error)
    }
    if (!isStopped) plan()
  }
  const plan = () => {
    timer = setTimeout(() => {
      running = work()
    }, every)
    timer.unref()
  }
  running = work()
  return {
    async stop() {
      isStopped = true
      clearTimeout(timer)
      await running
    },
  }
}

async function dueEverywhere(database: Database): Promise<Due[]> {
  const templates = await database.platform(
    (db) => db.rows<{ store: string; slug: string; id: string; name: string }>`
      select r.tenant_id as store, s.slug, r.id, r.name from recurring_entries r join stores s on s.id = r.tenant_id
       where r.is_active and r.auto_post and r.next_run_date <= (now() at time zone s.time_zone)::date and s.status = 'active'
         and not exists (select from settings g where g.tenant_id = r.tenant_id and key = 'acct.auto_post_recurring' and value = '0')
       order by r.next_run_date`,
  )
  return templates.map(({ id, ...template }) => ({ ...template, post: (db) => runNextDue(db, id, null) }))
}

async function openAdvancesEverywhere(database: Database): Promise<Due[]> {
  const months = await database.platform(
    (db) => db.rows<{ store: string; slug: string; person: string; name: string; period: string }>`
      select distinct l.tenant_id as store, s.slug, l.user_id as person, u.display_name as name, l.period
        from employee_ledger l join stores s on s.id = l.tenant_id join staff u on u.tenant_id = l.tenant_id and u.user_id = l.user_id
       where type = 'advance' and settled_entry_id is null and s.status = 'active'
         and l.period < to_char(now() at time zone s.time_zone, 'YYYY-MM')
       order by l.period`,
  )
  return months.map(({ store, slug, person, name, period }) => ({
    store,
    slug,
    name: `تسوية سلفة — ${name}`,
    post: async (db) => {
      await settleAdvances(db, person, period)
      return false
    },
  }))
}

async function runAll(database: Database, { store, slug, name, post }: Due): Promise<void> {
  const caller = storeItself(store)
  try {
    for (let runs = 0; runs < mostAtOnce; runs += 1) {
      if (!(await database.as(caller, 'procedures', post))) return
    }
  } catch (error) {
    // What passes by itself waits for the next round, and everybody's entries with it.
    if (isPassing(error)) throw error
    await database.as(caller, 'procedures', (db) => tellStore(db, slug, name, error))
  }
}

/** Somebody has to change the template: told once a day, however often it is tried. */
async function tellStore(db: Db, slug: string, name: string, error: unknown): Promise<void> {
  const title = `لم يُرحَّل القيد المتكرر «${name}»`
  const isKnown = await db.value<boolean>`
    select exists (select from merchant_notifications where kind = 'recurring_failed' and title = ${title}
                      and (not is_read or created_at > now() - interval '1 day'))`
  if (isKnown) return
  await db.rows`
    insert into merchant_notifications (kind, severity, title, body)
    values ('recurring_failed', 'warning', ${title}, ${whyUnposted(error, slug, name)})`
}

/** What a request would answer. The log says which entry of which store it was, unless the store itself has to act. */
export function whyUnposted(error: unknown, store: string, name: string): string {
  const id = randomUUID().slice(0, 8)
  return failureOf(error, { id, store, request: `recurring entry «${name}»`, isOwnWork: true }).body.message
}
