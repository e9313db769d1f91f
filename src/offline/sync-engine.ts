import { useAppStore } from '#src/core/app-store.ts'
import { singleFlight } from '#src/core/single-flight.ts'
import {
  type FlushResult,
  getSyncEngine,
  type QueuedSale,
  type SyncEngine as RunningEngine,
  type SyncStatus,
  setSyncEngine,
  useSyncStatus,
} from '#src/core/sync-status.ts'
import { isOfflineDbAvailable } from './database.ts'
import { failureMessage, isConnectivityError, storageFailure, withinTime } from './failures.ts'
import { heldAudits } from './held-audits.ts'
import { browserHost, every, type Host } from './host.ts'
import { probeServer } from './probe.ts'
import { emptyFlush } from './queued-sale.ts'
import { type LostSales, type PostNeeds, type SalePoster, SaleQueue, saleQueueStore } from './sale-queue.ts'
import type { AuditEntry } from './services.ts'
import { CatalogSnapshot, type OfflineSnapshot } from './snapshot.ts'

/** The page's belief that the server is within reach. Every answered or unanswered request changes it. */
export type OnlineFlag = {
  get(): boolean
  set(online: boolean): void
  subscribe(listener: (online: boolean) => void): () => void
}

export type SyncEngineDeps = {
  tenantId: string
  poster: SalePoster
  fetchSnapshot(): Promise<OfflineSnapshot>
  postNeeds?: PostNeeds
  recordAudit?(entry: AuditEntry): Promise<unknown>
  /** The browser has lost its database, and with it sales that were in no book yet. */
  onLostSales?(lost: LostSales): void
  probe?(): Promise<boolean>
  /** False while the server would not take anything from whoever is signed in: the till then works as if it were offline. */
  isWelcome?(): boolean
  /** How often the probe timer comes round while nothing says that the server is out of reach. */
  probeIntervalMs?: number
  flushIntervalMs?: number
  snapshotIntervalMs?: number
  host?: Host
  status?: Pick<typeof useSyncStatus, 'getState'>
  onlineFlag?: OnlineFlag
}

const snapshotFailure = 'تعذّر تحديث البيانات المحلية'

/** A large catalogue on a slow line takes minutes. */
const longestFetchMs = 600_000

const probeDelaysMs = [2_000, 4_000, 8_000, 16_000, 30_000]

/** A connection that has held for so long is a good one. One lost earlier is looked for less and less often. */
const steadyMs = 30_000

const appOnlineFlag: OnlineFlag = {
  get: () => useAppStore.getState().online,
  set: (online) => useAppStore.getState().setOnline(online),
  subscribe: (listener) =>
    useAppStore.subscribe((state, before) => {
      if (state.online !== before.online) listener(state.online)
    }),
}

/** Knows whether the server can be reached, and does what that allows: posts the queue, renews the catalogue copy. */
export class SyncEngine implements RunningEngine {
  readonly queue: SaleQueue
  readonly snapshot: CatalogSnapshot
  private readonly deps: SyncEngineDeps
  private readonly host: Host
  private readonly status: Pick<typeof useSyncStatus, 'getState'>
  private readonly onlineFlag: OnlineFlag
  private readonly audits: ReturnType<typeof heldAudits>
  private life: 'new' | 'running' | 'stopped' = 'new'
  private cleanups: (() => void)[] = []
  private cancelProbe: (() => void) | undefined
  private probeStep = 0
  private cancelSteady: (() => void) | undefined
  private arriving: Promise<FlushResult> | null = null

  constructor(deps: SyncEngineDeps) {
    this.deps = deps
    this.host = deps.host ?? browserHost
    this.status = deps.status ?? useSyncStatus
    this.onlineFlag = deps.onlineFlag ?? appOnlineFlag
    this.queue = new SaleQueue(saleQueueStore(deps.tenantId), deps.poster, {
      host: this.host,
      ...(deps.postNeeds && { postNeeds: deps.postNeeds }),
      onLost: (lost) => deps.onLostSales?.(lost),
    })
    this.snapshot = new CatalogSnapshot(deps.tenantId)
    this.audits = heldAudits(deps.tenantId, this.host)
  }

  get tenantId(): string {
    return this.deps.tenantId
  }

  get state(): SyncStatus {
    return this.status.getState()
  }

  get isOffline(): boolean {
    return this.state.status === 'offline'
  }

  /** Resolves when sales can be queued and their counts are known; the first exchange with the server goes on behind. */
  async start(): Promise<void> {
    if (this.life !== 'new') return
    this.life = 'running'
    const { host } = this
    const checkIfOffline = () => {
      if (this.isOffline) void this.checkNow()
    }
    this.cleanups = [
      this.queue.subscribe(() => this.inBackground(this.refreshCounts())),
      host.on('online', () => {
        // A probe that was under way may still fail: the next one must not be half a minute off.
        this.probeStep = 0
        void this.checkNow()
      }),
      host.on('offline', () => this.setOffline()),
      host.on('focus', checkIfOffline),
      host.on('visibilitychange', checkIfOffline),
      this.onlineFlag.subscribe((online) => {
        if (online) this.inBackground(this.cameOnline())
        else this.setOffline()
      }),
      every(host, this.deps.flushIntervalMs ?? 60_000, () => {
        // Whatever this window has counted: a window that is closed by now may have left sales behind.
        if (this.state.status === 'online') this.inBackground(this.flush())
      }),
      every(host, this.deps.snapshotIntervalMs ?? 900_000, () => {
        if (this.state.status === 'online') void this.refreshSnapshot()
      }),
    ]
    await this.readDevice().catch((failure) => this.showFailure(failure))
    this.scheduleProbe()
    if (host.hasNetwork()) this.inBackground(this.cameOnline())
    else this.setOffline()
  }

  /** For good. A sale that is on its way is still posted, but no other after it. */
  stop(): void {
    this.life = 'stopped'
    this.queue.stop()
    this.cancelProbe?.()
    for (const cleanup of this.cleanups.splice(0)) cleanup()
  }

  readonly makeSure = singleFlight(async (): Promise<void> => {
    if (!this.isOffline && !(await this.isReached())) this.setOffline()
  })

  reportNetworkFailure(): void {
    this.setOffline()
  }

  setOffline(): void {
    if (this.life === 'stopped') return
    const wasOffline = this.isOffline
    this.patch({ status: 'offline', ...(!wasOffline && { wentOfflineAt: this.isoNow() }) })
    this.onlineFlag.set(false)
    this.cancelSteady?.()
    if (wasOffline || this.life !== 'running') return
    this.scheduleProbe()
    // The next scan is looked up on the device: have the products in memory by then.
    if (this.state.hasSnapshot) this.inBackground(this.snapshot.warmUp())
  }

  /** Posts what waits, then renews the catalogue copy. Calls that meet share one run of the posting. */
  async cameOnline(refresh = true, force = false): Promise<FlushResult> {
    const result = await this.arrive(force)
    if (refresh || result.synced > 0) await this.refreshSnapshot()
    await this.flushPendingAudits()
    return result
  }

  scheduleProbe(): void {
    this.cancelProbe?.()
    if (this.life !== 'running') return
    const offline = this.isOffline
    const delay = offline
      ? (probeDelaysMs[Math.min(this.probeStep, probeDelaysMs.length - 1)] as number)
      : (this.deps.probeIntervalMs ?? 30_000)
    this.patch({ nextProbeAt: offline ? this.host.now() + delay : null })
    this.cancelProbe = this.host.after(delay, () => {
      if (this.isOffline) {
        this.probeStep += 1
        void this.checkNow()
      } else {
        this.scheduleProbe()
      }
    })
  }

  readonly checkNow = singleFlight(async (): Promise<boolean> => {
    const reached = await this.isReached()
    if (reached) {
      await this.arrive(false).catch((failure) => this.showFailure(failure))
      // Behind: a long catalogue must not keep the next probe waiting.
      this.inBackground(this.refreshSnapshot().then(() => this.flushPendingAudits()))
    } else {
      this.setOffline()
    }
    this.scheduleProbe()
    return reached
  })

  async syncNow(): Promise<FlushResult> {
    if (this.isOffline && !(await this.checkNow())) return emptyFlush
    // A run that has begun already may pass over sales that are not due yet.
    await this.arriving?.catch(() => emptyFlush)
    return this.cameOnline(true, true)
  }

  async refreshCounts(): Promise<void> {
    this.patch({ counts: await this.queue.counts() })
  }

  async flush(force = false): Promise<FlushResult> {
    const counts = await this.queue.counts()
    this.patch({ counts })
    if (this.isOffline || counts.pending === 0) return emptyFlush
    this.patch({ status: 'syncing' })
    try {
      const result = await this.queue.flush(force)
      if (result.stoppedByNetwork && !this.host.hasNetwork()) this.setOffline()
      this.patch({
        lastFlushAt: this.isoNow(),
        lastFlush: result,
        lastError: result.failed > 0 || this.isOffline ? result.lastError : null,
        counts: await this.queue.counts(),
      })
      return result
    } finally {
      // The connection may have been lost meanwhile; then that stands.
      if (this.state.status === 'syncing') this.patch({ status: 'online' })
    }
  }

  readonly refreshSnapshot = singleFlight(async (): Promise<void> => {
    if (this.isOffline) return
    try {
      const snapshot = await withinTime(this.host, this.deps.fetchSnapshot(), longestFetchMs)
      await this.snapshot.take(snapshot)
      this.patch({ hasSnapshot: true })
      await this.snapshot.store(snapshot)
      const mended = this.state.lastError?.startsWith(snapshotFailure)
      this.patch({
        lastSnapshotAt: snapshot.fetchedAt,
        ...(mended && { lastError: null }),
      })
    } catch (error) {
      if (isConnectivityError(error)) await this.makeSure()
      if (!this.isOffline)
        this.patch({ lastError: `${snapshotFailure}: ${failureMessage(error, String(error))}` })
    }
  })

  async retry(id: string): Promise<void> {
    await this.queue.retry(id)
    await this.refreshCounts()
    if (this.isOffline) return
    await this.arriving?.catch(() => emptyFlush)
    await this.cameOnline(false, true)
  }

  async discard(id: string, reason?: string | null): Promise<QueuedSale | null> {
    const removed = await this.queue.discard(id)
    await this.refreshCounts()
    if (!removed) return null
    await this.recordAudit({
      action: 'offline_sale_discarded',
      entity: 'sale',
      entityId: removed.id,
      details: discardDetails(removed, reason),
    })
    return removed
  }

  /** Never fails for the server's sake: without a connection the entry waits on the device. */
  async recordAudit(entry: AuditEntry): Promise<void> {
    const { recordAudit } = this.deps
    if (!recordAudit) return
    if (this.isOffline) {
      await this.deferAudit(entry)
      return
    }
    try {
      await withinTime(this.host, recordAudit(entry))
    } catch (error) {
      if (isConnectivityError(error)) await this.deferAudit(entry)
    }
  }

  async deferAudit(entry: AuditEntry): Promise<void> {
    await this.audits.add(entry)
  }

  async flushPendingAudits(): Promise<void> {
    const { recordAudit } = this.deps
    if (recordAudit && !this.isOffline)
      await this.audits.record((entry) => withinTime(this.host, recordAudit(entry)))
  }

  private async readDevice(): Promise<void> {
    this.inBackground(this.queue.init())
    const meta = await this.snapshot.meta()
    this.patch({ ready: true, hasSnapshot: meta !== null, lastSnapshotAt: meta?.fetchedAt ?? null })
    await this.refreshCounts()
  }

  private isReached(): Promise<boolean> {
    return (this.deps.probe ?? probeServer)().catch(() => false)
  }

  private arrive(force: boolean): Promise<FlushResult> {
    // The run begins after this assignment: it sets the online flag, which leads here again.
    this.arriving ??= Promise.resolve()
      .then(() => this.postOnArrival(force))
      .finally(() => {
        this.arriving = null
      })
    return this.arriving
  }

  private async postOnArrival(force: boolean): Promise<FlushResult> {
    if (this.life === 'stopped') return emptyFlush
    if (this.deps.isWelcome?.() === false) {
      this.setOffline()
      return emptyFlush
    }
    this.onlineFlag.set(true)
    if (this.isOffline) {
      // Until shifts and customers made offline have arrived, the till goes on selling into the queue: the server
      // would refuse a sale that refers to them. What goes wrong here goes wrong again, and is told, in the flush.
      await this.deps.postNeeds?.().catch(() => null)
      if (!this.onlineFlag.get()) return emptyFlush
      this.cancelSteady?.()
      this.cancelSteady = this.host.after(steadyMs, () => {
        this.probeStep = 0
      })
      this.patch({ status: 'online', lastOnlineAt: this.isoNow(), nextProbeAt: null })
    }
    return this.flush(force)
  }

  /** The status belongs to the running engine alone. */
  private patch(changes: Partial<SyncStatus>): void {
    if (this.life !== 'stopped') this.status.getState().patch(changes)
  }

  private inBackground(work: Promise<unknown>): void {
    work.catch((failure) => this.showFailure(failure))
  }

  /** Only the local database can fail here; everything else has been dealt with by then. */
  private showFailure(failure: unknown): void {
    console.warn('The offline engine could not use the local database', failure)
    this.patch({ lastError: storageFailure(failure).message })
  }

  private isoNow(): string {
    return new Date(this.host.now()).toISOString()
  }
}

/** Starts the engine of a store. The one that runs for it already is kept; one of another store ends. */
export async function startSyncEngine(deps: SyncEngineDeps): Promise<SyncEngine | null> {
  if (!isOfflineDbAvailable()) return null
  const running = getSyncEngine() as SyncEngine | null
  if (running?.tenantId === deps.tenantId) return running
  running?.stop()
  const engine = new SyncEngine(deps)
  // In place before it has started: a sale that fails in this moment must already find its queue.
  setSyncEngine(engine)
  await engine.start()
  return engine
}

function discardDetails(
  { offlineRef, sale, items, lastError }: QueuedSale,
  reason: string | null | undefined,
): string {
  const total = (Number(sale.total) || 0).toFixed(2)
  const method = String(sale.payment_method ?? 'cash')
  return [
    `تجاهُل فاتورة بلا اتصال ${offlineRef} بقيمة ${total} (${items.length} صنف، ${method})`,
    lastError && `سبب الفشل: ${lastError}`,
    reason?.trim(),
  ]
    .filter(Boolean)
    .join(' — ')
}
