/*
 * Sorts the offline queue into three tabs by status, formats totals and times for display, and
 * builds the JSON file that support gets. The tabs and the export each filter the full list they
 * are given and leave it unchanged. The export sends every sale through `inOrder`, which fixes the
 * fields and their order.
 */
import type { QueuedSale } from '#src/core/sync-status.ts'

type QueueTab = {
  id: 'pending' | 'failed' | 'synced'
  label: (count: number) => string
  empty: string
  /** From the queue's own order, the newest first. */
  select: (sales: readonly QueuedSale[]) => QueuedSale[]
}

export const queueTabs: readonly QueueTab[] = [
  {
    id: 'pending',
    label: (count) => `معلّقة (${count})`,
    empty: 'لا فواتير معلّقة — كل شيء مُرحَّل',
    select: (sales) => sales.filter(({ status }) => status === 'pending' || status === 'posting'),
  },
  {
    id: 'failed',
    label: (count) => `فاشلة (${count})`,
    empty: 'لا فواتير فاشلة',
    select: (sales) => sales.filter(({ status }) => status === 'failed'),
  },
  {
    id: 'synced',
    label: (count) => `مُرحَّلة (${count})`,
    empty: 'لا فواتير مُرحَّلة خلال آخر 7 أيام',
    // `filter` has made a new array, so reversing it in place doesn't disturb the caller's queue.
    select: (sales) => sales.filter(({ status }) => status === 'synced').reverse(),
  },
]

/**
 * A missing or unreadable total gives NaN, which counts as 0, so one bad sale can't spoil a sum.
 */
export const queuedTotal = ({ sale }: QueuedSale): number => Number(sale.total) || 0

/** `2027/01/31 09:05`, by the device's clock. */
export function formatQueueTime(timestamp: string | null): string {
  // NaN gives an invalid date; a bare null would be read as the start of 1970.
  const moment = new Date(timestamp ?? Number.NaN)
  if (Number.isNaN(moment.getTime())) return '—'
  const two = (part: number) => String(part).padStart(2, '0')
  const day = [moment.getFullYear(), two(moment.getMonth() + 1), two(moment.getDate())].join('/')
  return `${day} ${two(moment.getHours())}:${two(moment.getMinutes())}`
}

/** What support asks for: the refused sales, or all of them while none is refused; whole, the newest first. */
export function queueFile(sales: readonly QueuedSale[], now: Date = new Date()) {
  const failed = sales.filter(({ status }) => status === 'failed')
  const written = [...(failed.length > 0 ? failed : sales)].sort((a, b) =>
    b.createdAt.localeCompare(a.createdAt),
  )
  // `2026-12-31T21:30:45.123Z` becomes `2026-12-31T21-30-45`, in UTC; Windows file names can't
  // hold colons.
  const stamp = now.toISOString().slice(0, 19).replaceAll(':', '-')
  return {
    name: `vantu-offline-${failed.length > 0 ? 'failed' : 'queue'}-${stamp}.json`,
    text: JSON.stringify(written.map(inOrder), null, 2),
    count: written.length,
  }
}

/**
 * A new field of `QueuedSale` reaches the file only once it is named here; undefined ones are
 * dropped by `JSON.stringify`.
 */
const inOrder = ({ id, tenantId, status, offlineRef, createdAt, sale, items, ...rest }: QueuedSale) => {
  const { attempts, lastError, lastErrorCode, nextAttemptAt, invoiceNumber, syncedAt, warnings } = rest
  const { userId, actorName, actorRole, shiftId, integrityHash } = rest
  return {
    ...{ id, tenantId, status, offlineRef, createdAt, sale, items },
    ...{ attempts, lastError, lastErrorCode, nextAttemptAt, invoiceNumber, syncedAt, warnings },
    ...{ userId, actorName, actorRole, shiftId, integrityHash },
  }
}
