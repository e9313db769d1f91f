import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { getSyncEngine, type SyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { cleanCode, type ProductPack, posProductsApi } from './pos-catalogue.ts'
import {
  applyQueuedStock,
  applyQueuedStockToList,
  type QueuedQuantities,
  queuedStockStore,
} from './queued-stock.ts'
import type { PosProduct } from './records.ts'
import { byArabicName, readSnapshotProduct, readSnapshotProducts } from './snapshot-products.ts'
import {
  defaultWeightBarcodeFormat,
  type ParsedWeightBarcode,
  parseWeightBarcode,
  type WeightBarcodeFormat,
  weightBarcodeQty,
} from './weight-barcode.ts'

type Snapshot = SyncEngine['snapshot']

/**
 * Asks the server, or the catalogue copy on this device while the server is out of reach. The first call that gets no
 * answer takes the device offline, so that the next scan does not wait for a time-out again.
 */
async function onlineOrSnapshot<T>(
  online: () => Promise<T>,
  offline: (snapshot: Snapshot) => Promise<T>,
): Promise<T> {
  const running = getSyncEngine()
  const engine = running?.state.hasSnapshot ? running : null
  if (engine?.isOffline) return offline(engine.snapshot)
  try {
    return await online()
  } catch (error) {
    if (!engine || !(error instanceof ApiError) || !error.isNetwork) throw error
    engine.reportNetworkFailure()
    return offline(engine.snapshot)
  }
}

/**
 * While the queue is being posted the server has taken off a part of it already, and nobody here knows which: goods that
 * lie on the counter must not be out of stock for that.
 */
const queuedBesideServer = (): QueuedQuantities =>
  useSyncStatus.getState().status === 'syncing' ? new Map() : queuedStockStore.getState().queued

const withQueued = (product: PosProduct, queued = queuedBesideServer()) => applyQueuedStock(product, queued)
const allWithQueued = (products: PosProduct[]) => applyQueuedStockToList(products, queuedBesideServer())
const heldWithQueued = (product: PosProduct) => withQueued(product, queuedStockStore.getState().queued)

const isActive = (product: PosProduct) => product.is_active

/** As the server has them, for whoever takes queued sales off later. */
export const productsByIds = (api: ApiClient, ids: readonly string[]): Promise<PosProduct[]> =>
  onlineOrSnapshot(
    () => posProductsApi.byIds(api, ids),
    async (snapshot) => {
      const rows = await Promise.all(ids.map((id) => snapshot.productById(id)))
      return rows.flatMap((row) => readSnapshotProduct(row) ?? [])
    },
  )

export type WeighedProduct = { parsed: ParsedWeightBarcode; product: PosProduct | null; qty: number }

/** The till's look-ups, with the same answers online and offline, less what queued sales have taken. */
export const posProductLookup = {
  async byBarcode(api: ApiClient, code: string): Promise<PosProduct | null> {
    const barcode = cleanCode(code)
    if (barcode === '') return null
    const product = await onlineOrSnapshot(
      () => posProductsApi.byBarcode(api, barcode),
      (snapshot) => storedByBarcode(snapshot, barcode),
    )
    return product && withQueued(product)
  },

  async byUnitBarcode(api: ApiClient, code: string): Promise<ProductPack | null> {
    const barcode = cleanCode(code)
    if (barcode === '') return null
    const found = await onlineOrSnapshot(
      () => posProductsApi.byUnitBarcode(api, barcode),
      (snapshot) => storedByUnitBarcode(snapshot, barcode),
    )
    return found && { ...found, product: withQueued(found.product) }
  },

  async search(api: ApiClient, text: string, limit = 50): Promise<PosProduct[]> {
    const products = await onlineOrSnapshot(
      () => posProductsApi.search(api, text, limit),
      async (snapshot) => {
        const stored = readSnapshotProducts(await snapshot.searchProducts(text, limit))
        return stored.filter(isActive).sort(byArabicName)
      },
    )
    return allWithQueued(products)
  },

  /** Active or not. */
  async byIds(api: ApiClient, ids: readonly string[]): Promise<PosProduct[]> {
    return allWithQueued(await productsByIds(api, ids))
  },

  async byScientificName(api: ApiClient, name: string, exceptId?: string | null): Promise<PosProduct[]> {
    const wanted = name.trim()
    if (wanted === '') return []
    const products = await onlineOrSnapshot(
      () => posProductsApi.byScientificName(api, wanted, exceptId),
      async (snapshot) => {
        const rows = await snapshot.products()
        const same = rows.filter((row) => String(row.scientific_name ?? '').trim() === wanted)
        return readSnapshotProducts(same)
          .filter((product) => isActive(product) && product.id !== exceptId)
          .sort((a, b) => b.stock_qty - a.stock_qty)
      },
    )
    return allWithQueued(products)
  },

  /** Null when the code is no label of a scale. One that names a price was printed from `priceOf` its product. */
  async byWeightBarcode(
    api: ApiClient,
    code: string,
    format: WeightBarcodeFormat = defaultWeightBarcodeFormat,
    priceOf: (product: PosProduct) => number | Promise<number> = (product) => product.sell_price,
  ): Promise<WeighedProduct | null> {
    const parsed = parseWeightBarcode(code, format)
    if (!parsed) return null
    const product = await this.byBarcode(api, parsed.itemCode)
    const price = product && parsed.amount !== null ? await priceOf(product) : 0
    return { parsed, product, qty: product ? weightBarcodeQty(parsed, price) : 0 }
  },
}

export type CodeLookup = Pick<typeof posProductLookup, 'byBarcode' | 'byUnitBarcode' | 'byWeightBarcode'>

/** What this device holds itself, answered without the server; null where its copy has no such code, or there is none. */
export const heldProductLookup: CodeLookup = {
  async byBarcode(_api, code) {
    const product = await inHeldCopy((snapshot) => storedByBarcode(snapshot, cleanCode(code)))
    return product && heldWithQueued(product)
  },
  async byUnitBarcode(_api, code) {
    const found = await inHeldCopy((snapshot) => storedByUnitBarcode(snapshot, cleanCode(code)))
    return found && { ...found, product: heldWithQueued(found.product) }
  },
  byWeightBarcode: posProductLookup.byWeightBarcode,
}

async function inHeldCopy<T>(look: (snapshot: Snapshot) => Promise<T | null>): Promise<T | null> {
  const engine = getSyncEngine()
  return engine?.state.hasSnapshot ? look(engine.snapshot) : null
}

async function storedByBarcode(snapshot: Snapshot, barcode: string): Promise<PosProduct | null> {
  const stored = readSnapshotProduct(await snapshot.productByBarcode(barcode))
  return stored?.is_active ? stored : null
}

async function storedByUnitBarcode(snapshot: Snapshot, barcode: string): Promise<ProductPack | null> {
  const product = readSnapshotProduct(await snapshot.productByUnitBarcode(barcode))
  const unit = product?.units_json.find((pack) => pack.barcode === barcode)
  return product && unit ? { product, unit } : null
}
