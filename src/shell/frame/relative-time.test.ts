/*
 * Checks one age for each kind of wording: under a minute, minutes, days and a full date.
 */
import { expect, it } from 'vitest'
import { relativeTimeText } from './relative-time.ts'

it.each([
  [0.5, 'الآن'],
  [1.5, 'منذ 1 د'],
  [30 * 60, 'منذ 1 يوم'],
  [8 * 24 * 60, '2026/03/23'],
])('a notification of %d minutes ago reads %s', (minutes, text) => {
  // A fixed moment keeps the expected date stable: eight days before 31 March is 23 March.
  const now = Date.parse('2026-03-31T12:00:00Z')
  expect(relativeTimeText(new Date(now - minutes * 60_000).toISOString(), now)).toBe(text)
})
