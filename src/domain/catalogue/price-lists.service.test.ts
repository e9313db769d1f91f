/*
 * Runs the price list and category calls against a test store, acting as its owner. The store is
 * made once and shared, so lists, products and categories of earlier tests are still there for
 * later ones. For that reason the tests look at their own list or category by id, or compare with
 * a record made just before.
 */
import { beforeAll, expect, it } from 'vitest'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct } from '#tests/harness/till.ts'
import { categoriesApi } from './categories.ts'
import { priceListsApi } from './price-lists.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

const newList = (name: string, is_default = false) =>
  priceListsApi.create(shop.owner, { name, description: null, is_default, is_active: true })

it('fills a list again without a second line for any product, beyond one batch', async () => {
  const list = await newList('جملة')
  const products = Array.from({ length: 1100 }, (_, index) => ({
    name: `صنف ${index}`,
    sell_price: index + 1,
  }))
  const rows = (await shop.owner.insert('products', products)) as { id: string; sell_price: number }[]
  const [first = { id: '' }] = rows
  // This product has a line before the first fill, with a minimum of 5. The fill must replace it:
  // a second line would make 1101 items, and an untouched one would keep the 5.
  await priceListsApi.addItem(shop.owner, list.id, { product_id: first.id, price: 7, min_qty: 5 })
  const fill = (factor: number) =>
    priceListsApi.bulkSet(
      shop.owner,
      list.id,
      rows.map(({ id, sell_price }) => ({ product_id: id, price: sell_price * factor, min_qty: 0 })),
    )
  await fill(1)
  // The second fill doubles each price, so a product sold at 3 ends at 6. Prices left over from
  // the first fill would fail the check below.
  await fill(2)
  const items = await priceListsApi.items(shop.owner, list.id)
  expect(items).toHaveLength(1100)
  expect(items.every(({ price, sell_price, min_qty }) => price === 2 * sell_price && min_qty === 0)).toBe(
    true,
  )
  expect((await priceListsApi.itemCounts(shop.owner)).get(list.id)).toBe(1100)
})

it('has one default at most, and a deleted list takes its lines along', async () => {
  const before = await newList('الأولى', true)
  const after = await newList('الثانية')
  const { id } = await newProduct(shop)
  await priceListsApi.addItem(shop.owner, before.id, { product_id: id, price: 3, min_qty: 0 })
  // Only the second list is saved, yet the first must lose its mark, as the names below show.
  await priceListsApi.save(shop.owner, after, { is_default: true })
  const defaults = (await priceListsApi.list(shop.owner)).filter(({ is_default }) => is_default)
  expect(defaults.map(({ name }) => name)).toEqual(['الثانية'])
  await priceListsApi.remove(shop.owner, before.id)
  // Asking for the lines of a deleted list gives an empty list, not an error.
  expect(await priceListsApi.items(shop.owner, before.id)).toEqual([])
})

it('stays while customers pay its prices, whatever an old page shows', async () => {
  const { id: price_list_id } = await newList('مرتبطة')
  // One customer tied to the list is enough for the server to refuse the deletion with a 409.
  await newCustomer(shop, { price_list_id })
  await expect(priceListsApi.remove(shop.owner, price_list_id)).rejects.toMatchObject({ status: 409 })
})

it('counts what is on sale in a category, and apart from it all that keeps the category in use', async () => {
  const last = await categoriesApi.create(shop.owner, 'آخر')
  const made = await categoriesApi.createMany(shop.owner, ['ب', 'أ'])
  // Positions are measured from the category made just before, since the shared store may hold
  // others. The new ones follow it in the order given, not by name.
  expect(made.map(({ name, sort_order }) => [name, sort_order - last.sort_order])).toEqual([
    ['ب', 1],
    ['أ', 2],
  ])
  const category_id = made[0]?.id ?? ''
  await newProduct(shop, { category_id })
  await newProduct(shop, { category_id, is_active: false })
  // Of the two products only the active one counts here, while the count below takes in both.
  expect((await categoriesApi.productCounts(shop.owner)).get(category_id)).toBe(1)
  expect(await categoriesApi.countProducts(shop.owner, category_id)).toBe(2)
})
