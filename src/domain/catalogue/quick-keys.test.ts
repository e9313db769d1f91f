/*
 * Pins down how the till's quick keys are read from a stored JSON text, written back, moved and
 * switched on. Reading and writing both cap the list, and broken text, an object or null reads as
 * an empty list.
 */
import { expect, it } from 'vitest'
import { moveQuickKey, parseQuickKeys, quickKeysEnabled, serializeQuickKeys } from './quick-keys.ts'

it('reads ids and labelled keys, each product once, 24 at most', () => {
  expect(
    parseQuickKeys('["a","a",{"product_id":"b","label":"  "},{"product_id":"c","label":" شاي "},null,7]'),
  ).toEqual([{ product_id: 'a' }, { product_id: 'b' }, { product_id: 'c', label: 'شاي' }])
  const many = Array.from({ length: 30 }, (_, index) => ({ product_id: `p${index}` }))
  expect(parseQuickKeys(JSON.stringify(many))).toHaveLength(24)
  expect(JSON.parse(serializeQuickKeys(many))).toHaveLength(24)
  expect([parseQuickKeys('{'), parseQuickKeys('{"a":1}'), parseQuickKeys(null)]).toEqual([[], [], []])
})

it.each([
  ['b', -1, 'ba'],
  ['a', -1, 'ab'],
  ['b', 1, 'ab'],
  ['x', 1, 'ab'],
])('moving %s by %d gives %s', (id, step, order) => {
  // Moving `b` by 1 points past the end, and the unknown `x` is found at -1; either way one of the
  // two places is empty, so the order stays.
  const keys = [{ product_id: 'a' }, { product_id: 'b' }]
  expect(
    moveQuickKey(keys, id, step)
      .map((key) => key.product_id)
      .join(''),
  ).toBe(order)
})

it('the setting decides, else the business type', () => {
  expect(['1', '0', '', null].map((setting) => quickKeysEnabled(true, setting))).toEqual([
    true,
    false,
    true,
    true,
  ])
  expect(quickKeysEnabled(false, '1')).toBe(true)
})
