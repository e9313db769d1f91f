/*
 * Runs sales of restaurant orders through a real test store and then reads the orders back from
 * the database. One store with its soup and tea is set up once and shared by the tests, so rows
 * pile up, and each test finds its own order by sale or order id. Checked are the items and their
 * status, the invoice number on what was paid, and the warnings of a sale.
 */
import { beforeAll, expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let soup: TestProduct
let tea: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  soup = await newProduct(shop, { name: 'شوربة' })
  tea = await newProduct(shop, { name: 'شاي' })
})

type Item = { product_name: string; quantity: number; status: string; meta: Record<string, unknown> }
type Order = {
  id: string
  status: string
  sale_id: string | null
  meta: { sales?: object[] }
  order_items: Item[]
}

async function orderOf(filters: Record<string, string>): Promise<Order | undefined> {
  const [order] = await shop.owner.select('orders', { select: '*,order_items(*)', filters })
  return order as Order | undefined
}

/**
 * Sorted by name alone: several items of one dish keep the order in which the database gave them,
 * which nothing here fixes. The last value is null while an item has no invoice number.
 */
const told = (order: Order | undefined) =>
  order?.order_items
    .map(({ product_name: name, quantity, status, meta }) => [
      name,
      quantity,
      status,
      meta.invoice_number ?? null,
    ])
    .sort(([one], [other]) => String(one).localeCompare(String(other)))

it('a sale over the counter sends its dishes to the kitchen, paid', async () => {
  const sold = await sell(
    shop.owner,
    saleOf([{ product: soup, quantity: 2 }], {
      food_order: { order_type: 'takeaway', customer_name: 'سعد' },
    }),
  )
  const order = await orderOf({ sale_id: `eq.${sold.id}` })
  expect(order).toMatchObject({
    status: 'closed',
    customer_name: 'سعد',
    meta: { sales: [{ sale_id: sold.id, invoice_number: sold.invoice_number, total: 23, part: null }] },
  })
  // The order is closed because it is paid, but its items start as `preparing`: the kitchen still
  // has to make them.
  expect(told(order)).toEqual([['شوربة', 2, 'preparing', sold.invoice_number]])
})

it('a table’s order is settled by its sale, also from the queue, and once', async () => {
  const [table] = (await shop.owner.insert('dining_tables', { name: 'طاولة 1' })) as { id: string }[]
  const [order] = (await shop.owner.insert('orders', {
    order_number: 'ORD-77',
    order_type: 'dine_in',
    table_id: table?.id,
    status: 'preparing',
  })) as { id: string }[]
  const dish = (product: TestProduct, status: string, meta = {}) => ({
    order_id: order?.id,
    product_id: product.id,
    product_name: product.name,
    quantity: 1,
    unit_price: 10,
    status,
    meta,
  })
  // A soup that somebody has paid already, one that is served, and a tea that never went to the kitchen.
  await shop.owner.insert('order_items', [
    dish(soup, 'ready', { sale_id: 'before', invoice_number: 'INV-1' }),
    dish(soup, 'ready'),
    dish(tea, 'pending'),
  ])
  // The `order_id` makes the sale settle the table's existing order; without it a new one would be
  // made.
  const food_order = { order_id: order?.id, order_type: 'dine_in', table_id: table?.id, guests: 2 }
  const bill = () =>
    saleOf(
      [
        { product: soup, quantity: 2 },
        { product: tea, quantity: 1 },
      ],
      { food_order, offline_synced: true },
    )
  const sold = await sell(shop.owner, bill())
  expect(sold.warnings).toEqual([])
  const settled = await orderOf({ id: `eq.${order?.id}` })
  expect(settled).toMatchObject({ status: 'closed', sale_id: sold.id })
  const number = sold.invoice_number
  // Two soups are billed and one unpaid soup is on the order: that one stays `ready`, and the
  // second is added as an item in `preparing`. The pending tea moves to `preparing`. The soup of
  // INV-1 carries a `sale_id`, so it is not matched again.
  expect(told(settled)).toEqual(
    expect.arrayContaining([
      ['شوربة', 1, 'ready', 'INV-1'],
      ['شوربة', 1, 'ready', number],
      ['شوربة', 1, 'preparing', number],
      ['شاي', 1, 'preparing', number],
    ]),
  )
  // `arrayContaining` would let extra items pass. Three were there and one soup came.
  expect(settled?.order_items).toHaveLength(4)

  // The order is closed by now, so `saveFoodOrder` returns null before it writes anything. The
  // sale itself goes through with a warning.
  const again = await sell(shop.owner, bill())
  expect(again.warnings).toEqual([expect.stringContaining('طلب المطعم أُغلق')])
  expect(await orderOf({ id: `eq.${order?.id}` })).toEqual(settled)
})

it('guests can pay for the last cake that two tables were served, and nobody else can buy it', async () => {
  const cake = await newProduct(shop, { name: 'كعك', stock_qty: 1 })
  const order = { order_type: 'takeaway', guests: 1 }
  const orders = ['first', 'second'].map(() =>
    shop.owner.rpc('pos_upsert_food_order', {
      p_order_type: 'takeaway',
      p_guests: 1,
      p_delivery_fee: 0,
      p_items: [{ product_id: cake.id, product_name: cake.name, quantity: 1, unit_price: cake.sell_price }],
    }),
  )
  const sales = []
  // One after the other, since the warnings below are expected in this order.
  for (const { order_id } of (await Promise.all(orders)) as { order_id: string }[]) {
    const bill = saleOf([{ product: cake, quantity: 1 }], { food_order: { ...order, order_id } })
    sales.push(await sell(shop.owner, bill))
  }
  // The first bill takes the only piece. The second exceeds the stock, yet passes with a warning
  // because its order already has the cake. The next sale names no order and is refused.
  expect(sales.map(({ warnings }) => warnings.length)).toEqual([0, 1])
  const another = saleOf([{ product: cake, quantity: 1 }], { food_order: order })
  await expect(sell(shop.owner, another)).rejects.toMatchObject({ code: 'out_of_stock' })
  expect(await faultsInBooks(shop.id)).toEqual([])
})
