/*
 * Runs nearestPairs on short lists of days, with ids made of letter and day so that expected pairs
 * read as text.
 */
import { expect, it } from 'vitest'
import { type Movement, nearestPairs } from './bank-pairs.ts'

const movements = (letter: string, days: readonly number[], amount = 50): Movement[] =>
  days.map((day) => ({ id: `${letter}${day}`, day, amount }))

// In the first case a2 takes b2 at distance 0, which leaves a1 with b4, exactly three days off.
it.each([
  ['the nearest come first, whoever asks first', [1, 2], [2, 4], ['a2 b2', 'a1 b4']],
  ['of two as near the earlier one is taken', [5], [4, 6], ['a5 b4']],
  ['each line once', [5, 6, 7], [6], ['a6 b6']],
  ['nothing beyond the window', [5], [1, 9], []],
])('%s', (_rule, lines, booked, expected) => {
  // The c movements share the days of the lines with the opposite sign: matching by day alone
  // would pair them.
  const pairs = nearestPairs(
    movements('a', lines),
    [...movements('b', booked), ...movements('c', lines, -50)],
    3,
  )
  expect(pairs.map(({ lineId, bookedId }) => `${lineId} ${bookedId}`)).toEqual(expected)
})
