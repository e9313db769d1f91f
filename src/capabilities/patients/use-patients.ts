import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { patientByCustomer, patientsOnDevice } from '#src/domain/clinic/patients.ts'
import { type AppointmentFilter, appointmentsService, billableAppointmentsToday } from './appointments.ts'
import { patientsService } from './patients.ts'
import { readPatientSettings } from './settings.ts'

/** What `useAction` refreshes after a change of appointments: the lists of the office and those of the till. */
export const appointmentQueries = [['appointments'], ['pos-appointments'], ['rpc', 'report_appointments']]
export const patientQueries = [['patients'], patientsOnDevice.queryKey, ...appointmentQueries]

type Paged<Filter> = Filter & { page: number; pageSize: number }

export function usePatientsPage(query: Paged<{ search: string }>) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('patients', query),
    queryFn: () => patientsService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

export function useAppointmentsPage(query: Paged<AppointmentFilter>) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('appointments', query),
    queryFn: () => appointmentsService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

/** Of all patients, so that the till has them while the line is down. */
export function useBillableToday() {
  const api = useApi()
  return useQuery({
    queryKey: ['pos-appointments'],
    queryFn: () => billableAppointmentsToday(api),
    refetchInterval: 60_000,
  })
}

/** The patient that a customer is. Where there is no customer nobody is asked. */
export function usePatientOfCustomer(customerId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: ['pos-patients', { ofCustomer: customerId }],
    queryFn: () => patientByCustomer(api, customerId ?? ''),
    enabled: customerId !== null,
    networkMode: 'always',
  })
}

export function usePatientSettings() {
  const settings = useAppStore((state) => state.settings)
  return useMemo(() => readPatientSettings(settings), [settings])
}
