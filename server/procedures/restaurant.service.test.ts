/*
 * Takes two orders of one store from opening to their end and checks what the kitchen and the
 * reports see of them. One is never sent and gets cancelled; the other is sent in part, paid while
 * a dish is still owed, and done when that dish is ready. The steps build on each other, since the
 * queue expected at each point is the result of the marks and the sale before it.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

type Queued = {
  order_number: string
  status: string
  order_items: { product_name: string; status: string }[]
}

it('the kitchen has what was sent and isn’t ready, paid or not; reports say how long it took', async () => {
  const shop = await newStore({ type: 'restaurant' })
  const [soup, rice] = [await newProduct(shop, { name: 'شوربة' }), await newProduct(shop, { name: 'كبسة' })]
  const [table] = (await shop.owner.insert('dining_tables', { name: '1' })) as { id: string }[]
  const open = async (table_id: string | null, guests = 0) =>
    (await shop.owner.rpc('order_open', { p_order: { table_id, guests } })) as { order_id: string }
  const add = (p_order_id: string, product: typeof soup, fields: object = {}) => {
    const dish = { id: randomUUID(), product_id: product.id, product_name: product.name, unit_price: 10 }
    const p_changes = { add: [dish], ...fields }
    return shop.owner.rpc('order_change', { p_order_id, p_changes }).then(() => dish.id)
  }
  // Boils the queue down to a row per order, its status first and then its dishes, so that toEqual
  // also notices an order or a dish too many.
  const queue = async () => {
    const orders = (await shop.owner.rpc('kitchen_queue', {})) as Queued[]
    return orders.map(({ status, order_items }) => [
      status,
      ...order_items.map((item) => `${item.product_name} ${item.status}`),
    ])
  }
  const mark = (id: string, p_status: 'preparing' | 'ready') =>
    shop.owner.rpc('kitchen_mark', { p_items: [id], p_status })

  const unsent = await open(null)
  await add(unsent.order_id, soup)
  const { order_id: id } = await open(String(table?.id), 3)
  const first = await add(id, soup, { send: 'all' })
  const second = await add(id, rice)
  expect(await queue()).toEqual([['preparing', 'شوربة preparing', 'كبسة pending']])
  // Ready is only what was being prepared.
  await mark(second, 'ready')
  // The rice is still pending, so marking it ready just before changed nothing. The soup was
  // preparing and leaves the queue, and the order turns ready although a dish still waits.
  await mark(first, 'ready')
  expect(await queue()).toEqual([['ready', 'كبسة pending']])

  const bill = saleOf(
    [first, second].map((dish, index) => ({
      product: index === 0 ? soup : rice,
      quantity: 1,
      extra: { meta: { dishes: [{ id: dish, pieces: 1 }] } },
    })),
    { source_document: { kind: 'order', id } },
  )
  await sell(shop.owner, bill)
  // Paying has sent the pending rice to the kitchen, and this one dish keeps the closed order in
  // the queue.
  expect(await queue()).toEqual([['closed', 'كبسة preparing']])
  // 25 minutes is more than the report's default limit of 20, so the rice counts as late below and
  // the soup doesn't.
  await database().platform(
    (db) => db.rows`update order_items set sent_at = sent_at - interval '25 minutes' where id = ${second}`,
  )
  await mark(second, 'ready')
  expect(await queue()).toEqual([])
  await shop.owner.rpc('order_cancel', { p_order_id: unsent.order_id })

  const all = { p_from: null, p_to: null }
  // Two dishes at 10 make 20. The cancelled order is counted beside them and doesn't pull the
  // average ticket down to 10.
  expect(await shop.owner.rpc('report_order_types', all)).toMatchObject([
    { order_type: 'dine_in', orders: 1, cancelled: 1, revenue: 20, avg_ticket: 20 },
  ])
  expect(await shop.owner.rpc('report_tables', all)).toMatchObject([
    { table_name: '1', orders: 1, guests: 3, revenue: 20 },
  ])
  const times = (await shop.owner.rpc('report_kitchen_times', all)) as { items: number; late_items: number }[]
  expect([times[0]?.items, times[0]?.late_items]).toEqual([2, 1])
  const cashier = await shop.as('cashier')
  await expect(cashier.rpc('report_tables', all)).rejects.toMatchObject({ status: 403 })
  await expect(cashier.update('orders', { notes: 'بلا بصل' }, { id: `eq.${id}` })).rejects.toMatchObject({
    status: 403,
  })
})
