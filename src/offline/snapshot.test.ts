/*
 * Tries `CatalogSnapshot` and `offlineSnapshotApi` on an IndexedDB kept in memory, which this
 * import puts in place. Most tests save a copy, then ask both the instance that took it and a new
 * one for the same store: the new one can know only what reached the disk. The database is shared
 * by all the tests, so each begins by emptying it.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import type { SnapshotRow } from '#src/core/sync-status.ts'
import { openOfflineDb } from './database.ts'
import { CatalogSnapshot, type OfflineSnapshot, offlineSnapshotApi } from './snapshot.ts'

const copyOf = (products: SnapshotRow[], fetchedAt = '2026-03-01T08:00:00.000Z'): OfflineSnapshot => ({
  products,
  categories: [],
  customers: [],
  taxRates: [],
  settings: { country: 'SA' },
  fetchedAt,
  source: 'rpc',
})

const rice = { id: 'p1', name: 'Basmati Rice', barcode: '6281', is_active: true, sell_price: 9 }
const drug = {
  id: 'p2',
  name: 'Panadol',
  scientific_name: 'Paracetamol',
  barcode: 'Ab-7',
  is_active: true,
  units_json: '[{"name":"كرتون","barcode":"777"}]',
}

/**
 * `take` comes first, so that the instance can answer from the copy even when `store` is slow or
 * fails.
 */
async function save(snapshot: CatalogSnapshot, copy: OfflineSnapshot) {
  await snapshot.take(copy)
  await snapshot.store(copy)
}

beforeEach(async () => {
  const db = await openOfflineDb()
  await Promise.all(db.tables.map((table) => table.clear()))
})

it('finds products by barcode, pack, name and scientific name, in this store only', async () => {
  // Lies in the same table as the rows of `store-1`, so only the tenant keeps it out of the
  // answers below.
  await save(new CatalogSnapshot('other'), copyOf([{ ...rice, id: 'p9', name: 'Other store' }]))
  const saved = new CatalogSnapshot('store-1')
  await save(saved, copyOf([drug, rice]))
  // What has just been saved, and what a new page reads from the device.
  for (const snapshot of [saved, new CatalogSnapshot('store-1')]) {
    // Arabic-Indic digits between spaces have to find the barcode 6281.
    expect(await snapshot.productByBarcode(' ٦٢٨١ ')).toEqual(rice)
    expect(await snapshot.productByUnitBarcode('777')).toEqual(drug)
    expect(await snapshot.productById('p9')).toBeNull()
    expect(await snapshot.searchProducts('AB-7')).toEqual([drug])
    expect(await snapshot.searchProducts('cetamol')).toEqual([drug])
    // An empty search finds everything, rice first although the drug was handed over first; a
    // limit of 1 then keeps the rice.
    expect(await snapshot.searchProducts('')).toEqual([rice, drug])
    expect(await snapshot.searchProducts('', 1)).toEqual([rice])
  }
})

it('writes only the rows that differ', async () => {
  const snapshot = new CatalogSnapshot('store-1')
  // With rice and drug these are 602 rows, more than the 500 of one slice, so comparing them takes
  // a second read.
  const many = Array.from({ length: 600 }, (_, place) => ({
    ...rice,
    id: `q${place}`,
    attrs: { tags: [place] },
  }))
  await save(snapshot, copyOf([rice, drug, ...many]))
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // The clones are equal in content only, down to the nested `tags`, so comparing by identity
  // would write all 600 again. The drug is left out and must go from the disk, which leaves 601.
  await save(snapshot, copyOf([{ ...rice, sell_price: 10 }, ...structuredClone(many)]))
  // Settings and meta are put as well, but their records have no `row`.
  expect(put.mock.calls.filter(([record]) => record.row).map(([record]) => record.id)).toEqual(['p1'])
  put.mockRestore()
  const products = await new CatalogSnapshot('store-1').products()
  expect(products).toHaveLength(601)
  expect(products[0]).toMatchObject({ id: 'p1', sell_price: 10 })
})

it('takes in what has changed since, for this page and the next', async () => {
  let clock = 0
  const snapshot = new CatalogSnapshot('store-1', () => clock)
  const taken = { ...copyOf([rice, drug]), serverTime: '2026-03-01T08:00:20.000000+00:00' }
  await save(snapshot, taken)
  const asked: string[] = []
  // Notes the time from which changes are asked for and answers with the given rows.
  const renew = (...rows: SnapshotRow[]) =>
    snapshot.renewProducts(async (time) => {
      asked.push(time)
      return rows
    })
  const updated_at = '2026-03-01T09:00:20.5+00:00'
  const tea = { id: 'p0', name: 'Apple tea', barcode: '6281', is_active: true, updated_at }
  // Its barcode was the rice's.
  expect(await renew(tea, { ...rice, barcode: '6283', updated_at })).toBe(true)
  clock += 60_000
  const put = vi.spyOn(IDBObjectStore.prototype, 'put')
  // The same tea again: a row that brings nothing new causes no write at all.
  await renew(tea)
  expect(put).not.toHaveBeenCalled()
  put.mockRestore()
  await renew()
  // Each question reaches back ten seconds: the server's 08:00:20 gives 08:00:10, and the tea's
  // 09:00:20.5 gives 09:00:10.5. The third is a minute later because the clock moved 60,000 ms,
  // though no newer row came.
  expect(asked).toEqual(['2026-03-01T08:00:10.000Z', '2026-03-01T09:00:10.500Z', '2026-03-01T09:01:10.500Z'])
  for (const copy of [snapshot, new CatalogSnapshot('store-1')]) {
    expect((await copy.products()).map((row) => row.id)).toEqual(['p0', 'p1', 'p2'])
    expect(await copy.productByBarcode('6283')).toMatchObject({ id: 'p1' })
    expect(await copy.productByBarcode('6281')).toEqual(tea)
  }
  // Nothing was saved for this store, so there is no copy to renew.
  expect(await new CatalogSnapshot('store-2').renewProducts(async () => [])).toBe(false)
})

it('sells from a copy that cannot be written, and has the time of the old one at the next start', async () => {
  const snapshot = new CatalogSnapshot('store-1')
  await save(snapshot, copyOf([rice]))
  // IndexedDB cannot clone a function, so writing this row throws.
  const unwritable = { ...drug, broken: () => undefined }
  const next = { ...copyOf([{ ...rice, sell_price: 1 }, unwritable], 'later'), categories: [{ id: 'c1' }] }
  await expect(save(snapshot, next)).rejects.toThrow()
  expect(await snapshot.productById('p1')).toMatchObject({ sell_price: 1 })
  expect(await snapshot.categories()).toEqual([{ id: 'c1' }])
  // `storeSnapshot` writes the meta after all the rows, so a failure among them leaves the old
  // time and not `later`.
  expect((await new CatalogSnapshot('store-1').meta())?.fetchedAt).toBe('2026-03-01T08:00:00.000Z')
})

it('lets nothing wait for the writing, and keeps what has changed meanwhile', async () => {
  const snapshot = new CatalogSnapshot('store-1')
  const disk = Promise.withResolvers<void>()
  const copy: OfflineSnapshot = {
    ...copyOf([rice]),
    serverTime: '2026-03-01T08:00:20Z',
    // Stands for a slow disk: nothing is written until `disk` resolves. The inner copy goes
    // without its `store`, or it would call itself again.
    store: async (tenantId) => {
      await disk.promise
      await new CatalogSnapshot(tenantId).store({ ...copy, store: undefined })
    },
  }
  await snapshot.take(copy)
  const storing = snapshot.store(copy)
  const dearer = { ...rice, sell_price: 10, updated_at: '2026-03-01T09:00:00Z' }
  expect(await snapshot.renewProducts(async () => [dearer])).toBe(true)
  expect(await snapshot.productByBarcode('6281')).toEqual(dearer)
  // The renewed price is already answered from memory while the disk still holds nothing.
  expect(await new CatalogSnapshot('store-1').products()).toEqual([])
  disk.resolve()
  await storing
  // The copy being stored has the rice at 9, so the price of 10 must reach the disk after it or be
  // lost. Tried repeatedly, as that write need not be done when `storing` resolves.
  await vi.waitFor(async () => expect(await new CatalogSnapshot('store-1').products()).toEqual([dearer]))
})

// Both ways must give the same settings, all as text: null becomes an empty string and the number
// 5 becomes '5'. The procedure's answer comes wrapped in a list; `products` that is no list sends
// the second case to the tables.
it.each([
  ['the procedure', [{ server_time: 't', products: [rice], settings: { a: null, b: 5 } }], 'rpc'],
  ['the tables, when the procedure answers something else', { products: 'none' }, 'tables'],
])('is fetched from %s', async (_, reply, source) => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const select = async (table: string) =>
    ({ products: [rice], settings: [{ key: 'a', value: null }, { key: 'b', value: '5' }, { key: '' }] })[
      table
    ] ?? []
  const snapshot = await offlineSnapshotApi.snapshot({
    rpc: async () => reply,
    select,
  } as unknown as ApiClient)
  expect(snapshot).toMatchObject({ source, products: [rice], customers: [], settings: { a: '', b: '5' } })
  warn.mockRestore()
})
