/*
 * Reads the accounts, cost centers and party names that forms choose from, through the shared
 * query cache. A hook takes the client from `useApi` and puts its arguments into the query key, so
 * callers that ask for the same share one answer. Answers count as fresh for a minute, party names
 * for five.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type Account, accountsApi, costCentersApi, partiesApi, postableAccounts } from './accounts.ts'

const minute = 60_000

export function useAccounts(activeOnly = false) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('accounts', { activeOnly }),
    queryFn: () => accountsApi.list(api, { activeOnly }),
    staleTime: minute,
  })
}

/** For pickers of forms: what people may book to by hand. */
export function usePostableAccounts(): Account[] {
  const { data } = useAccounts(true)
  // The fallback array is made inside the memo: outside it, a new one on each render would change
  // the dependency and with it the result.
  return useMemo(() => postableAccounts(data ?? []), [data])
}

export function useCostCenters(activeOnly = false) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('cost_centers', { activeOnly }),
    queryFn: () => costCentersApi.list(api, { activeOnly }),
    staleTime: minute,
  })
}

/** All customers, to choose from. */
export function useCustomerNames(enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customers', 'names'),
    queryFn: () => partiesApi.customers(api),
    staleTime: minute,
    enabled,
  })
}

/** All suppliers, to choose from. */
export function useSupplierNames(enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('suppliers', 'names'),
    queryFn: () => partiesApi.suppliers(api),
    staleTime: minute,
    enabled,
  })
}

/** Names by identifier, of customers, suppliers and staff alike. */
export function usePartyNames(ids: readonly (string | null | undefined)[]) {
  const api = useApi()
  // Without blanks and duplicates, and sorted, the same parties make one cache key: `['b', null,
  // 'a', 'b']` becomes `['a', 'b']`.
  const named = [...new Set(ids.filter((id) => id != null && id !== ''))].sort() as string[]
  return useQuery({
    queryKey: queryKeys.list('party_names', named),
    queryFn: async () => Object.fromEntries(await partiesApi.names(api, named)),
    staleTime: 5 * minute,
    enabled: named.length > 0,
  })
}
