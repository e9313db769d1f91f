/*
 * Pins down how text from a count field is split into quantity and code, and how a sheet is
 * narrowed by part and name. Both functions are pure, so the known codes and the rows are plain
 * values here.
 */
import { expect, it } from 'vitest'
import { itemsOfSheet, readCountEntry } from './counted-items.ts'

/**
 * The second code ends in the first, so the cases can show that the longer match wins.
 */
const known = new Set(['6281000000012', '56281000000012', '900017'])

it.each([
  ['a quantity', '12.5', { quantity: '12.5', code: null }],
  ['a quantity in Arabic digits', '١٢', { quantity: '12', code: null }],
  ['a quantity as long as a short code', '900018', { quantity: '900018', code: null }],
  ['a code', '6281000000012', { quantity: '', code: '6281000000012' }],
  ['a code behind a quantity', '126281000000012', { quantity: '12', code: '6281000000012' }],
  ['the longer of two codes', '56281000000012', { quantity: '', code: '56281000000012' }],
  ['a short code behind a quantity', '3900017', { quantity: '3', code: '900017' }],
  ['a code that nobody knows, never taken for a quantity', '40111', { quantity: '40111', code: null }],
  ['a code of eight digits that nobody knows', '40111234', { quantity: '', code: '40111234' }],
])('reads %s', (_case, typed, expected) => {
  // For `126281000000012` the suffixes from 0 and 1 are unknown; the one from 2 is known, which
  // leaves `12` as the quantity.
  expect(readCountEntry(typed, (code) => known.has(code))).toEqual(expected)
})

it('narrows a sheet by progress, result and name together', () => {
  const items = [
    { product_name: 'أرز بسمتي', actual_qty: null, difference: 0 },
    { product_name: 'أرز مصري', actual_qty: 0, difference: -4 },
    { product_name: 'سكر', actual_qty: 3, difference: 0 },
    { product_name: 'ملح', actual_qty: 5, difference: 1 },
  ]
  const shown = (part: string, search = '') =>
    itemsOfSheet(items, part, search).map((item) => item.product_name)
  expect(shown('all', ' أرز ')).toEqual(['أرز بسمتي', 'أرز مصري'])
  // An `actual_qty` of 0 is a count; null alone means not counted.
  expect(shown('counted', 'أرز')).toEqual(['أرز مصري'])
  expect(shown('not_counted')).toEqual(['أرز بسمتي'])
  expect([shown('match'), shown('over'), shown('short')]).toEqual([['سكر'], ['ملح'], ['أرز مصري']])
})
