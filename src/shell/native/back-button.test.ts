/*
 * Checks that `isRootScreen` knows first screens, also below a till path in any case, and refuses
 * other paths.
 */
import { expect, it } from 'vitest'
import { isRootScreen } from './back-button.ts'

it.each([
  ['/', true],
  ['/pos', true],
  ['/demopos/', true],
  ['/demopos/pos', true],
  ['/DemoPOS/login', true],
  ['/demopos', false],
  ['/sales', false],
  ['/demopos/sales', false],
])('"back" on %s leaves the application: %s', (path, leaves) => {
  expect(isRootScreen(path)).toBe(leaves)
})
