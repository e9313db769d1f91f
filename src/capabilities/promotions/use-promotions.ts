import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { Promotion } from '#src/domain/promotions/promotion.ts'
import { promotionReportService, promotionsService } from './promotions-service.ts'

/** What `useAction` refreshes after a change: the list, and what tills and dashboards take for running. */
export const promotionQueries = [['promotions']]

const minute = 60_000

const runningKey = (tenantId: string | null) => queryKeys.list('promotions', { active: true, tenantId })
const useTenantId = () => useAppStore((state) => state.tenant?.id ?? null)

/** `renewed`: where somebody sells by it all day. */
export function useRunningPromotions({ renewed = false } = {}) {
  const api = useApi()
  const tenantId = useTenantId()
  return useQuery({
    queryKey: runningKey(tenantId),
    queryFn: () => promotionsService.activeOfflineFirst(api, tenantId),
    staleTime: minute,
    refetchInterval: renewed && 5 * minute,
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

export function usePromotionsReport(
  { start, end }: { start: string | null; end: string | null },
  enabled = true,
) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_promotions', { start, end }),
    queryFn: () => promotionReportService.report(api, { start, end }),
    staleTime: minute,
    enabled,
  })
}
