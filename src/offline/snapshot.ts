import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import type { SnapshotRow } from '#src/core/sync-status.ts'
import type { SnapshotTable } from './database.ts'
import { ProductIndex } from './product-index.ts'
import { type ReadApart, readCatalogueApart } from './snapshot-reader.ts'
import {
  type CatalogueCopy,
  readStored,
  readStoredRows,
  type SnapshotMeta,
  storeProducts,
  storeSnapshot,
} from './snapshot-store.ts'

/** `store` writes the copy where it was read; without it the page does. */
export type OfflineSnapshot = CatalogueCopy & { store?: Reading['store'] }

const rows = z
  .array(z.custom<SnapshotRow>((row) => typeof row === 'object' && row !== null && !Array.isArray(row)))
  .default([])

const snapshotReply = z.object({
  server_time: z.string().nullish(),
  products: rows,
  categories: rows,
  customers: rows,
  tax_rates: rows,
  settings: z.record(z.string(), z.unknown()).default({}),
})

export const offlineSnapshotApi = {
  /** The catalogue as it is on the server now; from its tables one by one when the procedure has no good answer. */
  async snapshot(api: ApiClient): Promise<OfflineSnapshot> {
    const fetchedAt = new Date().toISOString()
    try {
      const { answer: read, store } = await readCatalogue(api)
      return {
        products: read.products,
        categories: read.categories,
        customers: read.customers,
        taxRates: read.tax_rates,
        settings: asTexts(Object.entries(read.settings)),
        fetchedAt,
        serverTime: read.server_time ?? undefined,
        source: 'rpc',
        store,
      }
    } catch (failure) {
      console.warn('The catalogue copy is read from the tables', failure)
    }
    const active = { is_active: 'is.true' }
    const [products, categories, customers, taxRates, settings] = await Promise.all([
      api.select('products', { filters: active, order: 'name.asc' }),
      api.select('categories', { order: 'sort_order.asc,name.asc' }),
      api.select('customers', { filters: active, order: 'created_at.desc', limit: 5_000 }),
      api.select('tax_rates', { order: 'is_default.desc,rate.desc' }),
      api.select('settings', { select: 'key,value' }),
    ])
    const settingRows = rows.parse(settings).filter((row) => row.key)
    return {
      products: rows.parse(products),
      categories: rows.parse(categories),
      customers: rows.parse(customers).map(withoutPolicyNumbers),
      taxRates: rows.parse(taxRates),
      settings: asTexts(settingRows.map((row) => [String(row.key), row.value])),
      fetchedAt,
      source: 'tables',
    }
  },
}

/** What an insurer calls a customer by stays with the server: the till needs the terms alone, and the posting adds it. */
function withoutPolicyNumbers(customer: SnapshotRow): SnapshotRow {
  const attrs = customer.attrs as { insurance?: Record<string, unknown> } | null | undefined
  if (!attrs?.insurance) return customer
  const { policy_no, member_no, plan, ...insurance } = attrs.insurance
  return { ...customer, attrs: { ...attrs, insurance } }
}

type Answer = z.output<typeof snapshotReply>
type Reading = { answer: Answer; store?: ReadApart<Answer>['store'] | undefined }

async function readCatalogue(api: ApiClient): Promise<Reading> {
  const check = (answer: unknown) => snapshotReply.parse(answer)
  if (globalThis.Worker) return readCatalogueApart(api, check)
  const answer = await api.rpc('pos_offline_snapshot')
  return { answer: check(Array.isArray(answer) ? answer[0] : answer) }
}

/** Milliseconds. A row carries the time at which its change began, and is seen when that has ended. */
const longestWrite = 10_000

/** The products are known up to this time of the server's, which its clock had reached when the page's showed `at`. */
type Known = { until: number; at: number }

/** What one store's till sells from while the server is out of reach. */
export class CatalogSnapshot {
  private readonly tenantId: string
  /** In milliseconds, from whatever beginning. */
  private readonly clock: () => number
  private index: Promise<ProductIndex> | undefined
  private known: Known | null = null
  /** A copy that is not on the disk yet, or cannot be written there. */
  private taken: OfflineSnapshot | null = null
  /** Runs while a copy is written; what changes meanwhile is written after it. */
  private storing: Promise<unknown> | null = null

  constructor(tenantId: string, clock: () => number = () => performance.now()) {
    this.tenantId = tenantId
    this.clock = clock
  }

  /** From now on this page sells from the new copy. */
  async take(snapshot: OfflineSnapshot): Promise<void> {
    const before = await this.index?.catch(() => undefined)
    // Whoever has read a row that hasn't changed need not read it again.
    const products = before ? snapshot.products.map((row) => before.sameAs(row) ?? row) : snapshot.products
    const index = await ProductIndex.of(products)
    this.index = Promise.resolve(index)
    this.known = this.knownSince(snapshot.serverTime)
    this.taken = snapshot
  }

  /** Writes it to the disk, for the next start. Until then a page that is opened has the old one. */
  async store(snapshot: OfflineSnapshot): Promise<void> {
    const { settings, fetchedAt, serverTime, source } = snapshot
    const storing = snapshot.store
      ? snapshot.store(this.tenantId, { settings, fetchedAt, serverTime, source })
      : storeSnapshot(this.tenantId, snapshot)
    this.storing = storing.catch(() => undefined)
    try {
      await storing
      if (this.taken === snapshot) this.taken = null
    } finally {
      this.storing = null
    }
  }

  async renewProducts(changedSince: (time: string) => Promise<SnapshotRow[]>): Promise<boolean> {
    this.known ??= this.knownSince((await this.meta())?.serverTime)
    const { known } = this
    if (!known) return false
    await this.productIndex()
    const asked = this.clock()
    const rows = await changedSince(new Date(known.until - longestWrite).toISOString())
    const index = await this.productIndex()
    // A whole copy that was saved meanwhile is older than this answer: the next look begins at its time.
    if (this.known === known) this.known = this.knownAfter(known, asked, rows)
    // What changed shortly before the last look comes twice: after an import that is the whole catalogue.
    const changed = rows.filter((row) => !index.sameAs(row))
    index.put(changed)
    const write = () => storeProducts(this.tenantId, changed)
    // Nobody waits for the writing of a whole catalogue. What is lost here is asked for again at the next start.
    if (this.storing) this.storing = this.storing.then(write).catch(() => undefined)
    else await write()
    return true
  }

  /** The server's time has gone on with the page's, also where nothing has changed. */
  private knownAfter({ until, at }: Known, asked: number, rows: readonly SnapshotRow[]): Known {
    const newest = rows.reduce((latest, row) => Math.max(latest, Date.parse(text(row.updated_at)) || 0), 0)
    const reached = until + asked - at
    return newest > reached ? { until: newest, at: this.clock() } : { until: reached, at: asked }
  }

  private knownSince(serverTime: string | null | undefined): Known | null {
    return serverTime ? { until: Date.parse(serverTime), at: this.clock() } : null
  }

  /** Null until a copy is on the disk. */
  async meta(): Promise<SnapshotMeta | null> {
    return ((await readStored(this.tenantId, 'meta')) as SnapshotMeta | undefined) ?? null
  }

  async settings(): Promise<Record<string, string>> {
    const stored = this.taken?.settings ?? (await readStored(this.tenantId, 'settings'))
    return (stored as Record<string, string> | undefined) ?? {}
  }

  async products(): Promise<SnapshotRow[]> {
    return (await this.productIndex()).rows
  }

  async categories(): Promise<SnapshotRow[]> {
    return this.taken?.categories ?? this.rowsOf('categories')
  }

  async customers(): Promise<SnapshotRow[]> {
    return this.taken?.customers ?? this.rowsOf('customers')
  }

  async taxRates(): Promise<SnapshotRow[]> {
    return this.taken?.taxRates ?? this.rowsOf('tax_rates')
  }

  async productByBarcode(code: string): Promise<SnapshotRow | null> {
    return (await this.productIndex()).withBarcode(normalizeDigits(code.trim()))
  }

  /** The active product that is sold in a pack with this barcode. */
  async productByUnitBarcode(code: string): Promise<SnapshotRow | null> {
    return (await this.productIndex()).withUnitBarcode(normalizeDigits(code.trim()))
  }

  async productById(id: string): Promise<SnapshotRow | null> {
    return (await this.productIndex()).withId(id)
  }

  async searchProducts(query: string, limit = 50): Promise<SnapshotRow[]> {
    return (await this.productIndex()).search(query, limit)
  }

  /** Reads the products into memory, so that the first scan without a network need not wait for it. */
  async warmUp(): Promise<void> {
    await this.productIndex()
  }

  private productIndex(): Promise<ProductIndex> {
    if (this.index) return this.index
    const reading = this.rowsOf('products').then((list) => ProductIndex.of(list))
    this.index = reading
    reading.catch(() => {
      if (this.index === reading) this.index = undefined
    })
    return reading
  }

  private rowsOf(table: SnapshotTable): Promise<SnapshotRow[]> {
    return readStoredRows(this.tenantId, table)
  }
}

const asTexts = (entries: [string, unknown][]): Record<string, string> =>
  Object.fromEntries(entries.map(([key, value]) => [key, text(value)]))

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))
