/*
 * Holds the search to a time limit on a name whose words are separated by a hundred tatweels each.
 */
import { expect, it } from 'vitest'
import { searched } from './search-filter.ts'

it('a name of many marks holds up nobody who searches', () => {
  const marks = '\u0640'.repeat(100)
  const name = ['شاي', 'ليبتون', 'اخضر', 'كيس', ''].join(marks)
  const began = performance.now()
  expect(searched('شاي ليبتون اخضر كيس')(name)).toBe(true)
  // A miss is the harder case, since every way to share out the marks may be tried before giving
  // up.
  expect(searched('شاي ليبتون اخضر كيس 100')(name)).toBe(false)
  expect(performance.now() - began).toBeLessThan(1_000)
})
