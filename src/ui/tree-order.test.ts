/*
 * Checks `treeRows` on a small list of accounts, with branches closed, open and searched. Each
 * case compares the rows as key and depth, so order and nesting are tested together.
 */
import { expect, it } from 'vitest'
import { treeRows } from './tree-order.ts'

/**
 * The parent of `99` isn't in the list, so no walk from the roots reaches it and no case expects
 * it.
 */
const accounts = [
  ['1', null],
  ['11', '1'],
  ['1101', '11'],
  ['12', '1'],
  ['2', null],
  ['21', '2'],
  ['99', 'gone'],
] as const
const shape = {
  itemKey: ([code]: (typeof accounts)[number]) => code,
  parentKey: ([, parent]: (typeof accounts)[number]) => parent,
}

it.each([
  ['closed branches keep what is below them', ['1'], undefined, ['1 0', '11 1', '12 1', '2 0']],
  ['open ones show it in their place', ['1', '11'], undefined, ['1 0', '11 1', '1101 2', '12 1', '2 0']],
  ['a search shows the way to each hit', [], '1101', ['1 0', '11 1', '1101 2']],
  ['and nothing without one', ['1'], '7', []],
])('%s', (_rule, open, text, expected) => {
  const matches = text === undefined ? undefined : ([code]: (typeof accounts)[number]) => code.includes(text)
  const rows = treeRows(accounts, shape, (key) => (open as readonly string[]).includes(key), matches)
  expect(rows.map(({ key, depth }) => `${key} ${depth}`)).toEqual(expected)
})
