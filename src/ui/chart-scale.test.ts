/*
 * Checks only the ticks of `chartScale`, for mixed signs, fractions, NaN and no values.
 */
import { expect, it } from 'vitest'
import { chartScale } from './chart-scale.ts'

// First case: 120 / 4 is 30, rounded up to 50, so ticks reach 150.
it.each([
  [
    [120, 80, 0],
    [0, 50, 100, 150],
  ],
  [
    [4_200, 900],
    [0, 2000, 4000, 6000],
  ],
  [
    [0.3, 0.1],
    [0, 0.1, 0.2, 0.3],
  ],
  [
    [-30, 55],
    [-50, -25, 0, 25, 50, 75],
  ],
  [
    [-8, -2],
    [-8, -6, -4, -2, 0],
  ],
  [[0, 0], [0]],
  [
    [Number.NaN, 10],
    [0, 2.5, 5, 7.5, 10],
  ],
  [[], [0]],
])('%j stands between %j', (values, ticks) => {
  expect(chartScale(values).ticks).toEqual(ticks)
})
