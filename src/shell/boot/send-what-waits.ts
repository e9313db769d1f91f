import { useEffect } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { isOfflineDbMade, openOfflineDb } from '#src/offline/database.ts'
import { journal } from '#src/offline/journal.ts'

/**
 * Sends what somebody has signed here before a restart, as soon as there is a line: the drawer that they have counted is
 * still open elsewhere. A page that somebody has just left does so by itself.
 */
export function useSendingWhatWaits(api: ApiClient, storeId: string | undefined): void {
  useEffect(() => {
    if (!storeId || getSyncEngine()) return
    send(api, storeId).catch((failure) => console.warn('What waits goes out after the sign-in', failure))
  }, [api, storeId])
}

async function send(api: ApiClient, storeId: string): Promise<void> {
  if (await isWaiting(storeId)) await (await import('./open-store.ts')).sendWhatWaits(api, storeId)
}

/** Counted by the indexes: what reads queued sales belongs to the application, which comes after the sign-in. */
async function isWaiting(storeId: string): Promise<boolean> {
  if (!(await isOfflineDbMade())) return false
  const { sale_queue, ops_queue } = await openOfflineDb()
  const unposted = ['pending', 'posting', 'failed'].map((status) => [storeId, status])
  const waiting = [
    await sale_queue.where('[tenantId+status]').anyOf(unposted).count(),
    await ops_queue.where('tenantId').equals(storeId).count(),
    (await journal.cutOff(storeId)).length,
  ]
  return waiting.some((count) => count > 0)
}
