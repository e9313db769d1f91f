import { expect, it } from 'vitest'
import { type CartLine, newCartLine } from '#src/domain/cart/line.ts'
import { type PosProduct, posProduct } from '#src/domain/catalogue/records.ts'
import { mendLines } from './server-check.ts'

const held = posProduct.parse({
  id: 'milk',
  name: 'حليب',
  sell_price: 6,
  stock_qty: 50,
  is_active: true,
  units_json: [{ name: 'كرتون', factor: 12, price: 60, barcode: '777' }],
})
const line = (qty: number, more: Partial<CartLine> = {}): CartLine => ({
  ...newCartLine(held, { price: 6, qty, base: 6, manual: false, special: null }),
  ...more,
})
const rice = line(1, { productId: 'rice' })
const pricing = { tiered: true, wholesale: false, format: String }

const mend = (items: CartLine[], now: Partial<PosProduct> | undefined) => {
  const mended = mendLines(items, held, now && { ...held, ...now }, pricing)
  return { lines: mended.items.map((one) => [one.quantity, one.unitPrice]), notes: mended.notes }
}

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
    [line(12, { unitPrice: 5, manualPrice: true })],
    { units_json: [{ name: 'كرتون', factor: 12, price: 72, barcode: '777' }] },
    [[12, 6]],
    ['حليب: تغيّر سعره إلى 6'],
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
  ['an empty shelf', [line(2), rice], { stock_qty: 0 }, [[1, 6]], ['حليب: نفد من المخزون — تم حذفه']],
  ['a product that is gone', [rice, line(2)], undefined, [[1, 6]], ['حليب: أُوقف بيعه — تم حذفه']],
])('%s', (_rule, items, now, lines, notes) => {
  expect(mend(items, now)).toEqual({ lines, notes })
})

it('leaves a cart alone that was right', () => {
  const items = [line(2), rice]
  expect(mendLines(items, held, { ...held }, pricing)).toEqual({ items, notes: [] })
  expect(mendLines(items, held, { ...held }, pricing).items).toBe(items)
})
