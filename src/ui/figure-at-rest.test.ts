import { expect, it } from 'vitest'
import { figureAtRest } from './figure-at-rest.ts'

it.each([
  ['1250.5', 2, '1,250.50'],
  ['١٢٥٠٫٥', 2, '1,250.50'],
  ['-1234567', 0, '-1,234,567'],
  ['2.3333', 2, '2.3333'],
  ['.5', 0, '0.5'],
  ['12x', 2, '12x'],
  ['', 2, ''],
])('%s with %i decimals rests as %s', (typed, decimals, shown) => {
  expect(figureAtRest(typed, decimals)).toBe(shown)
})
