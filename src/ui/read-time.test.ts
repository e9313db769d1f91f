/*
 * Covers typed hours in readTime and local formatting in dateTimeText.
 */
import { expect, it } from 'vitest'
import { dateTimeText, readTime } from './read-time.ts'

// For `930` the hours first take 93, then give back the 3 so that two digits remain for minutes.
it.each([
  ['9', '09:00'],
  ['930', '09:30'],
  ['٢١:٣٠', '21:30'],
  ['24', null],
  ['9:75', null],
  ['x', null],
])('reads an hour however it is typed: %s', (text, time) => {
  expect(readTime(text)).toBe(time)
})

it('writes a moment by the clock on the wall', () => {
  expect(dateTimeText(new Date(2026, 2, 4, 8, 5))).toBe('2026-03-04T08:05')
  expect([dateTimeText(null), dateTimeText('nonsense')]).toEqual(['', ''])
})
