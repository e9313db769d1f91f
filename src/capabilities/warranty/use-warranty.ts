import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { warrantySettings } from './settings.ts'
import { warrantyService } from './warranties.ts'

export function useWarrantySettings() {
  const settings = useAppStore((state) => state.settings)
  return useMemo(() => warrantySettings(settings), [settings])
}

/** The warranties as they stand now, with the first `rows` of those that end within so many days. */
export function useWarrantyReport(days: number, rows: number) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_warranty', { days, rows }),
    queryFn: () => warrantyService.report(api, days, rows),
    staleTime: 60_000,
  })
}
