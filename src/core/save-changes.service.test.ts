/*
 * Saves forms over products that have changed since they were opened, and checks what then stands
 * in the store. All tests share one store, but each creates its own product and keeps `opened` as
 * the stale record that the form started from. Where a failure on the line is needed, a thin
 * client passes `select` on to the real one and tampers with `update` alone.
 */
import { expect, it } from 'vitest'
import { z } from 'zod'
import { buy } from '#tests/harness/goods.ts'
import { newStore } from '#tests/harness/store.ts'
import type { ApiClient } from './api-client.ts'
import { changedMeanwhile } from './changed-fields.ts'
import { attributes } from './record-fields.ts'
import { tableCrud } from './table-crud.ts'

const shop = newStore()

const product = z.object({
  id: z.string(),
  name: z.string(),
  sell_price: z.number(),
  units_json: z.array(z.object({ name: z.string(), factor: z.number() })).nullable(),
  attrs: attributes,
  is_active: z.boolean(),
  updated_at: z.string().nullable(),
})
const products = tableCrud('products', product)

const box = { name: 'كرتون', factor: 12 }
const before = { name: 'شاي', sell_price: 10, units_json: [box], attrs: { origin: 'سيلان' } }

type Case = [
  rule: string,
  colleague: object,
  form: object,
  saved: Partial<z.output<typeof product>> | typeof changedMeanwhile,
]

// Each case starts from `before`. In the first the form's price of 10 equals the opened one, so
// only the name is sent and the colleague's 12 survives; in the second 9 differs from both 10 and
// 12, and the whole form is refused, its new name included.
it.each<Case>([
  [
    'two who change different fields both get their way',
    { sell_price: 12 },
    { name: 'شاي أخضر', sell_price: 10 },
    { name: 'شاي أخضر', sell_price: 12 },
  ],
  [
    'the second change of one field writes nothing',
    { sell_price: 12 },
    { name: 'شاي أخضر', sell_price: 9 },
    changedMeanwhile,
  ],
  ['what both have typed is no quarrel', { sell_price: 12 }, { sell_price: 12 }, { sell_price: 12 }],
  [
    'an unchanged list is no change, whatever the order of its keys',
    { units_json: [] },
    { name: 'شاي أخضر', units_json: [{ factor: 12, name: 'كرتون' }] },
    { name: 'شاي أخضر', units_json: [] },
  ],
  [
    'a list that both have changed is refused',
    { units_json: [] },
    { units_json: [box, { ...box, factor: 24 }] },
    changedMeanwhile,
  ],
  [
    'attributes are merged key by key',
    { attrs: { grade: 'A' } },
    { attrs: { origin: 'الهند' } },
    { attrs: { origin: 'الهند', grade: 'A' } },
  ],
])('%s', async (_rule, colleague, form, saved) => {
  const { owner } = await shop
  const opened = await products.create(owner, before)
  // Moves the row on behind the form's back, so the first conditional write of `save` matches no
  // row and it has to compare.
  await products.update(owner, opened.id, colleague)
  const saving = products.save(owner, opened, form)
  if (saved === changedMeanwhile) await expect(saving).rejects.toThrow(changedMeanwhile)
  else await saving
  // After a refusal the colleague's values must stand on top of `before`, with nothing from the
  // form among them.
  const expected = saved === changedMeanwhile ? { ...before, ...colleague } : saved
  expect(await products.get(owner, opened.id)).toMatchObject(expected)
})

it('saves while the product is sold, and again after a lost answer', async () => {
  const store = await shop
  const opened = await products.create(store.owner, before)
  let sales = 0
  const busy = {
    select: store.owner.select.bind(store.owner),
    // Three tries come behind a movement of the stock; of the fourth the answer is lost.
    async update(...request: Parameters<ApiClient['update']>) {
      // The purchase touches the row just before the write, whose condition on `updated_at` then
      // matches nothing. The price is left alone, so `save` reads the row again and retries: three
      // empty tries, then a fourth that writes.
      if (sales < 3) {
        sales += 1
        await buy(store, opened.id, 1, 5)
      }
      const rows = await store.owner.update(...request)
      if (rows.length > 0) throw new Error('The line broke')
      return rows
    },
  } as ApiClient
  await expect(products.save(busy, opened, { sell_price: 11 })).rejects.toThrow('The line broke')
  expect(sales).toBe(3)
  // `opened` still holds 10 while the row already has 11. That is no conflict, because the stored
  // value is the very one wanted.
  expect(await products.save(store.owner, opened, { sell_price: 11 })).toMatchObject({ sell_price: 11 })
})

it('writes once, also where the answer can’t be read', async () => {
  const { owner } = await shop
  const opened = await products.create(owner, before)
  let writes = 0
  const odd = {
    select: owner.select.bind(owner),
    async update(...request: Parameters<ApiClient['update']>) {
      writes += 1
      // Only the `id` is left, which the schema rejects. The row still counts as written, and the
      // result is put together from the opened record and the changes: the new name beside the old
      // price of 10.
      return (await owner.update(...request)).map(() => ({ id: opened.id }))
    },
  } as ApiClient
  expect(await products.save(odd, opened, { name: 'شاي أبيض' })).toMatchObject({
    name: 'شاي أبيض',
    sell_price: 10,
  })
  expect(writes).toBe(1)
})

it('refuses when a state that it has seen is another by now, and for good where it may not write', async () => {
  const store = await shop
  const opened = await products.create(store.owner, before)
  await products.update(store.owner, opened.id, { is_active: false })
  // The name is uncontested; the refusal comes from `is_active` alone, which is named as seen and
  // no longer stands as opened.
  const saving = products.save(store.owner, opened, { name: 'شاي أسود' }, ['is_active'])
  await expect(saving).rejects.toThrow(changedMeanwhile)
  const deaf = {
    select: store.owner.select.bind(store.owner),
    // No row is ever written. The first round finds a newer `updated_at`, left by the change
    // above, and tries again; the second finds it unmoved, which ends the loop with the missing
    // permission.
    update: async () => [],
  } as unknown as ApiClient
  await expect(products.save(deaf, opened, { name: 'شاي أسود' })).rejects.toThrow('ليس لديك صلاحية')
})
