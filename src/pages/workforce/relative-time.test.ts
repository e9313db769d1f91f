/*
 * Pins the wording on both sides of each threshold, including a time that lies ahead.
 */
import { expect, it } from 'vitest'
import { relativeTimeShort } from './relative-time.ts'

/**
 * Noon UTC keeps the expected date the same in zones less than twelve hours away.
 */
const now = Date.parse('2027-03-31T12:00:00Z')
const minute = 60_000
const hour = 60 * minute

it.each([
  [59_000, 'الآن'],
  [-hour, 'الآن'],
  [minute, 'منذ 1 د'],
  [59 * minute, 'منذ 59 د'],
  [hour, 'منذ 1 س'],
  [24 * hour - minute, 'منذ 23 س'],
  [24 * hour, 'أمس'],
  [47 * hour, 'أمس'],
  [48 * hour, 'منذ 2 يوم'],
  [29 * 24 * hour, 'منذ 29 يوم'],
  [30 * 24 * hour, '2027/03/01'],
])('%d ms ago is %s', (age, text) => {
  expect(relativeTimeShort(new Date(now - age).toISOString(), now)).toBe(text)
})

it.each([null, '', 'soon'])('%j is no time', (text) => {
  expect(relativeTimeShort(text, now)).toBe('—')
})
