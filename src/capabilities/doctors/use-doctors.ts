/*
 * Holds the React Query hooks for the list of doctors and their commissions, and the hook for
 * their settings. Each query has its whole argument in its key, so another page, filter or period
 * is cached as an answer of its own.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type DoctorFilter, doctorsService, fetchDoctorCommissions } from './doctors.ts'
import { readDoctorSettings } from './settings.ts'

/** What `useAction` refreshes after a change of doctors: every picker of them, too. */
export const doctorQueries = [['doctors'], ['rpc', 'doctor_commissions'], ['rpc', 'doctors_today']]

export function useDoctorsPage(query: DoctorFilter & { page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('doctors', query),
    // While the next page loads, `keepPreviousData` leaves the rows of the last one in place, so
    // the table does not go blank.
    queryFn: () => doctorsService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

/** The first and the last day; null leaves that side open. */
export function useDoctorCommissions(period: { p_from: string | null; p_to: string | null }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('doctor_commissions', period),
    queryFn: () => fetchDoctorCommissions(api, period),
  })
}

export function useDoctorSettings() {
  const settings = useAppStore((state) => state.settings)
  // Read anew when the settings object changes, not on each render.
  return useMemo(() => readDoctorSettings(settings), [settings])
}
