import { type Caller, storeItself } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'
import { postpone } from './delivery.ts'
import { type EInvoicing, issueDocument } from './issue.ts'
import type { Source } from './posted-documents.ts'

interface Due extends Source {
  storeId: string
}

/** How often a server looks for what no till has asked for, and for what is to be tried again. */
const pause = 2000
const batch = 50
/** As many documents as the authority is spoken to about at once. */
const width = 8

/** Signs and sends by itself until stopped; every server does. */
export function startSending(einvoicing: EInvoicing): { stop(): Promise<void> } {
  let timer: NodeJS.Timeout | undefined
  let running = Promise.resolve()
  let isStopped = false
  let isAway = false
  const work = async () => {
    try {
      let due: Due[]
      do {
        due = await dueDocuments(einvoicing.database)
        await issueAll(einvoicing, due)
      } while (due.length === batch && !isStopped)
      isAway = false
    } catch (error) {
      // Said once, and not every two seconds for as long as it lasts.
      if (!isStopped && !isAway) console.error('E-invoices wait for the database', error)
      isAway = true
    }
    if (!isStopped) plan()
  }
  const plan = () => {
    timer = setTimeout(() => {
      running = work()
    }, pause)
  }
  plan()
  return {
    async stop() {
      isStopped = true
      clearTimeout(timer)
      await running
    },
  }
}

/** Held ones are being sent by somebody; a store without a certificate waits for its next one. */
const dueDocuments = (database: Database) =>
  database.platform(
    (db) => db.rows<Due>`
      select q.tenant_id as "storeId", kind, source_id as id from platform.einvoicing_queue q
       where due_at <= now() and (held_until is null or held_until < now())
         and (certificate_id is not null or exists (
               select from platform.einvoicing_units u where u.tenant_id = q.tenant_id and u.certificate_id is not null))
       order by due_at, created_at limit ${batch}`,
  )

/** What a person waits for; the rest goes on by itself. */
const retryTime = 15_000

/** Everything of the store that waits, at once. */
export async function sendPending(
  einvoicing: EInvoicing,
  caller: Caller,
): Promise<{ retried: number; succeeded: number }> {
  const due = await einvoicing.database.as(
    caller,
    'procedures',
    (db) => db.rows<Due>`
      select tenant_id as "storeId", kind, source_id as id from platform.einvoicing_queue
       where held_until is null or held_until < now() order by created_at`,
  )
  const outcomes = await issueAll(einvoicing, due, Date.now() + retryTime)
  if (outcomes.length < due.length) await einvoicing.database.as(caller, 'procedures', hasten)
  return { retried: outcomes.length, succeeded: outcomes.filter((isTaken) => isTaken).length }
}

const hasten = (db: Db) => db.rows`
  update platform.einvoicing_queue set due_at = now() where held_until is null or held_until < now()`

/** Answers for each document that was tried whether the authority has taken it. */
async function issueAll(
  einvoicing: EInvoicing,
  due: readonly Due[],
  until = Number.POSITIVE_INFINITY,
): Promise<boolean[]> {
  const outcomes: boolean[] = []
  const waiting = [...due]
  const sendNext = async () => {
    for (let next = waiting.shift(); next && Date.now() < until; next = waiting.shift()) {
      outcomes.push(await issueOne(einvoicing, next))
    }
  }
  await Promise.all(Array.from({ length: width }, sendNext))
  return outcomes
}

async function issueOne(einvoicing: EInvoicing, { storeId, ...source }: Due): Promise<boolean> {
  const store = storeItself(storeId)
  try {
    const issued = await issueDocument(einvoicing, store, source)
    return issued !== null && issued.status !== 'pending' && issued.status !== 'rejected'
  } catch (error) {
    console.error(`The e-invoice of ${source.kind} ${source.id} waits`, error)
    // One that fails again and again must not stand before all others.
    await einvoicing.database.as(store, 'procedures', (db) => postpone(db, source))
    return false
  }
}
