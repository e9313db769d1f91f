/*
 * Gives the till its customer list, from the device's snapshot while offline and otherwise from
 * the server.
 */
import { useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { getSyncEngine, useIsOffline } from '#src/core/sync-status.ts'
import { posCustomersApi } from './pos-customers.ts'
import { customer } from './records.ts'

export function usePosCustomers(enabled = true) {
  const api = useApi()
  const offline = useIsOffline()
  // `offline` is part of the key, so a change of connection reads from the other source instead of
  // reusing the cached list.
  return useQuery({
    queryKey: queryKeys.list('customers', { offline }),
    queryFn: async () => {
      // Without a sync engine this is undefined and the server is asked even when offline; an
      // empty snapshot counts as an answer.
      const rows = offline ? await getSyncEngine()?.snapshot.customers() : undefined
      return rows ? validateRows(customer, rows) : posCustomersApi.all(api)
    },
    enabled,
    networkMode: 'always',
  })
}
