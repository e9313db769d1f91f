/*
 * Times a scan from barcode to cart line without network or drawing: the lookup in the index, the
 * reading of the record and `addItem`. Two hundred products are parsed beforehand to fill the
 * cart, outside the clock.
 */
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { type PosProduct, posProduct } from '#src/domain/catalogue/records.ts'
import { readSnapshotProduct } from '#src/domain/catalogue/snapshot-products.ts'
import { ProductIndex } from '#src/offline/product-index.ts'

const rows = Array.from({ length: 20_000 }, (_, index) => ({
  id: `product-${index}`,
  name: `منتج رقم ${index}`,
  barcode: String(6_280_000_000_000 + index),
  sell_price: 10 + (index % 90),
  stock_qty: 1_000_000,
  is_active: true,
  price_tiers: [
    { qty: 12, price: 9 },
    { qty: 48, price: 8 },
  ],
}))

/** A scan without a connection, from the barcode to the line in the cart, with nothing drawn. */
export async function bench(): Promise<Array<{ name: string; value: string; aim?: string }>> {
  const index = await ProductIndex.of(rows)
  const { addItem, clear } = cartStore.getState()
  const filled = rows.slice(0, 200).map((row) => posProduct.parse(row))
  const times: number[] = []
  // Even scans hit one of the first 200 products; odd ones take rows 5,001 to 5,399, which the
  // cart does not hold. Refilling after twenty scans keeps it between 200 and 210 lines.
  for (let scan = 0; scan < 400; scan += 1) {
    if (scan % 20 === 0) {
      clear()
      for (const product of filled) addItem(product)
    }
    // Every second scan is of a product that is in the cart already.
    const barcode = rows[scan % 2 === 0 ? scan % 200 : 5_000 + scan]?.barcode ?? ''
    const start = performance.now()
    addItem(readSnapshotProduct(index.withBarcode(barcode)) as PosProduct)
    times.push(performance.now() - start)
  }
  // The cart store is shared by the whole module, so nothing is left in it.
  clear()
  times.sort((a, b) => a - b)
  // Index 380 of the 400 sorted times: only 19 scans come after it.
  const slowest = times[Math.floor(times.length * 0.95)] ?? 0
  return [
    {
      name: 'a scanned product into a cart of 200 lines, 20,000 products on the device (95 of 100 scans)',
      value: `${slowest.toFixed(2)} ms`,
      aim: 'under 2 ms',
    },
  ]
}
