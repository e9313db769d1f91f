import { useQuery, useQueryClient } from '@tanstack/react-query'
import { useEffect, useMemo } from 'react'
import { useTenant } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { isOfflineDbAvailable } from '#src/offline/database.ts'
import { startOfflineSync } from '#src/offline/wiring.ts'

/** The sales that this device holds, newest first, read again with every change of its queue. */
export function useSaleQueue() {
  const api = useApi()
  const queries = useQueryClient()
  const tenantId = useTenant()?.id
  const queryKey = useMemo(() => queryKeys.list('sale_queue', { tenantId }), [tenantId])
  const query = useQuery({
    queryKey,
    queryFn: async () => (await startOfflineSync(api, tenantId))?.queue.list() ?? [],
    enabled: isOfflineDbAvailable(),
    // It lies on the device.
    networkMode: 'always',
    refetchOnMount: 'always',
  })
  useEffect(() => {
    let isLeft = false
    let unsubscribe: (() => void) | undefined
    startOfflineSync(api, tenantId).then(
      (engine) => {
        if (!isLeft) unsubscribe = engine?.queue.subscribe(() => void queries.invalidateQueries({ queryKey }))
      },
      () => undefined, // The query fails with the same reason, and shows it.
    )
    return () => {
      isLeft = true
      unsubscribe?.()
    }
  }, [api, queries, tenantId, queryKey])
  return query
}
