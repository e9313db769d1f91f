import { expect, it } from 'vitest'
import { type DocumentLine, documentAmounts } from './amounts.ts'

const line = (net: number, rate = 15): DocumentLine => ({
  name: 'x',
  quantity: 1,
  net,
  listPrice: net,
  rate,
  category: rate > 0 ? 'S' : 'Z',
  reason: '',
})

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
  ['a receipt that no taxed sum leads to keeps the difference apart', [line(10.4348)], 12, 1043, 156, 1],
  ['and takes the side whose tax is the receipt’s', [line(10.4348)], 12, 1044, 157, -1],
  ['goods without tax stand in a group of their own', [line(10), line(3, 0)], 14.5, 1300, 150, 0],
  ['what was given away costs nothing', [line(0), line(5)], 5.75, 500, 75, 0],
])('%s', (_rule, lines, total, net, tax, rounding) => {
  const amounts = documentAmounts(lines, { total, tax: tax / 100 })
  expect(amounts).toMatchObject({ net, tax, rounding })
  expect(amounts.lines.reduce((sum, part) => sum + part, 0)).toBe(net)
  expect(Math.min(...amounts.lines)).toBeGreaterThanOrEqual(0)
})
