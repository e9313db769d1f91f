/*
 * Checks how presses on options turn into a dish's choices, and how those choices set the price of
 * a cart line. The table replays a row of presses through `toggleChoice`, then asks `isMissing`
 * whether the group still wants more. The last test takes one line from unanswered to priced and
 * on to a changed choice, feeding each result into the next step.
 */
import { expect, it } from 'vitest'
import type { CartLine } from '#src/domain/cart/line.ts'
import type { ModifierChoice, ModifierGroup } from '#src/domain/catalogue/modifiers.ts'
import { isMissing, missingGroup, toggleChoice, withChoices } from './modifier-choices.ts'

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

it.each([
  ['the only one gives way to the next', group(1, 1), 'ab', 'b', false],
  ['a second press takes it back', group(1, 1), 'aa', '', true],
  ['a full group takes no more', group(0, 2), 'abc', 'ab', false],
  ['what is taken back makes room', group(0, 2), 'abac', 'bc', false],
  ['too few are missing some', group(2, 3), 'c', 'c', true],
])('%s', (_rule, wanted, presses, chosen, missing) => {
  // A choice of another group lies there from the start and must outlive every press, so each
  // expected text begins with `x`. The two fields given are the only ones that these functions
  // read of an existing choice.
  const other = { group_id: 'other', option_id: 'x' } as ModifierChoice
  // Each letter is one press. With at most two allowed, `abac` goes a, ab, b, bc: the second `a`
  // frees the place that `c` takes.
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

it('a scanned dish lacks its size until somebody chooses it, and its price starts from its own each time', () => {
  const size = group(1, 1)
  const dishes = new Map([['coffee', [size]]])
  const scanned = { productId: 'coffee', unitPrice: 12, meta: {} } as unknown as CartLine
  expect(missingGroup(scanned, dishes)).toBe(size)
  const choice = {
    group_id: 'g',
    group_name: 'الحجم',
    option_id: 'a',
    name: 'كبير',
    price_delta: 3,
  } as ModifierChoice
  const large = { ...scanned, ...withChoices(scanned, [choice]) } as CartLine
  expect(large).toMatchObject({ unitPrice: 15, meta: { modifiers_base: 12 } })
  expect(missingGroup(large, dishes)).toBeUndefined()
  // The base of 12 is kept in the meta, so the new choice makes 12 + 5 = 17 and not 15 + 5 = 20.
  expect(withChoices(large, [{ ...choice, price_delta: 5 }])).toMatchObject({ unitPrice: 17 })
  // Nothing typed: price lists go on speaking for the line.
  expect(withChoices(scanned, [{ ...choice, price_delta: 0 }])).not.toHaveProperty('unitPrice')
})
