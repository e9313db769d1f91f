import {
  type InvalidateOptions,
  type InvalidateQueryFilters,
  QueryClient,
  type QueryKey,
} from '@tanstack/react-query'
import { ApiError } from './api-error.ts'

/** Three tries at most. An answer below 500 is a decision of the server, and asking again does not change it. */
export function shouldRetryQuery(failures: number, error: unknown): boolean {
  const decided = error instanceof ApiError && error.status !== null && error.status < 500
  return failures < 2 && !decided
}

/**
 * What has no data yet may have been asked for before the change, and its answer would count as fresh: it is read once more
 * afterwards. What has data is asked for anew anyway.
 */
export class LatestQueryClient extends QueryClient {
  /** However much changes during one reading, it is done once more. */
  #repeated = new WeakSet<Promise<unknown>>()

  override invalidateQueries<Key extends QueryKey = QueryKey>(
    filters?: InvalidateQueryFilters<Key>,
    options?: InvalidateOptions,
  ): Promise<void> {
    for (const query of this.getQueryCache().findAll(filters)) {
      const { state, promise } = query
      const isFirst = state.data === undefined && state.fetchStatus !== 'idle'
      if (!isFirst || !promise || this.#repeated.has(promise)) continue
      this.#repeated.add(promise)
      const again = () => super.invalidateQueries({ predicate: (each) => each === query })
      promise.then(again, () => undefined)
    }
    return super.invalidateQueries(filters, options)
  }
}

/** The page's one cache of server data. */
export const queryClient = new LatestQueryClient({
  defaultOptions: {
    queries: {
      staleTime: 30_000,
      gcTime: 180_000,
      refetchOnWindowFocus: false,
      retry: shouldRetryQuery,
    },
    // Offline too: the services put what cannot be sent into the queue or the outbox themselves.
    mutations: { networkMode: 'always' },
  },
})
