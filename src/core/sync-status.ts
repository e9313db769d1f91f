import { create } from 'zustand'

/** The outcome of one run over the queue of offline sales. */
export type FlushResult = {
  synced: number
  /** Refused by the server. */
  failed: number
  /** Left for a later run. */
  deferred: number
  stoppedByNetwork: boolean
  lastError: string | null
}

export type QueueCounts = { pending: number; failed: number; synced: number }

export type SyncStatus = {
  status: 'online' | 'offline' | 'syncing'
  /** An engine has started and read its queue. */
  ready: boolean
  /** The till can sell from a copy of the store's catalogue. `lastSnapshotAt` is set once it outlives the page. */
  hasSnapshot: boolean
  counts: QueueCounts
  /** Times are ISO texts, but for `nextProbeAt` in milliseconds, which is set only while offline. */
  lastFlushAt: string | null
  lastFlush: FlushResult | null
  lastSnapshotAt: string | null
  lastError: string | null
  nextProbeAt: number | null
  lastOnlineAt: string | null
  wentOfflineAt: string | null
}

const initialStatus: SyncStatus = {
  status: globalThis.navigator?.onLine === false ? 'offline' : 'online',
  ready: false,
  hasSnapshot: false,
  counts: { pending: 0, failed: 0, synced: 0 },
  lastFlushAt: null,
  lastFlush: null,
  lastSnapshotAt: null,
  lastError: null,
  nextProbeAt: null,
  lastOnlineAt: null,
  wentOfflineAt: null,
}

export const useSyncStatus = create<SyncStatus & { patch(changes: Partial<SyncStatus>): void }>()((set) => ({
  ...initialStatus,
  patch: (changes) => set(changes),
}))

export const useIsOffline = (): boolean => useSyncStatus((state) => state.status === 'offline')

export const useQueueCounts = (): QueueCounts => useSyncStatus((state) => state.counts)

/** A sale that waits on the device, or waited there. */
export type QueuedSale = {
  id: string
  tenantId: string
  status: 'pending' | 'posting' | 'synced' | 'failed'
  /** The provisional invoice number. */
  offlineRef: string
  createdAt: string
  /** A running number: the order of posting, which no clock can change. */
  place: number
  /** Header and lines as the till built them. */
  sale: Record<string, unknown>
  items: Record<string, unknown>[]
  attempts: number
  lastError: string | null
  lastErrorCode: string | null
  nextAttemptAt: string | null
  invoiceNumber: string | null
  syncedAt: string | null
  warnings: string[]
  userId: string | null
  actorName: string | null
  actorRole: string | null
  shiftId: string | null
  integrityHash: string | null
  /** As its maker signed it at the press, for whoever is signed in when the connection returns. */
  signed?: { key_id: string; document: string; signature: string } | null
}

export type QueuedSaleExtras = Partial<
  Pick<QueuedSale, 'actorName' | 'actorRole' | 'shiftId' | 'integrityHash' | 'signed'>
> & {
  /** Another entry of the local database, written in the same step. */
  alongside?: { key: string; value: unknown }
}

/** A row of the catalogue copy, exactly as the server gave it. */
export type SnapshotRow = Record<string, unknown>

/** What the rest of the application uses of the offline engine, which is built above the core. */
export interface SyncEngine {
  readonly tenantId: string
  readonly state: SyncStatus
  readonly isOffline: boolean
  readonly queue: {
    subscribe(listener: () => void): () => void
    enqueue(
      sale: Record<string, unknown>,
      items: Record<string, unknown>[],
      tenantId: string,
      userId?: string | null,
      extras?: QueuedSaleExtras,
    ): Promise<QueuedSale>
    list(status?: QueuedSale['status']): Promise<QueuedSale[]>
    byId(id: string): Promise<QueuedSale | undefined>
    counts(): Promise<QueueCounts>
    /** Posts what is due, in the order of the sales. */
    flush(force?: boolean): Promise<FlushResult>
  }
  readonly snapshot: {
    settings(): Promise<Record<string, string>>
    products(): Promise<SnapshotRow[]>
    categories(): Promise<SnapshotRow[]>
    customers(): Promise<SnapshotRow[]>
    taxRates(): Promise<SnapshotRow[]>
    productByBarcode(code: string): Promise<SnapshotRow | null>
    /** The active product that is sold in a pack with this barcode. */
    productByUnitBarcode(code: string): Promise<SnapshotRow | null>
    productById(id: string): Promise<SnapshotRow | null>
    searchProducts(query: string, limit?: number): Promise<SnapshotRow[]>
    /** Has the products read that changed since the copy was taken; false when it can't tell since when. */
    renewProducts(changedSince: (time: string) => Promise<SnapshotRow[]>): Promise<boolean>
  }
  /** Probes the server now; answers whether it was reached. */
  checkNow(): Promise<boolean>
  /** Something got no answer that may have been too much to ask: goes offline only when the server cannot be reached. */
  makeSure(): Promise<void>
  /** A call got no answer: goes offline and starts probing. */
  reportNetworkFailure(): void
  /** Posts everything that waits, now. */
  syncNow(): Promise<FlushResult>
  refreshSnapshot(): Promise<void>
  refreshCounts(): Promise<void>
  retry(id: string): Promise<void>
  discard(id: string, reason?: string): Promise<QueuedSale | null>
}

let engine: SyncEngine | null = null

/** The engine of the store in use; null when none runs (no local database, or not started yet). */
export const getSyncEngine = (): SyncEngine | null => engine

export function setSyncEngine(next: SyncEngine | null): void {
  engine = next
}
