/*
 * Checks that the till's look-ups give the same answers from the server and from the catalogue
 * copy on the device. The first import puts an IndexedDB in place for that copy. A fake engine
 * decides whether the device is offline, a mocked select stands for the server, and queued sales
 * are set by hand.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { type SyncEngine, setSyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { CatalogSnapshot } from '#src/offline/snapshot.ts'
import { posProductLookup } from './product-lookup.ts'
import { queuedStockStore } from './queued-stock.ts'

const snapshot = new CatalogSnapshot('store')
/**
 * The id serves as name and barcode too, so scanning '628' finds product '628'.
 */
const product = (id: string, fields: object = {}) => ({
  id,
  name: id,
  barcode: id,
  stock_qty: 10,
  is_active: true,
  ...fields,
})
const select = vi.fn()
const api = { select } as unknown as ApiClient
const engine = { isOffline: true, state: { hasSnapshot: true }, snapshot, reportNetworkFailure: vi.fn() }
/**
 * Changes replace whole keys: a new state doesn't keep the old hasSnapshot.
 */
const run = (changes: object = {}) => setSyncEngine({ ...engine, ...changes } as unknown as SyncEngine)

beforeAll(async () => {
  await snapshot.take({
    products: [
      product('628', { units_json: [{ name: 'كرتون', factor: 12, barcode: '777' }] }),
      product('629', { is_active: false }),
      product('2000123', { sell_price: 4 }),
      product('a', { name: 'ياسمين', scientific_name: 'x' }),
      product('b', { name: 'أرز', scientific_name: ' x ', stock_qty: 30 }),
    ],
    categories: [],
    customers: [],
    taxRates: [],
    settings: {},
    fetchedAt: '',
    source: 'rpc',
  })
})
// Queued quantities are not cleared here; the tests that set them empty them at their end.
afterEach(() => {
  setSyncEngine(null)
  select.mockReset()
})

it('offline, every look-up answers from the device, less what queued sales have taken', async () => {
  run()
  queuedStockStore.getState().set(new Map([['628', 3]]), 'store')
  // Spaces and Arabic digits are cleaned off before the search; 10 in stock less 3 queued leaves
  // 7.
  expect(await posProductLookup.byBarcode(api, ' ٦٢٨ ')).toMatchObject({ id: '628', stock_qty: 7 })
  expect(await posProductLookup.byBarcode(api, '629')).toBeNull()
  expect(await posProductLookup.byUnitBarcode(api, '777')).toMatchObject({
    product: { id: '628' },
    unit: { factor: 12 },
  })
  expect(await posProductLookup.byWeightBarcode(api, '2000123012506')).toMatchObject({ qty: 1.25 })
  // The order asked for is kept, unknown ids drop out, and the inactive 629 is found here though
  // its barcode isn't.
  expect((await posProductLookup.byIds(api, ['629', 'gone', 'a'])).map(({ id }) => id)).toEqual(['629', 'a'])
  // Most stock first, 30 before 10; the spaces in ' x ' don't matter.
  expect((await posProductLookup.byScientificName(api, 'x')).map(({ id }) => id)).toEqual(['b', 'a'])
  // Names made of digits sort ahead of Arabic ones, so the last two show the order by name.
  expect((await posProductLookup.search(api, '')).map(({ id }) => id).slice(-2)).toEqual(['b', 'a'])
  expect(select).not.toHaveBeenCalled()
  queuedStockStore.getState().set(new Map(), null)
})

it('what the queue is posting is not taken off the server’s stock a second time', async () => {
  run({ isOffline: false })
  select.mockResolvedValue([product('628')])
  queuedStockStore.getState().set(new Map([['628', 3]]), 'store')
  expect(await posProductLookup.byBarcode(api, '628')).toMatchObject({ stock_qty: 7 })
  // While syncing, the queue counts as empty and the server's 10 stands.
  useSyncStatus.setState({ status: 'syncing' })
  expect(await posProductLookup.byBarcode(api, '628')).toMatchObject({ stock_qty: 10 })
  queuedStockStore.getState().set(new Map(), null)
})

it('the first call without an answer takes the device offline and is answered all the same', async () => {
  const lost = new ApiError('لا اتصال', null, 'network')
  select.mockRejectedValue(lost)
  run({ isOffline: false })
  expect(await posProductLookup.byBarcode(api, '628')).toMatchObject({ id: '628' })
  expect(engine.reportNetworkFailure).toHaveBeenCalledOnce()
  // Without a copy there is nothing to fall back on, so the caller gets the very same error.
  run({ isOffline: false, state: { hasSnapshot: false } })
  await expect(posProductLookup.byBarcode(api, '628')).rejects.toBe(lost)
})
