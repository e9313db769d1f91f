/*
 * Checks how sales made on this device change an order that was read at `read`: which pieces count
 * as paid, when the order leaves the list and when its delivery fee falls to 0. A sale counts if
 * it is unsent or was sent at or after that moment.
 */
import { expect, it } from 'vitest'
import { asPaidHere, withPaidHere } from './paid-here.ts'

const read = 1_000
const tea = { id: 'tea', product_id: 'p', quantity: 4, paid_qty: 1 }
const order = { id: 'o', order_items: [tea] }

// The tea starts with 1 of 4 paid: 2 more make 3, and 2 + 1 more make all 4, so the order
// disappears.
it.each([
  ['a sale that waits takes its pieces off', [{ id: 'tea', pieces: 2, sentAt: null }], [3]],
  ['so does one that went out after the list was read', [{ id: 'tea', pieces: 2, sentAt: 1_500 }], [3]],
  ['a later list has those pieces already', [{ id: 'tea', pieces: 2, sentAt: 500 }], [1]],
  [
    'an order whose pieces are all paid is offered no more',
    [
      { id: 'tea', pieces: 2, sentAt: 1_500 },
      { id: 'tea', pieces: 1, sentAt: null },
    ],
    [],
  ],
  ['other orders stay as they are', [{ id: 'soup', pieces: 4, sentAt: null }], [1]],
])('%s', (_rule, sold, paid) => {
  const orders = withPaidHere([order], sold, read)
  expect(orders.flatMap(({ order_items }) => order_items.map((item) => item.paid_qty))).toEqual(paid)
})

it.each([
  ['an invoice with the fee that waits here has paid the driver', 'tea', true, 0],
  ['one without it has not', 'tea', false, 15],
  ['nor has that of another order', 'soup', true, 15],
])('%s', (_rule, id, isDriverPaid, fee) => {
  const delivery = { ...order, delivery_fee: 15 }
  const paid = [{ id, pieces: 1, sentAt: null, delivery: isDriverPaid }]
  expect(asPaidHere(delivery, paid, read).delivery_fee).toBe(fee)
})
