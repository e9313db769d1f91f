/*
 * Plans several deliveries of one order in sequence, since what a delivery costs depends on what
 * was booked before it. The receive helper stands in for the books: it plans a delivery, then
 * raises the received quantities and booked sums from which the next plan starts. The cases cover
 * totals under a changing tax, free pieces and refusals.
 */
import { describe, expect, it } from 'vitest'
import { round2 } from '#src/core/rounding.ts'
import { type OrderedItem, type OrderTax, planReceipt } from './receipt-plan.ts'

const item = (id: string, quantity: number, unit_price: number, free_qty = 0): OrderedItem => ({
  id,
  product_id: id,
  product_name: id,
  quantity,
  unit_price,
  received_qty: 0,
  free_qty,
})

/** Receives the deliveries one after the other and answers what each brought. */
function receive(
  items: OrderedItem[],
  deliveries: readonly { lines: Record<string, number>; tax: OrderTax }[],
) {
  const booked = { tax: 0, total: 0, isFirst: true }
  return deliveries.map(({ lines, tax }) => {
    const sent = Object.entries(lines).map(([item_id, qty]) => ({ item_id, qty }))
    const plan = planReceipt(items, sent, tax, { ...booked }, 2)
    // Only after planning: planReceipt adds the sent quantity to received_qty itself, so raising
    // it earlier would count the delivery twice. The items are changed in place, so a new run
    // needs fresh ones.
    for (const { item_id, qty } of sent) {
      const received = items.find(({ id }) => id === item_id) as OrderedItem
      received.received_qty += qty
    }
    booked.tax = round2(booked.tax + plan.amounts.tax)
    booked.total = round2(booked.total + plan.amounts.total)
    booked.isFirst = false
    const goods = plan.arrivals.reduce((sum, { quantity, unitCost }) => sum + quantity * unitCost, 0)
    return { plan, goods: round2(goods), booked: { tax: booked.tax, total: booked.total } }
  })
}

const onTop = (amount: number) => ({ amount, inclusive: false })
const inside = (amount: number) => ({ amount, inclusive: true })

describe('receipts of one order', () => {
  it.each([
    ['in three parts that no cent divides', [onTop(15), onTop(15), onTop(15)], { tax: 15, total: 115 }],
    [
      'with the tax inside the prices',
      [inside(13.04), inside(13.04), inside(13.04)],
      { tax: 13.04, total: 100 },
    ],
    ['whose tax was corrected on the way', [onTop(15), onTop(0), onTop(5)], { tax: 5, total: 105 }],
    [
      'whose prices turned out to hold the tax',
      [onTop(15), inside(13.04), inside(13.04)],
      { tax: 13.04, total: 100 },
    ],
  ])('%s add up to its total', (_rule, taxes, expected) => {
    const made = receive(
      [item('a', 3, 100 / 3)],
      taxes.map((tax) => ({ lines: { a: 1 }, tax })),
    )
    // With taxes of 15, 0 and 5 on top, the totals booked are 38.33, 28.34 and 38.33 and the taxes
    // 5, -5 and 5: the second delivery takes back what the first had booked.
    expect(made.at(-1)?.booked).toEqual(expected)
    expect(made.map(({ plan }) => plan.isComplete)).toEqual([false, false, true])
    // Goods never come in below nothing, whatever the tax did.
    for (const { goods } of made) expect(goods).toBeGreaterThan(28)
  })
})

it('free pieces come with the last ordered one and make all of them cheaper', () => {
  const [first, second] = receive(
    [item('a', 10, 6, 2), item('gift', 0, 0, 5)],
    [
      { lines: { a: 4 }, tax: onTop(9) },
      { lines: { a: 6 }, tax: onTop(9) },
    ],
  )
  const arrivals = (made: typeof first) =>
    made?.plan.arrivals.map(({ item: { id }, quantity, unitCost }) => [id, quantity, round2(unitCost)])
  expect(arrivals(first)).toEqual([
    ['a', 4, 6],
    ['gift', 5, 0],
  ])
  // The last six bring the two free ones along: 6 * 6 = 36 spread over 8 pieces is 4.5 each.
  expect(arrivals(second)).toEqual([['a', 8, 4.5]])
})

// Tax inside the prices leaves the total at 10 * 6 = 60, so 61 exceeds it; on top it would raise
// the total as well.
it.each([
  ['more than is left', { a: 10.01 }, onTop(0), 'more_than_ordered'],
  ['a line of another order', { b: 1 }, onTop(0), 'not_ordered'],
  ['more tax than the goods cost', { a: 1 }, inside(61), 'tax_too_high'],
])('refuses %s', (_case, lines, tax, code) => {
  expect(() => receive([item('a', 10, 6)], [{ lines: lines as Record<string, number>, tax }])).toThrow(
    expect.objectContaining({ code }),
  )
})
