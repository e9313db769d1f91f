/*
 * Checks the rules for receiving goods without any user interface: which quantities are proposed,
 * what is sent, what survives a delivery booked by somebody else, and which entries are refused.
 * Lines are built with arrivingLines as the dialog does, then overlaid with typed texts where a
 * case needs them.
 */
import { expect, it } from 'vitest'
import type { PurchaseOrderItem } from '#src/domain/purchasing/purchase-orders.ts'
import { parseSerialList } from '#src/domain/stock/serials.ts'
import { afterOthers, arrivingLines, toReceiveLines, validateReceiveLines } from './receive-lines.ts'

/**
 * Three pieces ordered, none received, no batch or serials; each test states only what differs.
 */
const item = (more: Partial<PurchaseOrderItem>): PurchaseOrderItem => ({
  id: 'item',
  purchase_order_id: 'order',
  product_id: 'product',
  product_name: 'هاتف',
  quantity: 3,
  unit_price: 10,
  total: 30,
  received_qty: 0,
  free_qty: 0,
  batch_number: null,
  track_batch: false,
  track_serial: false,
  unit: null,
  barcodes: [],
  ...more,
})

it('proposes what is left of an order, and free pieces that come alone with the first delivery only', () => {
  const items = [
    item({ quantity: 2.125, received_qty: 1 }),
    item({ quantity: 5, received_qty: 7 }),
    item({ id: 'gift', quantity: 0, free_qty: 4 }),
  ]
  expect(arrivingLines(items, true).map(({ qty, isGift }) => [qty, isGift])).toEqual([
    ['1.125', false],
    ['0', false],
    ['', true],
  ])
  // The item with 7 received of 5 has 0 open and drops out, while the gift stays although its
  // quantity is 0.
  expect(toReceiveLines(arrivingLines(items, true))).toEqual([
    { item_id: 'item', qty: 1.125, received_qty: 1 },
    { item_id: 'gift', qty: 0, received_qty: 0 },
  ])
  // On a later delivery the gift is an ordinary line with nothing open, so it drops out too.
  expect(toReceiveLines(arrivingLines(items, false))).toEqual([
    { item_id: 'item', qty: 1.125, received_qty: 1 },
  ])
})

it('asks anew for the quantity of what somebody else has received, and for nothing more', () => {
  const shown = [item({ id: 'tea' }), item({ id: 'rice' })]
  const typed = arrivingLines(shown, true).map((line) => ({ ...line, qty: '1', batch: 'B1' }))
  const now = [item({ id: 'tea', received_qty: 2 }), item({ id: 'rice' })]
  // Only tea changed, from 0 to 2 received, so only its quantity is blanked; both batches stay.
  expect(afterOthers(typed, now)).toMatchObject([
    { item: { received_qty: 2 }, qty: '', batch: 'B1' },
    { item: { received_qty: 0 }, qty: '1', batch: 'B1' },
  ])
})

const tracked = { track_serial: true }
// Rows without a typed qty keep the proposed 3. With free_qty 1 the fourth serial fits only
// because 3 completes the order; at 2 pieces, three serials are one too many.
it.each([
  ['a plain item needs nothing', {}, {}, null],
  ['a batch', { track_batch: true }, { batch: ' ' }, /رقم الدفعة مطلوب للصنف «هاتف»/],
  ['no batch for what stays away', { track_batch: true }, { qty: '' }, /لصنف واحد على الأقل/],
  ['three serials', tracked, { serials: 'A1,A2;A3' }, null],
  ['half a piece is rounded', tracked, { qty: '2.6', serials: 'A1\nA2\nA3' }, null],
  ['one is missing', tracked, { serials: 'A1\nA2' }, /\(2\) لا يساوي الكمية المستلمة \(3\)/],
  ['one twice', tracked, { serials: 'A1\nA2\nA1' }, /مكرر/],
  ['the free one has a number too', { ...tracked, free_qty: 1 }, { serials: 'A1,A2,A3,A4' }, null],
  ['but not before it comes', { ...tracked, free_qty: 1 }, { qty: '2', serials: 'A1,A2,A3' }, /لا يساوي/],
  ['an unreadable figure is no zero', {}, { qty: '3x' }, /أدخل كمية صحيحة للصنف «هاتف»/],
])('%s', (_rule, ordered, typed, message) => {
  const found = validateReceiveLines(
    arrivingLines([item(ordered)], true).map((line) => ({ ...line, ...typed })),
  )
  if (message) expect(found).toMatch(message)
  else expect(found).toBeNull()
})

it('reads serials however they are parted', () => {
  expect(parseSerialList(' A1, A2 ;A3\r\n\nA4،A5')).toEqual(['A1', 'A2', 'A3', 'A4', 'A5'])
})
