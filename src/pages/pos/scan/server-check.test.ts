/*
 * Checks how cart lines are mended once the server's record of a product is known. Each case sets
 * a cart and the fields that differ on the server against the resulting quantities, prices and
 * notes; a second test covers carts that must come back untouched. Rice stands in several carts to
 * show that other products' lines are left alone.
 */
import { expect, it } from 'vitest'
import { type CartLine, newCartLine } from '#src/domain/cart/line.ts'
import { type PosProduct, posProduct } from '#src/domain/catalogue/records.ts'
import { mendLines } from './server-check.ts'

/**
 * A single piece costs 6, while the packs come to 33 / 6 = 5.5 and 60 / 12 = 5 a piece.
 */
const held = posProduct.parse({
  id: 'milk',
  name: 'حليب',
  sell_price: 6,
  stock_qty: 50,
  is_active: true,
  units_json: [
    { name: 'شدة', factor: 6, price: 33 },
    { name: 'كرتون', factor: 12, price: 60 },
  ],
})
const line = (qty: number, more: Partial<CartLine> = {}): CartLine => ({
  ...newCartLine(held, { price: 6, qty, base: 6, manual: false, special: null }),
  ...more,
})
/**
 * A pack's price is stored as a manual one. It is told from a typed price by matching the pack's
 * price per piece, here 60 / 12 = 5.
 */
const carton = line(12, { unitPrice: 5, manualPrice: true, meta: { pack: 'كرتون × 12' } })
const rice = line(1, { productId: 'rice' })
const known = { tiered: true, wholesale: false, isStockKnown: true, format: String }

/**
 * The server's record is the held one with some fields replaced; undefined stands for a product
 * the server no longer returns.
 */
const mend = (items: CartLine[], now: Partial<PosProduct> | undefined) => {
  const mended = mendLines(items, held, now && { ...held, ...now }, known)
  return { lines: mended.items.map((one) => [one.quantity, one.unitPrice]), notes: mended.notes }
}

// Stock is given out from the first line on: with 4 for lines of 2 and 3, the last keeps 2.
// Cutting 12 to 4 also loses the price for many, so 5 goes back to 6. The weights 0.1 and 0.2 add
// up to slightly more than 0.3 in floating point, and must not count as a shortage.
it.each<[string, CartLine[], Partial<PosProduct> | undefined, unknown[], string[]]>([
  [
    'a new price',
    [line(2), rice],
    { sell_price: 7 },
    [
      [2, 7],
      [1, 6],
    ],
    ['حليب: تغيّر سعره إلى 7'],
  ],
  [
    'a new price for many',
    [line(12)],
    { price_tiers: [{ qty: 12, price: 5 }] },
    [[12, 5]],
    ['حليب: تغيّر سعره إلى 5'],
  ],
  ['a typed price stays', [line(2, { unitPrice: 4, manualPrice: true })], { sell_price: 7 }, [[2, 4]], []],
  [
    'a customer’s own price stays',
    [line(2, { unitPrice: 4, customerPrice: 4 })],
    { sell_price: 7 },
    [[2, 4]],
    [],
  ],
  [
    'a pack has a price of its own',
    [carton],
    { units_json: [{ name: 'كرتون', factor: 12, price: 72, barcode: null }] },
    [[12, 6]],
    ['حليب: تغيّر سعره إلى 6'],
  ],
  [
    'a pack whose price stays',
    [carton, line(1)],
    {},
    [
      [12, 5],
      [1, 6],
    ],
    [],
  ],
  [
    'less on the shelf',
    [line(2), rice, line(3)],
    { stock_qty: 4 },
    [
      [2, 6],
      [1, 6],
      [2, 6],
    ],
    ['حليب: الكمية خُفضت من 5 إلى 4'],
  ],
  [
    'too little for the price of many',
    [line(12, { unitPrice: 5, priceTiers: [{ qty: 12, price: 5 }] })],
    { stock_qty: 4, price_tiers: [{ qty: 12, price: 5 }] },
    [[4, 6]],
    ['حليب: الكمية خُفضت من 12 إلى 4'],
  ],
  [
    'weights that are the whole shelf',
    [line(0.1), line(0.2)],
    { stock_qty: 0.3 },
    [
      [0.1, 6],
      [0.2, 6],
    ],
    [],
  ],
  ['an empty shelf', [line(2), rice], { stock_qty: 0 }, [[1, 6]], ['حليب: نفد من المخزون — تم حذفه']],
  ['a product that is gone', [rice, line(2)], undefined, [[1, 6]], ['حليب: أُوقف بيعه — تم حذفه']],
])('%s', (_rule, items, now, lines, notes) => {
  expect(mend(items, now)).toEqual({ lines, notes })
})

it('leaves a cart alone that was right', () => {
  const items = [line(2), rice]
  expect(mendLines(items, held, { ...held }, known)).toEqual({ items, notes: [] })
  // The very same array, not an equal one: the server check compares identity to decide whether
  // the cart has to be replaced.
  expect(mendLines(items, held, { ...held }, known).items).toBe(items)
  // Sales that are on their way from this device are still to be taken off.
  const uncertain = { ...known, isStockKnown: false }
  expect(mendLines(items, held, { ...held, stock_qty: 0 }, uncertain).items).toBe(items)
})
