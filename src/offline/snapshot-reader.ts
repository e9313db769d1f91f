/*
 * Has a worker request the catalogue and puts the answer together on the page from the messages it
 * posts. Status and headers come first, then products in bites, with word now and then that the
 * body still arrives, and the rest last. The worker outlives a good answer, since it holds the
 * lists that `store` later has it write; storing or a failed read ends it.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import type { SnapshotRow } from '#src/core/sync-status.ts'
import type { CatalogueCopy } from './snapshot-store.ts'

type Heading = Pick<CatalogueCopy, 'settings' | 'fetchedAt' | 'serverTime' | 'source'>

export type ToWorker = { url: string; request: RequestInit } | { tenantId: string; heading: Heading }
export type FromWorker =
  | { status: number; headers: [string, string][]; refusal: string | null }
  | { goesOn: true }
  | { products: string }
  | { rest: string }
  | { isStored: true }
  | { failure: string }

/** An answer that a worker has read, and which it can write to the disk: its rows don't pass the page again. */
export type ReadApart<Answer> = {
  answer: Answer
  store: (tenantId: string, heading: Heading) => Promise<void>
}

/** Asks for the catalogue in a worker. The page itself reads only bites of the answer; `check` throws at a wrong one. */
export async function readCatalogueApart<Answer>(
  api: ApiClient,
  check: (answer: unknown) => Answer,
): Promise<ReadApart<Answer>> {
  const worker = new Worker(new URL('./snapshot-worker.ts', import.meta.url), { type: 'module' })
  const send = (message: ToWorker) => worker.postMessage(message)
  let goesOn: (() => void) | undefined
  const products: SnapshotRow[] = []
  const take = (message: FromWorker) => {
    goesOn?.()
    if ('products' in message) products.push(...JSON.parse(message.products))
    // Only `rest` ends the reading, as `undefined` keeps `hear` listening. So 601 products come as
    // bites of 250, 250 and 101 before they are joined to the rest.
    return 'rest' in message ? { ...JSON.parse(message.rest), products } : undefined
  }
  let answered: Promise<Record<string, unknown>> | undefined
  // The signal stays on the page: `postMessage` cannot clone it. An abort rejects the waiting
  // here.
  const ask = async (url: string, { signal, ...request }: RequestInit) => {
    send({ url, request })
    const { status, headers, refusal } = await hear(worker, signal, (message) =>
      'status' in message ? message : undefined,
    )
    // Must listen before the next message is delivered: `hear` replaces the worker's one
    // `onmessage` handler, and the first bite may follow the status at once.
    answered = hear(worker, signal, take)
    return new Response(refusal, { status, headers })
  }
  try {
    const answer = await api.rpcElsewhere('pos_offline_snapshot', ask, (startAnew) => {
      goesOn = startAnew
      return answered as Promise<Record<string, unknown>>
    })
    return {
      answer: check(answer),
      store(tenantId, heading) {
        // Works once, as the worker is ended afterwards, whether the writing succeeded or failed.
        const stored = hear(worker, null, (message) => ('isStored' in message ? true : undefined))
        send({ tenantId, heading })
        return stored.then(() => undefined).finally(() => worker.terminate())
      },
    }
  } catch (failure) {
    worker.terminate()
    throw failure
  }
}

/** Resolves with the first thing that `take` makes of what the worker says. */
function hear<T>(
  worker: Worker,
  signal: AbortSignal | null | undefined,
  take: (message: FromWorker) => T | undefined,
): Promise<T> {
  return new Promise((resolve, reject) => {
    signal?.addEventListener('abort', () => reject(signal.reason))
    worker.onerror = ({ message }) => reject(new Error(message || 'The catalogue could not be read apart'))
    worker.onmessage = ({ data }: MessageEvent<FromWorker>) => {
      try {
        if ('failure' in data) throw new Error(data.failure)
        const taken = take(data)
        if (taken !== undefined) resolve(taken)
      } catch (failure) {
        reject(failure)
      }
    }
  })
}
