/*
 * Runs restaurant orders through real sales in a test store and reads the orders back to see which
 * dishes were paid, by which invoice and in what kitchen state. The cases cover a plain counter
 * sale, a table's bill that arrives late from a queue, a bill that a waiter's change overtakes,
 * and two orders for the last piece in stock. One store and its two dishes serve all the tests, so
 * each finds its order by the id or the sale it got itself.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import type { OrderChanges } from './order-changes.ts'

let shop: TestStore
let soup: TestProduct
let tea: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  soup = await newProduct(shop, { name: 'شوربة' })
  tea = await newProduct(shop, { name: 'شاي' })
})

type Item = {
  product_name: string
  quantity: number
  paid_qty: number
  unit_price: number
  status: string
  notes: string | null
  meta: Record<string, unknown>
}
type Order = {
  id: string
  status: string
  sale_id: string | null
  meta: { sales?: object[] }
  order_items: Item[]
}

/** What the till sends of a cart that the page of the orders has handed over. */
const handedOver = (
  orderId: string,
  dishes: readonly { product: TestProduct; dish: string; pieces?: number; share?: object }[],
  header = {},
) =>
  saleOf(
    dishes.map(({ product, dish: id, pieces = 1, share }) => ({
      product,
      quantity: pieces,
      extra: { meta: { dishes: [{ id, pieces, share }] } },
    })),
    { source_document: { kind: 'order', id: orderId }, ...header },
  )

/**
 * The embedded `order_items` come in no set order, so the tests sort them or compare them without
 * regard to order.
 */
async function orderOf(filters: Record<string, string>): Promise<Order | undefined> {
  const [order] = await shop.owner.select('orders', { select: '*,order_items(*)', filters })
  return order as Order | undefined
}

/**
 * Sorts by name alone, so two soups keep the order in which they were read. The invoice number is
 * null for a dish whose `meta` has none.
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
  // The sale named no order, so the one it made can only be found through the sale's id. Payment
  // closes it at once, while its dishes are still being prepared.
  const order = await orderOf({ sale_id: `eq.${sold.id}` })
  expect(order).toMatchObject({
    status: 'closed',
    customer_name: 'سعد',
    meta: { sales: [{ sale_id: sold.id, invoice_number: sold.invoice_number, total: 23, part: null }] },
  })
  expect(told(order)).toEqual([['شوربة', 2, 'preparing', sold.invoice_number]])
})

it('a table’s order is settled by its sale, also from the queue, and once', async () => {
  const [table] = (await shop.owner.insert('dining_tables', { name: 'طاولة 1' })) as { id: string }[]
  // The id is chosen here, so that the test can later name a single soup to the kitchen and to the
  // sale.
  const dish = ({ id: product_id, name: product_name }: TestProduct, id = randomUUID()) => ({
    id,
    product_id,
    product_name,
    unit_price: 10,
  })
  const p_order = { order_type: 'dine_in', table_id: table?.id } as const
  const order = (await shop.owner.rpc('order_open', { p_order })) as { order_id: string }
  const change = (p_changes: OrderChanges) =>
    shop.owner.rpc('order_change', { p_order_id: order.order_id, p_changes })
  // A soup that somebody has paid already, one that is served, and a tea that never went to the kitchen.
  const [paid, served] = [dish(soup), dish(soup)]
  await change({ add: [paid, served], send: 'all' })
  await shop.owner.rpc('kitchen_mark', { p_items: [paid.id, served.id], p_status: 'ready' })
  // Without `send` the tea stays pending, and the bill has to send it to the kitchen itself.
  await change({ add: [dish(tea)] })
  // Pays for one soup by its item id, which leaves one soup and the tea open on the order.
  const before = await sell(shop.owner, handedOver(order.order_id, [{ product: soup, dish: paid.id }]))
  const food_order = { order_id: order.order_id, order_type: 'dine_in', table_id: table?.id, guests: 2 }
  // Asks for two soups though only one is still unpaid, and says nothing of what the till has
  // seen, so no change by others can be held against it.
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
  const settled = await orderOf({ id: `eq.${order.order_id}` })
  expect(settled).toMatchObject({ status: 'closed', sale_id: sold.id })
  const number = sold.invoice_number
  // The bill's first soup settles the served one, which stays ready. Its second finds no open item
  // and becomes a new one, so three items grow to four: one paid by the earlier sale and three by
  // this bill.
  expect(told(settled)).toEqual(
    expect.arrayContaining([
      ['شوربة', 1, 'ready', before.invoice_number],
      ['شوربة', 1, 'ready', number],
      ['شوربة', 1, 'preparing', number],
      ['شاي', 1, 'preparing', number],
    ]),
  )
  expect(settled?.order_items).toHaveLength(4)

  // The order is closed by now. A bill from the queue still goes through as a sale, with a
  // warning, but must leave the order exactly as the first bill left it.
  const again = await sell(shop.owner, bill())
  expect(again.warnings).toEqual([expect.stringContaining('طلب المطعم أُغلق')])
  expect(await orderOf({ id: `eq.${order.order_id}` })).toEqual(settled)
})

it('a note or an option that a waiter writes while the bill lies in a till takes no dish off it', async () => {
  const extra = await newOption(shop, soup, { price_delta: 7 })
  const ids = [randomUUID(), randomUUID()] as const
  const { order_id } = (await shop.owner.rpc('order_open', { p_order: {} })) as { order_id: string }
  const change = (p_changes: OrderChanges) =>
    shop.owner.rpc('order_change', { p_order_id: order_id, p_changes })
  const add = ids.map((id) => ({ id, product_id: soup.id, product_name: soup.name }))
  await change({ add, send: 'all' })
  // What the till believes is on the order, sent along so that the server can tell other people's
  // changes from its own.
  const seen = (items: object[]) => ({
    food_order: { order_id, order_type: 'dine_in', seen: { order_type: 'dine_in', items } },
  })
  const both = ids.map((id) => ({ id, dish: soup.id, quantity: 1 }))
  // The note leaves the first soup the same dish for the till, whereas the option makes the second
  // another dish, which the till has yet to ask for.
  await change({
    change: [
      { id: ids[0], notes: 'بلا ملح' },
      { id: ids[1], meta: { modifiers: [extra] } },
    ],
  })
  const bill = (quantity: number, items: object[]) =>
    sell(shop.owner, saleOf([{ product: soup, quantity }], seen(items)))
  // Keeps the error as a value, because the next bill is built from its details. The till knew two
  // soups and one is still its own, hence a change of -1.
  const refusal = await bill(2, both).catch((error) => error)
  expect(refusal).toMatchObject({ code: 'order_changed', details: { changes: [{ dish: soup.id, by: -1 }] } })
  // The refusal lists the items as they now stand for the till, so one soup billed against that
  // list is accepted.
  await bill(1, refusal.details.items)
  const order = await orderOf({ id: `eq.${order_id}` })
  // The soup with the option costs 10 + 7 = 17 and stays unpaid, and the noted one is paid with
  // its note intact. The default sort compares the rows as text, where null counts as empty and so
  // comes first.
  expect(order?.order_items.map((item) => [item.notes, item.unit_price, item.paid_qty]).sort()).toEqual([
    [null, 17, 0],
    ['بلا ملح', 10, 1],
  ])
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
  // The bills are sold one after the other, so it is certain that the second is the one that finds
  // no stock left.
  for (const { order_id } of (await Promise.all(orders)) as { order_id: string }[]) {
    const bill = saleOf([{ product: cake, quantity: 1 }], { food_order: { ...order, order_id } })
    sales.push(await sell(shop.owner, bill))
  }
  // With one cake in stock, the second bill goes through with a warning rather than a refusal,
  // since its cake is already on an order.
  expect(sales.map(({ warnings }) => warnings.length)).toEqual([0, 1])
  // The same cart without an `order_id` has no served cake behind it, so the lack of stock refuses
  // it.
  const another = saleOf([{ product: cake, quantity: 1 }], { food_order: order })
  await expect(sell(shop.owner, another)).rejects.toMatchObject({ code: 'out_of_stock' })
  expect(await faultsInBooks(shop.id)).toEqual([])
})
