/*
 * Checks the rounding of a single revalued price, then the same rule applied to all prices of a
 * product.
 */
import { expect, it } from 'vitest'
import { revaluedPrices, smartRoundPrice } from './revaluation.ts'

it.each([
  ['to the nearest hundred', 1234, 1.1, 100, 1400],
  ['to the nearest ten', 1234, 1.1, 10, 1360],
  ['by the currency alone', 1234, 1.1, 0, 1357.4],
  ['with halves up', 150, 1, 100, 200],
  ['by the currency alone where the step would leave nothing', 149.5, 0.33, 500, 49.34],
  ['not at all where the currency has no coin so small', 0.004, 1, 0, 0.004],
])('a price is rounded %s', (_rule, price, factor, step, expected) => {
  // For 149.5 × 0.33 the raw price is 49.335; a step of 500 would round it to 0, so it falls back
  // to 49.34. With 0.004 even two decimals give 0, and the raw price stays.
  expect(smartRoundPrice(price, factor, step)).toBe(expected)
})

it('wholesale, tier and pack prices move with the price; what has none gets none', () => {
  const prices = {
    sell_price: 10,
    wholesale_price: 8,
    price_tiers: [{ qty: 5, price: 9 }],
    units_json: [
      { name: 'كرتون', factor: 12, price: 100, barcode: null },
      { name: 'علبة', factor: 2, price: null, barcode: null },
    ],
  }
  // The tier shows the rounding: 9 × 1.125 is 10.125, which becomes 10.13.
  expect(revaluedPrices(prices, 1.125, 0, 2)).toEqual({
    sell_price: 11.25,
    wholesale_price: 9,
    price_tiers: [{ qty: 5, price: 10.13 }],
    units_json: [
      { name: 'كرتون', factor: 12, price: 112.5, barcode: null },
      { name: 'علبة', factor: 2, price: null, barcode: null },
    ],
  })
})
