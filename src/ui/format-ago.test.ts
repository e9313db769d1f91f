/*
 * Checks the wording of ages on both sides of unit boundaries, counted back from a fixed `now`.
 */
import { expect, it } from 'vitest'
import { formatDateTime } from '#src/core/dates.ts'
import { formatAgo } from './format-ago.ts'

/**
 * Months count from 0, so this is 10 March.
 */
const now = Date.UTC(2026, 2, 10, 12)
const second = 1000
const minute = 60 * second
const hour = 60 * minute
const day = 24 * hour

// The negative age is a moment five minutes after `now`.
it.each([
  [-5 * minute, 'منذ لحظات'],
  [59 * second, 'منذ لحظات'],
  [minute, 'منذ دقيقة'],
  [2 * minute, 'منذ دقيقتين'],
  [10 * minute, 'منذ 10 دقائق'],
  [11 * minute, 'منذ 11 دقيقة'],
  [60 * minute, 'منذ ساعة'],
  [24 * hour - second, 'منذ 23 ساعة'],
  [24 * hour, 'منذ يوم'],
  [7 * day - second, 'منذ 6 أيام'],
  [7 * day, formatDateTime(now - 7 * day)],
])('an age of %i ms is "%s"', (age, text) => {
  expect(formatAgo(now - age, now)).toBe(text)
})
