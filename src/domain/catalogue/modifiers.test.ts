/*
 * Pins down the arithmetic of option prices and the tolerant reading of stored choices.
 */
import { expect, it } from 'vitest'
import { priceWithModifiers, readModifierChoices } from './modifiers.ts'

// Plain addition turns 0.1 + 0.2 into 0.30000000000000004 and `toBe` compares exactly, so the last
// row needs the rounding.
it.each([
  ['more', 10, [2, 0.5], 12.5],
  ['nothing in sum', 10, [2, -2], 10],
  ['never less than nothing', 10, [-12], 0],
  ['no dust', 0.1, [0.2], 0.3],
])('options cost %s', (_rule, base, deltas, price) => {
  expect(
    priceWithModifiers(
      base,
      deltas.map((price_delta) => ({ price_delta })),
    ),
  ).toBe(price)
})

it('reads the choices of a line, whoever wrote them', () => {
  // The name is trimmed, the text price becomes a number, and a quantity of 0 falls back to 1.
  const cheese = { name: ' جبنة ', price_delta: '3', component_product_id: 'c', component_qty: 0 }
  expect(readModifierChoices({ modifiers: [null, 'x', { name: ' ' }, cheese] })).toEqual([
    {
      group_id: '',
      group_name: '',
      option_id: '',
      name: 'جبنة',
      price_delta: 3,
      component_product_id: 'c',
      component_qty: 1,
    },
  ])
  expect(readModifierChoices({ modifiers: 'none' })).toEqual([])
})
