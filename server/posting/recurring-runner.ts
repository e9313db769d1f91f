import { storeItself } from '../caller.ts'
import type { Database } from '../database/connection.ts'
import { Refusal } from '../refusal.ts'
import { runNextDue } from './recurring.ts'

/** How often a server looks for entries that are due. */
const pause = 60_000
/** So many days of one template are posted at a time: one that began years ago keeps no other store waiting. */
const mostAtOnce = 50

interface Due {
  store: string
  id: string
  name: string
}

/** Posts the recurring entries that are marked for it once they are due; every server does, and each is posted once. */
export function startRecurring(database: Database, { every = pause } = {}): { stop(): Promise<void> } {
  let timer: NodeJS.Timeout | undefined
  let running = Promise.resolve()
  let isStopped = false
  const work = async () => {
    try {
      for (const due of await dueEverywhere(database)) {
        if (isStopped) break
        await runAll(database, due)
      }
    } catch (error) {
      if (!isStopped) console.error('Recurring entries wait for the database', error)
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

const dueEverywhere = (database: Database) =>
  database.platform(
    (db) => db.rows<Due>`
      select r.tenant_id as store, r.id, r.name from recurring_entries r join stores s on s.id = r.tenant_id
       where r.is_active and r.auto_post and r.next_run_date <= (now() at time zone s.time_zone)::date and s.status = 'active'
         and not exists (select from settings g where g.tenant_id = r.tenant_id and key = 'acct.auto_post_recurring' and value = '0')
       order by r.next_run_date`,
  )

async function runAll(database: Database, { store, id, name }: Due): Promise<void> {
  const caller = storeItself(store)
  try {
    for (let runs = 0; runs < mostAtOnce; runs += 1) {
      if (!(await database.as(caller, 'procedures', (db) => runNextDue(db, id, null)))) return
    }
  } catch (error) {
    if (!(error instanceof Refusal)) throw error
    // Somebody has to change the template: told once, however often it is tried.
    const title = `لم يُرحَّل القيد المتكرر «${name}»`
    await database.as(
      caller,
      'procedures',
      (db) => db.rows`
        insert into merchant_notifications (kind, severity, title, body)
        select 'recurring_failed', 'warning', ${title}, ${error.message}
         where not exists (select from merchant_notifications where kind = 'recurring_failed' and title = ${title} and not is_read)`,
    )
  }
}
