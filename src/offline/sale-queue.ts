import { ApiError } from '#src/core/api-error.ts'
import { singleFlight } from '#src/core/single-flight.ts'
import type { FlushResult, QueueCounts, QueuedSale, QueuedSaleExtras } from '#src/core/sync-status.ts'
import { changeKv, type KvEntry, type OfflineDb, openDurableDb, openOfflineDb } from './database.ts'
import { dayStamp } from './day-stamp.ts'
import { classifySyncError, failureCode, failureMessage, onDevice, withinTime } from './failures.ts'
import { browserHost, type Host, throttled } from './host.ts'
import { oneWindowAtATime } from './one-window.ts'
import { emptyFlush, inPostingOrder, postedSale, type SaleStatus } from './queued-sale.ts'
import { restoreRecoveryVault } from './recovery-vault.ts'
import {
  nextNumbers,
  numbersBehind,
  provisionalNumber,
  queueNote,
  readNumbers,
  type SaleNumbers,
} from './sale-numbers.ts'

/** Sends one sale. It fails with the error that says whether another try may help. */
export type SalePoster = (sale: QueuedSale) => Promise<{ invoiceNumber: string; warnings: string[] }>

/**
 * Runs at the start of each flush, before the first of its sales: posts what they refer to. Answers the documents
 * that could not be posted yet; a sale that needs one of them waits. When it fails, every sale waits.
 */
export type PostNeeds = () => Promise<{ waiting: ReadonlySet<string>; lastError: string | null }>

export type SaleQueueSettings = {
  host?: Host
  postNeeds?: PostNeeds
  /** The browser has lost its database, and with it sales that the server did not have yet. */
  onLost?(lost: LostSales): void
  retentionMs?: number
  baseBackoffMs?: number
  maxBackoffMs?: number
  deviceCode?: string
}

export type LostSales = { count: number; lastNumber: string }

type WriteOutcome = () => Promise<unknown>
const nothing: WriteOutcome = () => Promise.resolve()

const codeLetters = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'

/** The sales of one store that wait on this device, and for a week those that have been posted. */
export class SaleQueue {
  private readonly store: SaleQueueStore
  private readonly post: SalePoster
  private readonly host: Host
  private readonly settings: Required<Omit<SaleQueueSettings, 'host' | 'postNeeds' | 'onLost' | 'deviceCode'>>
  private readonly postNeeds: PostNeeds
  private readonly listeners = new Set<() => void>()
  private readonly notify: () => void
  private code: string | undefined
  private readonly onLost: SaleQueueSettings['onLost']
  private recalled: { from: OfflineDb; done: Promise<void> } | undefined
  private stopped = false

  constructor(store: SaleQueueStore, post: SalePoster, settings: SaleQueueSettings = {}) {
    this.store = store
    this.post = post
    this.host = settings.host ?? browserHost
    this.postNeeds = settings.postNeeds ?? (async () => ({ waiting: new Set(), lastError: null }))
    this.onLost = settings.onLost
    this.code = settings.deviceCode
    this.settings = {
      retentionMs: settings.retentionMs ?? 7 * 24 * 3_600_000,
      baseBackoffMs: settings.baseBackoffMs ?? 5_000,
      maxBackoffMs: settings.maxBackoffMs ?? 600_000,
    }
    // Listeners read the whole queue again: a flush of a thousand sales must not make them do so a thousand times.
    const tellListeners = () => {
      for (const listener of [...this.listeners]) listener()
    }
    const tellWindows = this.host.joinWindows(
      `vantu_offline:${store.tenantId}:sales`,
      throttled(this.host, 1_000, tellListeners),
    )
    this.notify = throttled(this.host, 1_000, () => {
      tellListeners()
      tellWindows()
      // Only for the day on which the browser loses its database.
      store.writeNote().catch(() => undefined)
    })
  }

  /** The listener runs after every change, in whatever window; changes in quick succession share a call. */
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** Takes back what a killed page left in `posting`; while another window is posting, that may take a while. */
  async init(): Promise<void> {
    await this.goOnFromNote()
    if ((await this.store.withStatus('posting')).length > 0) {
      await this.inTurn(async () => {
        for (const { id } of await this.store.withStatus('posting')) {
          await this.store.change(id, (sale) => ({ ...sale, status: 'pending', nextAttemptAt: null }))
        }
      })
      this.notify()
    }
    await this.prune()
    await this.store.reducePosted()
  }

  /** Ends the posting after the sale that is on its way. */
  stop(): void {
    this.stopped = true
  }

  /** Three characters that tell the tills of a store apart in provisional numbers; drawn once a device. */
  async deviceCode(): Promise<string> {
    await this.goOnFromNote()
    this.code ??= await this.store.deviceCode(() => {
      const letter = () => codeLetters[Math.floor(this.host.random() * codeLetters.length)]
      return `${letter()}${letter()}${letter()}`
    })
    return this.code
  }

  /**
   * Resolves once the sale is on the disk; the cashier sees its number no earlier. The same sale again answers
   * the first record.
   */
  async enqueue(
    sale: Record<string, unknown>,
    items: Record<string, unknown>[],
    tenantId: string,
    userId: string | null = null,
    extras: QueuedSaleExtras = {},
  ): Promise<QueuedSale> {
    const id = String(sale.id ?? '')
    if (!id) throw new ApiError('بيع بلا معرّف لا يُحفظ في الطابور', 400, 'no_id')
    const code = await onDevice(this.host, this.deviceCode())
    const now = this.host.now()
    const adding = this.store.add(
      id,
      dayStamp(now),
      (numbers) => ({
        id,
        tenantId,
        status: 'pending',
        offlineRef: provisionalNumber(code, numbers),
        place: numbers.place,
        createdAt: validTime(sale.created_at) ?? new Date(now).toISOString(),
        sale,
        items,
        attempts: 0,
        lastError: null,
        lastErrorCode: null,
        nextAttemptAt: null,
        invoiceNumber: null,
        syncedAt: null,
        warnings: [],
        userId: userId ?? textOrNull(sale.user_id),
        actorName: extras.actorName ?? null,
        actorRole: extras.actorRole ?? null,
        shiftId: extras.shiftId ?? textOrNull(sale.shift_id),
        integrityHash: extras.integrityHash ?? null,
        signed: extras.signed ?? null,
      }),
      extras.alongside,
    )
    const { record, added } = await onDevice(this.host, adding)
    if (added) this.notify()
    return record
  }

  /** How long a sale waits after that many attempts: 5 s, 10 s, 20 s … 10 minutes. */
  backoffMs(attempts: number): number {
    const doublings = Math.min(Math.max(attempts - 1, 0), 20)
    return Math.min(this.settings.baseBackoffMs * 2 ** doublings, this.settings.maxBackoffMs)
  }

  /** Posts what is due, in the order of the sales. A call during a flush shares its outcome. */
  readonly flush = singleFlight((force?: boolean) => this.inTurn(() => this.postDue(force === true)))

  async retry(id: string): Promise<void> {
    const changed = await this.store.change(id, (sale) =>
      sale.status === 'synced' ? null : { ...sale, status: 'pending', attempts: 0, nextAttemptAt: null },
    )
    if (changed) this.notify()
  }

  async discard(id: string): Promise<QueuedSale | null> {
    const removed = await this.store.delete(id)
    if (removed) this.notify()
    return removed
  }

  /** Forgets posted sales after the retention period; answers how many. */
  async prune(): Promise<number> {
    const removed = await this.store.deleteSyncedBefore(
      new Date(this.host.now() - this.settings.retentionMs).toISOString(),
    )
    if (removed > 0) this.notify()
    return removed
  }

  /** Newest first. */
  async list(status?: SaleStatus): Promise<QueuedSale[]> {
    const sales = status ? await this.store.withStatus(status) : await this.store.all()
    return sales.sort((a, b) => inPostingOrder(b, a))
  }

  byId(id: string): Promise<QueuedSale | undefined> {
    return this.store.get(id)
  }

  counts(): Promise<QueueCounts> {
    return this.store.counts()
  }

  /** Once for each database: the browser may clear it under the page, and the next one is empty. */
  private async goOnFromNote(): Promise<void> {
    const db = await openOfflineDb()
    if (this.recalled?.from !== db) {
      if (this.recalled) this.code = undefined
      const done = this.store.goOnFromNote().then((lost) => {
        if (lost) this.onLost?.(lost)
      })
      this.recalled = { from: db, done }
      done.catch(() => {
        this.recalled = undefined
      })
    }
    await this.recalled.done
  }

  private inTurn<T>(run: () => Promise<T>): Promise<T> {
    return oneWindowAtATime(this.host, `${this.store.tenantId}:sales`, run)
  }

  private async postDue(force: boolean): Promise<FlushResult> {
    const now = this.host.now()
    // While it is our turn nobody else posts: a sale in `posting` was left there by a killed page.
    const due = (await this.store.withStatus('pending', 'posting')).sort(inPostingOrder)
    const result: FlushResult = { ...emptyFlush }
    if (due.length === 0) return result

    const needs = await this.postNeeds().catch((error) => {
      result.stoppedByNetwork = true
      return { waiting: new Set<string>(), lastError: failureMessage(error) }
    })
    const mustWait = ({ status, nextAttemptAt, shiftId, sale }: QueuedSale) => {
      const wait = status === 'pending' && nextAttemptAt !== null ? Date.parse(nextAttemptAt) - now : 0
      // Nothing waits longer than the longest wait: then the clock has been set back.
      const notYet = wait > 0 && wait <= this.settings.maxBackoffMs
      const refersTo = [shiftId, sale.shift_id, sale.customer_id] as string[]
      return (notYet && !force) || refersTo.some((id) => needs.waiting.has(id))
    }
    // A later sale never overtakes an earlier one.
    const waiting = result.stoppedByNetwork ? 0 : due.findIndex(mustWait)
    const tried = await this.postInTurn(waiting < 0 ? due : due.slice(0, waiting), result)
    const next = due[tried]
    if (next) {
      result.stoppedByNetwork = true
      result.deferred += due.length - tried
      result.lastError ??= needs.lastError ?? next.lastError
    }
    if (result.synced > 0) await this.prune()
    return result
  }

  /**
   * Answers how many were tried. While a sale is on its way, the outcome of the last one is written down and the next
   * one taken up: the queue goes out as fast as the server takes it.
   */
  private async postInTurn(sales: readonly QueuedSale[], result: FlushResult): Promise<number> {
    let taken = await this.takeUp(sales[0])
    let writeOutcome = nothing
    let tried = 0
    while (tried < sales.length && !result.stoppedByNetwork && !this.stopped) {
      tried += 1
      const [outcome, next]: [WriteOutcome, QueuedSale | null, unknown] = await Promise.all([
        taken ? this.postOne(taken, result) : nothing,
        this.takeUp(sales[tried]),
        writeOutcome(),
      ])
      writeOutcome = outcome
      taken = next
    }
    await writeOutcome()
    if (taken) {
      await this.store.change(taken.id, (sale) =>
        sale.status === 'posting' ? { ...sale, status: 'pending' } : null,
      )
    }
    return tried
  }

  /** Null for a sale that was discarded or posted since the list was read. */
  private async takeUp(sale: QueuedSale | undefined): Promise<QueuedSale | null> {
    if (!sale) return null
    return this.store.change(sale.id, (current) =>
      current.status === 'pending' || current.status === 'posting' ? { ...current, status: 'posting' } : null,
    )
  }

  /** Sends the sale and answers what writes down how that went. */
  private async postOne(sale: QueuedSale, result: FlushResult): Promise<WriteOutcome> {
    this.notify()
    const attempts = sale.attempts + 1
    let posted: Awaited<ReturnType<SalePoster>>
    try {
      posted = await withinTime(this.host, this.post(sale))
    } catch (error) {
      const passing = classifySyncError(error) === 'transient'
      const lastError = failureMessage(error)
      result.lastError = lastError
      result.stoppedByNetwork = passing
      result[passing ? 'deferred' : 'failed'] += 1
      // Without a network it waits for that alone: back it may be sooner than the next attempt.
      const waits = passing && this.host.hasNetwork()
      return async () => {
        await this.store.change(sale.id, (current) => ({
          ...current,
          status: passing ? 'pending' : 'failed',
          attempts,
          lastError,
          lastErrorCode: failureCode(error),
          nextAttemptAt: waits ? new Date(this.host.now() + this.backoffMs(attempts)).toISOString() : null,
        }))
        this.notify()
      }
    }
    result.synced += 1
    const syncedAt = new Date(this.host.now()).toISOString()
    return async () => {
      // Written also when it was discarded meanwhile: the server has it, and the list must say so.
      const { invoiceNumber, warnings } = posted
      await this.store.put(postedSale({ ...sale, invoiceNumber, warnings, syncedAt, attempts }))
      this.notify()
    }
  }
}

/** Each state by itself: a range of one key is read in a single step, and a thousand sales never hold up the next. */
export async function readSales(tenantId: string, statuses: readonly SaleStatus[]): Promise<QueuedSale[]> {
  const db = await openOfflineDb()
  const lists = await db.transaction('r', db.sale_queue, () =>
    Promise.all(
      statuses.map((status) => db.sale_queue.where('[tenantId+status]').equals([tenantId, status]).toArray()),
    ),
  )
  return lists.flat()
}

export type SaleQueueStore = ReturnType<typeof saleQueueStore>

/** The queue's view of the database: the records of one store. */
export function saleQueueStore(tenantId: string) {
  const deviceKey = `${tenantId}:off_device`
  const counterKey = `${tenantId}:off_counter`
  const note = queueNote(tenantId)
  const own = (sale: QueuedSale | undefined) => (sale?.tenantId === tenantId ? sale : undefined)
  return {
    tenantId,

    async all(): Promise<QueuedSale[]> {
      const db = await openOfflineDb()
      return db.sale_queue.where('tenantId').equals(tenantId).toArray()
    },

    withStatus: (...statuses: SaleStatus[]) => readSales(tenantId, statuses),

    /** Counted by the index, without reading a sale. */
    async counts(): Promise<QueueCounts> {
      const db = await openOfflineDb()
      const count = (status: SaleStatus) =>
        db.sale_queue.where('[tenantId+status]').equals([tenantId, status]).count()
      return db.transaction('r', db.sale_queue, async () => ({
        pending: (await count('pending')) + (await count('posting')),
        failed: await count('failed'),
        synced: await count('synced'),
      }))
    },

    async get(id: string): Promise<QueuedSale | undefined> {
      const db = await openOfflineDb()
      return own(await db.sale_queue.get(id))
    },

    async put(sale: QueuedSale): Promise<void> {
      const db = await openOfflineDb()
      await db.sale_queue.put(sale)
    },

    /** Changes the record as it stands now; null leaves it alone. Answers what it became. */
    async change(id: string, change: (sale: QueuedSale) => QueuedSale | null): Promise<QueuedSale | null> {
      const db = await openOfflineDb()
      return db.transaction('rw', db.sale_queue, async () => {
        const current = own(await db.sale_queue.get(id))
        const changed = current ? change(current) : null
        if (changed) await db.sale_queue.put(changed)
        return changed
      })
    },

    async delete(id: string): Promise<QueuedSale | null> {
      const db = await openOfflineDb()
      return db.transaction('rw', db.sale_queue, async () => {
        const sale = own(await db.sale_queue.get(id))
        if (sale) await db.sale_queue.delete(id)
        return sale ?? null
      })
    },

    async deleteSyncedBefore(time: string): Promise<number> {
      const db = await openOfflineDb()
      return db.sale_queue
        .where('createdAt')
        .below(time)
        .filter((sale) => own(sale)?.status === 'synced' && (sale.syncedAt ?? '') < time)
        .delete()
    },

    /** Earlier versions kept posted sales whole. */
    async reducePosted(): Promise<void> {
      for (const { id, sale } of await this.withStatus('synced')) {
        if ('id' in sale) await this.change(id, postedSale)
      }
    },

    async deviceCode(draw: () => string): Promise<string> {
      const { code } = await changeKv(deviceKey, (value) => {
        const known = (value as { code?: unknown } | undefined)?.code
        return { code: typeof known === 'string' && known ? known : draw() }
      })
      return code
    },

    /**
     * Takes the day's next number and writes the sale with it, in one step that no other window can come between.
     * Resolves when both are on the disk.
     */
    async add(
      id: string,
      day: string,
      build: (numbers: SaleNumbers) => QueuedSale,
      alongside?: KvEntry,
    ): Promise<{ record: QueuedSale; added: boolean }> {
      const db = await openDurableDb()
      return db.transaction('rw', db.sale_queue, db.kv, async () => {
        const existing = own(await db.sale_queue.get(id))
        if (existing) return { record: existing, added: false }
        const numbers = nextNumbers((await db.kv.get(counterKey))?.value, day)
        const record = build(numbers)
        await db.kv.put({ key: counterKey, value: numbers })
        await db.sale_queue.add(record)
        if (alongside) await db.kv.put(alongside)
        return { record, added: true }
      })
    },

    async writeNote(): Promise<void> {
      const db = await openOfflineDb()
      const [device, counter] = await db.kv.bulkGet([deviceKey, counterKey])
      const { pending, failed } = await this.counts()
      const code = (device?.value as { code: string } | undefined)?.code
      if (code) note.write({ code, numbers: readNumbers(counter?.value), waiting: pending + failed })
    },

    async goOnFromNote(): Promise<LostSales | null> {
      const known = note.read()
      if (!known) return null
      const db = await openOfflineDb()
      const isLost = await db.transaction('rw', db.kv, async () => {
        if (await db.kv.get(deviceKey)) return false
        const { place } = readNumbers((await db.kv.get(counterKey))?.value)
        await db.kv.bulkPut([
          { key: deviceKey, value: { code: known.code } },
          { key: counterKey, value: numbersBehind(known.numbers, [place]) },
        ])
        return true
      })
      if (!isLost) return null
      // A native shell has a copy of them.
      await restoreRecoveryVault()
      const { pending, failed } = await this.counts()
      const count = known.waiting - pending - failed
      return count > 0 ? { count, lastNumber: provisionalNumber(known.code, known.numbers) } : null
    },
  }
}

function validTime(value: unknown): string | null {
  const time = typeof value === 'string' ? Date.parse(value) : Number.NaN
  return Number.isNaN(time) ? null : new Date(time).toISOString()
}

const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null)
