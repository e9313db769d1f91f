/*
 * Imports 20,000 products into a new shop, imports the same rows again as updates, and then
 * receives five orders of 500 of them. The steps build on each other: updates and orders refer to
 * the ids that the first import brought along. Creation of an order is not part of its time.
 */
import { randomUUID } from 'node:crypto'
import type { ImportedRow } from '#src/domain/catalogue/imported-product.ts'
import { importProducts, importStart } from '#src/domain/catalogue/product-import.ts'
import { purchaseOrdersApi } from '#src/domain/purchasing/purchase-orders.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'

const rowCount = 20_000

export async function bench() {
  const shop = await newStore({ type: 'grocery' })
  // The ids are made here, not by the server, so the later steps can name the products without
  // asking for them.
  const rows = Array.from(
    { length: rowCount },
    (_, index): ImportedRow => ({
      id: randomUUID(),
      action: 'create',
      fields: {
        name: `منتج رقم ${index}`,
        barcode: `628${index}`,
        sell_price: (index % 100) + 0.5,
        cost_price: index % 80,
      },
      stock_qty: 10,
    }),
  )
  const created = await seconds(() => importAll(shop, rows))
  const updated = await seconds(() =>
    importAll(
      shop,
      rows.map((row) => ({ ...row, action: 'update', stock_qty: 12 })),
    ),
  )
  const received = []
  // Rows 0 to 499, then 500 to 999 and so on, so no product is received twice.
  for (let turn = 0; turn < 5; turn++)
    received.push(await receiveOrder(shop, rows.slice(turn * 500, turn * 500 + 500)))
  // The third of five sorted times.
  const middle = received.sort((a, b) => a - b)[2] ?? 0
  return [
    { name: 'importing 20,000 new products', value: `${created.toFixed(1)} s`, aim: 'under 60 s' },
    { name: 'importing 20,000 updates with stock', value: `${updated.toFixed(1)} s`, aim: 'under 60 s' },
    {
      name: 'receiving an order of 500 lines',
      value: `${(middle * 1000).toFixed(0)} ms`,
      aim: 'under 1,000 ms',
    },
  ]
}

async function seconds(work: () => Promise<unknown>): Promise<number> {
  const began = performance.now()
  await work()
  return (performance.now() - began) / 1000
}

async function importAll(shop: TestStore, rows: readonly ImportedRow[]): Promise<void> {
  // A new run id each time marks the updates as an import of their own, not as a continuation of
  // the first.
  const file = { runId: randomUUID(), rows, stockMode: 'set' as const }
  const { failed } = await importProducts(shop.owner, file, importStart(), () => undefined)
  // A time for a partly failed import would look too good, so a single failed row ends the bench.
  if (failed.length > 0) throw new Error(`${failed.length} rows failed: ${failed[0]?.reason}`)
}

async function receiveOrder(shop: TestStore, products: readonly ImportedRow[]): Promise<number> {
  const { id } = await purchaseOrdersApi.create(shop.owner, {
    supplierId: null,
    notes: null,
    taxAmount: 0,
    taxInclusive: false,
    items: products.map((product) => ({
      product_id: product.id,
      product_name: product.fields.name ?? '',
      quantity: 12,
      unit_price: 3.35,
      free_qty: 1,
      batch_number: 'B1',
    })),
  })
  // The receipt names the order's own lines, not the products, so their ids are read back first.
  // 12 is the full quantity ordered.
  const lines = (await purchaseOrdersApi.items(shop.owner, id)).map((item) => ({ item_id: item.id, qty: 12 }))
  return seconds(() =>
    purchaseOrdersApi.receive(shop.owner, { orderId: id, lines, taxAmount: 0, taxInclusive: false }),
  )
}
