import type { SnapshotRow } from '#src/core/sync-status.ts'
import { type OfflineDb, openOfflineDb, type SnapshotTable, type StoredRow } from './database.ts'

/** What a till needs of its store to sell without the server. */
export type CatalogueCopy = {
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
  source: CatalogueCopy['source']
  counts: { products: number; categories: number; customers: number; tax_rates: number; settings: number }
}

/** Rows written at a time: so long may a sale wait that is queued meanwhile. */
const writtenRows = 100

/** Rows read at a time: the page draws between two slices, and each asks the disk anew. */
const readRows = 500

/**
 * Replaces the store's copy on the disk. Of 20,000 products few differ from the last time; only those are written, a
 * slice at a time: one transaction for all would keep every sale waiting that is queued meanwhile. After a failure in
 * the middle the device holds rows of both copies, with the time of the old one: the next renewal mends it.
 */
export async function storeSnapshot(tenantId: string, snapshot: CatalogueCopy): Promise<void> {
  const db = await openOfflineDb()
  await replace(db, tenantId, 'products', snapshot.products)
  await replace(db, tenantId, 'categories', snapshot.categories)
  await replace(db, tenantId, 'customers', snapshot.customers)
  await replace(db, tenantId, 'tax_rates', snapshot.taxRates)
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
    { key: kvKey(tenantId, 'settings'), value: snapshot.settings },
    { key: kvKey(tenantId, 'meta'), value: meta },
  ])
}

export async function readStored(tenantId: string, name: 'meta' | 'settings'): Promise<unknown> {
  const db = await openOfflineDb()
  return (await db.kv.get(kvKey(tenantId, name)))?.value
}

export async function readStoredRows(tenantId: string, table: SnapshotTable): Promise<SnapshotRow[]> {
  const found: SnapshotRow[] = []
  await eachSlice(await openOfflineDb(), tenantId, table, (slice) =>
    found.push(...slice.map((stored) => stored.row)),
  )
  return found
}

export const storeProducts = async (tenantId: string, list: readonly SnapshotRow[]): Promise<void> =>
  write(await openOfflineDb(), tenantId, 'products', list)

/** The store's rows of a table in the order of their ids, a slice at a time. */
async function eachSlice(
  db: OfflineDb,
  tenantId: string,
  table: SnapshotTable,
  visit: (slice: StoredRow[]) => void,
): Promise<void> {
  // Below every text, which is what ids are.
  let last: string | number = Number.NEGATIVE_INFINITY
  for (;;) {
    const slice: StoredRow[] = await db[table].where(':id').above(last).limit(readRows).toArray()
    visit(slice.filter((stored) => stored.tenantId === tenantId))
    if (slice.length < readRows) return
    last = slice.at(-1)?.id ?? last
  }
}

async function replace(
  db: OfflineDb,
  tenantId: string,
  table: SnapshotTable,
  list: readonly SnapshotRow[],
): Promise<void> {
  const toWrite = new Map(list.map((row) => [text(row.id), row]))
  const gone: string[] = []
  await eachSlice(db, tenantId, table, (slice) => {
    for (const { id, row } of slice) {
      const next = toWrite.get(id)
      if (!next) gone.push(id)
      else if (sameJson(row, next)) toWrite.delete(id)
    }
  })
  await db[table].bulkDelete(gone)
  await write(db, tenantId, table, [...toWrite.values()])
}

async function write(
  db: OfflineDb,
  tenantId: string,
  table: SnapshotTable,
  list: readonly SnapshotRow[],
): Promise<void> {
  for (let start = 0; start < list.length; start += writtenRows) {
    await db[table].bulkPut(
      list.slice(start, start + writtenRows).map((row) => ({
        id: text(row.id),
        tenantId,
        name: text(row.name),
        barcode: row.barcode === null || row.barcode === undefined ? null : String(row.barcode),
        row,
      })),
    )
  }
}

const kvKey = (tenantId: string, name: 'meta' | 'settings') => `${tenantId}:snap:${name}`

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

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))
