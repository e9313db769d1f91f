/*
 * Raises a toast when the server connection is lost or comes back, by comparing the status at each
 * effect run with a last-seen value that every user of the hook shares.
 */
import { useEffect } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import type { SyncStatus } from '#src/core/sync-status.ts'
import { toast } from '#src/ui/toast.tsx'

/** What was last seen by any chip on the page: together they report a change once. */
let lastSeen: 'online' | 'offline' | undefined

export function useConnectionToasts(status: SyncStatus['status'], pendingCount: number): void {
  const bootstrapped = useAppStore((state) => state.bootstrapped)
  useEffect(() => {
    if (!bootstrapped) return
    const seen = status === 'offline' ? 'offline' : 'online'
    const before = lastSeen
    lastSeen = seen
    // The first sighting only sets the baseline, so a page that starts offline shows no toast.
    if (before === undefined || before === seen) return
    if (seen === 'offline') {
      toast.warning('انقطع الاتصال بالخادم — البيع مستمر وتُحفظ الفواتير محلياً ثم تُرحَّل تلقائياً')
    } else {
      toast.success(
        pendingCount > 0 ? `عاد الاتصال — تُرحَّل ${pendingCount} فاتورة الآن` : 'عاد الاتصال بالخادم',
      )
    }
  }, [bootstrapped, status, pendingCount])
}
