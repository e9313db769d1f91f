/*
 * Runs the life of restaurant orders against a test store: dishes are added and sent, bills are
 * split, sold and voided, orders are moved, merged and cancelled. Each test then looks at the
 * order rows, sale totals, warnings or log entries that come of it. The usual path is to open an
 * order, change it, read it back and turn what was read into a sale; a bill that is built before a
 * later change plays the till that read too early. The store and its products serve all the tests,
 * so settings and log entries stay from one to the next, while the tables are new each time.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { lineMergeKey } from '#src/domain/cart/adding.ts'
import {
  type DineOrder,
  deliveryFeeOf,
  dineOrder,
  salesOfOrder,
  splitPartsOf,
} from '#src/domain/orders/records.ts'
import { deliveryFeeLabel } from '#src/domain/orders/service-charge.ts'
import {
  nextPart,
  openItems,
  openPieces,
  type SplitChoice,
  splitBillQuantities,
} from '#src/domain/orders/split-bill.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'
import type { OrderChanges } from './order-changes.ts'

/**
 * Set once for the whole run. What a test writes into this store, such as a setting, is still
 * there for the tests after it.
 */
let shop: TestStore
let menu: TestProduct[]
let tables: { id: string }[]

// The tests name products by their place in this list: 0 is soup, 1 is rice, 2 is tea. The stock
// is large enough that no test, not even the one with six hands, should run out.
beforeAll(async () => {
  shop = await newStore({ type: 'restaurant' })
  const dish = (name: string) => newProduct(shop, { name, stock_qty: 10_000 })
  menu = await Promise.all(['شوربة', 'كبسة', 'شاي'].map(dish))
})

// New rows for each test, though the names repeat: an order that an earlier test left open sits on
// an older table and can't be found through these ids.
beforeEach(async () => {
  tables = (await shop.owner.insert('dining_tables', [{ name: '1' }, { name: '2' }, { name: '3' }])) as {
    id: string
  }[]
})

type Answer = { order_id: string; order_number: string; status: string }

/**
 * Takes the place in `tables`, not the name: `openAt(0)` opens the table named «1».
 */
const openAt = async (table: number) =>
  (await shop.owner.rpc('order_open', { p_order: { table_id: String(tables[table]?.id) } })) as Answer

const change = (p_order_id: string, p_changes: OrderChanges) =>
  shop.owner.rpc('order_change', { p_order_id, p_changes })

/**
 * The id is made here and not by the server, so a test can name the dish in later changes or send
 * the same one twice. Each dish costs 10 unless `fields`, spread last, says otherwise; whoever
 * leaves out `quantity` leaves it to the receiving call.
 */
const dishOf = (product: number, fields: object = {}) => {
  const { id: product_id = '', name: product_name = '' } = menu[product] ?? {}
  return { id: randomUUID(), product_id, product_name, unit_price: 10, ...fields }
}

/**
 * Parsed with the domain's own schema, so the split and fee helpers work on an order in the shape
 * that they expect.
 */
async function read(id: string): Promise<DineOrder> {
  const [row] = await shop.owner.select('orders', { select: '*,order_items(*)', filters: { id: `eq.${id}` } })
  return dineOrder.parse(row)
}

/**
 * Sales that were no part of a split have no part number and fall out here.
 */
const partsPaid = (order: DineOrder) => salesOfOrder(order).flatMap(({ part }) => part ?? [])

/** As the page of the orders hands a cart over and the till sells it. */
function billOf(order: DineOrder, choice: SplitChoice, header: object = {}) {
  // Parts that were paid count only while a split is under way; once it is complete,
  // `splitPartsOf` is 0 and the next bill starts with none. Each line names the dish that it pays
  // and how many pieces of it, which is what the posting matches against the order.
  const lines = splitBillQuantities(order, choice, splitPartsOf(order) > 0 ? partsPaid(order) : [])
  return saleOf(
    lines.map(({ item, quantity, share }) => ({
      product: { id: String(item.product_id), name: item.product_name, sell_price: item.unit_price },
      quantity,
      extra: { meta: { dishes: [{ id: item.id, pieces: quantity, share }] } },
    })),
    { source_document: { kind: 'order', id: order.id }, ...header },
  )
}

/**
 * Reads the order afresh, so this bill is up to date. A test that needs a stale one calls `billOf`
 * itself and sells the result later.
 */
const pay = async (id: string, choice: SplitChoice, header?: object) =>
  sell(shop.owner, billOf(await read(id), choice, header))

const voidSale = (saleId: string) =>
  shop.owner.rpc('void_sale', { p_sale_id: saleId, p_reason: 'خطأ' } as never)

/**
 * One string for each dish, as «name paid/ordered status», so a single comparison covers payment
 * and kitchen alike.
 */
const told = ({ order_items: items }: DineOrder) =>
  items.map((item) => `${item.product_name} ${item.paid_qty}/${item.quantity} ${item.status}`)

// Each third holds one soup and a third of the rice. The tea comes after the first part is paid
// and must stay out of the other two, or the parts would no longer add up to what the guests
// agreed to split.
it('a bill is split three ways, and what comes meanwhile is left to pay', async () => {
  const { order_id: id } = await openAt(0)
  await change(id, { add: [dishOf(0, { quantity: 3 }), dishOf(1)], send: 'all' })
  const equal = (part: number): SplitChoice => ({ mode: 'equal', part, parts: 3 })
  await pay(id, equal(1))
  await change(id, { add: [dishOf(2)] })
  const second = billOf(await read(id), equal(2))
  await sell(shop.owner, second)
  // Another till has read the order before.
  const again = { ...second, p_sale: { ...second.p_sale, id: randomUUID() } }
  // Part 3 is still unpaid, so enough pieces are open for this bill and counting them finds
  // nothing wrong. Only the part's number shows that part 2 is being paid twice. The new sale id
  // matters, too: this is another sale and not a repeat of the same one.
  await expect(sell(shop.owner, again)).rejects.toMatchObject({ code: 'order_changed' })
  await pay(id, equal(3))
  const split = await read(id)
  expect(told(split)).toEqual(['شوربة 3/3 preparing', 'كبسة 1/1 preparing', 'شاي 0/1 pending'])
  // With the third part paid the split is over, hence 0 parts, but the tea keeps the order open.
  expect([split.status, splitPartsOf(split)]).toEqual(['preparing', 0])
  const last = await pay(id, { mode: 'full' })
  // The tea alone: 10 and 15 % on top.
  expect(last.total).toBe(11.5)
  expect(await read(id)).toMatchObject({ status: 'closed', sale_id: last.id })
})

it('dishes that somebody else has paid or taken off are not sold again; from a queue it is a warning', async () => {
  const { order_id: id } = await openAt(0)
  const [soup, rice, tea] = [dishOf(0, { quantity: 2 }), dishOf(1), dishOf(2)]
  await change(id, { add: [soup, rice, tea], send: 'all' })
  // Built before the two steps below, so it still asks for two soups and a tea that will be gone
  // when it is sold.
  const whole = billOf(await read(id), { mode: 'full' })
  const first = await pay(id, { mode: 'items', itemIds: [soup.id] })
  await change(id, { remove: [tea.id] })
  // The rice is still open and so isn't listed. The soup has 0 of its 2 pieces left, and the tea
  // is no longer in the order, which counts as 0 left of 1.
  await expect(sell(shop.owner, whole)).rejects.toMatchObject({
    code: 'dishes_changed',
    details: {
      dishes: [
        { id: soup.id, pieces: 2 },
        { id: tea.id, pieces: 1 },
      ],
    },
  })
  // A sale from a queue has already happened at its till, so the same objection becomes a warning
  // and the sale is written. It settles only the rice, the one dish with open pieces.
  const late = { ...whole, p_sale: { ...whole.p_sale, offline_synced: true } }
  const sold = await sell(shop.owner, late)
  expect(sold.warnings).toEqual([expect.stringContaining('شوربة')])
  expect(await read(id)).toMatchObject({ status: 'closed', sale_id: sold.id })
  await voidSale(first.id)
  // Voiding the first sale frees its two soups and opens the order again; the rice stays paid by
  // the late sale.
  expect(told(await read(id))).toEqual(['شوربة 0/2 preparing', 'كبسة 1/1 preparing'])
  expect(await read(id)).toMatchObject({ status: 'preparing', sale_id: null, closed_at: null })
})

it('a dish is paid by a line that sells it, whatever another one names', async () => {
  const { order_id: id } = await openAt(0)
  const rice = dishOf(1)
  await change(id, { add: [rice], send: 'all' })
  const tea = { product: menu[2] as TestProduct, quantity: 1 }
  // A tea line that claims the rice's id. The products differ, so the claim is ignored and the
  // whole line counts as something added at the till.
  const named = { ...tea, extra: { meta: { dishes: [{ id: rice.id, pieces: 1 }] } } }
  await sell(shop.owner, saleOf([named], { source_document: { kind: 'order', id } }))
  // The tea joins the order as a new dish, paid at once, and the rice is still owed.
  expect(told(await read(id))).toEqual(['كبسة 0/1 preparing', 'شاي 1/1 preparing'])
})

it('after a bill of one dish was voided, an equal split divides them all', async () => {
  const { order_id: id } = await openAt(0)
  const [soup, rice] = [dishOf(0), dishOf(1, { quantity: 10 })]
  await change(id, { add: [soup, rice], send: 'all' })
  const alone = await pay(id, { mode: 'items', itemIds: [soup.id] })
  await voidSale(alone.id)
  const halves = [
    await pay(id, { mode: 'equal', part: 1, parts: 2 }),
    await pay(id, { mode: 'equal', part: 2, parts: 2 }),
  ]
  // One soup and ten rice make 110, or 126.5 with 15 % on top, and each half is 63.25. Had the
  // voided bill left the soup out of the split, the halves would be smaller.
  expect(halves.map(({ total }) => total)).toEqual([63.25, 63.25])
  expect(await read(id)).toMatchObject({ status: 'closed' })
})

const delivery = { order_type: 'delivery', delivery_fee: 15 } as const

/**
 * Sends the order as a whole, as a till does, and not dish by dish. The ids of `dishOf` are left
 * out, so tests take the dishes' ids from the answer or by reading the order.
 */
async function sendDelivery() {
  const p_items = [dishOf(0), dishOf(1)].map(({ id: _, ...dish }) => ({ ...dish, quantity: 1 }))
  const order = { p_order_type: delivery.order_type, p_delivery_fee: delivery.delivery_fee, p_guests: 0 }
  const sent = await shop.owner.rpc('pos_upsert_food_order', { ...order, p_items })
  return sent as { order_id: string; items: object[] }
}

/**
 * The label goes along only with a fee above zero; a fee of 0 is still sent, as a plain amount
 * without a name.
 */
const withFee = (fee: number) => ({
  extra_fee: fee,
  ...(fee > 0 && { meta: { extra_fee_label: deliveryFeeLabel } }),
})

/** With the fee that the page of the orders hands over. */
const payDelivery = async (id: string, choice: SplitChoice) =>
  pay(id, choice, withFee(deliveryFeeOf(await read(id))))

it('a delivery whose first invoice is taken back has its fee on the next one', async () => {
  const { order_id: id } = await sendDelivery()
  const first = await payDelivery(id, { mode: 'equal', part: 1, parts: 2 })
  const second = await payDelivery(id, { mode: 'equal', part: 2, parts: 2 })
  await voidSale(first.id)
  const again = await payDelivery(id, { mode: 'full' })
  // Half of the two dishes is 10. The first invoice carries the fee of 15 as well: 25 and 15 %
  // make 28.75. The second has the dishes alone, 11.5. Once the first is voided, its half and the
  // fee are both open again, so the third comes to 28.75 too.
  expect([first, second, again].map(({ total }) => total)).toEqual([28.75, 11.5, 28.75])
  await voidSale(second.id)
  // The second invoice had no fee, so voiding it opens dishes but not the fee, which the third
  // invoice still pays.
  expect(deliveryFeeOf(await read(id))).toBe(0)
})

it('only an invoice with the fee pays the driver, and an order that ends without it is on record', async () => {
  const { order_id: id } = await sendDelivery()
  const [soup, rice] = (await read(id)).order_items.map((item) => item.id)
  await pay(id, { mode: 'items', itemIds: [String(soup)] })
  const { order_number: number, ...open } = await read(id)
  // The soup was paid without the fee, so all 15 are still owed.
  expect(deliveryFeeOf({ ...open })).toBe(15)
  const dropped = async () => (await logged(number)).filter((details) => details.includes(' ← '))
  // Nothing is logged while the order is open, because a later invoice may still bring the fee.
  expect(await dropped()).toEqual([])
  // The driver has brought 15, and the cashier writes 5.
  const last = await pay(id, { mode: 'items', itemIds: [String(rice)] }, withFee(5))
  expect(await dropped()).toEqual([`${number}: 15 ← 5`])
  await voidSale(last.id)
  await pay(id, { mode: 'full' })
  // The order is closed a second time, now without any fee, and that gets an entry of its own. The
  // entries come newest first, and the one from the voided invoice stays.
  expect(await dropped()).toEqual([`${number}: 15 ← 0`, `${number}: 15 ← 5`])
})

it('a table’s order that is taken away or loses its fee on the way says so in the log', async () => {
  // Stays in the store for the tests that follow. Here it gives an order at a table a service
  // charge that it can lose.
  await shop.owner.insert('settings', { key: 'service_charge_pct', value: '10' })
  const send = async (order: object) => {
    const { id: _, ...dish } = dishOf(0)
    const p_items = [{ ...dish, quantity: 2 }]
    const sent = await shop.owner.rpc('pos_upsert_food_order', { p_guests: 1, p_items, ...order } as never)
    return sent as { order_id: string; order_number: string }
  }
  const atTable = await send({ p_order_type: 'dine_in', p_table_id: tables[0]?.id, p_delivery_fee: 0 })
  await send({ p_order_id: atTable.order_id, p_order_type: 'takeaway', p_delivery_fee: 0 })
  // Two soups are 20, and 10 % of that is the 2 that the shop forgoes when the order leaves the
  // table.
  expect(await logged(atTable.order_number)).toContain(`${atTable.order_number} — 2`)
  const driven = await send({ p_order_type: 'delivery', p_delivery_fee: 15 })
  await send({ p_order_id: driven.order_id, p_order_type: 'delivery', p_delivery_fee: 5 })
  expect(await logged(driven.order_number)).toContain(`${driven.order_number}: 15 ← 5`)
  // Guests at a table pay no driver.
  const eaten = await send({ p_order_type: 'delivery', p_delivery_fee: 15 })
  await shop.owner.rpc('order_move', { p_order_id: eaten.order_id, p_table_id: String(tables[1]?.id) })
  await shop.owner.rpc('order_merge', { p_order_id: driven.order_id, p_into_id: eaten.order_id })
  // Compared as a whole list and after the merge: the move to a table is logged once, and taking
  // in the other order adds nothing under this number.
  expect(await logged(eaten.order_number)).toEqual([`${eaten.order_number}: 15 ← 0`])
  // What is lost is the fee as it stood last, 5, and not the 15 that it began with.
  expect(await logged(driven.order_number)).toContain(`${driven.order_number}: 5 ← 0`)
})

it('the sale that closes a table’s order warns of its running clock, and names the table where the guests sit', async () => {
  const { order_id: id } = await openAt(0)
  await change(id, { add: [dishOf(0), dishOf(1)], send: 'all' })
  await shop.owner.rpc('session_start', { p_table_id: String(tables[0]?.id), p_rate_per_hour: 60 })
  const [soup] = (await read(id)).order_items
  // Both bills say table «1», as a till would that took the cart before the guests moved.
  const at = { meta: { table_name: '1' } }
  const part = await pay(id, { mode: 'items', itemIds: [String(soup?.id)] }, at)
  // The clock is running here already, but the rice is still unpaid: only the sale that closes the
  // order has to warn.
  expect(part.warnings).toEqual([])
  await shop.owner.rpc('order_move', { p_order_id: id, p_table_id: String(tables[1]?.id) })
  const last = await pay(id, { mode: 'full' }, at)
  // The guests and their clock are at table «2» by now, so both the warning and the invoice name
  // it, whatever the bill's own header says.
  expect(last).toMatchObject({
    warnings: [expect.stringContaining('جارية على الطاولة «2»')],
    table_name: '2',
  })
  // The answer could be right while the row is wrong, so the stored sale is checked as well.
  const [sale] = await shop.owner.select('sales', { filters: { id: `eq.${last.id}` } })
  expect(sale).toMatchObject({ meta: { table_name: '2' } })
  // Those who sit there when a queue brings the sale have nothing to do with it.
  const { order_id: before } = await openAt(1)
  await change(before, { add: [dishOf(0)] })
  const created_at = new Date(Date.now() - 600_000).toISOString()
  const late = await pay(before, { mode: 'full' }, { offline_synced: true, created_at })
  expect(late.warnings).toEqual([])
})

it('a till that had parked a delivery doesn’t ask for its fee again', async () => {
  const { order_id: id, items } = await sendDelivery()
  await payDelivery(id, { mode: 'items', itemIds: [String((await read(id)).order_items[0]?.id)] })
  // The parked cart has only the second dish in `seen`, yet still carries the fee of 15 from the
  // time before the first invoice.
  const food_order = { order_id: id, ...delivery, seen: { order_type: 'delivery', items: items.slice(1) } }
  const rest = (fee: number) =>
    saleOf([{ product: menu[1] as TestProduct, quantity: 1 }], { food_order, ...withFee(fee) })
  // No dish is in dispute, so the list is empty; `is_delivery_paid` alone tells the till to take
  // the fee off and ask again.
  await expect(sell(shop.owner, rest(15))).rejects.toMatchObject({
    code: 'dishes_changed',
    details: { dishes: [], is_delivery_paid: true },
  })
  expect(await sell(shop.owner, rest(0))).toMatchObject({ total: 11.5 })
})

it('a merged order is paid where its dishes are now', async () => {
  const [source, target] = [await openAt(0), await openAt(1)]
  await change(source.order_id, { add: [dishOf(0)], send: 'all' })
  await change(target.order_id, { add: [dishOf(1)], send: 'all' })
  // Made out to the first order, before the merge. The sale has to follow the dishes into the
  // order that took them in.
  const bill = billOf(await read(source.order_id), { mode: 'full' })
  await shop.owner.rpc('order_merge', { p_order_id: source.order_id, p_into_id: target.order_id })
  await sell(shop.owner, bill)
  expect(told(await read(target.order_id))).toEqual(['شوربة 1/1 preparing', 'كبسة 0/1 preparing'])
  expect(await read(source.order_id)).toMatchObject({ status: 'merged', total: 0 })
  // Asked about the old order, the server answers for the one that its dishes lie in: two dishes
  // there, one of them covered, by one sale.
  const answer = await shop.owner.rpc('order_apply_sale', {
    p_order_id: source.order_id,
    p_sale_id: bill.p_sale.id,
  })
  expect(answer).toMatchObject({
    order_id: target.order_id,
    closed: false,
    items: 2,
    covered_items: 1,
    sales: 1,
  })
})

it('a paid dish stays when the rest is cancelled, and what was cooked for nobody is on record', async () => {
  const { order_id: id } = await openAt(0)
  const [soup, rice] = [dishOf(0, { quantity: 3 }), dishOf(1, { quantity: 2 })]
  await change(id, { add: [soup, rice], send: 'all' })
  await pay(id, { mode: 'equal', part: 1, parts: 3 })
  await expect(change(id, { remove: [soup.id] })).rejects.toMatchObject({ code: 'dish_paid' })
  // One of the three soups is paid. Taking off 2.5 would leave 0.5, less than what was paid, and
  // is refused just as removing the dish is.
  await expect(change(id, { change: [{ id: soup.id, by: -2.5 }] })).rejects.toMatchObject({
    code: 'dish_paid',
  })
  // One more of what the kitchen has begun is a dish of its own.
  await change(id, { change: [{ id: soup.id, by: 1 }] })
  // A third of two rice is kept as 0.666, cut to three decimals. The fourth soup has a row of its
  // own, still pending, since the first three are with the kitchen.
  expect(told(await read(id))).toEqual(['شوربة 1/3 preparing', 'كبسة 0.666/2 preparing', 'شوربة 0/1 pending'])
  await shop.owner.rpc('order_cancel', { p_order_id: id })
  const order = await read(id)
  // Closed and not cancelled, because something was paid. Each dish shrinks to its paid part, and
  // the pending soup goes altogether.
  expect(order.status).toBe('closed')
  expect(told(order)).toEqual(['شوربة 1/1 preparing', 'كبسة 0.666/0.666 preparing'])
  const [logged] = (await shop.owner.rpc('activity_search', { p_search: order.order_number })) as {
    details: string
  }[]
  // Cooked less paid: 3 − 1 = 2 soups and 2 − 0.666 = 1.334 rice. The fourth soup had not been
  // sent and is no loss.
  expect(logged?.details).toContain('شوربة × 2، كبسة × 1.334')
  await expect(change(id, { add: [dishOf(0)] })).rejects.toMatchObject({ code: 'order_closed' })
})

it('two waiters share a free table, a taken one is refused, and an open one is not deleted', async () => {
  // Sent at the same time on purpose: whichever comes second must get the order that the first one
  // opened, not a second order on the same table.
  const [one, other] = await Promise.all([openAt(0), openAt(0)])
  expect(one.order_id).toBe(other.order_id)
  const third = await openAt(1)
  const move = { p_order_id: third.order_id, p_table_id: String(tables[0]?.id) }
  await expect(shop.owner.rpc('order_move', move)).rejects.toMatchObject({ code: 'table_taken' })
  await expect(shop.owner.delete('dining_tables', { id: `eq.${tables[0]?.id}` })).rejects.toMatchObject({
    message: 'لا يمكن حذف طاولة عليها طلب مفتوح',
  })
})

it('whatever six hands do at once, every dish is cooked once and charged once', async () => {
  // Only sales that went through are kept, with the lines as the till sent them, to be held
  // against the paid pieces at the end.
  const sold: { id: string; lines: readonly { quantity: number }[]; warned: boolean }[] = []
  const voided = new Set<string>()
  // Limited to this test's tables, so orders that other tests left open don't mix in. The array of
  // ids turns into a comma-separated list inside the string.
  const openOrders = async () => {
    const rows = await shop.owner.select('orders', {
      select: '*,order_items(*)',
      filters: { status: 'not.in.(closed,cancelled,merged)', table_id: `in.(${tables.map(({ id }) => id)})` },
    })
    return rows.map((row) => dineOrder.parse(row))
  }
  const post = async (bill: ReturnType<typeof saleOf>, isLate: boolean) => {
    if (bill.p_items.length === 0) return
    const p_sale = { ...bill.p_sale, offline_synced: isLate }
    const { id, warnings } = await sell(shop.owner, { ...bill, p_sale })
    // A late sale may be written although part of it was already paid elsewhere. Such a sale warns
    // about the order, and its lines then say more than it settled, so it is marked here and left
    // out of the count below.
    sold.push({ id, lines: bill.p_items as never, warned: warnings.some((text) => text.includes('طلب')) })
  }
  /** The till's own bar: the cart is the order. */
  const barBill = (order: DineOrder) => {
    const items = openItems(order)
    // What the till believes is open. The server compares it with the order as it is now, and so
    // can tell a dish that the cashier took off from one that somebody added meanwhile.
    const seen = items.map((item) => ({
      id: item.id,
      dish: lineMergeKey(String(item.product_id), item.meta, item.notes),
      quantity: openPieces(item),
    }))
    const lines = items.map((item) => ({
      product: { id: String(item.product_id), name: item.product_name, sell_price: item.unit_price },
      quantity: openPieces(item),
    }))
    return saleOf(lines, {
      food_order: {
        order_id: order.id,
        order_type: 'dine_in',
        table_id: order.table_id,
        guests: 1,
        seen: { order_type: 'dine_in', table_id: order.table_id, items: seen },
      },
    })
  }

  // The seed fixes the sequence of random numbers for each hand, but the six run at once, so how
  // their calls interleave differs from run to run.
  async function hand(seed: number): Promise<void> {
    const random = seeded(seed)
    const pick = (below: number) => Math.floor(random() * below)
    for (let turn = 0; turn < 60; turn++) {
      const orders = await openOrders()
      // With no orders the index is 0 and the result undefined; the deeds below check for that and
      // do nothing.
      const order = orders[pick(Math.max(1, orders.length))]
      const items = order ? openItems(order) : []
      const item = items[pick(Math.max(1, items.length))]
      const id = order?.id ?? ''
      // A split under way keeps its number of parts; otherwise a new one has two to four.
      const parts = (order && splitPartsOf(order)) || 2 + pick(3)
      const part = order && nextPart(splitPartsOf(order) > 0 ? partsPaid(order) : [], parts)
      const deeds: (() => unknown)[] = [
        () => openAt(pick(3)),
        () => order && change(id, { add: [dishOf(pick(3), { quantity: 1 + pick(3) })] }),
        () => order && change(id, { add: [dishOf(pick(3))], send: 'all' }),
        () => item && change(id, { change: [{ id: item.id, by: 1 }] }),
        () => item && change(id, { change: [{ id: item.id, by: -1 }] }),
        () => item && change(id, { remove: [item.id] }),
        () => item && shop.owner.rpc('kitchen_mark', { p_items: [item.id], p_status: 'ready' }),
        () =>
          order && shop.owner.rpc('order_move', { p_order_id: id, p_table_id: String(tables[pick(3)]?.id) }),
        () => {
          const into = orders.find((other) => other.id !== id)
          return into && shop.owner.rpc('order_merge', { p_order_id: id, p_into_id: into.id })
        },
        () => order && post(billOf(order, { mode: 'full' }), pick(3) === 0),
        () => item && order && post(billOf(order, { mode: 'items', itemIds: [item.id] }), pick(3) === 0),
        () => order && part && post(billOf(order, { mode: 'equal', part, parts }), pick(4) === 0),
        () => order && post(barBill(order), false),
        () => {
          const sale = pick(3) === 0 && sold[pick(Math.max(1, sold.length))]
          if (!sale || voided.has(sale.id)) return undefined
          // Noted before the call goes out: nothing can run between the check and this line, so
          // two hands can't both void the same sale.
          voided.add(sale.id)
          return voidSale(sale.id)
        },
      ]
      await Promise.resolve(deeds[pick(deeds.length)]?.()).catch((error) => {
        // Told why, in words for people; anything else is a fault.
        if (!(error instanceof ApiError) || (error.status ?? 500) >= 500) throw error
      })
    }
  }
  await Promise.all([1, 2, 3, 4, 5, 6].map(hand))
  // Pays off whatever the hands left open. After this a dish that is still open is one that the
  // server would not let anybody pay.
  for (const order of await openOrders()) {
    await post(billOf(order, { mode: 'full' }), false)
  }
  expect((await openOrders()).flatMap(openItems)).toEqual([])

  const rows = await shop.owner.select('orders', {
    select: '*,order_items(*,paid_dishes(sale_id,quantity))',
    filters: { table_id: `in.(${tables.map(({ id }) => id)})`, status: 'eq.closed' },
  })
  // Pieces paid by each sale, summed over the dishes of all closed orders, since a merge can bring
  // the dishes of several bills together.
  const paid = new Map<string, number>()
  for (const { order_items: items } of rows as { order_items: Paid[] }[]) {
    for (const item of items) {
      const pieces = item.paid_dishes.reduce((sum, dish) => sum + dish.quantity, 0)
      // The id stands in the comparison only so that a failure names its dish. The last value says
      // that no dish of a closed order may still be waiting to be sent.
      expect([item.id, pieces, item.status === 'pending']).toEqual([
        item.id,
        expect.closeTo(item.paid_qty, 4),
        false,
      ])
      for (const dish of item.paid_dishes) {
        paid.set(dish.sale_id, (paid.get(dish.sale_id) ?? 0) + dish.quantity)
      }
      // A sale that was voided after its order had closed opens it again, so all is paid.
      expect(item.paid_qty).toBeCloseTo(item.quantity, 4)
    }
  }
  for (const sale of sold) {
    const pieces = sale.lines.reduce((sum, line) => sum + line.quantity, 0)
    // A voided sale must leave no paid pieces behind. For the others, two decimals allow for the
    // thousandths that splitting cuts off.
    if (voided.has(sale.id)) expect(paid.get(sale.id)).toBeUndefined()
    else if (!sale.warned) expect(paid.get(sale.id)).toBeCloseTo(pieces, 2)
  }
  // Without this the test would also pass if nearly every deed had been refused and there was
  // little to check.
  expect(sold.length).toBeGreaterThan(20)
  expect(await faultsInBooks(shop.id)).toEqual([])
}, 60_000)

type Paid = {
  id: string
  quantity: number
  paid_qty: number
  status: string
  paid_dishes: { sale_id: string; quantity: number }[]
}

it('a fired course answers what it has sent, and what the kitchen loses is logged once', async () => {
  const { order_id: id, order_number: number } = await openAt(0)
  const [soup, tea] = [dishOf(0), dishOf(2)]
  // Adding and sending go in one call, and the answer lists only what this call has sent. Without
  // changes it sends what is still waiting.
  const fire = async (changes: OrderChanges = {}) => {
    const { sent } = (await change(id, { ...changes, send: 1 })) as { sent: { product_name: string }[] }
    return sent.map((dish) => dish.product_name)
  }
  expect(await fire({ add: [soup] })).toEqual(['شوربة'])
  // Another waiter has added tea meanwhile; the same dish sent again is one.
  await change(id, { add: [tea] })
  await change(id, { add: [tea] })
  expect(await fire()).toEqual(['شاي'])
  expect(await fire()).toEqual([])

  await change(id, { remove: [soup.id] })
  const log = (await shop.owner.rpc('activity_search', { p_search: 'شوربة' })) as {
    action: string
    details: string
  }[]
  // The search covers the whole store, so entries of other tests come up too. Those that name this
  // order count, and so does any deletion, which would betray a second entry for the same loss.
  const dropped = log.filter(({ action, details }) => action === 'delete' || details.includes(number))
  expect(dropped).toHaveLength(1)
})

const logged = async (search: string) =>
  ((await shop.owner.rpc('activity_search', { p_search: search })) as { details: string }[]).map(
    ({ details }) => details,
  )

it('what was cooked from a printed ticket is missed like what was sent, and nothing else', async () => {
  const { order_id: id, order_number: number } = await openAt(0)
  const extra = await newOption(shop, menu[1] as TestProduct, { price_delta: 3 })
  const [rice, tea] = [dishOf(1, { quantity: 2, meta: { modifiers: [extra] } }), dishOf(2)]
  await change(id, { add: [rice, tea] })
  // Printing is not sending: the dishes stay pending, but from here on two pieces of rice count as
  // begun.
  await change(id, { printed: [{ id: rice.id, pieces: 2 }] })
  expect(told(await read(id))).toEqual(['كبسة 0/2 pending', 'شاي 0/1 pending'])
  // A third one came after the ticket, and is missed by nobody.
  await change(id, { change: [{ id: rice.id, by: 1 }] })
  await change(id, { change: [{ id: rice.id, by: -1 }] })
  // Down from 2 to 1: this takes one that was on the ticket, the first «× 1» in the log. The step
  // before it only took back the third.
  await change(id, { change: [{ id: rice.id, by: -1 }] })
  await change(id, { change: [{ id: rice.id, by: 1 }] })
  // Two pieces again, but only one of them is from the ticket, so the option's loss, 13 down to
  // 10, is logged for one piece.
  await change(id, { change: [{ id: rice.id, meta: { modifiers: [] } }] })
  // The cashier bills the tea alone, from a till that has called up the table.
  const [kept] = (await read(id)).order_items.filter((item) => item.id === tea.id)
  // The rice is listed as seen and missing from the sale, which means that the cashier took it
  // off. Had it not been listed, it would pass for something that came later.
  const seen = (await read(id)).order_items.map((item) => ({
    id: item.id,
    dish: String(item.product_id),
    quantity: item.quantity,
  }))
  const food_order = { order_id: id, order_type: 'dine_in', seen: { order_type: 'dine_in', items: seen } }
  await sell(shop.owner, saleOf([{ product: menu[2] as TestProduct, quantity: 1 }], { food_order }))
  expect([kept?.status, (await read(id)).status]).toEqual(['pending', 'closed'])
  const lost = (await logged(number)).map((details) => details.split(': ')[1])
  // The last «× 1» is the printed piece that the bill left out. The tea was paid and is no loss.
  // Sorting makes the order of the entries irrelevant.
  expect(lost.sort()).toEqual(['كبسة (13 ← 10) × 1', 'كبسة × 1', 'كبسة × 1'])
})

it('guests who are let off the service charge leave its sum in the log', async () => {
  const meta = { service_charge_pct: 10, service_exempt: true }
  // No order is involved, so the entry goes under the invoice number: three soups are 30, and 10 %
  // of that is 3.
  const sold = await sell(shop.owner, saleOf([{ product: menu[0] as TestProduct, quantity: 3 }], { meta }))
  expect(await logged(sold.invoice_number)).toContain(`${sold.invoice_number} — 3`)
})
