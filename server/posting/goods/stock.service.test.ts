/*
 * Checks how stock quantity, average cost and book value move together when goods are bought,
 * oversold, transferred, adjusted and returned. The cases share one store but each makes its own
 * product, so their stock figures don't mix; the capital case opens a store of its own. Most end
 * with `faultsInBooks`, which must find nothing in the whole store, earlier postings included.
 */
import { beforeAll, expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { buy, moveGoods } from '#tests/harness/goods.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

const productOf = async (id: string) =>
  (await shop.owner.select('products', { filters: { id: `eq.${id}` } }))[0]

/** Ten pieces at 6, of which so many were sold: from a queue also more than there were. */
async function soldOut(sold: number) {
  const product = await newProduct(shop, { cost_price: 6, stock_qty: 10 })
  if (sold > 0) await sell(shop.owner, saleOf([{ product, quantity: sold }], { offline_synced: true }))
  return product
}

// The last column is old stock value plus purchase value less new stock value. With 13 sold, -3
// pieces stand at -18; ten at 8 bring 80 and leave 7 worth 56, so -18 + 80 - 56 = 6 belongs to
// cost of goods. With 5 sold nothing is left over: (5 × 6 + 80) / 15 = 7.3333. A cost below 1
// keeps eight decimals, so 0.00235 survives.
it.each([
  ['while some are left renew the average', 5, 8, { stock_qty: 15, cost_price: 7.3333 }, 0],
  ['for fractions of a cent keep them', 10, 0.00235, { stock_qty: 10, cost_price: 0.00235 }, 0],
  ['after too many were sold correct what those had cost', 13, 8, { stock_qty: 7, cost_price: 8 }, 6],
  ['do so too when they don’t cover what was sold', 25, 8, { stock_qty: -5, cost_price: 8 }, 30],
  ['cheaper correct it downwards', 13, 5, { stock_qty: 7, cost_price: 5 }, -3],
])('goods that are bought %s', async (_rule, sold, unitCost, expected, difference) => {
  const { id } = await soldOut(sold)
  expect(await buy(shop, id, 10, unitCost)).toMatchObject([{ cost_difference: difference }])
  expect(await productOf(id)).toMatchObject(expected)
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('goods go to another branch at their cost, also when more were sold than there are', async () => {
  const { id: productId } = await soldOut(12)
  const [branch] = (await shop.owner.insert('branches', { name: 'المستودع' })) as { id: string }[]
  const moved = await moveGoods(shop, 'transfer', [
    { productId, quantity: -3 },
    { productId, quantity: 3, branchId: branch?.id },
  ])
  // Both movements are summed per product, so the total stays at 10 - 12 = -2 and `moved` is 0. A
  // shortage is refused only when `moved` is below zero, as in the adjustment that follows.
  expect(moved).toMatchObject([{ stock_qty: -2, moved: 0, value: 0, cost_difference: 0 }])
  await expect(moveGoods(shop, 'adjustment', [{ productId, quantity: -1 }])).rejects.toMatchObject({
    code: 'out_of_stock',
  })
})

it('the first stock of a product is capital, however it comes in', async () => {
  // Balances cover a whole store, so postings of the other cases would change the sums.
  const store = await newStore()
  const [branch] = (await store.owner.insert('branches', { name: 'المستودع' })) as { id: string }[]
  const begun = () => newProduct(store, { cost_price: 10, stock_qty: 0 })
  const adjust = (product_id: string, type: 'add' | 'damage', branch_id: string | null = null) =>
    store.owner.rpc('post_stock_adjustment', { p_adj: { product_id, type, quantity: 5, branch_id } })
  const balance = async (code: string) =>
    store.owner.rpc('account_balance_as_of', { p_account_code: code, p_as_of: '2999-01-01' })

  const [tea, rice] = [await begun(), await begun()]
  await adjust(tea.id, 'add')
  await adjust(tea.id, 'add', branch?.id)
  const count = (await store.owner.rpc('create_inventory_count', { p_count: {} })) as { id: string }
  const ofRice = { count_id: `eq.${count.id}`, product_id: `eq.${rice.id}` }
  await store.owner.update('inventory_count_items', { actual_qty: 7 }, ofRice)
  await store.owner.rpc('complete_inventory_count', { p_count_id: count.id })
  // Tea has 5 + 5 pieces and rice 7, all at 10: 170 in stock against capital, with no loss.
  expect([await balance('1104'), await balance('3101'), await balance('5206')]).toEqual([170, -170, 0])

  // From its first movement on, what is missing or found is a loss or the end of one.
  await adjust(tea.id, 'damage')
  await adjust(tea.id, 'add')
  await adjust(tea.id, 'damage')
  // Losses go 50, 0, 50. Were the middle addition still an opening, capital would reach -220 and
  // losses 100.
  expect([await balance('3101'), await balance('5206')]).toEqual([-170, 50])
  expect(await faultsInBooks(store.id)).toEqual([])
})

it('goods that go back to the supplier at another price leave the average as it is', async () => {
  const { id: productId } = await soldOut(0)
  const moved = await moveGoods(shop, 'supplier_return', [{ productId, quantity: -4, unitCost: 8 }])
  // Four pieces leave at 8 while six stay at 6: 60 - 32 - 36 = -8.
  expect(moved).toMatchObject([{ value: -32, cost_difference: -8 }])
  expect(await productOf(productId)).toMatchObject({ stock_qty: 6, cost_price: 6 })
  expect(await faultsInBooks(shop.id)).toEqual([])
})
