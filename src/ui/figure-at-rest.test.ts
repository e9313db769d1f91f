/*
 * Tables of typed texts pin how a figure is rewritten at rest and which texts count as faults.
 */
import { expect, it } from 'vitest'
import { figureAtRest, figureFault } from './figure-at-rest.ts'

it.each([
  ['1250.5', 2, '1,250.50'],
  ['١٢٥٠٫٥', 2, '1,250.50'],
  ['-1234567', 0, '-1,234,567'],
  ['2.3333', 2, '2.3333'],
  ['.5', 0, '0.5'],
  ['5,50', 2, '5.50'],
  ['0,250', 0, '0.250'],
  ['12x', 2, '12x'],
  ['', 2, ''],
])('%s with %i decimals rests as %s', (typed, decimals, shown) => {
  expect(figureAtRest(typed, decimals)).toBe(shown)
})

// With three decimals `1,250` may mean 1250 or 1.250, so as an amount it is refused; `12345678`
// reaches the 8 digits of a code among quantities, not the 12 among amounts.
it.each([
  ['', 'amount', 2, false],
  ['10%', 'amount', 2, true],
  ['1,250', 'amount', 2, false],
  ['1,250', 'amount', 3, true],
  ['١،٢٥٠', 'amount', 3, true],
  ['1,250', 'quantity', 3, false],
  ['1,250.5', 'amount', 3, false],
  ['12345678', 'amount', 2, false],
  ['12345678', 'quantity', 0, true],
  ['30.56281000000017', 'amount', 2, true],
] as const)('the text %j as %s with %i decimals is a fault: %s', (text, kind, decimals, isFault) => {
  expect(figureFault(text, kind, decimals) !== undefined).toBe(isFault)
})
