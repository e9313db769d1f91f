/*
 * Checks that invoice amounts agree in whole halalas with what a receipt says. The fixed rows give
 * documentAmounts exact line values and compare sum, tax and leftover. The random test lets the
 * cart's own functions work out total and tax first, then expects the same tax back and no
 * leftover.
 */
import { expect, it } from 'vitest'
import { lineNet, splitTaxByRate, totalDue } from '#src/domain/cart/totals.ts'
import { type DocumentLine, documentAmounts } from './amounts.ts'

/**
 * `net` is in riyals and unrounded. A rate of 0 also switches the category, so these lines form a
 * separate group without tax.
 */
const line = (net: number, rate = 15): DocumentLine => ({
  name: 'x',
  quantity: 1,
  net,
  listPrice: net,
  rate,
  category: rate > 0 ? 'S' : 'Z',
  reason: '',
})

// The last three columns are halalas, the total is riyals. In the row with a leftover, 1160 - 150
// leaves 1010 against goods of 1000: ten apart exceeds the two that rounding may explain, so the
// goods stay at 1000 and 10 is left over.
it.each([
  ['forty goods at one riyal with tax make forty', Array(40).fill(line(0.8696)), 40, 3478, 522, 0],
  ['a taxed sum moves by a halala to meet the receipt', [line(1.004), line(1.003)], 2.3, 200, 30, 0],
  [
    'a single line follows its sum, as when a last refund pays what rounding had kept',
    [line(1.008)],
    1.17,
    102,
    15,
    0,
  ],
  ['the tax is the receipt’s, whichever way it was rounded', [line(10.4348)], 12, 1044, 156, 0],
  ['also on the other side', [line(10.4348)], 12, 1043, 157, 0],
  [
    'two rates share one rounded tax, and bread bears none',
    [line(0.33), line(0.33, 5), line(1, 0)],
    1.73,
    166,
    7,
    0,
  ],
  ['what rounding alone does not explain stands apart', [line(10)], 11.6, 1000, 150, 10],
  ['goods without tax stand in a group of their own', [line(10), line(3, 0)], 14.5, 1300, 150, 0],
  ['what was given away costs nothing', [line(0), line(5)], 5.75, 500, 75, 0],
])('%s', (_rule, lines, total, net, tax, rounding) => {
  const amounts = documentAmounts(lines, { total, tax: tax / 100 })
  expect(amounts).toMatchObject({ net, tax, rounding })
  expect(amounts.lines.reduce((sum, part) => sum + part, 0)).toBe(net)
  expect(Math.min(...amounts.lines)).toBeGreaterThanOrEqual(0)
})

it('signs the total and the tax of every receipt', () => {
  const any = (most: number) => Math.ceil(Math.random() * most)
  for (let count = 0; count < 1000; count += 1) {
    const cart = Array.from({ length: any(6) }, () => ({
      unitPrice: any(50_000) / 10_000,
      quantity: any(9),
      discount: 0,
      ruleDiscounts: [],
      taxRate: [15, 15, 5, 0][any(4) - 1] ?? 0,
    }))
    const worth = cart.reduce((sum, each) => sum + lineNet(each), 0)
    // Capped at the cart's worth, so that the share kept below cannot turn negative.
    const discount = Math.min(worth, any(300) / 100)
    const { totalTax: tax } = splitTaxByRate(cart, discount, 0, 15)
    const total = totalDue(worth, { discount, tax, fee: 0 })
    const lines = cart.map((each) => line(lineNet(each) * (1 - discount / worth), each.taxRate))
    const amounts = documentAmounts(lines, { total, tax })
    // Carts are drawn without a seed, so the message carries the one that failed.
    expect([amounts.tax, amounts.rounding], JSON.stringify({ cart, discount })).toEqual([
      Math.round(tax * 100),
      0,
    ])
  }
})
