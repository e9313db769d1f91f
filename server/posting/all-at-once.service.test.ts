/*
 * Sends competing calls that collide at locked database rows, then checks which got through, what
 * stock is left and, where documents reach the ledger, whether the books agree. A test prepares
 * its documents first, wraps the contested calls in functions that have not started yet, and hands
 * them over with the query that takes the lock. The settled results come back together, so a
 * refusal is data to compare and not an exception. The store and its owner are made once and
 * shared, which is why the tests create their own products, orders and customers.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import type { ApiError } from '#src/core/api-error.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { meeting } from '#tests/harness/meeting.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'

/*
 * Several people do the same at the same moment. They meet at a row that all of them need once they have looked whether
 * they may: without the lock that belongs before that look, everybody would find it free.
 */

type Id = { id: string }

/**
 * Both are filled by beforeAll, after the tables of it.each have been built. The rows of those
 * tables therefore hold functions that read them later, inside the test.
 */
let shop: TestStore
let owner: ApiClient
beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  owner = shop.owner
})

/**
 * The table name goes into the SQL text because a parameter cannot stand for an identifier, so
 * pass only literals here. The ids travel as one array parameter.
 */
const meetingAt = (table: string, ids: readonly string[], requests: readonly (() => Promise<unknown>)[]) =>
  meeting((db) => db.query(`select id from store.${table} where id = any($1) for update`, [ids]), requests)

/** Nothing for each that went through, and why the others were refused. */
const refusals = (met: readonly PromiseSettledResult<unknown>[]) =>
  met.map((one) => (one.status === 'rejected' ? (one.reason as ApiError).code : '')).sort()

/**
 * Gives one quantity for each branch row of the product, lowest first, so the expected lists do
 * not depend on which branch is which.
 */
async function stockOf(productId: string): Promise<number[]> {
  const filters = { product_id: `eq.${productId}` }
  const places = (await owner.select('branch_stock', { filters, order: 'qty' })) as { qty: number }[]
  return places.map(({ qty }) => qty)
}

it('four people receive one order: its goods come once', async () => {
  const { id: product_id, name: product_name } = await newProduct(shop, { stock_qty: 0 })
  const p_items = [{ product_id, product_name, quantity: 5, unit_price: 6 }]
  const { id: p_order_id } = (await owner.rpc('create_purchase_order', { p_order: {}, p_items })) as Id
  const filters = { purchase_order_id: `eq.${p_order_id}` }
  // Receiving names the lines of the order by their own ids, which exist only once the order has
  // been created.
  const items = (await owner.select('purchase_order_items', { filters })) as Id[]
  const delivered = items.map(({ id }) => ({ item_id: id, qty: 5 }))
  // A function and not a promise: a call made here would be on its way before the row is locked.
  const receive = () => owner.rpc('receive_purchase_order', { p_order_id, p_items: delivered })
  const met = await meetingAt('products', [product_id], [receive, receive, receive, receive])
  // The codes are sorted, so it does not matter which of the four wins.
  expect(refusals(met)).toEqual(['', 'order_closed', 'order_closed', 'order_closed'])
  expect(await stockOf(product_id)).toEqual([5])
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it('four transfers take from a place that has goods for one', async () => {
  const { id: product_id } = await newProduct(shop, { stock_qty: 3 })
  const [from] = (await owner.select('branches', { filters: { is_main: 'is.true' } })) as Id[]
  const [to] = (await owner.insert('branches', { name: 'المستودع' })) as Id[]
  const p_transfer = { from_branch_id: String(from?.id), to_branch_id: String(to?.id) }
  const p_items = [{ product_id, qty: 3 }]
  const draft = () => owner.rpc('create_stock_transfer', { p_transfer, p_items })
  // Four drafts of 3 pieces succeed although only 3 exist: a draft reserves nothing, and the stock
  // is judged on execution.
  const drafts = (await Promise.all([draft(), draft(), draft(), draft()])) as Id[]
  const met = await meetingAt(
    'products',
    [product_id],
    drafts.map(
      ({ id }) =>
        () =>
          owner.rpc('execute_stock_transfer', { p_transfer_id: id }),
    ),
  )
  expect(refusals(met)).toEqual(['', 'out_of_stock', 'out_of_stock', 'out_of_stock'])
  // The source is down to 0 and the target has 3; a second transfer that got through would show as
  // other numbers.
  expect(await stockOf(product_id)).toEqual([0, 3])
})

it('four orders move to one free table', async () => {
  const [table] = (await owner.insert('dining_tables', { name: 'النافذة' })) as Id[]
  const p_table_id = String(table?.id)
  const open = () => owner.rpc('order_open', { p_order: {} })
  const orders = (await Promise.all([open(), open(), open(), open()])) as { order_id: string }[]
  // The locked rows are the four orders, one for each request, and not the table they compete for.
  const met = await meetingAt(
    'orders',
    orders.map(({ order_id }) => order_id),
    orders.map(
      ({ order_id: p_order_id }) =>
        () =>
          owner.rpc('order_move', { p_order_id, p_table_id }),
    ),
  )
  expect(refusals(met)).toEqual(['', 'table_taken', 'table_taken', 'table_taken'])
  expect(await owner.count('orders', { table_id: `eq.${p_table_id}` })).toBe(1)
})

it.each<[string, (customer: string) => Promise<{ at: [string, string]; send: () => Promise<unknown> }>]>([
  [
    'a cheque',
    async (customer_id) => {
      const [cheque_date = ''] = new Date().toISOString().split('T')
      // The id is made once, outside send, so the three copies are one cheque and not three.
      const p_cheque = { id: randomUUID(), cheque_number: '77', customer_id, amount: 40, cheque_date }
      return { at: ['customers', customer_id], send: () => owner.rpc('cheque_receive', { p_cheque }) }
    },
  ],
  [
    'a refund',
    async (customer_id) => {
      const { p_sale, p_items } = saleOf([{ product: await newProduct(shop), quantity: 9 }], { customer_id })
      await sell(owner, { p_sale, p_items })
      const p_refund = { id: randomUUID(), sale_id: p_sale.id }
      // One piece of 9 goes back, so three refunds would fit into what was sold. Only the shared
      // refund id keeps them from being posted separately.
      const back = p_items.map((item) => ({ sale_item_id: item.id, quantity: 1 }))
      return { at: ['sales', p_sale.id], send: () => owner.rpc('post_refund', { p_refund, p_items: back }) }
    },
  ],
  [
    'a preorder',
    async (customer_id) => {
      const { id: product_id, name: product_name } = await newProduct(shop)
      const items = [{ product_id, product_name, quantity: 1, unit_price: 10 }]
      const due_at = new Date().toISOString()
      const p_order = { id: randomUUID(), customer_id, due_at, items, deposit: 5 }
      return { at: ['customers', customer_id], send: () => owner.rpc('preorder_create', { p_order }) }
    },
  ],
])('copies of %s come at the same moment, and answer alike', async (_document, prepare) => {
  const { at, send } = await prepare((await newCustomer(shop)).id)
  const met = await meetingAt(at[0], [at[1]], [send, send, send])
  expect(refusals(met)).toEqual(['', '', ''])
  // The results are compared as text, so one differing field in an answer would make the set
  // larger than 1.
  expect(new Set(met.map((one) => JSON.stringify(one))).size).toBe(1)
  expect(await faultsInBooks(shop.id)).toEqual([])
})

it.each([
  ['enters what is there', false],
  ['completes the count', true],
])('a late sale of two products arrives while somebody %s', async (_deed, isEntered) => {
  const products = [await newProduct(shop, { stock_qty: 10 }), await newProduct(shop, { stock_qty: 10 })]
  const ids = products.map(({ id }) => id)
  // Taken before the count is created, so the sale is older than the count although it arrives
  // later.
  const created_at = new Date().toISOString()
  const { id: p_count_id } = (await owner.rpc('create_inventory_count', { p_count: {} })) as Id
  const filters = { count_id: `eq.${p_count_id}`, product_id: `in.(${ids.join()})` }
  // Two pieces of each are gone already.
  const enter = () => owner.update('inventory_count_items', { actual_qty: 8 }, filters)
  const complete = () => owner.rpc('complete_inventory_count', { p_count_id })
  if (isEntered) await enter()
  const lines = products.map((product) => ({ product, quantity: 2 }))
  const late = saleOf(lines, { offline_synced: true, offline_ref: randomUUID(), created_at })
  const met = await meeting(
    // All that is left for the sale is its number.
    (db) => db.rows`select from store.counters where tenant_id = ${shop.id} for update`,
    [() => sell(owner, late), isEntered ? complete : enter],
  )
  expect(refusals(met)).toEqual(['', ''])
  // In this case only the entering met the sale, so the count is still open and has to be
  // completed before stock is compared.
  if (!isEntered) await complete()
  // 10 less the 2 sold is the 8 that was counted. A stock of 6 would mean the sale was taken off
  // once more after the count.
  expect(await Promise.all(ids.map(stockOf))).toEqual([[8], [8]])
  expect(await faultsInBooks(shop.id)).toEqual([])
})
