/*
 * Times the catalogue's searches, lists and figures through the services themselves, so that
 * parsing the answers counts too. The products are inserted in one statement and analyzed first.
 * Each query then has the database to itself, as the next begins only when the last median is
 * known.
 */
import { allDatesRange } from '#src/core/date-presets.ts'
import { fetchProductStats } from '#src/domain/catalogue/product-stats.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { database, newStore } from '#tests/harness/store.ts'

/**
 * Names, barcodes and pack barcodes all come from the row's number: row 12345 has the barcode
 * 62812345 and its pack 912345, the two looked up below. A smaller count could leave those lookups
 * without a hit.
 */
const productCount = 20_000

/** What the back office waits for with the catalogue of a real shop: milliseconds from the request to parsed records. */
export async function bench() {
  const store = await newStore()
  await database().platform(async (db) => {
    // Holds for this transaction only, hence in the same callback as the insert.
    await db.value`select set_config('vantu.store', ${store.id}, true)`
    await db.rows`
      insert into products (name, barcode, scientific_name, sell_price, cost_price, stock_qty, min_stock, units_json, created_at)
      select (array['شاي','قهوة','أرز','سكر','زيت'])[n % 5 + 1] || ' صنف ' || n, '628' || n, 'Genericum ' || n, n % 100 + 0.5,
             n % 80, n % 50, 5, jsonb_build_array(jsonb_build_object('name', 'كرتون', 'factor', 12, 'barcode', '9' || n)),
             now() - n * interval '1 minute'
        from generate_series(1, ${productCount}::int) n`
  })
  await database().platform((db) => db.query('analyze store.products'))
  const api = store.owner
  const query = { stock: 'all', search: '', date: allDatesRange, page: 0, pageSize: 25 } as const
  // Functions and not promises, because `median` starts each query 141 times: 100 rounds to warm
  // up and 41 that are timed. An empty aim marks a figure without a target.
  const runs: [name: string, aim: string, run: () => Promise<unknown>][] = [
    ['a typed search in the pickers', 'under 5 ms', () => productsApi.search(api, 'صنف 1234', 12)],
    ['a scanned barcode', 'under 5 ms', () => productsApi.byBarcode(api, '62812345')],
    ['the barcode of a pack', '', () => productsApi.byUnitBarcode(api, '912345')],
    ['the first page of the list', 'under 10 ms', () => productsApi.page(api, query)],
    [
      'a search in the list',
      'under 10 ms',
      () => productsApi.page(api, { ...query, search: 'genericum 777' }),
    ],
    ['the list of low stock', '', () => productsApi.page(api, { ...query, stock: 'low' })],
    ['the figures above the list', '', () => fetchProductStats(api, allDatesRange)],
  ]
  const rows = []
  for (const [name, aim, run] of runs) {
    rows.push({ name: `20,000 products: ${name}`, value: `${(await median(run)).toFixed(1)} ms`, aim })
  }
  return rows
}

async function median(run: () => Promise<unknown>): Promise<number> {
  const times: number[] = []
  // The first requests of a server's life pay for its code being compiled.
  for (let round = 0; round < 100; round++) await run()
  // An odd number of rounds has a true middle: index 20, with twenty times on either side.
  for (let round = 0; round < 41; round++) {
    const began = performance.now()
    await run()
    times.push(performance.now() - began)
  }
  return times.sort((a, b) => a - b)[20] ?? 0
}
