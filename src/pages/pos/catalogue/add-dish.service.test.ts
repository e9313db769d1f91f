/*
 * Runs `addDishWithModifiers` against a test store and checks the lines it leaves in the cart. The
 * store, a burger, a meal with a cola in it and the modifier groups are made once, and the
 * modifiers are read only after all groups exist. The cart store is shared by the tests and
 * emptied before each of them. Stock and modifiers are not reset, so a test must not change them.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { toggleChoice } from '#src/domain/catalogue/modifier-choices.ts'
import {
  type DishModifierMap,
  dishModifierMap,
  type ModifierChoice,
  readDishModifiers,
} from '#src/domain/catalogue/modifiers.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct } from '#tests/harness/till.ts'
import { addDishWithModifiers } from './add-dish.ts'

let shop: TestStore
let till: ApiClient
let burger: PosProduct
let meal: PosProduct
let modifiers: DishModifierMap

/**
 * Answers the id of the first row written, which later rows need as their foreign key.
 */
const insert = async (table: string, row: object) =>
  ((await shop.owner.insert(table, row)) as { id: string }[])[0]?.id
/**
 * Reads the product back through the cashier's client, so the tests work with the record that the
 * till gets.
 */
const read = async (id: string) => (await posProductsApi.byId(till, id)) as PosProduct

beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  till = await shop.as('cashier')
  burger = await read((await newProduct(shop, { sell_price: 10, is_service: true })).id)
  // A single cola is the limit that the second meal runs into.
  const cola = await newProduct(shop, { name: 'كولا', stock_qty: 1 })
  const attrs = { bundle_components: [{ product_id: cola.id, qty: 1 }] }
  // Its own stock is 0, so a sale that goes through shows that only the parts were counted.
  meal = await read((await newProduct(shop, { sell_price: 15, stock_qty: 0, attrs })).id)

  const group = async (name: string, options: object[], fields = {}) => {
    // `fields` comes last and can therefore override `max_select` or switch the group off.
    const group_id = await insert('modifier_groups', { name, max_select: 3, ...fields })
    for (const option of options) await insert('modifier_options', { group_id, ...option })
    // The sort order follows the dish, not the group: 0 for the burger and 1 for the meal.
    for (const [place, dish] of [burger, meal].entries()) {
      await insert('product_modifier_groups', { product_id: dish.id, group_id, sort_order: place })
    }
  }
  // The sort orders run against the order of insertion, and one option is inactive, so both
  // sorting and filtering show in the result.
  await group('إضافات', [
    { name: 'جبنة', price_delta: 2, sort_order: 2 },
    { name: 'بلا خبز', price_delta: -2, sort_order: 1 },
    { name: 'نفد', is_active: false },
  ])
  // This group has no options and the next is inactive; neither may turn up among the questions.
  await group('بلا خيارات', [])
  await group('موقوفة', [{ name: 'ثلج' }], { is_active: false })
  modifiers = dishModifierMap(await readDishModifiers(till))
})

beforeEach(() => cartStore.getState().clear())

/** Chosen by their names, in this order. */
const choose = (...names: string[]) =>
  names.reduce<readonly ModifierChoice[]>((choices, name) => {
    // Both dishes carry the same groups, so the burger's first one serves for the meal too. An
    // unknown name is skipped without an error.
    const group = modifiers.get(burger.id)?.[0]
    const option = group?.modifier_options.find((each) => each.name === name)
    return group && option ? toggleChoice(choices, group, option) : choices
  }, [])

const add = (dish: PosProduct, names: string[], note = '') =>
  addDishWithModifiers(till, dish, choose(...names), note, { wholesale: false })

it('asks only for what can be chosen, in its order', () => {
  const asked = modifiers.get(burger.id)?.map((group) => group.modifier_options.map((option) => option.name))
  expect(asked).toEqual([['بلا خبز', 'جبنة']])
})

// Cheese adds 2 and leaving out the bread takes 2 off, so both together stay at 10 and do not
// count as a manual price. Cheese alone gives 12. A note of one blank ends up as null and joins
// the first line, while a real note makes a line of its own.
it('puts the same choices on one line, in whichever order they were made', async () => {
  await add(burger, ['جبنة', 'بلا خبز'])
  await add(burger, ['بلا خبز', 'جبنة'], ' ')
  await add(burger, ['جبنة'])
  await add(burger, ['جبنة'], 'بدون بصل')
  const { items } = cartStore.getState()
  expect(items.map((line) => [line.quantity, line.unitPrice, line.manualPrice, line.note])).toEqual([
    [2, 10, false, null],
    [1, 12, true, null],
    [1, 12, true, 'بدون بصل'],
  ])
  expect(items[1]?.meta).toMatchObject({ modifiers: [{ name: 'جبنة', price_delta: 2 }], modifiers_base: 10 })
})

it('sells a meal as often as its parts allow, and never by its own stock', async () => {
  expect(await add(meal, ['جبنة'])).toBeNull()
  // The second meal would need two colas, so the answer names the cola and the cart keeps its one
  // line.
  expect(await add(meal, [])).toContain('كولا')
  const { items } = cartStore.getState()
  expect(items).toHaveLength(1)
  expect(items[0]?.meta).toMatchObject({ modifiers_base: 15, bundle_components: [{ qty: 1 }] })
})
