/*
 * Checks the tax lines for no tax, a single rate and several rates, comparing labels, amounts and
 * order.
 */
import { expect, it } from 'vitest'
import { taxBreakdownRows } from './tax-lines.ts'

const item = (tax_rate: number, tax_amount: number) => ({ tax_rate, tax_amount })

// In the second case 1 and 2 at 15% form one group and the untaxed item is dropped, leaving one
// line of 3. In the third the closing line is the 4.5 passed in, which matches 3 + 0.5 + 1.
it.each([
  ['no tax', 0, [item(15, 3)], []],
  ['one rate', 3, [item(15, 1), item(15, 2), item(0, 0)], [['الضريبة', 3]]],
  [
    'several, the highest first',
    4.5,
    [item(5, 0.5), item(15, 1), item(15, 2), item(2.5, 1)],
    [
      ['ضريبة 15%', 3],
      ['ضريبة 5%', 0.5],
      ['ضريبة 2.5%', 1],
      ['إجمالي الضريبة', 4.5],
    ],
  ],
])('tax lines: %s', (_name, tax, items, expected) => {
  expect(taxBreakdownRows({ tax }, items).map(({ label, amount }) => [label, amount])).toEqual(expected)
})
