import { useEffect } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { isOfflineDbMade } from '#src/offline/database.ts'
import { journal } from '#src/offline/journal.ts'
import { pendingByStaff } from '#src/offline/outbox-counts.ts'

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
  if (!(await isOfflineDbMade())) return
  const waiting = [...(await pendingByStaff(storeId)), ...(await journal.cutOff(storeId))]
  if (waiting.length > 0) await (await import('./open-store.ts')).sendWhatWaits(api, storeId)
}
