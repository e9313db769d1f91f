/*
 * Runs label reading, format parsing, quantity and label building against literal 13-digit codes.
 * The cases share the default format and two variations of it, so each expectation depends on how
 * prefix, item number and value divide the digits.
 */
import { expect, it } from 'vitest'
import {
  buildWeightBarcode,
  parseWeightBarcode,
  parseWeightBarcodeFormat,
  defaultWeightBarcodeFormat as usual,
  type WeightBarcodeFormat,
  weightBarcodeQty,
} from './weight-barcode.ts'

/**
 * With two decimals the value field 01250 reads as 12.5 instead of 1.25.
 */
const price: WeightBarcodeFormat = { ...usual, valueKind: 'price', decimals: 2 }
const strict: WeightBarcodeFormat = { ...usual, checkDigit: true }

it.each([
  [
    'a weight',
    '2000123012506',
    usual,
    { itemCode: '2000123', weight: 1.25, amount: null, checkDigitOk: true },
  ],
  ['Arabic digits', '٢٠٠٠١٢٣٠١٢٥٠٦', usual, { itemCode: '2000123', weight: 1.25 }],
  ['a wrong check digit, told but accepted', '2000123012500', usual, { weight: 1.25, checkDigitOk: false }],
  ['a price', '2000123012506', price, { weight: null, amount: 12.5 }],
])('reads %s', (_label, code, format, expected) => {
  expect(parseWeightBarcode(code, format)).toMatchObject(expected)
})

// A value field of 00000 is refused even under the lenient default format.
it.each([
  ['a wrong check digit where it counts', '2000123012500', strict],
  ['no value', '2000123000006', usual],
  ['12 digits', '200012301250', usual],
  ['a letter', '20001230125O6', usual],
  ['another prefix', '6281000012506', usual],
])('is no label: %s', (_rule, code, format) => {
  expect(parseWeightBarcode(code, format)).toBeNull()
})

it('sells what the amount buys', () => {
  // The field 01000 is an amount of 10: at 3 it buys 3.333 after rounding to three places, and a
  // unit price of 0 gives 0 instead of dividing.
  const label = parseWeightBarcode('2000123010009', price)
  if (!label) throw new Error('not read')
  expect([3, 4, 0].map((unitPrice) => weightBarcodeQty(label, unitPrice))).toEqual([3.333, 2.5, 0])
})

// Prefix 123 with 9 item digits leaves 13 - 3 - 9 - 1 = 0 value digits, so the whole default
// returns. Prefix 20 with 9 leaves one, so the clamped format stands.
it.each([
  ['an absent setting', null, usual],
  ['a broken one', '{', usual],
  ['no room for a value', '{"prefix":"123","pluDigits":9}', usual],
  [
    'values out of range',
    '{"prefix":"٢٠x","pluDigits":12,"decimals":"7","checkDigit":"yes"}',
    {
      prefix: '20',
      pluDigits: 9,
      valueKind: 'weight',
      decimals: 4,
      checkDigit: false,
    },
  ],
])('format from %s', (_label, setting, expected) => {
  expect(parseWeightBarcodeFormat(setting)).toEqual(expected)
})

it('builds what it can read, and refuses what does not fit', () => {
  expect(buildWeightBarcode('2012345', 1.25)).toBe('2012345012509')
  expect(() => buildWeightBarcode('12345', 1)).toThrow('كود الصنف يجب أن يكون 7 رقماً يبدأ بـ 2')
  // 0 gives an empty weight, and 100 becomes 100000, six digits for a field of five.
  for (const value of [0, 100]) {
    expect(() => buildWeightBarcode('2012345', value)).toThrow('القيمة لا تتّسع في 5 أرقام')
  }
})
