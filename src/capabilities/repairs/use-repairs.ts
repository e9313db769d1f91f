/*
 * Wraps the reads of `repairsService` in React Query hooks, so that screens share cached results.
 * Ticket and line keys are built from the two table names listed in `repairQueries`, which is how
 * a write elsewhere reaches them; a hook keyed under another name isn't refreshed that way.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { repairSettings } from './settings.ts'
import { type RepairFilter, repairsService } from './tickets.ts'

/** What `useAction` refreshes after a change of tickets or their lines. */
export const repairQueries = [['repair_orders'], ['repair_order_items']]

/**
 * The whole filter and page go into the key. While the next page loads, the former rows stay, so
 * they may briefly not match the filter.
 */
export function useRepairTickets(query: RepairFilter & { page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('repair_orders', query),
    queryFn: () => repairsService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

export function useRepairTicket(id: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('repair_orders', id),
    queryFn: () => repairsService.get(api, id),
    staleTime: 0,
  })
}

export function useRepairItems(ticketId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('repair_order_items', ticketId),
    queryFn: () => repairsService.items(api, ticketId),
    staleTime: 0,
  })
}

/** Of all tickets in the workshop, or of one customer's. */
export function useRepairOpenSummary(customerId: string | null = null) {
  const api = useApi()
  // Polled each minute, because a ticket can become overdue through time alone, with no write to
  // trigger a refresh.
  return useQuery({
    queryKey: queryKeys.list('repair_orders', { openSummary: customerId }),
    queryFn: () => repairsService.openSummary(api, customerId),
    refetchInterval: 60_000,
  })
}

export function useTechnicians() {
  const api = useApi()
  // Keyed under `staff`, so ticket changes leave it alone; it counts as fresh for five minutes.
  return useQuery({
    queryKey: ['staff', 'technicians'],
    queryFn: () => repairsService.technicians(api),
    staleTime: 300_000,
  })
}

export function useRepairsReport(range: { from: string | null; to: string | null }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_repairs', range),
    queryFn: () => repairsService.report(api, range),
  })
}

export function useRepairSettings() {
  const settings = useAppStore((state) => state.settings)
  // Keeps the same object until the stored settings change.
  return useMemo(() => repairSettings(settings), [settings])
}
