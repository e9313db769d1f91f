/*
 * Checks `toggleChoice` and `isMissing` by playing a string of presses, one letter per option,
 * against a group with given limits.
 */
import { expect, it } from 'vitest'
import type { ModifierChoice, ModifierGroup } from '#src/domain/catalogue/modifiers.ts'
import { isMissing, toggleChoice } from './modifier-choices.ts'

const group = (min_select: number, max_select: number): ModifierGroup => ({
  id: 'g',
  name: 'الحجم',
  min_select,
  max_select,
  sort_order: 0,
  is_active: true,
  modifier_options: ['a', 'b', 'c'].map((id) => ({
    id,
    group_id: 'g',
    name: id,
    price_delta: 0,
    component_product_id: null,
    component_qty: 1,
    sort_order: 0,
    is_active: true,
  })),
})

// Columns: rule, group, presses, options left in order, whether some are still missing. With at
// most two, 'abac' runs a, ab, b, bc: the second a frees the place that c takes.
it.each([
  ['the only one gives way to the next', group(1, 1), 'ab', 'b', false],
  ['a second press takes it back', group(1, 1), 'aa', '', true],
  ['a full group takes no more', group(0, 2), 'abc', 'ab', false],
  ['what is taken back makes room', group(0, 2), 'abac', 'bc', false],
  ['too few are missing some', group(2, 3), 'c', 'c', true],
])('%s', (_rule, wanted, presses, chosen, missing) => {
  // A choice from another group lies there from the start. It must outlast every press and not
  // count towards the limits, hence the x in front of each expected result.
  const other = { group_id: 'other', option_id: 'x' } as ModifierChoice
  const choices = [...presses].reduce<readonly ModifierChoice[]>(
    (before, id) => {
      const option = wanted.modifier_options.find((each) => each.id === id)
      return option ? toggleChoice(before, wanted, option) : before
    },
    [other],
  )
  expect(choices.map((choice) => choice.option_id).join('')).toBe(`x${chosen}`)
  expect(isMissing(choices, wanted)).toBe(missing)
})
