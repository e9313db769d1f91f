/*
 * Covers reading typed figures, refusing scanned codes as quantities, writing quantities and
 * Arabic counting phrases.
 */
import { expect, it } from 'vitest'
import { arabicCountPhrase } from './arabic-count.ts'
import { formatQty, formatQtyCompact, parseNumber, parseQuantity } from './numbers.ts'

// A comma before exactly three digits groups thousands unless only zeros precede it: 1,250 is
// 1250, but 0,250 is 0.25. 1e999 has the form of a number but overflows to Infinity, hence null.
it.each([
  ['١٬٢٣٤', null],
  ['١،٢٣٤٫٥', 1234.5],
  ['1,234.50', 1234.5],
  ['5,50', 5.5],
  ['٥،٥', 5.5],
  ['0,250', 0.25],
  [',5', 0.5],
  ['1,250', 1250],
  ['1.234,50', 1234.5],
  ['1,234,567.5', 1234567.5],
  ['1,250,50', null],
  ['12,34.5', null],
  ['1.25,50', null],
  ['6281000000012', null],
  ['۱۲', 12],
  [' 7 500 ', 7500],
  ['-0.5', -0.5],
  ['.5', 0.5],
  ['   ', null],
  ['12kg', null],
  ['1.2.3', null],
  ['0x10', null],
  ['1e999', null],
])('reads the typed number %j as %j', (typed, value) => {
  expect(parseNumber(typed)).toBe(value)
})

it('takes no scanned code for a quantity', () => {
  // Seven digits still pass and eight do not. In the last text the digits behind the decimal sign
  // form a run of 14, over the limit of 8 there.
  const typed = ['1,234.5', '9999999', '40111234', '٦٢٨١٠٠٠٠٠٠٠١٢', '٣٠٫٥6281000000017']
  expect(typed.map(parseQuantity)).toEqual([1234.5, 9999999, null, null, null])
})

// Compact 1.005 is 1, since 1.005 * 100 falls just below 100.5 and rounds to 100.
it.each([
  [2, '2', '2'],
  [2.5, '2.500', '2.5'],
  [0.1 + 0.2, '0.300', '0.3'],
  [1.005, '1.005', '1'],
  [undefined, '0', '0'],
  [Number.NaN, '0', '0'],
])('writes the quantity %j as %j and, compact, as %j', (quantity, full, compact) => {
  expect(formatQty(quantity)).toBe(full)
  expect(formatQtyCompact(quantity)).toBe(compact)
})

it.each([
  [0, '0 دقيقة'],
  [1, 'دقيقة'],
  [2, 'دقيقتين'],
  [3, '3 دقائق'],
  [10, '10 دقائق'],
  [11, '11 دقيقة'],
  [103, '103 دقيقة'],
])('counts %d minutes', (count, phrase) => {
  expect(arabicCountPhrase(count, 'دقيقة', 'دقيقتين', 'دقائق')).toBe(phrase)
})
