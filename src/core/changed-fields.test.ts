/*
 * Checks that a form's changes are found by value, and that a field counts as contested only when
 * the stored value differs from both the opened and the typed one.
 */
import { expect, it } from 'vitest'
import { changedFields, isContested } from './changed-fields.ts'

it('leaves out what stands as it was, and keeps what was emptied', () => {
  const lines = [{ qty: 1, price: 5 }]
  const before = { name: 'منى', phone: '0501234567', credit_limit: 500, notes: null, lines, tags: ['a', 'b'] }
  // Another order of keys and an undefined note change nothing, but swapped tags do: order counts
  // in a list.
  const sameLines = [{ price: 5, qty: 1, note: undefined }]
  const typed = { name: 'منى علي', phone: null, credit_limit: 500, lines: sameLines, tags: ['b', 'a'] }
  expect(changedFields<object>(typed, before)).toEqual({ name: 'منى علي', phone: null, tags: ['b', 'a'] })
})

it('knows a moment again, whoever has written it', () => {
  const opened = { next_follow_up: null }
  const typed = { next_follow_up: '2027-05-01T08:00:00.000Z' }
  // The same moment as the typed one in another spelling; both are compared as parsed times.
  const stored = { next_follow_up: '2027-05-01T08:00:00+00:00' }
  expect(changedFields<object>(typed, stored)).toEqual({})
  // After a lost answer the form finds what it has sent itself.
  expect(isContested(typed, opened, stored)).toBe(false)
  expect(isContested(typed, opened, { next_follow_up: '2027-05-01T09:00:00+00:00' })).toBe(true)
})
