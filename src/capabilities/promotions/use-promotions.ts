import { useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { promotionReportService } from './promotions-service.ts'

/** What `useAction` refreshes after a change: the list, and what tills and dashboards take for running. */
export const promotionQueries = [['promotions']]

const minute = 60_000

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
