/*
 * Puts sales through one test store and checks when a price below today's may come from the
 * document that a sale names: an order, a repair, a quotation or a parked cart. A typical test
 * writes such a document, then changes the product's price, the customer or the dish, and last
 * pays, expecting either a sale or a refusal with a certain code. Some helpers write the document,
 * others build the header and the lines of the sale that pays it. Store and cashier are made once
 * for all tests, so tests bring their own products, except for one group that shares a chair and
 * its price.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { lineMergeKey } from '#src/domain/cart/adding.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

type Row = Record<string, unknown> & { id: string }

let shop: TestStore
let cashier: ApiClient

beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  cashier = await shop.as('cashier')
})

/**
 * The cast hides an empty answer: if the insert returned no row, the caller would get undefined
 * under the type `Row`.
 */
const add = async (who: ApiClient, table: string, row: object) => (await who.insert(table, row))[0] as Row
const read = async (table: string, id: string, select = '*') =>
  (await shop.owner.select(table, { select, filters: { id: `eq.${id}` } }))[0] as Row
/**
 * Written straight to the product, so that what a document already holds keeps the old price. Most
 * tests here depend on that gap between the two prices.
 */
const reprice = (product: TestProduct, sell_price: number) =>
  shop.owner.update('products', { sell_price }, { id: `eq.${product.id}` })

/**
 * The id is made here and not by the server, so a test can name the dish in a change or a payment
 * without reading the order back. No price is sent along, and `fields` comes last so that a test
 * can add one or replace the name.
 */
const dish = (product: TestProduct, quantity = 1, fields: object = {}) => {
  const { id: product_id, name: product_name } = product
  return { id: randomUUID(), product_id, product_name, quantity, ...fields }
}
const change = (p_order_id: string, p_changes: object) =>
  cashier.rpc('order_change', { p_order_id, p_changes })
/**
 * Tests take dishes by their position in this list, so the rows are put in the order of their
 * creation first. The timestamps are compared as text.
 */
const dishesOf = async (id: string) => {
  const { order_items: items } = await read('orders', id, 'order_items(*)')
  return (items as Row[]).sort((one, other) => String(one.created_at).localeCompare(String(other.created_at)))
}
/**
 * Opens an empty order and adds the dishes in a second call, as the cashier. Their prices are
 * those of the store at that moment, so a test that wants an old price calls this before
 * `reprice`.
 */
async function order(...dishes: object[]): Promise<string> {
  const { order_id: id } = (await cashier.rpc('order_open', { p_order: {} })) as { order_id: string }
  await change(id, { add: dishes })
  return id
}
/** As a till with this right sends it. */
const send = async (who: ApiClient, product: TestProduct, unit_price: number, fields: object = {}) => {
  const p_items = [{ product_id: product.id, product_name: product.name, quantity: 1, unit_price }]
  // Unlike `order`, this sends the price along, which is how the owner gives a dish away for 0.
  // `fields` comes last and can add a customer or the id of an order that exists.
  const sent = { p_order_type: 'takeaway', p_items, ...fields }
  return ((await who.rpc('pos_upsert_food_order', sent as never)) as { order_id: string }).order_id
}

/** What a till sends that sells so many pieces at this price. */
const at = (
  product: TestProduct,
  sell_price: number,
  quantity: number,
  header: object = {},
  extra: object = {},
) => saleOf([{ product: { ...product, sell_price }, quantity, extra: { ...extra } }], { ...header })
const document = (kind: string, id: string) => ({ source_document: { kind, id } })
/**
 * Tells which dish of the document a sale line pays, and how many of its pieces. Without it the
 * line names the document alone, which is not enough to get an order's price.
 */
const naming = (id: unknown, pieces = 1) => ({ meta: { dishes: [{ id, pieces }] } })
/**
 * Marks a sale as made while the till was offline. Such a sale has already happened, so the tests
 * expect warnings where the same sale made online is refused.
 */
const late = { offline_synced: true }
const tooCheap = { code: 'price_changed' }

describe('an order lends its prices', () => {
  it('to the pieces that it holds, once; further ones have the till’s', async () => {
    const television = await newProduct(shop, { sell_price: 900 })
    const id = await send(shop.owner, television, 0)
    const [gift] = await dishesOf(id)
    const source = document('order', id)
    await expect(sell(cashier, at(television, 0, 1, source))).rejects.toMatchObject(tooCheap)
    // The order holds one free piece and the line asks for three at 0. The refusal says that one
    // is excepted and that the others cost 900 each.
    await expect(sell(cashier, at(television, 0, 3, source, naming(gift?.id)))).rejects.toMatchObject({
      details: { lines: [{ price: { unit: 900, except: 1 } }] },
    })
    // The second way to pay an order: `food_order` with what the till has seen of it. With an
    // empty `items` the gift is unknown to the till and its price isn't lent; once the dish is
    // pushed into this same object, the same sale goes through.
    const bar = {
      order_id: id,
      order_type: 'takeaway',
      seen: { order_type: 'takeaway', table_id: null, items: [] as object[] },
    }
    await expect(sell(cashier, at(television, 0, 1, { food_order: bar }))).rejects.toMatchObject(tooCheap)
    const key = lineMergeKey(television.id, {}, null)
    bar.seen.items.push({ id: gift?.id, dish: key, quantity: 1 })
    await sell(cashier, at(television, 0, 1, { food_order: bar }))
    // The one free piece was used up by the sale before, so naming it again is refused. Queued,
    // the same sale is taken, with exactly two warnings.
    await expect(sell(cashier, at(television, 0, 1, source, naming(gift?.id)))).rejects.toMatchObject({
      code: 'dishes_changed',
    })
    const queued = await sell(cashier, at(television, 0, 1, { ...source, ...late }, naming(gift?.id)))
    expect(queued.warnings).toEqual([expect.stringContaining('دُفعت'), expect.stringContaining('بدل')])
  })

  it('as long as it is open, and its old ones to whoever pays', async () => {
    const camera = await newProduct(shop, { sell_price: 50 })
    const [kept, gone] = [await order(dish(camera, 10)), await order(dish(camera, 10))]
    await reprice(camera, 80)
    const bill = async (id: string) =>
      at(camera, 50, 10, document('order', id), naming((await dishesOf(id))[0]?.id, 10))
    // Both bills are made while the orders are open, since they need the ids of the dishes. After
    // the cancellation one of them is out of date, and the other still pays 50 a piece although
    // the camera costs 80 by now.
    const [paid, cancelled] = [await bill(kept), await bill(gone)]
    await cashier.rpc('order_cancel', { p_order_id: gone })
    await expect(sell(cashier, cancelled)).rejects.toMatchObject({ code: 'dishes_changed' })
    // The same price without a named dish fails for another reason: nothing is lent, so 50 is
    // simply below today's 80.
    await expect(sell(cashier, at(camera, 50, 10, document('order', gone)))).rejects.toMatchObject(tooCheap)
    await sell(cashier, paid)

    // What the guests have had after all closes what was cancelled, and is cooked.
    await sell(cashier, at(camera, 80, 1, document('order', gone)))
    expect(await read('orders', gone)).toMatchObject({ status: 'closed', total: 80 })
    // `toMatchObject` also compares the length of a list, so this shows that the ten cancelled
    // pieces are gone and that the one just sold is all the order has. That fits the total of 80.
    expect(await dishesOf(gone)).toMatchObject([{ quantity: 1, paid_qty: 1, status: 'preparing' }])
  })
})

describe('the options of a dish', () => {
  it('cost what they do, whatever a document lends; an order’s keep their price, and go when the till takes them off', async () => {
    const burger = await newProduct(shop, { sell_price: 20 })
    const double = await newOption(shop, burger, { price_delta: 7 })
    const withDouble = () => dish(burger, 1, { meta: { modifiers: [double] } })
    // At 20 for the burger and 7 for the option, the order holds these at 20, 27 and 27. The new
    // price of 25 comes after that and must not count for them.
    const [plain, rich, kept] = [dish(burger), withDouble(), withDouble()]
    const source = document('order', await order(plain, rich, kept))
    const ticket = await add(cashier, 'repair_orders', { ticket_number: 'RPR-Y', device: 'شواية' })
    const line = { repair_id: ticket.id, product_id: burger.id, product_name: 'برجر', unit_price: 20 }
    await add(cashier, 'repair_order_items', line)
    await reprice(burger, 25)
    const sold = (price: number, header: object, id: unknown, ...modifiers: object[]) => {
      const { meta } = naming(id)
      return sell(cashier, at(burger, price, 1, header, { meta: { ...meta, modifiers } }))
    }
    for (const header of [source, document('repair', ticket.id)]) {
      // The document lends 20 for the burger, and the option comes on top: 20 is too little for a
      // plain one that is sold with it, 20 + 7 = 27 is enough. Today's price would be 25 + 7 = 32.
      await expect(sold(20, header, plain.id, double)).rejects.toMatchObject(tooCheap)
      await sold(27, header, plain.id, double)
    }
    // Taking the option off the dish that has it gives 27 − 7 = 20, not today's 25. Left on, the
    // dish keeps its 27.
    await sold(20, source, rich.id)
    await sold(27, source, kept.id, double)
  })

  it('change the bill that lies in a till; one that was cooked and goes is on record', async () => {
    const pizza = await newProduct(shop, { name: 'بيتزا', sell_price: 20 })
    const cheese = await newOption(shop, pizza, { price_delta: 7 })
    const own = dish(pizza)
    const id = await order(own)
    const choose = (...modifiers: object[]) =>
      change(id, { change: [{ id: own.id, meta: { modifiers } }], send: 'all' })
    // The price stands in the bill twice: as what the line costs, and under `dishes` as what the
    // till saw on the order. The second lets the server notice that the dish has changed since.
    const bill = (price: number) =>
      at(pizza, price, 1, document('order', id), { meta: { dishes: [{ id: own.id, pieces: 1, price }] } })
    const before = bill(20)
    // The dish costs 27 from here on, so the bill made at 20 no longer matches the order. Taking
    // the cheese off brings it back to 20, which is why the very same bill is paid at the end.
    await choose(cheese)
    await expect(sell(cashier, before)).rejects.toMatchObject({ code: 'document_changed' })
    await choose()
    // The old price comes first and the new one second. The dish had been sent with its cheese, so
    // going from 27 down to 20 leaves an entry in the activity log.
    const search = { p_search: 'بيتزا (27 ← 20) × 1' }
    expect(await shop.owner.rpc('activity_search', search)).toMatchObject([
      { action: 'order_dishes_dropped' },
    ])
    await sell(cashier, before)
  })
})

describe('a waiter', () => {
  it('orders at the store’s prices, options included, whatever the page says', async () => {
    const burger = await newProduct(shop, { name: 'برجر', sell_price: 20 })
    const [double, plain] = [
      await newOption(shop, burger, { price_delta: 7 }),
      await newOption(shop, burger, { price_delta: -2 }),
    ]
    const own = dish(burger, 1, { unit_price: 1, product_name: 'شاي' })
    const id = await order(own)
    const choose = (...modifiers: object[]) =>
      change(id, { change: [{ id: own.id, unit_price: 1, meta: { modifiers } }] })
    const prices = async () => (await dishesOf(id)).map((item) => [item.quantity, item.unit_price])
    // The page claims that the option is free, and the dish that it costs 1. The store's own
    // numbers count: 20 + 7 = 27, under the product's real name.
    await choose({ ...double, price_delta: 0 })
    expect(await dishesOf(id)).toMatchObject([{ product_name: 'برجر', unit_price: 27 }])
    await reprice(burger, 25)
    await choose(plain, plain)
    // The dish keeps the 20 it was ordered at although the burger costs 25 now, and an option
    // chosen twice counts once: 20 − 2 = 18.
    expect(await prices()).toEqual([[1, 18]])
    await change(id, { change: [{ id: own.id, by: 2 }] })
    // Further pieces have today's price, 25 − 2 = 23. That differs from the 18 of the first piece,
    // so they become a row of their own.
    expect(await prices()).toEqual([
      [1, 18],
      [2, 23],
    ])
    await choose()
    await reprice(burger, 20)
    await change(id, { change: [{ id: own.id, by: 1 }] })
    // Without options the first piece is back at 20, and the burger costs 20 again. With equal
    // prices the new piece joins that row instead of starting a third.
    expect(await prices()).toEqual([
      [2, 20],
      [2, 23],
    ])
  })

  it('orders what the store has, and no more than an order holds', async () => {
    const tea = await newProduct(shop)
    const stranger = { ...tea, id: randomUUID() }
    await expect(order(dish(stranger))).rejects.toMatchObject({ code: 'no_product' })
    await expect(order({ id: randomUUID(), product_name: 'هدية' })).rejects.toMatchObject({
      code: 'no_product',
    })
    const gift = { p_order_type: 'takeaway', p_items: [{ product_name: 'هدية', quantity: 1, unit_price: 0 }] }
    await expect(cashier.rpc('pos_upsert_food_order', gift as never)).rejects.toMatchObject({
      code: 'no_product',
    })
    const many = (count: number) => Array.from({ length: count }, () => dish(tea))
    // An order holds 1000 rows: 999 + 2 is refused, whether added or merged, and 999 + 1 passes.
    // The last step also shows that the refused calls left nothing behind, or there would be no
    // room for it.
    const id = await order(...many(999))
    await expect(change(id, { add: many(2) })).rejects.toMatchObject({ code: 'order_full' })
    const other = await order(...many(2))
    const merge = { p_order_id: other, p_into_id: id }
    await expect(cashier.rpc('order_merge', merge)).rejects.toMatchObject({ code: 'order_full' })
    await change(id, { add: many(1) })
  })
})

describe('a price that a customer has', () => {
  let friend: string
  let chair: TestProduct
  const friends = 1

  beforeAll(async () => {
    // Enough stock for every sale of this group, so that no refusal here is about the shelf.
    chair = await newProduct(shop, { sell_price: 10, stock_qty: 1000 })
    friend = (await newCustomer(shop)).id
    await shop.owner.insert('customer_prices', {
      customer_id: friend,
      product_id: chair.id,
      price: friends,
    })
  })

  const ticket = async (who: ApiClient, customer_id: string, unit_price: number) => {
    const row = { ticket_number: `RPR-${randomUUID().slice(0, 6)}`, device: 'كرسي', customer_id }
    const { id } = await add(who, 'repair_orders', row)
    const line = { product_id: chair.id, product_name: chair.name, qty: 50, unit_price }
    await add(who, 'repair_order_items', { ...line, repair_id: id })
    // The id of the ticket travels beside the header. Callers take `ticket` out, and what remains
    // can be spread into a sale.
    return { ticket: id, ...document('repair', id) }
  }

  it('is his alone, whatever the document, and whoever it belongs to by now', async () => {
    const { ticket: id, ...source } = await ticket(cashier, friend, friends)
    const somebody = await newCustomer(shop)
    await cashier.update('repair_orders', { customer_id: somebody.id }, { id: `eq.${id}` })
    // The ticket now belongs to somebody else, but its price of 1 was the friend's. Neither a sale
    // without a customer nor one to the new owner gets it.
    for (const customer_id of [null, somebody.id]) {
      await expect(sell(cashier, at(chair, friends, 50, { ...source, customer_id }))).rejects.toMatchObject(
        tooCheap,
      )
    }
    await sell(cashier, at(chair, friends, 50, { ...source, customer_id: friend }))

    // The quotation's line has `priced_for` as null, yet the price is still recognised as the
    // friend's, through the customer of the quotation.
    const items_json = [{ product_id: chair.id, quantity: 3, unit_price: friends, priced_for: null }]
    const quotation = { quote_number: 'QT-1', customer_id: friend, items_json }
    const offer = document('quotation', (await add(shop.owner, 'quotations', quotation)).id)
    await expect(sell(cashier, at(chair, friends, 3, offer))).rejects.toMatchObject(tooCheap)
    await sell(cashier, at(chair, friends, 3, { ...offer, customer_id: friend }))

    const table = await send(cashier, chair, friends, { p_customer_id: friend })
    const [seat] = await dishesOf(table)
    const paid = (header: object) =>
      at(chair, friends, 1, { ...document('order', table), ...header }, naming(seat?.id))
    await expect(sell(cashier, paid({}))).rejects.toMatchObject(tooCheap)
    await sell(cashier, paid({ customer_id: friend }))
  })

  it('is his alone, also when a coin is missing from it', async () => {
    // 0.9999 is not the friend's price to the letter. If it passed for one that was agreed freely,
    // the repair would lend it to everybody.
    const { ticket: _, ...source } = await ticket(cashier, friend, friends - 0.0001)
    await expect(sell(cashier, at(chair, friends - 0.0001, 50, source))).rejects.toMatchObject(tooCheap)
  })

  it('is another matter than one that was agreed, which a father pays for his daughter', async () => {
    const daughter = (await newCustomer(shop)).id
    const { ticket: _, ...source } = await ticket(shop.owner, daughter, 8)
    // The 8 was agreed by the owner and is no customer's own price, so it holds for another payer
    // and after a rise to 12. The chair stays at 12 for the tests below.
    await reprice(chair, 12)
    await sell(cashier, at(chair, 8, 50, { ...source, customer_id: friend }))
  })

  it('stays his alone when he has lost it since', async () => {
    const other = (await newCustomer(shop)).id
    const price = { customer_id: other, product_id: chair.id, price: friends }
    const { id } = await add(shop.owner, 'customer_prices', price)
    const { ticket: _, ...source } = await ticket(cashier, other, friends)
    // The repair was written while the customer had the price. Deleting that price neither frees
    // it for others nor takes it from him.
    await shop.owner.delete('customer_prices', { id: `eq.${id}` })
    await expect(sell(cashier, at(chair, friends, 50, source))).rejects.toMatchObject(tooCheap)
    await sell(cashier, at(chair, friends, 50, { ...source, customer_id: other }))
  })

  it('goes with a parked cart once: naming it as a document lends nothing', async () => {
    const held = { id: randomUUID(), invoice_number: `HOLD-${randomUUID()}`, status: 'held' }
    const held_items = [{ product_id: chair.id, quantity: 1, unit_price: 2 }]
    await shop.owner.insert('sales', { ...held, held_items })
    await expect(sell(cashier, at(chair, 2, 1, document('held', held.id)))).rejects.toMatchObject(tooCheap)
    await sell(cashier, at(chair, 2, 1, { held_id: held.id }))
  })
})

it('what an order granted a table, its parked cart doesn’t grant a second time', async () => {
  const lamb = await newProduct(shop, { sell_price: 100 })
  const id = await send(shop.owner, lamb, 0)
  const [gift] = await dishesOf(id)
  const park = async () => {
    const held = { id: randomUUID(), invoice_number: `HOLD-${randomUUID()}`, status: 'held' }
    const meta = { sale_id: randomUUID(), food_order: { orderId: id } }
    const held_items = [{ product_id: lamb.id, quantity: 1, unit_price: 0 }]
    await cashier.insert('sales', { ...held, meta, held_items })
    return { held_id: held.id }
  }
  const [one, other] = [await park(), await park()]
  // Both carts were parked while the order still had its free piece. With the piece gone, a cart
  // that came from this order can't bring the 0 back.
  await change(id, { remove: [gift?.id] })
  for (const header of [one, other]) {
    await expect(sell(cashier, at(lamb, 0, 1, header))).rejects.toMatchObject(tooCheap)
  }
})

describe('a document of another kind', () => {
  it.each(['order', 'preorder'])('is neither paid nor closed: an %s', async (kind) => {
    const cake = await newProduct(shop, { sell_price: 30, stock_qty: 1 })
    const { id: customer_id } = await newCustomer(shop)
    const preorder = randomUUID()
    const items = [{ product_id: cake.id, product_name: cake.name, quantity: 1, unit_price: 30 }]
    const due_at = new Date().toISOString()
    await cashier.rpc('preorder_create', {
      p_order: { id: preorder, customer_id, due_at, items, deposit: 20 },
    })
    // The id is always of the kind that is not named: a preorder is presented as an order, and an
    // order as a preorder.
    const id = kind === 'order' ? preorder : await order(dish(cake))
    const before = await read('orders', id)
    const named = [
      document(kind, id),
      ...(kind === 'order' ? [{ food_order: { order_id: id, order_type: 'takeaway' } }] : []),
    ]
    for (const header of named) {
      const sale = at(cake, 30, 1, header)
      await expect(sell(cashier, sale)).rejects.toMatchObject({ code: 'other_document' })
      const { warnings } = await sell(cashier, at(cake, 30, 1, { ...header, ...late }))
      expect(warnings).toContainEqual(expect.stringContaining(String(before.order_number)))
    }
    if (kind === 'order') {
      await expect(send(cashier, cake, 30, { p_order_id: id })).rejects.toMatchObject({
        code: 'other_document',
      })
    }
    // Compares the whole row, so neither the refused sales nor the queued ones may have touched
    // the order.
    expect(await read('orders', id)).toEqual(before)
  })
})

it('what no shelf has is sold for a document that holds it, and for no other', async () => {
  const cake = await newProduct(shop, { sell_price: 30, stock_qty: 0 })
  const tea = await newProduct(shop)
  const [own, other] = [dish(cake), dish(tea)]
  const [source, stranger] = [document('order', await order(own)), document('order', await order(other))]
  // The tea is properly named from its own order, which leaves the cake as the line that this
  // order doesn't hold.
  const both = [
    { product: tea, quantity: 1, extra: naming(other.id) },
    { product: cake, quantity: 1 },
  ]
  for (const sale of [at(cake, 30, 1, document('preorder', randomUUID())), saleOf(both, stranger)]) {
    await expect(sell(cashier, sale)).rejects.toMatchObject({ code: 'out_of_stock' })
  }
  await sell(cashier, at(cake, 30, 1, source, naming(own.id)))
})

it('an old offer is extended by whoever may give its prices', async () => {
  const lamp = await newProduct(shop)
  const items_json = [{ product_id: lamp.id, quantity: 1, unit_price: 2 }]
  const old = { quote_number: 'QT-2', items_json, valid_until: '2020-01-01' }
  const { id } = await add(shop.owner, 'quotations', old)
  // This cashier has the right to quotations, so the refusal is about the price of 2 that a later
  // date would bring back to life, not about access to the table.
  const clerk = await shop.as('cashier', { pos: true, quotations: true })
  const extend = clerk.update('quotations', { valid_until: '2999-01-01' }, { id: `eq.${id}` })
  await expect(extend).rejects.toMatchObject({ code: 'approval_needed' })
})

it('tables of documents take no changes that their pages don’t make', async () => {
  const tea = await newProduct(shop)
  const [one, other] = [await order(dish(tea)), await order(dish(tea))]
  const [item] = await dishesOf(one)
  const ticket = await add(cashier, 'repair_orders', { ticket_number: 'RPR-X', device: 'هاتف' })
  const part = { repair_id: ticket.id, product_id: tea.id, product_name: 'شاشة', unit_price: 10 }
  const { id } = await add(cashier, 'repair_order_items', part)
  const filters = { id: `eq.${id}` }
  const attempts = [
    cashier.insert('order_items', { ...item, order_id: other }, { upsert: true }),
    cashier.insert('order_items', { ...dish(tea), order_id: other }),
    cashier.update('order_items', { order_id: other }, { id: `eq.${item?.id}` }),
    cashier.delete('order_items', { id: `eq.${item?.id}` }),
    cashier.insert('orders', { order_number: 'X', order_type: 'preorder' }),
    cashier.insert('repair_orders', { ...ticket, status: 'received' }, { upsert: true }),
    cashier.insert('repair_order_items', { ...part, id }, { upsert: true }),
    cashier.update('repair_order_items', { unit_price: 1 }, filters),
  ]
  // The calls all start as the list is built, and `allSettled` waits for each, whatever the others
  // do. One that succeeded has no `reason` and would fail the match.
  for (const attempt of await Promise.allSettled(attempts)) {
    expect(attempt).toMatchObject({ reason: { status: 403 } })
  }
  // They would hide from the log what a ticket was worth.
  for (const less of [{ qty: -1 }, { unit_price: -10 }]) {
    // Here the status is 409 and not 403: a cashier may add parts, but not with a quantity or a
    // price below zero.
    await expect(add(cashier, 'repair_order_items', { ...part, ...less })).rejects.toMatchObject({
      status: 409,
    })
  }
  // Removing a part is something that its page does, so this must go through.
  await cashier.delete('repair_order_items', filters)
})
