/*
 * Pins down date arithmetic across year and leap-day borders, and the fallbacks of the time zone
 * formatting.
 */
import { expect, it } from 'vitest'
import { addDaysIso, dayInZone, dayLabel, timeInZone } from './working-days.ts'

it.each([
  ['2025-12-29', 7, '2026-01-05'],
  ['2024-03-01', -1, '2024-02-29'],
])('%s and %i days', (date, days, expected) => expect(addDaysIso(date, days)).toBe(expected))

it('a moment by the clocks of the store', () => {
  // Riyadh is three hours ahead of UTC, so 21:30 becomes 00:30 and the calendar day moves on to
  // the 5th.
  const evening = '2027-01-04T21:30:00Z'
  expect([timeInZone(evening, 'Asia/Riyadh'), dayInZone(evening, 'Asia/Riyadh')]).toEqual([
    '00:30',
    '2027-01-05',
  ])
  // The unknown zone falls back to the device's own, so the hour is left open.
  expect(timeInZone(evening, 'Nowhere/Known')).toMatch(/^\d\d:30$/)
  expect([timeInZone(''), timeInZone('soon')]).toEqual(['', ''])
  expect([dayLabel('2027-01-04'), dayLabel('soon')]).toEqual(['الاثنين 2027/01/04', 'soon'])
})
