import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import type { SnapshotRow } from '#src/core/sync-status.ts'
import { type OfflineDb, openOfflineDb, type SnapshotTable, type StoredRow } from './database.ts'
import { ProductIndex } from './product-index.ts'

export type OfflineSnapshot = {
  products: SnapshotRow[]
  categories: SnapshotRow[]
  customers: SnapshotRow[]
  taxRates: SnapshotRow[]
  settings: Record<string, string>
  /** Taken just before the copy was asked for. */
  fetchedAt: string
  /** The server's clock, where it told the time. */
  serverTime?: string | undefined
  source: 'rpc' | 'tables'
}

export type SnapshotMeta = {
  fetchedAt: string
  serverTime: string | null
  source: OfflineSnapshot['source']
  counts: { products: number; categories: number; customers: number; tax_rates: number; settings: number }
}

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
      const reply = await api.rpc('pos_offline_snapshot')
      const read = snapshotReply.parse(Array.isArray(reply) ? reply[0] : reply)
      return {
        products: read.products,
        categories: read.categories,
        customers: read.customers,
        taxRates: read.tax_rates,
        settings: asTexts(Object.entries(read.settings)),
        fetchedAt,
        serverTime: read.server_time ?? undefined,
        source: 'rpc',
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
      customers: rows.parse(customers),
      taxRates: rows.parse(taxRates),
      settings: asTexts(settingRows.map((row) => [String(row.key), row.value])),
      fetchedAt,
      source: 'tables',
    }
  },
}

/** Milliseconds. A row carries the time at which its change began, and is seen when that has ended. */
const longestWrite = 10_000

/** Rows read or written at a time: the page draws between two slices. */
const sliceRows = 100

/** The products are known up to this time of the server's, which its clock had reached when the page's showed `at`. */
type Known = { until: number; at: number }

/** What one store's till sells from while the server is out of reach. */
export class CatalogSnapshot {
  private readonly tenantId: string
  /** In milliseconds, from whatever beginning. */
  private readonly clock: () => number
  private index: Promise<ProductIndex> | undefined
  private known: Known | null = null

  constructor(tenantId: string, clock: () => number = () => performance.now()) {
    this.tenantId = tenantId
    this.clock = clock
  }

  /**
   * Replaces the copy. Of 20,000 products few differ from the last time; only those are written, a slice at a time.
   * One transaction for all would keep every sale waiting that is queued meanwhile. After a failure in the middle the
   * device holds rows of both copies, this page goes on with the old one, and the next renewal mends it.
   */
  async save(snapshot: OfflineSnapshot): Promise<void> {
    const db = await openOfflineDb()
    const index = await ProductIndex.of(snapshot.products)
    await this.replace(db, 'products', snapshot.products)
    await this.replace(db, 'categories', snapshot.categories)
    await this.replace(db, 'customers', snapshot.customers)
    await this.replace(db, 'tax_rates', snapshot.taxRates)
    const meta: SnapshotMeta = {
      fetchedAt: snapshot.fetchedAt,
      serverTime: snapshot.serverTime ?? null,
      source: snapshot.source,
      counts: {
        products: snapshot.products.length,
        categories: snapshot.categories.length,
        customers: snapshot.customers.length,
        tax_rates: snapshot.taxRates.length,
        settings: Object.keys(snapshot.settings).length,
      },
    }
    await db.kv.bulkPut([
      { key: this.key('settings'), value: snapshot.settings },
      { key: this.key('meta'), value: meta },
    ])
    this.index = Promise.resolve(index)
    this.known = this.knownSince(meta.serverTime)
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
    const isKnown = ({ id, updated_at }: SnapshotRow) =>
      Boolean(updated_at) && index.withId(text(id))?.updated_at === updated_at
    const changed = rows.filter((row) => !isKnown(row))
    index.put(changed)
    await this.write(await openOfflineDb(), 'products', changed)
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

  /** Null until a copy has been saved. */
  async meta(): Promise<SnapshotMeta | null> {
    return ((await this.readKv('meta')) as SnapshotMeta | undefined) ?? null
  }

  async settings(): Promise<Record<string, string>> {
    return ((await this.readKv('settings')) as Record<string, string> | undefined) ?? {}
  }

  async products(): Promise<SnapshotRow[]> {
    return (await this.productIndex()).rows
  }

  categories(): Promise<SnapshotRow[]> {
    return this.rowsOf('categories')
  }

  customers(): Promise<SnapshotRow[]> {
    return this.rowsOf('customers')
  }

  taxRates(): Promise<SnapshotRow[]> {
    return this.rowsOf('tax_rates')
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

  private async rowsOf(table: SnapshotTable): Promise<SnapshotRow[]> {
    const found: SnapshotRow[] = []
    await this.eachSlice(await openOfflineDb(), table, (slice) =>
      found.push(...slice.map((stored) => stored.row)),
    )
    return found
  }

  /** The store's rows of a table in the order of their ids, a slice at a time. */
  private async eachSlice(
    db: OfflineDb,
    table: SnapshotTable,
    visit: (slice: StoredRow[]) => void,
  ): Promise<void> {
    // Below every text, which is what ids are.
    let last: string | number = Number.NEGATIVE_INFINITY
    for (;;) {
      const slice: StoredRow[] = await db[table].where(':id').above(last).limit(sliceRows).toArray()
      visit(slice.filter((stored) => stored.tenantId === this.tenantId))
      if (slice.length < sliceRows) return
      last = slice.at(-1)?.id ?? last
    }
  }

  private async replace(db: OfflineDb, table: SnapshotTable, list: readonly SnapshotRow[]): Promise<void> {
    const toWrite = new Map(list.map((row) => [text(row.id), row]))
    const gone: string[] = []
    await this.eachSlice(db, table, (slice) => {
      for (const { id, row } of slice) {
        const next = toWrite.get(id)
        if (!next) gone.push(id)
        else if (sameJson(row, next)) toWrite.delete(id)
      }
    })
    await db[table].bulkDelete(gone)
    await this.write(db, table, [...toWrite.values()])
  }

  private async write(db: OfflineDb, table: SnapshotTable, list: readonly SnapshotRow[]): Promise<void> {
    for (let start = 0; start < list.length; start += sliceRows) {
      await db[table].bulkPut(
        list.slice(start, start + sliceRows).map((row) => ({
          id: text(row.id),
          tenantId: this.tenantId,
          name: text(row.name),
          barcode: row.barcode === null || row.barcode === undefined ? null : String(row.barcode),
          row,
        })),
      )
    }
  }

  private async readKv(name: 'meta' | 'settings'): Promise<unknown> {
    const db = await openOfflineDb()
    return (await db.kv.get(this.key(name)))?.value
  }

  private key(name: 'meta' | 'settings'): string {
    return `${this.tenantId}:snap:${name}`
  }
}

/** Of two values that came out of JSON. */
function sameJson(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  const keys = Object.keys(a)
  return (
    Array.isArray(a) === Array.isArray(b) &&
    keys.length === Object.keys(b).length &&
    keys.every((key) => sameJson((a as SnapshotRow)[key], (b as SnapshotRow)[key]))
  )
}

const asTexts = (entries: [string, unknown][]): Record<string, string> =>
  Object.fromEntries(entries.map(([key, value]) => [key, text(value)]))

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))
