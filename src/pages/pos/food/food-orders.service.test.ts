/*
 * Runs the food order functions against a real test store, with several simulated tills taking
 * turns on the one global cart store. A typical test seats a cart at a table, adds dishes, sends
 * the order, lets another till or a waiter change it on the server, and then checks both the cart
 * and the stored order. The recurring rules are that a repeated send adds nothing twice, that
 * nobody's dishes or notes are lost, and that what was paid or cancelled elsewhere leaves the cart
 * with an error first. The store and products are shared by all tests, while tables, cart and held
 * sales are renewed before each, so the tests must not run at the same time.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type FoodOrderDraft, newCart, newFoodOrder } from '#src/domain/cart/cart-state.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { deliveryFeeLabel } from '#src/domain/orders/service-charge.ts'
import { foodOrderPayload } from '#src/domain/sales/food-order.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { salePostingApi } from '#src/domain/sales/sale-posting.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import { holdCart } from '../held/hold-cart.ts'
import { recallHeldSale } from '../held/recall-held.ts'
import {
  chooseTable,
  emptyCart,
  isInKitchen,
  leaveOrder,
  sendFoodOrder,
  upsertFoodOrder,
} from './food-orders.ts'
import { loadFoodTables } from './food-records.ts'
import { writeTyped } from './keep-typed.ts'

let shop: TestStore
let soup: TestProduct
let tea: TestProduct
let cake: TestProduct
let tables: { id: string; name: string }[]

beforeAll(async () => {
  // Soup is created without a price and gets the harness's default of 10, on which the sums below
  // rest: two soups, a tea and a cake make 20 + 5 + 8 = 33.
  shop = await newStore({ type: 'restaurant' })
  soup = await newProduct(shop, { name: 'شوربة' })
  tea = await newProduct(shop, { name: 'شاي', sell_price: 5 })
  cake = await newProduct(shop, { name: 'كعك', sell_price: 8 })
})

beforeEach(async () => {
  useAppStore.setState({ online: true })
  const names = ['1', '2', '3'].map((name) => ({ name, is_active: true }))
  // Tables of earlier tests are retired before new ones with the same names are added. Orders left
  // open on the old ones then cannot turn up when a test looks for table 1.
  await shop.owner.update('dining_tables', { is_active: false }, { is_active: 'is.true' })
  tables = (await shop.owner.insert('dining_tables', names)) as typeof tables
  emptyCart()
  heldSalesStore.getState().setHeld([])
})

/** Several tills in one test: each finds its own cart again. */
function newTill(api: ApiClient = shop.owner) {
  // Starts with a fresh cart laid over the store's own functions. The cart lives in this closure
  // between calls, while the global store holds the cart of whichever till worked last.
  let cart = { ...cartStore.getState(), ...newCart() }
  return async <T>(work: (api: ApiClient) => Promise<T> | T): Promise<T> => {
    // Calls must follow one another: two tills working at once would write into the same global
    // store, and each would save the other's lines as its own.
    cartStore.setState(cart)
    try {
      return await work(api)
    } finally {
      // Saved in finally, because a refused send or sale can change the cart as well, and the
      // till's next step has to begin from that state.
      cart = cartStore.getState()
    }
  }
}

async function add(product: TestProduct, quantity = 1): Promise<void> {
  const found = await posProductsApi.byId(shop.owner, product.id)
  // An answer other than null from addItem fails the test here, where the product was refused, and
  // not at some later count of the cart.
  expect(found && cartStore.getState().addItem(found, { qty: quantity })).toBeNull()
}

/** Choosing in the list of tables, with what the till has last read. */
async function sitAt(api: ApiClient, name: string): Promise<void> {
  // The type is set first, as picking a table belongs to dine-in. The list is read anew each time,
  // so an order that another till has just sent is among those handed to chooseTable. A name that
  // is not listed would pass null and no orders.
  cartStore.getState().patchFoodOrder({ orderType: 'dine_in' })
  const { tables: listed, byTable } = await loadFoodTables(api)
  const table = listed.find((one) => one.name === name)
  await chooseTable(api, table ?? null, byTable.get(String(table?.id)) ?? [])
}

/** Sells the cart at the prices that it has. */
async function pay(api: ApiClient): Promise<string> {
  // Bills each line at the cart's unit price and not at the product's present one, which lets a
  // test sell at an outdated price. Line discounts and free pieces are not passed on. The cart's
  // own saleId is used, and the cart is not emptied here afterwards.
  const { saleId, items, foodOrder } = cartStore.getState()
  const bill = items.map((line) => ({
    product: { id: line.productId, name: line.productName, sell_price: line.unitPrice },
    quantity: line.quantity,
  }))
  // A fee counts for deliveries alone. At zero, the spread below adds neither the fee nor its
  // label to the sale.
  const fee = foodOrder.orderType === 'delivery' ? foodOrder.deliveryFee : 0
  const { p_sale, p_items } = saleOf(bill, {
    id: saleId,
    food_order: foodOrderPayload(foodOrder),
    ...(fee > 0 && { extra_fee: fee, meta: { extra_fee_label: deliveryFeeLabel } }),
  })
  return (await salePostingApi.postSale(api, p_sale, p_items)).saleId
}

/**
 * Keeps the order of the lines, so the expectations also check that a till's own dishes come
 * before those it takes over from others.
 */
const inCart = () => cartStore.getState().items.map((line) => `${line.productName} ${line.quantity}`)

type Item = { id: string; product_name: string; quantity: number; status: string; meta: { sale_id?: string } }
async function order(number: string) {
  const [row] = await shop.owner.select('orders', {
    select: '*,order_items(*),dining_tables(name)',
    filters: { order_number: `eq.${number}` },
  })
  const found = row as {
    id: string
    status: string
    total: number
    order_items: Item[]
    dining_tables: object
  }
  // Sorted, because the rows arrive in no promised order. The raw rows stay available as
  // order_items for tests that need an id or the sale that paid a dish.
  const items = found.order_items.map((item) => `${item.product_name} ${item.quantity} ${item.status}`).sort()
  return { ...found, items }
}

it('two waiters at one table lose nothing of what the other one sent', async () => {
  const [one, other] = [newTill(), newTill()]
  const number = await one(async (api) => {
    await sitAt(api, '1')
    await add(soup, 2)
    return sendFoodOrder(api, false)
  })
  const { order_items: items } = await order(number)
  // Soup is ready before the second till sends anything. It has to stay ready to the end, which
  // shows that later sends leave dishes already in the kitchen alone.
  await shop.owner.rpc('kitchen_mark', { p_items: [String(items[0]?.id)], p_status: 'ready' })
  await other(async (api) => {
    await sitAt(api, '1')
    expect(inCart()).toEqual(['شوربة 2'])
    await add(tea)
    await sendFoodOrder(api, true)
    expect(inCart()).toEqual([])
  })
  await one(async (api) => {
    await add(cake)
    expect(isInKitchen(cartStore.getState())).toBe(false)
    // This till has not heard of the tea yet. Its send adds the cake and brings the tea back into
    // the cart, behind its own lines.
    await sendFoodOrder(api, false)
    expect(inCart()).toEqual(['شوربة 2', 'كعك 1', 'شاي 1'])
    expect(isInKitchen(cartStore.getState())).toBe(true)
  })
  expect(await order(number)).toMatchObject({
    status: 'preparing',
    total: 33,
    items: ['شاي 1 preparing', 'شوربة 2 ready', 'كعك 1 preparing'],
  })
})

/** Its posts arrive, and their answers don't. */
function losing(): ApiClient {
  // Everything but rpc is inherited from the owner's client, so reads work as usual. The real call
  // is awaited before the error is thrown: the server has finished the write when the till
  // believes that it failed.
  const api = Object.create(shop.owner) as ApiClient
  api.rpc = async (...call: Parameters<ApiClient['rpc']>) => {
    await shop.owner.rpc(...call)
    throw new ApiError('انقطع الاتصال', null, 'network')
  }
  return api
}

const ordersOn = async (name: string) => {
  // Read from the server and not from a cart. A table without orders gives undefined, and two
  // orders on one table show up as two numbers.
  const { byTable } = await loadFoodTables(shop.owner)
  const table = tables.find((one) => one.name === name)
  return byTable.get(String(table?.id))?.map((row) => row.order_number)
}

it('an order sent again after a lost answer is one order, with each dish once', async () => {
  await sitAt(shop.owner, '1')
  await add(soup)
  // The first loss hits the creation of the order and the second one a change to it. Each retry
  // also carries what was added since, so it differs from the call whose answer was lost.
  await expect(sendFoodOrder(losing(), false)).rejects.toThrow('انقطع')
  await add(tea)
  const number = await sendFoodOrder(shop.owner, false)
  await add(cake)
  await expect(sendFoodOrder(losing(), false)).rejects.toThrow('انقطع')
  await sendFoodOrder(shop.owner, false)
  expect(await ordersOn('1')).toEqual([number])
  expect((await order(number)).items).toEqual(['شاي 1 preparing', 'شوربة 1 preparing', 'كعك 1 preparing'])
  expect(inCart()).toEqual(['شوربة 1', 'شاي 1', 'كعك 1'])
})

it('two waiters who open the same free table write one order', async () => {
  const [one, other] = [newTill(), newTill()]
  await one(async (api) => {
    await sitAt(api, '1')
    await add(soup)
  })
  // The first till has not sent yet, so this one also sees the table as free and prepares an order
  // of its own.
  await other(async (api) => {
    await sitAt(api, '1')
    await add(tea, 2)
  })
  const number = await one((api) => sendFoodOrder(api, false))
  await other(async (api) => {
    // The tea reaches the first till's order although the answer is lost. The retry must find it
    // there, neither adding it again nor opening a second order.
    await expect(sendFoodOrder(losing(), false)).rejects.toThrow('انقطع')
    expect(await sendFoodOrder(api, false)).toBe(number)
    expect(inCart()).toEqual(['شاي 2', 'شوربة 1'])
  })
  expect(await ordersOn('1')).toEqual([number])
  expect((await order(number)).items).toEqual(['شاي 2 preparing', 'شوربة 1 preparing'])
})

it('what is scanned while an order leaves for its table stays for the next customer', async () => {
  const slow = Object.create(shop.owner) as ApiClient
  // Adds goods in the middle of the send, after its contents are fixed and before the cart is
  // cleared. The cart then holds four soups and a tea; the one soup sent comes off, and three
  // soups and the tea remain under a blank draft.
  slow.rpc = async (...call: Parameters<ApiClient['rpc']>) => {
    await add(soup, 3)
    await add(tea)
    return shop.owner.rpc(...call)
  }
  await sitAt(shop.owner, '1')
  await add(soup)
  const number = await sendFoodOrder(slow, true)
  expect((await order(number)).items).toEqual(['شوربة 1 preparing'])
  expect(inCart()).toEqual(['شوربة 3', 'شاي 1'])
  expect(cartStore.getState().foodOrder).toEqual(newFoodOrder())
})

it('a sent order goes along to another table, and stays where others have moved or merged it', async () => {
  const till = newTill()
  const number = await till(async (api) => {
    await sitAt(api, '1')
    await add(soup)
    const sent = await sendFoodOrder(api, false)
    // Table 2 is free, so the order in the cart moves there and is still what the kitchen has:
    // nothing needs sending again.
    await sitAt(api, '2')
    expect(isInKitchen(cartStore.getState())).toBe(true)
    return sent
  })
  expect(await order(number)).toMatchObject({ dining_tables: { name: '2' } })

  const { id } = await order(number)
  // Moved behind the till's back: its draft still says table 2. The next send must take over table
  // 3 and not carry the order back.
  await shop.owner.rpc('order_move', { p_order_id: id, p_table_id: String(tables[2]?.id) })
  await till(async (api) => {
    await add(tea)
    await sendFoodOrder(api, false)
    expect(cartStore.getState().foodOrder.tableName).toBe('3')
  })

  const host = await newTill()(async (api) => {
    await sitAt(api, '1')
    await add(cake)
    return sendFoodOrder(api, false)
  })
  const target = await order(host)
  // The till's order now lives on in another one. Sending a tea must reach that host and answer
  // with its number. The cart shows two teas in one line, while the order keeps one row for each
  // time that a tea was sent.
  await shop.owner.rpc('order_merge', { p_order_id: id, p_into_id: target.id })
  await till(async (api) => {
    await add(tea)
    expect(await sendFoodOrder(api, false)).toBe(host)
    expect(inCart()).toEqual(['شوربة 1', 'شاي 2', 'كعك 1'])
  })
  expect(await order(host)).toMatchObject({
    dining_tables: { name: '1' },
    items: ['شاي 1 preparing', 'شاي 1 preparing', 'شوربة 1 preparing', 'كعك 1 preparing'],
  })
})

it('an occupied table replaces a cart only once that is safe', async () => {
  // Sent with clearing, so the global store is left with an empty cart, and the cake below starts
  // an unsent one.
  const number = await newTill()(async (api) => {
    await sitAt(api, '1')
    await add(soup)
    return sendFoodOrder(api, true)
  })
  // Lines of nobody yet: they become a new order for the table, and its own is offered.
  await add(cake)
  await sitAt(shop.owner, '1')
  expect(inCart()).toEqual(['كعك 1'])
  // Table 1 now has two open orders, the soup and this cake, since the unsent cart was not merged
  // into the order already there.
  const second = await sendFoodOrder(shop.owner, false)
  expect(second).not.toBe(number)

  // In the kitchen as it stands: it stays on its table. Changed since: it is parked with its order.
  await sitAt(shop.owner, '2')
  // The cake order went along to the free table 2. Choosing the occupied table 1 swaps the cart
  // for its soup, and nothing is parked because the kitchen already has the cake as it stands.
  await sitAt(shop.owner, '1')
  expect(inCart()).toEqual(['شوربة 1'])
  expect(heldSalesStore.getState().held).toEqual([])
  await add(tea)
  // With an unsent tea the soup cart is no longer what the kitchen has. Swapping it out would lose
  // the tea, so it goes to the held sales under its order number.
  await sitAt(shop.owner, '2')
  expect(inCart()).toEqual(['كعك 1'])
  expect(heldSalesStore.getState().held).toMatchObject([{ foodOrder: { orderNumber: number } }])
})

it('what a table was granted is still granted when its bill comes', async () => {
  const till = newTill()
  const number = await till(async (api) => {
    await sitAt(api, '1')
    await add(soup, 2)
    await add(tea, 2)
    // Soup costs 2 × 10 − 4 = 16 and the two paid teas cost 10, which makes 26. The third tea is
    // free but is cooked, so the kitchen gets three.
    cartStore.getState().updateDiscount(0, 4)
    cartStore.getState().updateFreeQty(1, 1)
    const sent = await sendFoodOrder(api, false)
    expect(isInKitchen(cartStore.getState())).toBe(true)
    // Left on its table like this, the price would be forgotten.
    cartStore.getState().updatePrice(0, 7)
    expect(isInKitchen(cartStore.getState())).toBe(false)
    return sent
  })
  expect((await order(number)).items).toEqual(['شاي 3 preparing', 'شوربة 2 preparing'])
  await newTill()(async (api) => {
    await sitAt(api, '1')
    expect(inCart()).toEqual(['شوربة 2', 'شاي 3'])
    // The free tea comes back as one of three ordinary pieces, and the total still has to be 26.
    // It is compared to three decimals, as 10 does not divide evenly by three.
    expect(cartSubtotal(cartStore.getState().items)).toBeCloseTo(26, 3)
  })
})

it('a sale settles what it paid: the table is free when nothing else is open', async () => {
  const [one, other] = [newTill(), newTill()]
  const number = await one(async (api) => {
    await sitAt(api, '1')
    await add(soup)
    return sendFoodOrder(api, false)
  })
  await other(async (api) => {
    await sitAt(api, '1')
    await add(tea)
    await sendFoodOrder(api, false)
  })
  // This till knows of the soup alone and pays just that. The tea is still open, so the order goes
  // on without a sale of its own.
  const first = await one(pay)
  expect(await order(number)).toMatchObject({ status: 'preparing', sale_id: null })
  await expect(
    other(async (api) => {
      await add(cake)
      return sendFoodOrder(api, false)
    }),
  ).resolves.toBe(number)

  const fresh = newTill()
  // A fresh till takes over what is still open. Its sale is the last one and closes the order,
  // while the soup keeps the id of the sale that paid it.
  const last = await fresh(async (api) => {
    await sitAt(api, '1')
    return pay(api)
  })
  const closed = await order(number)
  expect(closed).toMatchObject({ status: 'closed', sale_id: last })
  expect(closed.order_items.find((item) => item.product_name === 'شوربة')?.meta.sale_id).toBe(first)
  await expect(other((api) => sendFoodOrder(api, false))).rejects.toThrow(/مدفوع بالفاتورة INV/)

  // An old page says once more what its sale has paid: it hears that, and nothing else is settled by it.
  const table = await newTill()(async (api) => {
    await sitAt(api, '2')
    await add(cake)
    const sent = await sendFoodOrder(api, false)
    const { foodOrder, items } = cartStore.getState()
    // The cart of table 2 is sent under the id of an earlier sale. The answer names the order
    // which that sale paid, and the dish on table 2 stays as it was.
    expect(await upsertFoodOrder(api, { foodOrder, items, saleId: first })).toMatchObject({
      orderNumber: number,
    })
    return sent
  })
  expect((await order(table)).items).toEqual(['كعك 1 preparing'])
})

it('what another till has paid or taken back is neither cooked nor paid again', async () => {
  const [one, other] = [newTill(), newTill()]
  const number = await one(async (api) => {
    await sitAt(api, '1')
    await add(soup, 2)
    await add(tea)
    return sendFoodOrder(api, false)
  })
  await other(async (api) => {
    await sitAt(api, '1')
    // Index 1 is the tea. Taking it off and sending removes it from the order, while the first
    // till still has it in its cart.
    cartStore.getState().removeItem(1)
    await sendFoodOrder(api, false)
  })
  await one(async (api) => {
    await add(cake)
    // The refused sale also corrects the cart: the tea is gone, and the unsent cake stays. The
    // cashier can look at the new amount before paying again.
    await expect(pay(api)).rejects.toThrow('راجع المبلغ')
    expect(inCart()).toEqual(['شوربة 2', 'كعك 1'])
    await sendFoodOrder(api, false)
  })
  expect((await order(number)).items).toEqual(['شوربة 2 preparing', 'كعك 1 preparing'])

  await other(pay)
  // Two soups have been paid by the other till. With one more added here, the send drops the paid
  // ones from the cart and leaves a single soup to pay.
  await one(async (api) => {
    await add(soup)
    await sendFoodOrder(api, false)
    expect(inCart()).toEqual(['شوربة 1', 'كعك 1'])
  })
  await newTill()(async (api) => {
    await sitAt(api, '1')
    await pay(api)
  })
  // The guests stay for one more tea.
  await one(async (api) => {
    await add(tea)
    // The order was closed by the third till. The refusal empties the cart of what is paid and
    // lets go of that order, so the same send succeeds the second time as a new one.
    await expect(sendFoodOrder(api, false)).rejects.toThrow(/مدفوع بالفاتورة INV/)
    expect(inCart()).toEqual(['شاي 1'])
    expect(await sendFoodOrder(api, false)).not.toBe(number)
  })
  const { items } = await order(number)
  expect(items).toEqual(['شوربة 1 preparing', 'شوربة 2 preparing', 'كعك 1 preparing'])
})

it('a cancelled order is sent again as a new one', async () => {
  await add(soup)
  const number = await sendFoodOrder(shop.owner, false)
  await shop.owner.rpc('order_cancel', { p_order_id: (await order(number)).id })
  // The first attempt reports the cancellation and detaches the cart from the order. Just the
  // second creates a new one, so nothing is cooked again without the cashier having been told.
  await expect(sendFoodOrder(shop.owner, false)).rejects.toThrow('أُلغي الطلب')
  expect(await sendFoodOrder(shop.owner, false)).not.toBe(number)
})

it('of what was cancelled nobody pays, and one more of an old dish has today’s price', async () => {
  const waiter = await shop.as('cashier')
  // A product of its own, because its price changes below, and the shared ones must keep theirs
  // for the other tests.
  const juice = await newProduct(shop, { name: 'عصير' })
  const [one, other] = [newTill(waiter), newTill(waiter)]
  const number = await one(async (api) => {
    await sitAt(api, '1')
    await add(juice, 2)
    return sendFoodOrder(api, false)
  })
  await shop.owner.update('products', { sell_price: 12 }, { id: `eq.${juice.id}` })
  const prices = () => cartStore.getState().items.map((line) => [line.quantity, line.unitPrice])
  await other(async (api) => {
    await sitAt(api, '1')
    // The two pieces already ordered keep their price of 10, and the third becomes a line at 12: 2
    // × 10 + 12 = 32.
    cartStore.getState().updateQty(0, 3)
    expect(prices()).toEqual([
      [2, 10],
      [1, 12],
    ])
    await sendFoodOrder(api, false)
  })
  expect((await order(number)).total).toBe(32)
  // The first till has the old price on its line still, and hears of the new one when it sells a further piece.
  await one(async (api) => {
    cartStore.getState().updateQty(0, 3)
    await expect(pay(api)).rejects.toMatchObject({ code: 'price_changed' })
  })
  await shop.owner.rpc('order_cancel', { p_order_id: (await order(number)).id })
  await other(async (api) => {
    await add(tea)
    // The juice leaves the cart with the refusal, and the tea, which was not part of the cancelled
    // order, can be sold by itself right after.
    await expect(pay(api)).rejects.toThrow('أُلغي من جهاز آخر — خرجت أصنافه من السلة')
    expect(inCart()).toEqual(['شاي 1'])
    await pay(api)
  })
})

it('who may not change prices sends no dish below its price', async () => {
  const waiter = await shop.as('cashier')
  await add(soup)
  // One is below the soup's price of 10, and a cashier may not grant that alone. With the price
  // restored, the same cart goes through.
  cartStore.getState().updatePrice(0, 1)
  await expect(sendFoodOrder(waiter, false)).rejects.toThrow('موافقة مشرف')
  cartStore.getState().updatePrice(0, soup.sell_price)
  await expect(sendFoodOrder(waiter, false)).resolves.toMatch(/^ORD-/)
})

it('a dish that the manager has made cheaper keeps nobody from ordering one more', async () => {
  await newTill()(async (manager) => {
    await sitAt(manager, '1')
    await add(soup)
    // The discount of 4 leaves the soup at 6 on the order. The waiter's further soup must stand on
    // a line of its own at 10; on the cheaper line it would be a reduction by somebody who may not
    // give one.
    cartStore.getState().updateDiscount(0, 4)
    await sendFoodOrder(manager, true)
  })
  await newTill(await shop.as('cashier'))(async (waiter) => {
    await sitAt(waiter, '1')
    await add(soup)
    expect(cartStore.getState().items.map((line) => line.unitPrice)).toEqual([6, 10])
    await expect(sendFoodOrder(waiter, false)).resolves.toMatch(/^ORD-/)
  })
})

/**
 * Changes the draft as the fields of the bar do, without sending anything. A test decides for
 * itself what writes it to the server.
 */
const typed = (fields: Partial<FoodOrderDraft>) => cartStore.getState().patchFoodOrder(fields)

async function headerOf(number: string) {
  const select = 'id,order_type,guests,phone,address,notes,delivery_fee'
  const [row] = await shop.owner.select('orders', { select, filters: { order_number: `eq.${number}` } })
  return row as { id: string }
}

/**
 * Writes straight to the stored order, past the cart store. The till's draft knows nothing of it,
 * which is the situation that these tests are about.
 */
const waiterWrites = async (number: string, header: object) =>
  shop.owner.rpc('order_change', { p_order_id: (await headerOf(number)).id, p_changes: { header } })

// Four ways for a changed draft to reach the server. Each must write the fields changed on the
// till and leave the others, although the draft still has the old values of those.
it.each<[string, (api: ApiClient) => Promise<unknown>]>([
  [
    'sends one more dish',
    async (api) => {
      await add(tea)
      return sendFoodOrder(api, false)
    },
  ],
  ['takes the money', pay],
  [
    'parks the cart, and somebody pays it',
    async (api) => {
      // Parked and recalled, the cart must still know which fields were changed on the till, or
      // the sale would lose the new telephone or overwrite the waiter's note.
      await holdCart(api, cartStore.getState().items)
      emptyCart()
      await recallHeldSale(api, 0)
      return pay(api)
    },
  ],
  ['makes room for the next customer', leaveOrder],
])(
  'what a waiter has written stays, and what the till has changed holds, when it %s',
  async (_what, next) => {
    // The telephone and the fee are changed again after sending, and the waiter fills in notes and
    // address in between. As no field is touched by both, all four values must survive.
    typed({ orderType: 'delivery', phone: '0500000001', deliveryFee: 10 })
    await add(soup)
    const number = await sendFoodOrder(shop.owner, false)
    await waiterWrites(number, { notes: 'حساسية فول سوداني', address: 'حي الورود' })
    typed({ phone: '0500000002', deliveryFee: 15 })
    await next(shop.owner)
    expect(await headerOf(number)).toMatchObject({
      notes: 'حساسية فول سوداني',
      address: 'حي الورود',
      phone: '0500000002',
      delivery_fee: 15,
    })
  },
)

it('where a waiter and the till change the same, the till is told, and its second word holds', async () => {
  await sitAt(shop.owner, '1')
  await add(soup)
  const number = await sendFoodOrder(shop.owner, false)
  await waiterWrites(number, { guests: 4 })
  typed({ guests: 3 })
  // While the cart stays nobody is disturbed, and nothing is taken over unseen.
  await expect(writeTyped(shop.owner)).rejects.toThrow('عدّل شخص آخر')
  expect(cartStore.getState().foodOrder.guests).toBe(3)
  // Leaving is the moment when the conflict has to be seen: it is refused, and the draft takes the
  // waiter's 4 in place of the typed 3. What is typed after that counts as a deliberate choice.
  await expect(leaveOrder(shop.owner)).rejects.toThrow('عدّل شخص آخر')
  expect(cartStore.getState().foodOrder.guests).toBe(4)
  typed({ guests: 5 })
  // Its own first try is nobody else's doing.
  await expect(leaveOrder(losing())).rejects.toThrow('لم يُحفظ')
  expect(inCart()).toEqual(['شوربة 1'])
  // The lost call had already stored 5. That differs from what the till last had confirmed, but it
  // came from this till, so 6 must go through without a warning.
  typed({ guests: 6 })
  await leaveOrder(shop.owner)
  expect(inCart()).toEqual([])
  expect(await headerOf(number)).toMatchObject({ guests: 6 })
})

it('an order sent again after a lost answer takes back nothing that a waiter has written meanwhile', async () => {
  typed({ orderType: 'delivery', phone: '0500000001' })
  await add(soup)
  await expect(sendFoodOrder(losing(), false)).rejects.toThrow('انقطع')
  // The lost answer would have brought the number, so the newest order is looked up instead.
  const [sent] = await shop.owner.select('orders', { order: 'created_at.desc', limit: 1 })
  const { order_number: number } = sent as { order_number: string }
  await waiterWrites(number, { notes: 'حساسية فول سوداني', address: 'حي الورود' })
  typed({ phone: '0500000002', deliveryFee: 15 })
  // The till has no confirmed state to compare with, and its own notes and address are blank. The
  // retry must not send these blanks over what the waiter wrote, but its new telephone and fee
  // must arrive.
  expect(await sendFoodOrder(shop.owner, false)).toBe(number)
  expect(await headerOf(number)).toMatchObject({
    notes: 'حساسية فول سوداني',
    address: 'حي الورود',
    phone: '0500000002',
    delivery_fee: 15,
  })
})

it('a fee that another invoice has paid meanwhile comes off the cart', async () => {
  typed({ orderType: 'delivery', deliveryFee: 15 })
  await add(soup)
  const { id } = await headerOf(await sendFoodOrder(shop.owner, false))
  // The customer has called for a tea, and the driver is back with its money.
  const source_document = { kind: 'order', id }
  const fee = { extra_fee: 15, meta: { extra_fee_label: deliveryFeeLabel } }
  // A second invoice for the same order charges the fee of 15 along with a tea. The cart on this
  // till still has the fee and would charge it again.
  await sell(shop.owner, saleOf([{ product: tea, quantity: 1 }], { source_document, ...fee }))
  await expect(pay(shop.owner)).rejects.toThrow('دُفعت بفاتورة أخرى')
  expect(cartStore.getState().foodOrder.deliveryFee).toBe(0)
  // With the fee at 0 the sale is built without one, and the soup alone is paid.
  await pay(shop.owner)
})

it('guests who join a table bring their note along, and a till that had one of the orders takes neither back', async () => {
  const [one, other] = [newTill(), newTill()]
  // Builds a step for a till and does not run it, so that each order is sent within its own till's
  // cart.
  const seat = (table: string, product: TestProduct) => async (api: ApiClient) => {
    await sitAt(api, table)
    await add(product)
    return sendFoodOrder(api, false)
  }
  const source = await one(seat('1', soup))
  const target = await other(seat('2', tea))
  await waiterWrites(source, { notes: 'حساسية قمح', guests: 2 })
  await waiterWrites(target, { notes: 'كرسي طفل', guests: 3 })
  const [{ id: from }, { id: into }] = [await headerOf(source), await headerOf(target)]
  await shop.owner.rpc('order_merge', { p_order_id: from, p_into_id: into })
  // Both tills have drafts from before the merge, without notes or guests. Sending a cake from one
  // and leaving on the other must reset neither field.
  await one(async (api) => {
    await add(cake)
    await sendFoodOrder(api, false)
  })
  await other(leaveOrder)
  // The note of the order that stayed comes first, then that of the one that joined. The guests
  // remain at 3 and are not added up.
  expect(await headerOf(target)).toMatchObject({ notes: 'كرسي طفل — حساسية قمح', guests: 3 })
})

it('a customer lends an order their name and telephone where a waiter has written none', async () => {
  const phone = '0500000009'
  const [row] = (await shop.owner.insert('customers', { name: 'خالد', phone })) as { id: string }[]
  const customer = { customerId: String(row?.id), customerName: 'خالد', customerPhone: phone }
  await add(soup)
  const number = await sendFoodOrder(shop.owner, false)
  await waiterWrites(number, { customer_name: 'سعد' })
  const { foodOrder, items } = cartStore.getState()
  // The customer fills gaps: the telephone was blank and is taken over, while the name written by
  // the waiter stays. The link to the customer is stored in either case.
  await upsertFoodOrder(shop.owner, { foodOrder, items, ...customer })
  const select = 'customer_id,customer_name,phone'
  expect(await shop.owner.select('orders', { select, filters: { order_number: `eq.${number}` } })).toEqual([
    { customer_id: row?.id, customer_name: 'سعد', phone },
  ])
})
