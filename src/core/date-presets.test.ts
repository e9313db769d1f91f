/*
 * Pins down how periods of calendar days behave at their edges: ends of months and years, a
 * skipped midnight, open ends and rows without a date. A range is built from a preset or from
 * chosen days, then checked in its forms as a query filter, procedure parameters, a row test and a
 * label. Tests that depend on the zone stub TZ.
 */
import { afterEach, describe, expect, it, vi } from 'vitest'
import {
  allDatesRange,
  customDateRange,
  type DatePreset,
  dateRangeFilter,
  dateRangeLabel,
  dateRangeParams,
  dateRangePreset,
  dayRange,
  inDateRange,
  localDayStartIso,
  movedOn,
} from './date-presets.ts'
import { compareClocks } from './server-clock.ts'

// Without this the Cairo zone would stay in force for the tests that follow.
afterEach(() => vi.unstubAllEnvs())

it.each<[string, DatePreset, string, string, string]>([
  ['over a month end', 'yesterday', '2026-03-31', '2026-03-30', '2026-03-31'],
  ['today and the seven days before it', 'week', '2026-03-31', '2026-03-24', '2026-04-01'],
  ['the month up to today', 'month', '2026-03-31', '2026-03-01', '2026-04-01'],
  ['over a year end', 'yesterday', '2026-01-01', '2025-12-31', '2026-01-01'],
  ['on the first day of a month', 'month', '2026-01-01', '2026-01-01', '2026-01-02'],
])('%s: %s on %s', (_rule, preset, day, start, end) => {
  // Text without an offset is read as local time, so the day is the same in whichever zone the
  // tests run.
  const lateEvening = new Date(`${day}T23:59:00`)
  expect(dateRangePreset(preset, lateEvening)).toEqual({ preset, start, end })
})

it('moves on with the day, and keeps the days that somebody chose', () => {
  const nextDay = new Date('2026-04-01T00:01:00')
  const today = dateRangePreset('today', new Date('2026-03-31T23:59:00'))
  expect(movedOn(today, nextDay)).toEqual({ preset: 'today', start: '2026-04-01', end: '2026-04-02' })
  // toBe compares identity: an unchanged period must come back as the very same object.
  for (const range of [dateRangePreset('today', nextDay), allDatesRange, dayRange('2026-03-31')]) {
    expect(movedOn(range, nextDay)).toBe(range)
  }
})

it('gives procedures the first and the last day, both included', () => {
  // The range stores 2026-03-01 as its exclusive end, and the parameters step back one day.
  expect(dateRangeParams(customDateRange('2026-02-27', '2026-02-28'))).toEqual({
    p_from: '2026-02-27',
    p_to: '2026-02-28',
  })
  expect(dateRangeParams(allDatesRange)).toEqual({ p_from: null, p_to: null })
  expect(dateRangeParams({ preset: 'range', start: '2026-02-27' })).toEqual({
    p_from: '2026-02-27',
    p_to: null,
  })
})

describe('in Egypt, where summer time skips the midnight of 24 April 2026', () => {
  it('filters from the moment when the day begins', () => {
    vi.stubEnv('TZ', 'Africa/Cairo')
    // The two offsets differ because the clock moves forward as this day begins; it lasts only 23
    // hours.
    expect(dateRangeFilter(dayRange('2026-04-24'), 'sold_at')).toEqual({
      and: '(sold_at.gte.2026-04-24T00:00:00+02:00,sold_at.lt.2026-04-25T00:00:00+03:00)',
    })
  })

  it('agrees with the test of loaded rows', () => {
    vi.stubEnv('TZ', 'Africa/Cairo')
    // This moment is 01:00 on the local clock, and a millisecond earlier is still 23 April.
    const start = new Date(localDayStartIso('2026-04-24'))
    expect(inDateRange(dayRange('2026-04-24'), start)).toBe(true)
    expect(inDateRange(dayRange('2026-04-24'), new Date(start.getTime() - 1))).toBe(false)
  })
})

it('knows rows without a date only when there is no limit', () => {
  for (const missing of [null, undefined, '', 'soon']) {
    expect(inDateRange(allDatesRange, missing)).toBe(true)
    expect(inDateRange(dayRange('2026-01-01'), missing)).toBe(false)
  }
})

it('names each period in its own words', () => {
  // On the first of a month `today` and `month` cover the same single day, so only their words
  // tell them apart.
  const firstOfMonth = new Date(2026, 0, 1)
  const periods = (['all', 'today', 'yesterday', 'week', 'month'] as const).map((preset) =>
    dateRangeLabel(dateRangePreset(preset, firstOfMonth)),
  )
  expect(new Set(periods).size).toBe(periods.length)
  expect(dateRangeLabel(customDateRange('2026-01-01', '2026-01-31'))).toBe('2026/01/01 – 2026/01/31')
})

it('knows today on a device whose clock is a day off', () => {
  // The server's time is put 26 hours ahead, so the two clocks never share a calendar day. Both
  // calls below must take their default time from the same clock.
  compareClocks(new Date(Date.now() + 26 * 3_600_000).toUTCString(), Date.now())
  const today = dateRangePreset('today')
  expect(movedOn(today)).toBe(today)
})
