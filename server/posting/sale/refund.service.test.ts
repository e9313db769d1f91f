/*
 * These tests sell goods through the store's remote procedures, hand some back with `post_refund`,
 * and then read what stock, points, drawers, day totals and books hold. One `shop` is made before
 * the tests and shared by those that can live side by side, which make their own products in it.
 * Tests that change settings, close a period or total whole days make a `store` of their own, so
 * that nothing leaks into the others. The order of calls within a test matters: each refund
 * narrows what the next one may take.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { faultsInBooks, lockUntil } from '#tests/harness/books.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newOption, newProduct, saleOf, sell } from '#tests/harness/till.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

interface Refund {
  id: string
  total: number
  cash: number
}
/**
 * `refund` is spread after `sale_id`, so a test adds only the header fields that it is about, such
 * as `id`, `branch_id` or `reason`. Without an `id` the server makes one, and calling twice then
 * posts two refunds.
 */
const giveBack = (
  store: TestStore,
  saleId: string,
  items: ProcedureArgs['post_refund']['p_items'],
  refund: object = {},
) =>
  store.owner.rpc('post_refund', {
    p_refund: { sale_id: saleId, ...refund },
    p_items: items,
  }) as Promise<Refund>

const rowOf = async (store: TestStore, table: string, filters: Record<string, string>) =>
  (await store.owner.select(table, { filters }))[0] as Record<string, number | string | null>

describe('goods that come back', () => {
  it('are those of the named line, at its price; what its modifiers put into it is used up', async () => {
    const [coffee, milk] = [await newProduct(shop), await newProduct(shop)]
    const modifiers = [await newOption(shop, coffee, { component_product_id: milk.id, component_qty: 2 })]
    // Both lines sell the same coffee, the first at 5 off. Matching by product alone could not
    // tell them apart, so the refunds name the line: 10 plus 15 percent tax is 11.5, and 5 plus
    // its tax is 5.75.
    const { p_sale, p_items } = saleOf([
      { product: coffee, quantity: 1, discount: 5 },
      { product: coffee, quantity: 1, extra: { meta: { modifiers } } },
    ])
    await sell(shop.owner, { p_sale, p_items })
    const back = (index: number) => [{ sale_item_id: p_items[index]?.id, quantity: 1 }]
    expect(await giveBack(shop, p_sale.id, back(1))).toMatchObject({ total: 11.5 })
    // Serving the coffee used 2 of 100 milk. The count stays at 98 after the coffee came back,
    // because a modifier's component does not return to the shelf.
    expect(await rowOf(shop, 'products', { id: `eq.${milk.id}` })).toMatchObject({ stock_qty: 98 })
    expect(await giveBack(shop, p_sale.id, back(0))).toMatchObject({ total: 5.75 })
  })

  it('bring back what was asked for serving them, at its own tax rate', async () => {
    const [tea, water] = [await newProduct(shop), await newProduct(shop, { sell_price: 100 })]
    const goods = [
      { product: tea, quantity: 1 },
      { product: water, quantity: 1, extra: { tax_rate: 0 } },
    ]
    // The service charge of 11 belongs to no line. It bears 1.65 tax at 15 percent, next to 1.5 on
    // the tea and none on the water: 10 + 100 + 11 + 3.15 = 124.15.
    const sale = saleOf(goods, { extra_fee: 11, meta: { service_charge: 11 } })
    const taxes = [1.5, 0]
    const p_items = sale.p_items.map((item, place) => ({ ...item, tax_amount: taxes[place] ?? 0 }))
    const free = { name: 'صفرية', rate: 0, kind: 'zero' }
    const [{ id: tax_rate_id }] = (await shop.owner.insert('tax_rates', free)) as [{ id: string }]
    await shop.owner.update('products', { tax_rate_id }, { id: `eq.${water.id}` })
    const sums = { tax: 3.15, total: 124.15, paid: 124.15 }
    await sell(shop.owner, { p_sale: { ...sale.p_sale, ...sums }, p_items })
    const back = p_items.map(({ id }) => ({ sale_item_id: id, quantity: 1 }))
    // With both lines back in full, the fee and its tax must come back too. The rate of the fee is
    // looked for among those of the sale's entry: 100 × 1.65 / 11 gives 15, so it may not land on
    // the water's zero rate.
    expect(await giveBack(shop, sale.p_sale.id, back)).toMatchObject({ total: 124.15 })
    // This looks at the whole shared shop, so a wrong posting by an earlier test in it can fail
    // here as well.
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('lie in the branch where they were handed in', async () => {
    const product = await newProduct(shop)
    const [branch] = (await shop.owner.insert('branches', { name: 'فرع الشمال' })) as { id: string }[]
    const { p_sale, p_items } = saleOf([{ product, quantity: 2 }])
    await sell(shop.owner, { p_sale, p_items })
    // One piece goes to the new branch. With null the server falls back to the branch that sold
    // it, which ends at 100 - 2 + 1 = 99.
    for (const branch_id of [branch?.id, null]) {
      await giveBack(shop, p_sale.id, [{ product_id: product.id, quantity: 1 }], { branch_id })
    }
    // Ordering by quantity puts the new branch first, as 1 is less than 99; the check of
    // `branch_id` below relies on it.
    const places = (await shop.owner.select('branch_stock', {
      filters: { product_id: `eq.${product.id}` },
      order: 'qty.asc',
    })) as { branch_id: string; qty: number }[]
    expect(places.map(({ qty }) => qty)).toEqual([1, 99])
    expect(places[0]?.branch_id).toBe(branch?.id)
  })

  it('have their serial numbers with them: the named ones, and the others stay sold', async () => {
    const phone = await newProduct(shop, { track_serial: true })
    await shop.owner.insert(
      'serial_numbers',
      ['A1', 'B2'].map((serial) => ({ product_id: phone.id, serial })),
    )
    const { p_sale, p_items } = saleOf([
      { product: phone, quantity: 2, extra: { serials_json: ['A1', 'B2'] } },
    ])
    await sell(shop.owner, { p_sale, p_items })
    const back = (serials: string[]) =>
      giveBack(shop, p_sale.id, [{ sale_item_id: p_items[0]?.id, quantity: 1, serials }])
    // A serial that the sale never had is refused before anything is written, so both phones can
    // still come back afterwards.
    await expect(back(['C3'])).rejects.toMatchObject({ code: 'serial_not_sold' })
    await back(['B2'])
    // One phone could still come back, so the quantity is no obstacle here. The refusal is for B2
    // itself, which a refund line already holds.
    await expect(back(['B2'])).rejects.toMatchObject({ code: 'serial_not_sold' })
    const status = async () => {
      const filters = { product_id: `eq.${phone.id}` }
      const rows = await shop.owner.select('serial_numbers', { filters, order: 'serial.asc' })
      return (rows as { status: string }[]).map((row) => row.status)
    }
    expect(await status()).toEqual(['sold', 'returned'])
    const sale = (await shop.owner.rpc('refundable_sale', { p_sale_id: p_sale.id })) as {
      lines: { serials: string[] }[]
    }
    expect(sale.lines[0]?.serials).toEqual(['A1'])
    // No serial is named, yet only A1 is left on the line, so it is the one that comes back.
    await back([])
    expect(await status()).toEqual(['returned', 'returned'])
  })
})

it('a refund takes back the points that the goods earned and gives back those that paid for them', async () => {
  const store = await newStore()
  await store.owner.insert('settings', [
    { key: 'loyalty_enabled', value: '1' },
    { key: 'loyalty_earn_rate', value: '10' },
    { key: 'loyalty_redeem_value', value: '1' },
  ])
  const [product, buyer] = [await newProduct(store), await newCustomer(store)]
  // The sale comes to 115 with tax. `header` decides whether it earns points or is partly paid
  // with them.
  const buyOne = async (header: object) => {
    const { p_sale, p_items } = saleOf([{ product, quantity: 10 }], { customer_id: buyer.id, ...header })
    await sell(store.owner, { p_sale, p_items })
    return p_sale.id
  }
  const back = (id: string, quantity: number) => giveBack(store, id, [{ product_id: product.id, quantity }])
  // One point for each 10 spent: 115 / 10 = 11.5.
  const first = await buyOne({ loyalty_earn: 1 })
  expect(await buyer.points()).toBe(11.5)
  // This sale earns nothing and spends 4 points, which leaves 7.5. Its refunds can therefore only
  // give points back.
  const second = await buyOne({ discount: 4, loyalty_redeem: 4 })
  expect(await buyer.points()).toBe(7.5)
  // Half of the goods bring back half of the 4 points, so 7.5 becomes 9.5.
  await back(second, 5)
  expect(await buyer.points()).toBe(9.5)
  await back(second, 5)
  // The second half has restored 11.5 by now. Four of the ten pieces take back 40 percent of what
  // was earned, 4.6, and leave 6.9; the other six take exactly the rest.
  await back(first, 4)
  expect(await buyer.points()).toBe(6.9)
  await back(first, 6)
  expect(await buyer.points()).toBe(0)
})

it('a credit sale of one coin is owed, not paid', async () => {
  const debtor = await newCustomer(shop)
  // Tax on a price of 0.01 is less than a coin, so the whole debt is 0.01. The smallest sum must
  // still reach the customer's balance.
  const product = await newProduct(shop, { sell_price: 0.01 })
  const credit = { payment_method: 'credit', customer_id: debtor.id }
  await sell(shop.owner, saleOf([{ product, quantity: 1 }], credit))
  expect(await debtor.balance()).toBe(0.01)
})

it('what is missing in a drawer is told to those who manage, and to no colleague', async () => {
  const [cashier, manager] = [await shop.as('cashier'), await shop.as('manager')]
  const shift = (await cashier.rpc('open_shift', { p_opening: 50.004 })) as { id: string }
  // Both counts are rounded to two decimals: 50.004 becomes 50, 20.001 becomes 20, and 30 is
  // missing.
  expect(await cashier.rpc('close_shift', { p_shift_id: shift.id, p_closing: 20.001 })).toMatchObject({
    opening_balance: 50,
    difference: -30,
  })
  const read = { filters: { is_read: 'eq.false' } }
  // A matched list must have the same length too, so no other test in the shared shop may leave
  // the manager an unread notice.
  expect(await manager.select('merchant_notifications', read)).toMatchObject([{ kind: 'shift_shortage' }])
  // The cashier asks once for whatever is unread and once for this very kind, so a filter cannot
  // be what hides the notice.
  for (const filters of [read.filters, { kind: 'eq.shift_shortage' }]) {
    expect(await cashier.select('merchant_notifications', { filters })).toEqual([])
  }
})

it('stays a refund in a period that was closed before its new goods arrived', async () => {
  const store = await newStore()
  const product = await newProduct(store)
  const { p_sale, p_items } = saleOf([{ product, quantity: 1 }])
  await sell(store.owner, { p_sale, p_items })
  const back = [{ sale_item_id: p_items[0]?.id, quantity: 1 }]
  const refund = await giveBack(store, p_sale.id, back, { reason: 'استبدال' })
  // Reads the day totals straight from their table, one row for each day, oldest first. The sums
  // are without tax, hence 10 and not 11.5.
  const days = () =>
    database().platform(
      (db) => db.rows`
        select sum(refunds) as refunds, sum(exchanges) as exchanges, sum(exchange_sales) as taken
          from store.trade_days where tenant_id = ${store.id} group by day order by day`,
    )
  // The store lies three hours east.
  const today = new Date(Date.now() + 3 * 3_600_000).toISOString().slice(0, 10)
  // Closing the period through the store's own today pushes the replacement to a later day. With
  // the UTC date the lock would be a day short during the last three hours before midnight UTC.
  await lockUntil(store.id, today)
  const taken = saleOf([{ product, quantity: 1 }], { exchange_refund_id: refund.id, offline_synced: true })
  await sell(store.owner, taken)
  // The closed day keeps its refund of 10 and is not rewritten as an exchange. Only the goods
  // given out are counted on the later day.
  expect(await days()).toMatchObject([
    { refunds: 10, exchanges: 0, taken: 0 },
    { refunds: 0, exchanges: 0, taken: 10 },
  ])
  // Neither today's sales nor those by hour count what was given out in an exchange.
  expect(await store.owner.rpc('report_sales', {})).toMatchObject([{ invoices: 1, total: 10 }])
  expect(await faultsInBooks(store.id)).toEqual([])
})

describe('a refund under the identifier of its device', () => {
  it('is paid back once, and is no other refund', async () => {
    const product = await newProduct(shop)
    const sale = saleOf([{ product, quantity: 3 }])
    await sell(shop.owner, sale)
    const id = randomUUID()
    // Each call carries the same `id`, as a device does when it asks again after a lost answer.
    const back = (quantity: number) =>
      giveBack(shop, sale.p_sale.id, [{ product_id: product.id, quantity }], { id })
    const first = await back(1)
    expect(await back(1)).toEqual(first)
    // Two more pieces would still fit into the sale of three. They are refused because this `id`
    // is already booked with a quantity of 1.
    await expect(back(2)).rejects.toMatchObject({ code: 'refund_changed' })
    expect(await shop.owner.rpc('refund_outcome', { p_refund_id: id })).toMatchObject({
      refund: { id, total: 11.5, cash: 11.5 },
    })
  })

  it('never comes once somebody was told that it is not there, and neither does its replacement', async () => {
    const product = await newProduct(shop)
    const sale = saleOf([{ product, quantity: 2 }])
    await sell(shop.owner, sale)
    const [id, saleId] = [randomUUID(), randomUUID()]
    const asked = { p_refund_id: id, p_exchange_sale_id: saleId }
    // Whoever comes next may have no right to refunds.
    const next = await shop.as('cashier', { pos: true })
    // Asking has an effect: once the answer was null, both identifiers are refused for good, so a
    // late request cannot pay out what somebody has been told is not there.
    expect(await next.rpc('refund_outcome', asked)).toEqual({ refund: null, sale: null })
    const back = [{ product_id: product.id, quantity: 1 }]
    await expect(giveBack(shop, sale.p_sale.id, back, { id })).rejects.toMatchObject({
      code: 'posting_refused',
    })
    // The same goods under a fresh identifier go through. The replacement is then linked to a
    // refund that exists, so what is refused below is its own identifier.
    const other = await giveBack(shop, sale.p_sale.id, back)
    const replacement = saleOf([{ product, quantity: 1 }], { id: saleId, exchange_refund_id: other.id })
    await expect(sell(shop.owner, replacement)).rejects.toMatchObject({ code: 'posting_refused' })
  })
})

it('a supervisor’s word is for one sale, and for no higher sum', async () => {
  const store = await newStore()
  await store.owner.insert('settings', { key: 'require_supervisor_pin', value: '1' }, { upsert: true })
  const [owner] = (await store.owner.select('staff', { filters: { role: 'eq.owner' } })) as {
    user_id: string
  }[]
  await store.owner.rpc('set_supervisor_pin', { p_user_id: String(owner?.user_id), p_pin: '4711' })
  // The right to refunds is not enough here, since the setting above asks for a supervisor's
  // approval as well.
  const cashier = await store.as('cashier', { pos: true, refunds: true })
  const product = await newProduct(store)
  const [one, other] = [saleOf([{ product, quantity: 50 }]), saleOf([{ product, quantity: 50 }])]
  for (const sale of [one, other]) await sell(store.owner, sale)
  const back = ({ p_sale }: typeof one, quantity: number) =>
    cashier.rpc('post_refund', {
      p_refund: { sale_id: p_sale.id },
      p_items: [{ product_id: product.id, quantity }],
    })
  const approve = (sum: object) =>
    cashier.rpc('verify_supervisor_pin', {
      p_pin: '4711',
      p_action: 'pos_refund',
      p_details: 'مرتجع',
      ...sum,
    })
  const refused = (needs_approval: number) => ({ code: 'approval_needed', details: { needs_approval } })

  // An approval that names neither a sale nor a sum covers no refund.
  await approve({})
  await expect(back(one, 1)).rejects.toMatchObject(refused(11.5))
  // This one covers 11.5 on the first sale: not the same sum on the other sale, nor 50 × 11.5 =
  // 575 on this one.
  await approve({ p_document_id: one.p_sale.id, p_amount: 11.5 })
  await expect(back(other, 1)).rejects.toMatchObject(refused(11.5))
  await expect(back(one, 50)).rejects.toMatchObject(refused(575))
  // The refused attempts have not used up the approval, but this refund does, so the same request
  // right after it needs a new one.
  await back(one, 1)
  await expect(back(one, 1)).rejects.toMatchObject(refused(11.5))
  const [entry] = (await store.owner.rpc('activity_search', { p_action: 'supervisor_pin_approved' })) as {
    details: string
  }[]
  // The log keeps the approved sum next to the details that the till sent.
  expect(entry?.details).toMatch(/^مرتجع — 11.5 — /)
})
