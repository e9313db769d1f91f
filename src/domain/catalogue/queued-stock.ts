/*
 * Lowers the stock that products show by what the sales still waiting in this device's queue have
 * taken. For an attached engine, every change of its queue leads to a new reading, which
 * queuedQuantities sums up per product and the store keeps together with its tenant. Components
 * read the map through useQueuedStock, and applyQueuedStock subtracts it from a copy of the
 * product, so the loaded records stay untouched.
 */
import { createStore, useStore } from 'zustand'
import { round4 } from '#src/core/rounding.ts'
import { getSyncEngine, type QueuedSale, type SyncEngine } from '#src/core/sync-status.ts'
import { parseBundleComponents, parseModifierComponents } from './bundles.ts'
import type { PosProduct } from './records.ts'

/** Product id → what sales that still wait on this device have taken. */
export type QueuedQuantities = ReadonlyMap<string, number>

type QueuedStockState = {
  queued: QueuedQuantities
  tenantId: string | null
  set(queued: QueuedQuantities, tenantId: string | null): void
}

export const queuedStockStore = createStore<QueuedStockState>()((set) => ({
  queued: new Map(),
  tenantId: null,
  set: (queued, tenantId) => set({ queued, tenantId }),
}))

export const useQueuedStock = (): QueuedQuantities => useStore(queuedStockStore, (state) => state.queued)

export function applyQueuedStock(product: PosProduct, queued: QueuedQuantities): PosProduct {
  // Services hold no stock and are never lowered. For goods, 10 in stock with 3 queued shows 7,
  // and the result may fall below zero.
  const taken = product.is_service ? 0 : (queued.get(product.id) ?? 0)
  return taken > 0 ? { ...product, stock_qty: round4(product.stock_qty - taken) } : product
}

/**
 * With nothing queued the same array comes back, so its identity does not change.
 */
export const applyQueuedStockToList = (products: PosProduct[], queued: QueuedQuantities): PosProduct[] =>
  queued.size === 0 ? products : products.map((product) => applyQueuedStock(product, queued))

type Reserving = Pick<QueuedSale, 'status' | 'tenantId' | 'items'>

export function queuedQuantities(sales: readonly Reserving[], tenantId: string | null): Map<string, number> {
  const taken = new Map<string, number>()
  const take = (productId: string, quantity: number) => {
    if (productId && quantity > 0) taken.set(productId, (taken.get(productId) ?? 0) + quantity)
  }
  for (const sale of sales) {
    // Without a tenantId the sales of every tenant count.
    if (sale.status === 'synced' || (tenantId && sale.tenantId !== tenantId)) continue
    for (const item of sale.items) {
      // Free units leave the shelf as well: 2 paid and 1 free take 3.
      const units = finite(item.quantity) + finite(item.free_qty)
      if (typeof item.product_id !== 'string' || units <= 0) continue
      const meta = item.meta as Record<string, unknown> | null | undefined
      const parts = parseBundleComponents(meta)
      // A bundle takes its parts instead of itself: 2 bundles with 3 of a part take 6 of it. Parts
      // of modifiers come on top in either case.
      if (parts.length === 0) take(item.product_id, units)
      for (const part of [...parts, ...parseModifierComponents(meta)]) take(part.product_id, part.qty * units)
    }
  }
  return taken
}

/**
 * One unreadable quantity counts as 0 instead of turning the whole sum into NaN.
 */
function finite(value: unknown): number {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/**
 * Attaching an engine again must not subscribe twice; held weakly, an engine can still be
 * collected.
 */
const attached = new WeakSet<SyncEngine>()
/**
 * Shared by all engines, so a reading for one also outdates an unfinished reading for another.
 */
let newest = 0

/** Keeps the store in step with the engine's sale queue. */
export function attachQueuedStockOverlay(engine: SyncEngine): void {
  if (attached.has(engine)) return
  attached.add(engine)
  const recompute = async () => {
    // Each reading takes a number before it waits. If a later one has started meanwhile, this one
    // gives up below, and a slow old answer cannot overwrite a newer one.
    newest += 1
    const own = newest
    // Posted sales stay in the queue for a week, and none of them reserves anything.
    const lists = await Promise.all(
      (['pending', 'posting', 'failed'] as const).map((status) => engine.queue.list(status)),
    )
    // A sale may change its state between two of the reads.
    const sales = new Map(lists.flat().map((sale) => [sale.id, sale]))
    // Another engine may have taken over during the reads, and then these figures no longer belong
    // on screen. With none running they are still stored.
    const running = getSyncEngine()
    if (own !== newest || (running && running !== engine)) return
    queuedStockStore.getState().set(queuedQuantities([...sales.values()], engine.tenantId), engine.tenantId)
  }
  // The figures on screen stay as they were until the queue can be read again.
  const renew = () => void recompute().catch(() => undefined)
  // Subscribed before the first reading, so that no change in between is missed.
  engine.queue.subscribe(renew)
  renew()
}
