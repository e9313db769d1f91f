import type { Dexie, Table } from 'dexie'
import type { QueuedSale, SnapshotRow } from '#src/core/sync-status.ts'
import type { OutboxOp } from './outbox-op.ts'

export type KvEntry = { key: string; value: unknown }

/** A row of the catalogue copy: the server's own row, with what it is found by beside it. */
export type StoredRow = {
  id: string
  tenantId: string
  name: string
  barcode: string | null
  row: SnapshotRow
}

export type SnapshotTable = 'products' | 'categories' | 'customers' | 'tax_rates'

/**
 * The one database of this device, for every store that is used on it: each record that belongs to a store
 * carries `tenantId`, and each reader keeps to its own.
 */
export type OfflineDb = Dexie & {
  sale_queue: Table<QueuedSale, string>
  ops_queue: Table<OutboxOp, string>
  kv: Table<KvEntry, string>
} & Record<SnapshotTable, Table<StoredRow, string>>

const firstStores = {
  sale_queue: 'id, tenantId, status, createdAt, [tenantId+status]',
  kv: 'key',
  products: 'id, tenantId, name, barcode',
  categories: 'id, tenantId, name',
  customers: 'id, tenantId, name',
  tax_rates: 'id, tenantId',
}

export function isOfflineDbAvailable(): boolean {
  try {
    return Boolean(globalThis.indexedDB)
  } catch {
    // Some browsers throw on the mere question when the user refuses storage to the page.
    return false
  }
}

const databaseName = 'korvan_pos_offline'

/** False on a device that has never kept anything: to look into the database would load its library and make it. */
export async function isOfflineDbMade(): Promise<boolean> {
  if (!isOfflineDbAvailable()) return false
  const made = await indexedDB.databases?.().catch(() => undefined)
  return made ? made.some(({ name }) => name === databaseName) : true
}

/** The page's handle. It fails when the database cannot be opened; the next call tries again. */
export const openOfflineDb = (): Promise<OfflineDb> => handle('relaxed')

/**
 * The same database for what must outlive a power cut: a write is on the disk before its promise resolves.
 * Browsers otherwise confirm a write that still waits in memory for some seconds.
 */
export const openDurableDb = (): Promise<OfflineDb> => handle('strict')

const handles = new Map<IDBTransactionDurability, Promise<OfflineDb>>()

function handle(durability: 'strict' | 'relaxed'): Promise<OfflineDb> {
  const known = handles.get(durability)
  if (known) return known
  const opening = open(durability).catch((failure) => {
    handles.delete(durability)
    throw failure
  })
  handles.set(durability, opening)
  return opening
}

async function open(durability: 'strict' | 'relaxed'): Promise<OfflineDb> {
  const { Dexie } = await import('dexie')
  const db = new Dexie(databaseName, {
    chromeTransactionDurability: durability,
    // Serves live queries, of which there are none.
    cache: 'disabled',
  })
  db.version(1).stores(firstStores)
  db.version(2).stores({
    ...firstStores,
    ops_queue: 'id, tenantId, kind, status, createdAt, [tenantId+status]',
  })
  // The browser may close the database under the page, as when the user clears the site's data.
  db.on('close', () => void handles.delete(durability))
  await db.open()
  return db as OfflineDb
}

/** An entry of `kv`, read and written in one step that no other window can come between. */
export async function changeKv<T>(key: string, change: (value: unknown) => T): Promise<T> {
  const db = await openOfflineDb()
  return db.transaction('rw', db.kv, async () => {
    const value = change((await db.kv.get(key))?.value)
    await db.kv.put({ key, value })
    return value
  })
}
