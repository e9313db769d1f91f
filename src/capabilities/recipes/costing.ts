/*
 * Works out what a dish costs, what its price leaves and how good that is, without reading or
 * saving anything. Ingredient costs add up to the dish's cost, cost and price give the margin, and
 * the percent picks the tone.
 */
import { round4 } from '#src/core/rounding.ts'

/** An ingredient as far as it costs something; services hold no stock and cost nothing. */
export type CostedComponent = { qty: number; cost_price: number; is_service: boolean }

export const componentCost = ({ qty, cost_price, is_service }: CostedComponent): number =>
  is_service ? 0 : cost_price * qty

/** Of one unit of the dish. */
export const recipeCost = (rows: readonly CostedComponent[]): number =>
  round4(rows.reduce((sum, row) => sum + componentCost(row), 0))

/**
 * One decimal is kept: 0.275 becomes 275 and then 27.5.
 */
const percent = (share: number): number => Math.round(share * 1000) / 10

/**
 * The percent is of the price, not of the cost. Without a positive price it is 0, which avoids
 * dividing by zero, while `margin` still shows the loss.
 */
export const marginOf = (price: number, cost: number): { margin: number; pct: number } => ({
  margin: round4(price - cost),
  pct: price > 0 ? percent(round4(price - cost) / price) : 0,
})

export type MarginTone = 'danger' | 'warning' | 'success'

/**
 * The bounds belong to the upper tone: 29.9 is 'danger', 30 'warning', 50 'success'.
 */
export const marginTone = (pct: number): MarginTone =>
  pct < 30 ? 'danger' : pct < 50 ? 'warning' : 'success'

/** The middle band is nothing to point at. */
export const marginBadge = (pct: number): 'danger' | 'neutral' | 'success' => {
  const tone = marginTone(pct)
  return tone === 'warning' ? 'neutral' : tone
}

/**
 * The average is the plain mean of the percents, not weighted by price or sales. The strict
 * comparison keeps the earlier row when two are equally low.
 */
export function recipeSummary<Row extends { margin_pct: number }>(rows: readonly Row[]) {
  const [first, ...others] = rows
  // Leaving here for an empty list keeps the division below from being by zero.
  if (!first) return { dishes: 0, avgPct: 0, lowest: null }
  const sum = rows.reduce((total, row) => total + row.margin_pct, 0)
  return {
    dishes: rows.length,
    avgPct: Math.round((sum / rows.length) * 10) / 10,
    lowest: others.reduce((low, row) => (row.margin_pct < low.margin_pct ? row : low), first),
  }
}
