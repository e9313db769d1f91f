/*
 * Pins down the arithmetic of recipes: the cost, the margin with its tone, and the summary.
 */
import { expect, it } from 'vitest'
import { marginOf, marginTone, recipeCost, recipeSummary } from './costing.ts'

// 0.2 × 3.5 + 1 × 0.75 = 1.45; the service at 10 adds nothing.
it('a dish costs what its goods cost, and nothing for the services in it', () => {
  const row = (qty: number, cost_price: number, is_service = false) => ({ qty, cost_price, is_service })
  expect(recipeCost([row(0.2, 3.5), row(1, 0.75), row(1, 10, true)])).toBe(1.45)
  // A pinch of salt is not rounded away.
  expect(recipeCost([row(0.001, 2.5)])).toBe(0.0025)
})

// 30 and 50 sit exactly on the bounds and belong to the better tone. A price of 0 gives 0 percent,
// although the margin is -2.
it.each([
  [10, 7.25, 2.75, 27.5, 'danger'],
  [10, 7, 3, 30, 'warning'],
  [10, 5, 5, 50, 'success'],
  [0, 2, -2, 0, 'danger'],
])('a price of %d and a cost of %d', (price, cost, margin, pct, tone) => {
  expect(marginOf(price, cost)).toEqual({ margin, pct })
  expect(marginTone(pct)).toBe(tone)
})

// (40 + 20 + 20) / 3 is 26.67, rounded to 26.7.
it('of two dishes with the lowest margin the first is named', () => {
  const rows = [40, 20, 20].map((margin_pct, id) => ({ id, margin_pct }))
  expect(recipeSummary(rows)).toEqual({ dishes: 3, avgPct: 26.7, lowest: rows[1] })
  expect(recipeSummary([])).toEqual({ dishes: 0, avgPct: 0, lowest: null })
})
