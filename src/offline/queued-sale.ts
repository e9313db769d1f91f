import type { FlushResult, QueuedSale } from '#src/core/sync-status.ts'

export type SaleStatus = QueuedSale['status']

export const saleStatusLabels: Record<SaleStatus, string> = {
  pending: 'معلّقة',
  posting: 'يُرحَّل…',
  failed: 'فاشلة',
  synced: 'مُرحَّلة',
}

export const emptyFlush: FlushResult = {
  synced: 0,
  failed: 0,
  deferred: 0,
  stoppedByNetwork: false,
  lastError: null,
}

/** As the sales were made; the sequence number decides between two of the same millisecond. */
export function inPostingOrder(a: QueuedSale, b: QueuedSale): number {
  if (a.createdAt !== b.createdAt) return a.createdAt < b.createdAt ? -1 : 1
  return a.offlineRef.localeCompare(b.offlineRef, 'en', { numeric: true })
}
