/*
 * Pins down the arithmetic of purchase lines: converting packs to base units, proposing a price
 * from the kept cost, merging repeated scans, judging typed figures and working out the tax. The
 * functions are called directly, without rendering a dialog.
 */
import { expect, it } from 'vitest'
import { addLine } from '#src/ui/use-lines.ts'
import { inputTax } from './input-tax.ts'
import {
  type BoughtProduct,
  inUnit,
  newOrderLine,
  oneMore,
  orderedItem,
  orderLineFaults,
  type PurchaseOrderDraftLine,
} from './order-lines.ts'

const carton = { name: 'كرتون', factor: 12, price: null, barcode: '77' }
const tea: BoughtProduct = {
  id: 'tea',
  name: 'شاي',
  unit: 'حبة',
  stock_qty: 3,
  cost_price: 1.125,
  units_json: [carton],
  track_batch: false,
  is_service: false,
}

// The quantity is typed in Arabic digits on purpose. 2 cartons of 12 make 24 pieces, 30 a carton
// makes 2.5 a piece, and the batch loses its spaces. Back in the base unit the typed 30 gives way
// to the cost, but quantity and batch stay.
it('orders packs in base units, and keeps every decimal of a price', () => {
  expect(newOrderLine(tea).price).toBe('1.125')
  const line = { ...newOrderLine(tea, carton), qty: '٢', price: '30', free: '1', batch: ' B7 ' }
  expect(orderedItem(line)).toEqual({
    product_id: 'tea',
    product_name: 'شاي (كرتون ×12)',
    quantity: 24,
    unit_price: 2.5,
    free_qty: 12,
    batch_number: 'B7',
  })
  expect(inUnit(line, '')).toMatchObject({ qty: '٢', price: '1.125' })
  expect(orderedItem(inUnit(line, ''))).toMatchObject({
    product_name: 'شاي',
    quantity: 2,
    batch_number: 'B7',
  })
})

// 8.3333 × 12 is 99.9996, and rounding the cost to 4 decimals can hide up to 0.0006, so 100 fits.
// 1.7396 × 144 is 250.5024: 251 is too far off, 250.5 is within 0.0072.
it.each([
  ['a carton of 12 at 100', 8.3333, 12, '100'],
  ['a carton of 144 at 250.5', 1.7396, 144, '250.5'],
  ['a sack of 25 kg, kept by the gram', 0.00235, 25_000, '58.75'],
  ['a screw out of a box of 3 for 1', 0.33333333, 1, '0.33333333'],
])('proposes what the bill said: %s', (_rule, cost_price, factor, price) => {
  const pack = { ...carton, factor }
  expect(newOrderLine({ ...tea, cost_price, units_json: [pack] }, pack).price).toBe(price)
})

it('a pack that is scanned again is one more of it, and a single piece a line of its own', () => {
  const scans = [newOrderLine(tea, carton), newOrderLine(tea, carton), newOrderLine(tea)]
  const lines = scans.reduce<(PurchaseOrderDraftLine & { key: string })[]>(
    (all, line, index) => addLine(all, { ...line, key: String(index) }, oneMore),
    [],
  )
  expect(lines.map(({ unitIndex, qty }) => [unitIndex, qty])).toEqual([
    ['0', '2'],
    ['', '1'],
  ])
})

// The fields are compared in order, so the faults must keep the order quantity, price, free.
it.each([
  ['what can be read is right', { qty: '0', price: '0', free: '' }, []],
  ['free pieces may come alone', { qty: '', price: '', free: '3' }, []],
  ['an unreadable figure is no zero', { qty: '1o', price: 'x', free: 'y' }, ['qty', 'price', 'free']],
  ['nor is a negative one', { qty: '-1', price: '-2', free: '-3' }, ['qty', 'price', 'free']],
  ['nothing is ordered', { qty: '', price: '5', free: '' }, ['qty']],
])('%s', (_rule, line, fields) => {
  expect(Object.keys(orderLineFaults(line))).toEqual(fields)
})

it.each([
  [false, 15],
  [true, 13.043],
])('the tax on 100 at 15 percent, inclusive %s', (isInclusive, tax) => {
  expect(inputTax(100, 15, isInclusive)).toBeCloseTo(tax, 3)
})
