/*
 * Reads prescriptions and the controlled register through cached queries. The keys in
 * `prescriptionQueries` are prefixes: they have to match the start of the keys used by the hooks,
 * or lists stay stale after a change.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  fetchControlledDrugRegister,
  type PrescriptionFilter,
  prescriptionsService,
} from './prescriptions.ts'

/** What `useAction` refreshes after a change, and the till after a sale. */
export const prescriptionQueries = [['prescriptions'], ['rpc', 'controlled_drug_register']]

/**
 * The previous page stays visible as placeholder data while the next one loads.
 */
export function usePrescriptionsPage(query: PrescriptionFilter & { page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('prescriptions', query),
    queryFn: () => prescriptionsService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

export function useControlledDrugRegister(period: { p_from: string | null; p_to: string | null }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('controlled_drug_register', period),
    queryFn: () => fetchControlledDrugRegister(api, period),
  })
}
