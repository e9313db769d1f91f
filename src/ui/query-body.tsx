import type { ReactNode } from 'react'
import { OfflineNotice } from './notice.tsx'
import { OfflineStaleNotice, type QueryState, useOfflineState } from './query-state.tsx'
import { EmptyState, type EmptyStateProps, ErrorState, LoadingBlock } from './states.tsx'

export interface QueryBodyProps<Data> {
  query: QueryState & { data: Data | undefined; refetch: () => unknown }
  /** What is said of an answer in which there is nothing to show. */
  empty?: (data: Data) => EmptyStateProps | null | undefined | false
  /** In place of the standard notice while there is neither a connection nor stored data; null says nothing. */
  offline?: ReactNode
  children: (data: Data) => ReactNode
}

/** The body of a dialog, or a part of one, that stands on one query: waiting, offline, failed, empty, filled. */
export function QueryBody<Data>({ query, empty, offline, children }: QueryBodyProps<Data>) {
  const { blocked, stale } = useOfflineState(query)
  const { data, error } = query
  if (data === undefined) {
    if (blocked) return offline === undefined ? <OfflineNotice /> : offline
    return error ? <ErrorState error={error} onRetry={() => void query.refetch()} /> : <LoadingBlock />
  }
  const nothing = empty?.(data)
  return (
    <>
      <OfflineStaleNotice show={stale} />
      {nothing ? <EmptyState {...nothing} /> : children(data)}
    </>
  )
}
