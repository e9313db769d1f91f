import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable, openOfflineDb } from '#src/offline/database.ts'
import { isPromotionActiveOn, type Promotion, promotion } from './promotion.ts'

const isRunning = (now: Date) => (each: Promotion) => isPromotionActiveOn(each, todayIso(now))

export const runningPromotionsApi = {
  /** What runs now, the oldest first: of two that give the same, the older one counts. */
  async all(api: ApiClient, now: Date = presentTime()): Promise<Promotion[]> {
    const query = { filters: { is_active: 'is.true' }, order: 'created_at.asc,id.asc' }
    return validateRows(promotion, await api.select('promotions', query)).filter(isRunning(now))
  },

  /** The same without a connection, as the device last heard of it. */
  async offlineFirst(
    api: ApiClient,
    tenantId: string | null,
    now: Date = presentTime(),
  ): Promise<Promotion[]> {
    const engine = getSyncEngine()
    const known = async () => (await readKept(tenantId)).filter(isRunning(now))
    if (engine?.isOffline) return known()
    try {
      const running = await runningPromotionsApi.all(api, now)
      void keep(tenantId, running)
      return running
    } catch (error) {
      if (!(error instanceof ApiError) || error.status !== null) throw error
      engine?.reportNetworkFailure()
      return known()
    }
  },
}

const keptKey = (tenantId: string | null) => `promotions:${tenantId ?? ''}:active`

async function readKept(tenantId: string | null): Promise<Promotion[]> {
  if (!isOfflineDbAvailable()) return []
  try {
    const kept = (await (await openOfflineDb()).kv.get(keptKey(tenantId)))?.value
    return Array.isArray(kept) ? validateRows(promotion, kept) : []
  } catch {
    return [] // A broken database holds up no sale.
  }
}

async function keep(tenantId: string | null, running: readonly Promotion[]): Promise<void> {
  if (!isOfflineDbAvailable()) return
  try {
    await (await openOfflineDb()).kv.put({ key: keptKey(tenantId), value: running })
  } catch {
    // The till sells with what the server has said; only without a connection it would miss this copy.
  }
}

const minute = 60_000

const runningKey = (tenantId: string | null) => queryKeys.list('promotions', { active: true, tenantId })
const useTenantId = () => useAppStore((state) => state.tenant?.id ?? null)

/** `renewed`: where somebody sells by it all day. */
export function useRunningPromotions({ renewed = false, enabled = true } = {}) {
  const api = useApi()
  const tenantId = useTenantId()
  return useQuery({
    queryKey: runningKey(tenantId),
    queryFn: () => runningPromotionsApi.offlineFirst(api, tenantId),
    staleTime: minute,
    refetchInterval: renewed && 5 * minute,
    enabled,
    networkMode: 'always',
  })
}

/** Takes over what the server has said in a refusal, so that the next customer needs none. */
export function useKeepRunning(): (running: Promotion[]) => void {
  const queries = useQueryClient()
  const tenantId = useTenantId()
  return useCallback(
    (running) => void queries.setQueryData(runningKey(tenantId), running),
    [queries, tenantId],
  )
}
