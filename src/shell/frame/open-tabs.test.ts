/*
 * Checks which tab withTab gives up when a ninth is opened, and that reopening a tab changes
 * nothing.
 */
import { expect, it } from 'vitest'
import { withTab } from './open-tabs.ts'

// Tabs are written as keys parted by spaces: the tabs open before, the key opened, and the tabs
// expected after.
it.each([
  ['the oldest goes, and the home tab stays', '/ a b c d e f g', 'h', '/ b c d e f g h'],
  ['without a home tab the first goes', 'a b c d e f g h', 'i', 'b c d e f g h i'],
  ['a home tab that was opened late moves up', 'a b c d e f g /', 'h', 'b c d e f g / h'],
  ['an open page keeps its place', '/ a b', 'a', '/ a b'],
])('%s', (_rule, open, key, expected) => {
  expect(withTab(open.split(' '), key).join(' ')).toBe(expected)
})
