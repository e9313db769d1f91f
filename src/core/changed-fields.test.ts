import { expect, it } from 'vitest'
import { changedFields } from './changed-fields.ts'

it('leaves out what stands as it was, and keeps what was emptied', () => {
  const before = { name: 'منى', phone: '0501234567', credit_limit: 500, notes: null }
  const typed = { name: 'منى علي', phone: null, credit_limit: 500, notes: null }
  expect(changedFields<object>(typed, before)).toEqual({ name: 'منى علي', phone: null })
})
