/*
 * Walks `dueDayAfter` from one due day to the next for several frequencies and compares the whole
 * run with fixed dates.
 */
import { expect, it } from 'vitest'
import { dueDayAfter, type Frequency } from './recurring-schedule.ts'

it.each<[string, Frequency, number, string[]]>([
  ['2026-01-31', 'monthly', 1, ['2026-02-28', '2026-03-31', '2026-04-30', '2026-05-31']],
  ['2026-11-30', 'quarterly', 1, ['2027-02-28', '2027-05-30']],
  ['2028-02-29', 'yearly', 1, ['2029-02-28', '2030-02-28', '2031-02-28', '2032-02-29']],
  ['2026-03-05', 'weekly', 2, ['2026-03-19', '2026-04-02']],
  ['2026-02-27', 'daily', 1, ['2026-02-28', '2026-03-01']],
])('from %s %s, every %i: %j', (start_date, frequency, interval_count, expected) => {
  // Each result goes in as the next `day`, so a short month must not pull later ones down:
  // 2026-02-28 is followed by 2026-03-31.
  let day = start_date
  const due = expected.map(() => {
    day = dueDayAfter({ start_date, frequency, interval_count }, day)
    return day
  })
  expect(due).toEqual(expected)
  expect(dueDayAfter({ start_date, frequency, interval_count }, '2020-01-01')).toBe(start_date)
})
