/*
 * Checks what `statusTable` answers for known, unknown and missing keys, and the order of its
 * lists.
 */
import { expect, it } from 'vitest'
import { statusTable } from './status-table.ts'

/**
 * `closed` has no tone, which tests the fallback to `neutral`. Neither row has `english`, so a
 * badge shows the same text as `label`.
 */
const statuses = statusTable([
  { key: 'open', label: 'مفتوحة', tone: 'success', icon: 'play' },
  { key: 'closed', label: 'مغلقة' },
])

it.each([
  ['open', 'مفتوحة', 'success'],
  ['closed', 'مغلقة', 'neutral'],
  ['archived', 'archived', 'neutral'], // A newer server may know more states.
  [null, '—', 'neutral'],
])('%s', (key, label, tone) => {
  expect(statuses.label(key)).toBe(label)
  expect(statuses.badge(key)).toEqual({ children: label, tone })
})

it('offers the states in order, for filters behind the one that filters nothing', () => {
  expect(statuses.options.map(({ value }) => value)).toEqual(['open', 'closed'])
  expect(statuses.filters().map(({ value, label }) => [value, label])).toEqual([
    ['all', 'الكل'],
    ['open', 'مفتوحة'],
    ['closed', 'مغلقة'],
  ])
})
