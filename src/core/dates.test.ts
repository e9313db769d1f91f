/*
 * Checks the date texts in fixed time zones, and the dash for values that are no date.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { formatDate, formatDateTime, formatTime, todayIso } from './dates.ts'

afterEach(() => vi.unstubAllEnvs())

// Read as UTC midnight, this day would still be 28 February in New York.
it.each(['America/New_York', 'UTC', 'Asia/Riyadh'])('keeps a calendar day that day in %s', (zone) => {
  vi.stubEnv('TZ', zone)
  expect(formatDate('2026-03-01')).toBe('2026/03/01')
})

it('shows moments in the time of the device', () => {
  vi.stubEnv('TZ', 'Asia/Riyadh')
  // Riyadh is three hours ahead, so 21:05 UTC is already next year.
  expect(formatDateTime('2026-12-31T21:05:00Z')).toBe('2027/01/01 00:05')
  expect(todayIso(new Date('2026-12-31T21:05:00Z'))).toBe('2027-01-01')
})

it.each([null, undefined, '', 'soon', new Date(Number.NaN)])('writes a dash for %s', (value) => {
  expect([formatDate(value), formatTime(value), formatDateTime(value)]).toEqual(['—', '—', '—'])
})
