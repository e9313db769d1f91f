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

/** As the sales were made. Those of two devices, come together in a recovery copy, may share a place. */
export function inPostingOrder(a: QueuedSale, b: QueuedSale): number {
  return a.place - b.place || a.createdAt.localeCompare(b.createdAt)
}
