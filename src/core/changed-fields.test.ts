import { expect, it } from 'vitest'
import { changedFields } from './changed-fields.ts'

it('leaves out what stands as it was, and keeps what was emptied', () => {
  const lines = [{ qty: 1, price: 5 }]
  const before = { name: 'منى', phone: '0501234567', credit_limit: 500, notes: null, lines, tags: ['a', 'b'] }
  const sameLines = [{ price: 5, qty: 1, note: undefined }]
  const typed = { name: 'منى علي', phone: null, credit_limit: 500, lines: sameLines, tags: ['b', 'a'] }
  expect(changedFields<object>(typed, before)).toEqual({ name: 'منى علي', phone: null, tags: ['b', 'a'] })
})
