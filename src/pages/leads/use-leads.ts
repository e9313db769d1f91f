import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { toast } from '#src/ui/toast.tsx'
import { leadsApi } from './leads.ts'

/** A lead may become a customer: whatever shows those is read again too. */
export const leadQueries = [['leads'], ['customers'], ['rpc', 'lead_status_counts']]

/** Says what could not be done, and why. */
export const failureText = (what: string) => (error: unknown) =>
  toast.error(`${what}: ${error instanceof Error ? error.message : ''}`)

export function useLeads(filter: { status: string; search: string }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('leads', filter),
    queryFn: () => leadsApi.list(api, filter),
    placeholderData: keepPreviousData,
  })
}

export function useLeadStatusCounts() {
  const api = useApi()
  return useQuery({ queryKey: ['rpc', 'lead_status_counts'], queryFn: () => leadsApi.counts(api) })
}

export function useDueLeads() {
  const api = useApi()
  return useQuery({ queryKey: ['leads', 'due'], queryFn: () => leadsApi.due(api) })
}
