/*
 * Checks how an order is divided over several invoices. The first table tries the rounding of one
 * dish's shares. The second runs whole orders through each kind of choice, on an order nobody has
 * begun to pay and on one whose equal split is under way. The last case asks which part is to be
 * paid next.
 */
import { describe, expect, it } from 'vitest'
import { orderItem } from './records.ts'
import { nextPart, type SplitChoice, splitBillQuantities, splitShare } from './split-bill.ts'

// For 0.002 in three, 0.0007 is rounded down to 0 and the last part takes it all; 0.3 / 3 lies
// just below 0.1, and is rounded to four decimals first so that it does not drop to 0.099.
it.each([
  ['a third of one dish, the last takes the rest', 1, 3, [0.333, 0.333, 0.334]],
  ['whole pieces stay whole', 2, 2, [1, 1]],
  ['nothing to divide waits for the last', 0.002, 3, [0, 0, 0.002]],
  ['a share is no hair less for the arithmetic of the machine', 0.3, 3, [0.1, 0.1, 0.1]],
])('%s', (_rule, quantity, parts, shares) => {
  expect(shares.map((_, index) => splitShare(quantity, index + 1, parts))).toEqual(shares)
})

describe('an invoice sells', () => {
  const item = (id: string, fields: object) =>
    orderItem.parse({ id, product_id: 'p', product_name: id, ...fields })
  const fresh = [item('soup', { quantity: 3 }), item('tea', { quantity: 1 })]
  // Part 1 of 3 is paid; since then a soup came to the order, and the tea became two.
  const begun = [
    item('soup', { quantity: 3, split_qty: 3, paid_qty: 1 }),
    item('tea', { quantity: 2, split_qty: 1, paid_qty: 0.333 }),
    item('later', { quantity: 1 }),
    item('service', { quantity: 1, product_id: null }),
  ]
  // Part 1 of 2 with part 2 paid counts as the last, since all parts are then covered whatever
  // their order: tea gets 1 - 0.333 = 0.667.
  it.each<[string, typeof fresh, SplitChoice, number[], Record<string, number>]>([
    ['an equal part of everything', fresh, { mode: 'equal', part: 1, parts: 3 }, [], { soup: 1, tea: 0.333 }],
    [
      'of a split only what it divides',
      begun,
      { mode: 'equal', part: 2, parts: 3 },
      [1],
      { soup: 1, tea: 0.333 },
    ],
    [
      'with the last part all that is left of it',
      begun,
      { mode: 'equal', part: 1, parts: 2 },
      [2],
      { soup: 2, tea: 0.667 },
    ],
    ['whatever is left', begun, { mode: 'full' }, [1], { soup: 2, tea: 1.667, later: 1 }],
    ['single dishes', begun, { mode: 'items', itemIds: ['later'] }, [1], { later: 1 }],
  ])('%s', (_rule, order_items, choice, paid, expected) => {
    const lines = splitBillQuantities({ order_items }, choice, paid)
    expect(Object.fromEntries(lines.map((line) => [line.item.id, line.quantity]))).toEqual(expected)
  })
  it('the part that a void has made free again', () => {
    expect([nextPart([2, 3], 3), nextPart([1], 3), nextPart([1, 2], 2)]).toEqual([1, 2, null])
  })
})
