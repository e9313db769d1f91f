/*
 * Checks which codes are read out of a run of digits when a scan lands behind a typed quantity.
 */
import { expect, it } from 'vitest'
import { mayBeScan, possibleCodes } from './possible-codes.ts'

it.each([
  ['6281000000012', ['6281000000012', '281000000012']],
  ['56281000000012', ['56281000000012', '6281000000012', '281000000012']],
  ['1212345678', ['1212345678', '12345678']],
])('%s in a quantity may hold these codes', (typed, codes) => {
  expect(possibleCodes(typed)).toEqual(codes)
})

// 1000500 would split into 1 and 000500 in a quantity; with isQuantity false it stays whole.
it.each([
  ['000123', true, ['000123']],
  ['12000123', true, ['12000123', '000123']],
  ['1000500', false, ['1000500']],
])('%s may hold a code of the store’s own, in a quantity: %s', (typed, isQuantity, codes) => {
  expect(mayBeScan(typed, isQuantity)).toBe(isQuantity)
  expect(possibleCodes(typed, isQuantity)).toEqual(codes)
})
