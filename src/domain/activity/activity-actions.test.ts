/*
 * Checks the lookup from typed text to action keys, the keys a group is searched by, and the label
 * of an unknown key. The expected arrays also fix the order of the keys.
 */
import { expect, it } from 'vitest'
import { actionKeysMatching, activityActionLabel, activityGroupActions } from './activity-actions.ts'

it.each([
  [
    ' بيع ',
    [
      'sale_completed',
      'sale',
      'sale_posted',
      'stock_negative_offline',
      'expired_batch_offline',
      'expired_sale_offline',
    ],
  ],
  ['جهاز', ['session_revoked', 'device_revoked', 'device_renamed', 'device_forgotten']],
  ['مرتجع', ['refund', 'refund_created']],
  ['  ', []],
])('the text "%s" finds actions by their names', (text, keys) => {
  expect(actionKeysMatching(text)).toEqual(keys)
})

it('money is whatever the store’s log holds of it, and nothing where it holds none', () => {
  const known = ['customer_payment', 'login', 'expense_added']
  expect(activityGroupActions('finance', known)).toEqual(['customer_payment', 'expense_added'])
  expect(activityGroupActions('finance', ['login'])).toEqual(['__none__'])
  expect(activityGroupActions('all', known)).toBeNull()
  // Every plain object inherits a property named constructor, so this fails if the label is read
  // without an own-key check.
  expect(activityActionLabel('constructor')).toBe('constructor')
})
