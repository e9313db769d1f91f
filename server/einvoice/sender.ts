import { type Caller, storeItself } from '../caller.ts'
import type { Database, Db } from '../database/connection.ts'
import { fairLine } from '../fair-line.ts'
import { logLine } from '../log.ts'
import { Refusal } from '../refusal.ts'
import { postpone } from './delivery.ts'
import { type EInvoicing, issueDocument } from './issue.ts'
import type { Source } from './posted-documents.ts'

interface Due extends Source {
  storeId: string
}

/** How often a server looks for what no till has asked for, and for what is to be tried again. */
const pause = 2000
const batch = 50
/** As many documents as the authority is spoken to about at once; one store has half of these places. */
const width = 8

/**
 * Signs and sends by itself until stopped; every server does. Each store has a line of its own: the authority may leave one
 * seller's documents hanging for minutes.
 */
export function startSending(einvoicing: EInvoicing): { stop(): Promise<void> } {
  const { database } = einvoicing
  const places = fairLine(width, width / 2)
  const lines = new Map<string, Promise<void>>()
  let timer: NodeJS.Timeout | undefined
  let looking = Promise.resolve()
  let isStopped = false

  const sendAll = async (storeId: string, first: Due[]) => {
    for (let due = first; due.length > 0; due = await dueDocuments(database, { of: storeId })) {
      await issueAll(
        due,
        (next) => places(storeId, () => issueOne(einvoicing, next)),
        () => !isStopped,
      )
      if (due.length < batch || isStopped) return
    }
  }
  const tell = (error: unknown) => {
    if (!database.isOut(error)) logLine('E-invoices wait', error)
  }
  const look = async () => {
    const due = await dueDocuments(database, { except: [...lines.keys()] })
    for (const [storeId, first] of Map.groupBy(due, (document) => document.storeId)) {
      const line = sendAll(storeId, first).catch(tell)
      lines.set(
        storeId,
        line.finally(() => lines.delete(storeId)),
      )
    }
  }
  const plan = () => {
    timer = setTimeout(() => {
      looking = look()
        .catch(tell)
        .finally(() => isStopped || plan())
    }, pause)
  }
  plan()
  return {
    async stop() {
      isStopped = true
      clearTimeout(timer)
      await looking
      await Promise.all(lines.values())
    },
  }
}

/**
 * The oldest of each store. Held ones are being sent by somebody; a store without a certificate waits for its next one.
 */
const dueDocuments = (database: Database, { of, except = [] }: { of?: string; except?: string[] }) =>
  database.platform(
    (db) => db.rows<Due>`
      select "storeId", kind, id from (
        select q.tenant_id as "storeId", kind, source_id as id, due_at, created_at,
               row_number() over (partition by q.tenant_id order by due_at, created_at) as place
          from platform.einvoicing_queue q
         where due_at <= now() and (held_until is null or held_until < now())
           and (${of}::uuid is null or q.tenant_id = ${of}) and q.tenant_id <> all(${except})
           and (certificate_id is not null or exists (
                 select from platform.einvoicing_units u where u.tenant_id = q.tenant_id and u.certificate_id is not null))) due
       where place <= ${batch} order by due_at, created_at`,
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
  const until = Date.now() + retryTime
  const outcomes = await issueAll(
    due,
    (next) => issueOne(einvoicing, next),
    () => Date.now() < until,
  )
  if (outcomes.length < due.length) await einvoicing.database.as(caller, 'procedures', hasten)
  return { retried: outcomes.length, succeeded: outcomes.filter((isTaken) => isTaken).length }
}

/** What waits is tried again at once. */
export const hasten = (db: Db) => db.rows`
  update platform.einvoicing_queue set due_at = now() where held_until is null or held_until < now()`

/** Answers for each document that was tried whether the authority has taken it. */
async function issueAll(
  due: readonly Due[],
  issue: (next: Due) => Promise<boolean>,
  goesOn: () => boolean,
): Promise<boolean[]> {
  const outcomes: boolean[] = []
  const waiting = [...due]
  const sendNext = async () => {
    for (let next = waiting.shift(); next && goesOn(); next = waiting.shift()) {
      outcomes.push(await issue(next))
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
    if (einvoicing.database.isOut(error)) throw error
    logLine(`The e-invoice of ${source.kind} ${source.id} waits`, error)
    // One that fails again and again must not stand before all others.
    const reason = error instanceof Refusal ? error.message : 'تعذّر توقيعها في الخادم'
    await einvoicing.database.as(store, 'procedures', (db) => postpone(db, source, reason))
    return false
  }
}
