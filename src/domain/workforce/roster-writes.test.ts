/*
 * Checks how typed grace minutes become a number and how the day off lands in a week's entries.
 */
import { expect, it } from 'vitest'
import { graceMinutes, wholeWeek } from './roster-writes.ts'

// 200 is cut to 180 and -3 raised to 0, but a typed 0 stays 0 and doesn't become 15.
it.each([
  ['200', 15, 180],
  ['-3', 15, 0],
  ['', 15, 15],
  ['', 0, 0],
  ['0', 15, 0],
  ['٢٠', 15, 20],
])('a grace of "%s", %i when empty', (typed, whenEmpty, expected) =>
  expect(graceMinutes(typed, whenEmpty)).toBe(expected),
)

it('a week has its day off, or none', () => {
  const shift = { isWorking: true, label: 'وردية', start: '22:00', end: '06:00', graceMinutes: 15 }
  const daysOff = (dayOff: number | null) =>
    wholeWeek('x', dayOff, shift)
      .filter(({ is_working }) => !is_working)
      .map(({ day_of_week, shift_label }) => [day_of_week, shift_label])
  expect(daysOff(5)).toEqual([[5, 'إجازة أسبوعية']])
  expect(daysOff(null)).toEqual([])
})
