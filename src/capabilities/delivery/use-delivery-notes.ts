/*
 * Holds the queries of the delivery page and the keys that refresh them. The query hooks file
 * their answers under `delivery_notes`, which `deliveryQueries` names, so a change made through
 * `useAction` renews them.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useSetting } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type DeliveryFilter, deliveryNotesService, parseDriverList } from './delivery-notes.ts'

/** What `useAction` refreshes after a change: the lists, the counts, the notes of sales, and the report. */
export const deliveryQueries = [['delivery_notes'], ['rpc', 'report_deliveries']]

/**
 * Filter, page and size are all part of the key. While another page loads, the previous rows stay
 * in place, so the list does not go blank.
 */
export function useDeliveryNotes(query: DeliveryFilter & { page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('delivery_notes', query),
    queryFn: () => deliveryNotesService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

export function useDeliveryCounts() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('delivery_notes', 'counts'),
    queryFn: () => deliveryNotesService.counts(api),
  })
}

/**
 * Gives the same array until the setting changes, so it can serve as a dependency of other hooks.
 */
export function useDrivers(): string[] {
  const setting = useSetting('delivery_drivers')
  return useMemo(() => parseDriverList(setting), [setting])
}
