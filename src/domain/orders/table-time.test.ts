/*
 * Checks what time at a table costs: first the minutes counted, then the amount for them, then how
 * stored settings become the terms of a session.
 */
import { expect, it } from 'vitest'
import { sessionAmount, sessionDefaults, sessionElapsedMinutes } from './table-time.ts'

// A start that lies ahead of the clock gives no negative time.
it.each([
  [0, 0],
  [1, 1],
  [60_000, 1],
  [60_001, 2],
  [-5000, 0],
])('%i ms at a table are %i minutes', (ms, minutes) => {
  const start = '2026-05-01T18:00:00Z'
  expect(sessionElapsedMinutes(start, Date.parse(start) + ms)).toBe(minutes)
})

// For three guests, 50 × 45 × 3 / 60 = 112.5; without per_head the guests are ignored.
it.each([
  ['at least what was agreed', { rate_per_hour: 60, min_minutes: 30 }, 10, 30],
  ['each guest pays', { rate_per_hour: 50, per_head: true, guests: 3 }, 45, 112.5],
  ['guests alone change nothing', { rate_per_hour: 50, guests: 3 }, 45, 37.5],
  ['nobody is one', { rate_per_hour: 60, per_head: true, guests: 0 }, 60, 60],
  ['a least time below nothing is none', { rate_per_hour: 10, min_minutes: -5 }, 7, 1.17],
])('%s', (_rule, price, minutes, amount) => {
  const usual = { rate_per_hour: 0, min_minutes: 0, per_head: false, guests: 1 }
  expect(sessionAmount({ ...usual, ...price }, minutes)).toBe(amount)
  // A currency of thousandths.
  expect(sessionAmount({ ...usual, rate_per_hour: 10 }, 7, 3)).toBe(1.167)
})

// The text 12.6 is rounded to 13 minutes and a negative rate falls to 0. Capital letters in an
// identifier are accepted and kept.
it('settings that make no sense are none', () => {
  const id = '0A0B0C0D-1111-4222-8333-444455556666'
  const stored = { session_product_id: id, session_min_minutes: '12.6', session_rate_per_hour: '-5' }
  const expected = { productId: id, ratePerHour: 0, minMinutes: 13, perHead: false }
  expect(sessionDefaults(stored)).toEqual(expected)
  expect(sessionDefaults({ session_product_id: 'abc' }).productId).toBeNull()
})
