/*
 * Runs the clock comparison under faked `Date` and `performance`, so that a wrong clock, a slow
 * answer and hours without a line can be played through at once. The last comparison outlives a
 * test, so each begins with an answer of its own.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { clockBehind, clockLag, compareClocks, presentTime } from './server-clock.ts'

const minute = 60_000
const day = 1440 * minute
const noon = Date.parse('2027-03-01T12:00:00Z')

beforeEach(() => void vi.useFakeTimers({ toFake: ['Date', 'performance'], now: noon }))
afterEach(() => void vi.useRealTimers())

/** The server answers that it is so much later than this device says. */
const hear = (lag: number, tookMs = 0) => {
  const askedAt = Date.now()
  vi.advanceTimersByTime(tookMs)
  compareClocks(new Date(Date.now() + lag).toUTCString(), askedAt)
}
const error = (lag: number) => presentTime().getTime() - Date.now() - lag

it.each([
  ['a day behind the server’s', day, day],
  ['a year ahead of it', -365 * day, -365 * day],
  ['nine minutes off', 9 * minute, 0],
])('with a clock %s', (_clock, lag, corrected) => {
  hear(lag)
  // Nine minutes are within the tolerated ten: nothing is corrected, and the whole 540,000 ms
  // remain as what `presentTime` is behind.
  expect(clockBehind()).toBe(lag - corrected)
  expect(error(corrected)).toBe(0)
  expect(clockLag()).toBe(corrected)
  // The line is down for hours.
  vi.advanceTimersByTime(300 * minute)
  expect(error(corrected)).toBe(0)
})

it('believes a clock that was set right since, and no answer that slept on its way', () => {
  hear(day)
  // Only the wall clock jumps, not the steady one; that difference shows it was set.
  vi.setSystemTime(Date.now() + day)
  expect(error(0)).toBe(0)
  expect(clockBehind()).toBeNull()
  hear(0)
  // Eight hours between question and answer exceed the one minute allowed, so this lag is ignored.
  hear(-8 * 60 * minute, 8 * 60 * minute)
  expect(error(0)).toBe(0)
  expect(clockLag()).toBe(0)
})
