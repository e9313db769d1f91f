import { QueryClient } from '@tanstack/react-query'
import { ApiError } from './api-error.ts'

/** Three tries at most. An answer below 500 is a decision of the server, and asking again does not change it. */
export function shouldRetryQuery(failures: number, error: unknown): boolean {
  const decided = error instanceof ApiError && error.status !== null && error.status < 500
  return failures < 2 && !decided
}

/** The page's one cache of server data. */
export const queryClient = new QueryClient({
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
