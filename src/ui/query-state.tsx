import { ApiError, offlineOperationMessage } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useIsOffline } from '#src/core/sync-status.ts'
import { LastUpdatedChip } from './chips.tsx'
import { Icon } from './icon.tsx'
import { OfflineNotice } from './notice.tsx'
import { LoadingBlock } from './states.tsx'
import { toneMark } from './tones.ts'

export const noServerConnectionText = 'لا اتصال بالخادم'
export const offlineWillLoadText = 'ستُحمَّل البيانات تلقائياً عند عودة الاتصال'

/** What these helpers read of a query's result. */
export type QueryState = {
  data: unknown
  error: unknown
  isLoading: boolean
  isPlaceholderData: boolean
  fetchStatus: 'fetching' | 'paused' | 'idle'
  dataUpdatedAt: number
}

const isPaused = (query: QueryState) => query.fetchStatus === 'paused'

/** Data kept from another key, while this one loads, is not this query's own. */
const hasOwnData = (query: QueryState) => query.data !== undefined && !query.isPlaceholderData

/** Waits for the connection and has nothing to show. */
export const isPausedWithoutData = (query: QueryState): boolean => isPaused(query) && !hasOwnData(query)

export const isQueryPending = (query: QueryState): boolean => query.isLoading || isPausedWithoutData(query)

/** The query's error, or an offline one while it waits for the connection with nothing to show. */
export function queryDisplayError(query: QueryState): unknown {
  if (query.error) return query.error
  return isPausedWithoutData(query) ? new ApiError(offlineOperationMessage, null, 'offline') : null
}

function useIsOfflineFor(query: QueryState): boolean {
  const engineOffline = useIsOffline()
  const online = useAppStore((state) => state.online)
  return engineOffline || !online || isPaused(query)
}

/** Offline with nothing to show, or offline over data that may be old. */
export function useOfflineState(query: QueryState): { blocked: boolean; stale: boolean } {
  const offline = useIsOfflineFor(query)
  return { blocked: offline && !hasOwnData(query), stale: offline && hasOwnData(query) }
}

export interface QueryLoadStateProps {
  q: QueryState
  label?: string
  /** The whole notice in place of one line. */
  full?: boolean
}

/** Loading, or waiting for the connection; nothing once there is something to show. */
export function QueryLoadState({ q, label, full = false }: QueryLoadStateProps) {
  if (isPausedWithoutData(q)) return <OfflineNotice slim={!full} />
  return q.isLoading ? <LoadingBlock label={label} /> : null
}

/** Stands over data that was loaded before the connection went. */
export function OfflineStaleNotice({ show }: { show: boolean }) {
  if (!show) return null
  return (
    <p
      role="status"
      data-testid="offline-stale-notice"
      className="flex shrink-0 items-center gap-1.5 px-1 font-semibold text-warning-ink text-xs"
    >
      <Icon name="wifiOff" size={14} className={toneMark.warning} />
      <span className="min-w-0">بلا اتصال — تُعرض آخر بيانات محمَّلة، وتُحدَّث تلقائياً عند العودة</span>
    </p>
  )
}

export interface QueryLastUpdatedProps {
  q: QueryState
  className?: string
  minAgeMs?: number
}

/** How old the shown data is, once that matters. */
export function QueryLastUpdated({ q, className, minAgeMs }: QueryLastUpdatedProps) {
  const offline = useIsOfflineFor(q)
  if (!hasOwnData(q)) return null
  return <LastUpdatedChip at={q.dataUpdatedAt} paused={offline} className={className} minAgeMs={minAgeMs} />
}
