/*
 * Rings up sales in a test store and checks which prices, taxes, parts, options and discounts are
 * accepted, from whom and when. Many cases build a sale that undercuts the shop's own prices, then
 * expect a refusal online, or a booked sale with a warning when `offline_synced` is set. The shop,
 * the cashier, one product, one bundle and one customer are created once before the tests, and
 * what a test adds to them stays for those after it. Cases that change a price after the sale was
 * made therefore create their own products and customers.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as passing } from 'node:timers/promises'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { activityLogApi } from '#src/domain/activity/activity-log.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let cashier: ApiClient
/** Of an ordinary product at 10, with prices of its own for ten pieces, a pack and one customer. */
let milk: TestProduct
let breakfast: TestProduct
let saad: string

/**
 * Inserts as the owner, so the cashier's rights never get in the way of a fixture. If the insert
 * returned no row, reading `id` would throw here rather than in a later expectation.
 */
const idOf = async (table: string, row: Record<string, unknown>) =>
  ((await shop.owner.insert(table, row))[0] as { id: string }).id

beforeAll(async () => {
  shop = await newStore()
  // With wholesale off, the wholesale price of 9 counts as too low below; with tiers on, ten
  // pieces may go at 8 each.
  await shop.owner.rpc('console_set_features', { p: { wholesale: false, tiered_pricing: true } })
  cashier = await shop.as('cashier')
  // Each special price is a different number: 9 wholesale, 8 from ten pieces, 50 / 7 ≈ 7.1429 for
  // a piece out of a carton, and 6 for one customer. A charged price thus points to a single rule.
  milk = await newProduct(shop, {
    stock_qty: 2000,
    wholesale_price: 9,
    price_tiers: [{ qty: 10, price: 8 }],
    units_json: [{ name: 'كرتون', factor: 7, price: 50 }],
  })
  // The bundle has no stock of its own and consists of exactly one milk, which is what the case
  // with a foreign part is compared with.
  const bundle_components = [{ product_id: milk.id, qty: 1 }]
  breakfast = await newProduct(shop, { is_service: true, stock_qty: 0, attrs: { bundle_components } })
  saad = await idOf('customers', { name: 'سعد' })
  await shop.owner.insert('customer_prices', { customer_id: saad, product_id: milk.id, price: 6 })
})

/**
 * Changes the price only in the till's copy of the product; the stored one keeps 10. So
 * `milkAt(7)` sends 7 plus 15% tax, 8.05, where the server expects 11.5.
 */
const milkAt = (price: number, header = {}, extra = {}, quantity = 1) =>
  saleOf([{ product: { ...milk, sell_price: price }, quantity, extra }], header)
const refused = (code: string) => ({ code, status: 400 })
/**
 * Has no `created_at`. The tests about price changes shadow it with one that has, because they
 * depend on the moment of the sale.
 */
const late = { offline_synced: true }

/** What the activity log says to somebody who looks for discounts. */
const underpriced = async () => (await activityLogApi.search(shop.owner, { search: 'خصم' })).rows[0]?.details

describe('a sale that costs less than it should', () => {
  const bundled = (product_id: string, qty: number) => ({ bundle_components: [{ product_id, qty }] })
  const untaxed = { tax_rate: 0, tax_amount: 0 }
  type Sale = ReturnType<typeof saleOf>
  // Name, sale, the text that the warning must contain, and the deviation that the refusal must
  // report for the line. The sale is a function because the table is read before `beforeAll` has
  // run, when `milk` is still undefined.
  type Case = [string, () => Sale | Promise<Sale>, string, object]
  it.each<Case>([
    ['a price below the product’s', () => milkAt(7), '8.05 بدل 11.5', { price: { unit: 10, start: 10 } }],
    ['a price that another customer has', () => milkAt(6), '6.9 بدل 11.5', { price: { unit: 10 } }],
    ['the price of ten for one', () => milkAt(8), '9.2 بدل 11.5', { price: { unit: 10 } }],
    [
      'the price of a pack for a single piece',
      () => milkAt(7.1429, {}, { meta: { pack: 'كرتون × 7' } }),
      '8.21 بدل 11.5',
      { price: { unit: 10 } },
    ],
    [
      'a wholesale price where nobody sells wholesale',
      () => milkAt(9, { sale_channel: 'wholesale' }),
      '10.35 بدل 11.5',
      { price: { unit: 10 } },
    ],
    [
      'tax that nobody charged',
      () => {
        // The tax has to go from the lines and from the header alike, so that the sale agrees with
        // itself at 10 and only the missing 15% is left to object to.
        const { p_sale, p_items } = milkAt(10)
        const items = p_items.map((item) => ({ ...item, ...untaxed }))
        return { p_sale: { ...p_sale, tax: 0, total: 10, paid: 10 }, p_items: items }
      },
      '10 بدل 11.5',
      { tax: { tax_rate_id: null, rate: 15 } },
    ],
    [
      'a bottle that consists of three bags of rice',
      async () => milkAt(10, {}, { meta: bundled((await newProduct(shop)).id, 3) }),
      'المكوّنات',
      { parts: [] },
    ],
    [
      'a breakfast with something else in it',
      async () =>
        saleOf([
          { product: breakfast, quantity: 1, extra: { meta: bundled((await newProduct(shop)).id, 1) } },
        ]),
      'المكوّنات',
      { parts: [{ qty: 1 }] },
    ],
    [
      'an option for less than it costs',
      async () => {
        // The option costs 3 in the shop but the till claims 1: (10 + 1) × 1.15 = 12.65 is
        // charged, and (10 + 3) × 1.15 = 14.95 is due.
        const option = await newOption(shop, milk, { price_delta: 3 })
        return milkAt(11, {}, { meta: { modifiers: [{ ...option, price_delta: 1 }], modifiers_base: 10 } })
      },
      '12.65 بدل 14.95',
      { options: [{ price_delta: 3 }] },
    ],
    [
      'an option that only another dish has',
      async () => {
        // The option would take 4 off, but it belongs to the breakfast. For milk it doesn't count,
        // so 6 × 1.15 = 6.9 is held against the full 11.5 and the list of valid options is empty.
        const option = await newOption(shop, breakfast, { price_delta: -4 })
        return milkAt(6, {}, { meta: { modifiers: [option], modifiers_base: 10 } })
      },
      '6.9 بدل 11.5',
      { options: [] },
    ],
  ])('is refused online and told of from the queue: %s', async (_case, made, told, off) => {
    const sale = await made()
    // Turns the rejection into a value so that its details can be examined. A sale that went
    // through would land here as its result and fail the next expectation.
    const error = await sell(cashier, sale).catch((failure) => failure)
    expect(error).toMatchObject({ ...refused('price_changed'), details: { rules: [] } })
    const [line, another] = error.details.lines
    expect(another).toBeUndefined()
    // Compares the keys exactly, in order: a wrong price must not be reported as wrong tax, parts
    // or options as well.
    expect(Object.keys(line)).toEqual(['position', 'product_id', ...Object.keys(off)])
    expect(line).toMatchObject(off)
    // The same sale with the same figures, now marked as one that has already happened: it must be
    // booked, with exactly one warning.
    const queued = { ...sale, p_sale: { ...sale.p_sale, ...late } }
    expect((await sell(cashier, queued)).warnings).toEqual([expect.stringContaining(told)])
    // Only the first row of the search is read, so the entry of the sale just booked has to come
    // first.
    expect(await underpriced()).toContain(told)
  })

  it('is allowed a price by a right, but no other tax', async () => {
    const manager = await shop.as('manager')
    await expect(sell(manager, milkAt(7))).resolves.toMatchObject({ warnings: [] })
    // Both the price and the tax are wrong here, yet the only deviation reported is `tax`: the
    // manager's right covers the 7 but not the missing 15%.
    const { p_sale, p_items } = milkAt(7)
    const untaxedSale = { ...p_sale, tax: 0, total: 7, paid: 7 }
    const sale = { p_sale: untaxedSale, p_items: p_items.map((item) => ({ ...item, ...untaxed })) }
    const error = await sell(manager, sale).catch((failure) => failure)
    expect(Object.keys(error.details.lines[0])).toEqual(['position', 'product_id', 'tax'])
  })

  it('is none within one coin a sale, measured with exact prices', async () => {
    // 700 pieces are 100 cartons at 50, so 5000. The rounded piece price would give 700 × 7.1429 =
    // 5000.03, which is why the line total and the tax are set by hand, and the header with them.
    const cartons = milkAt(7.1429, {}, { meta: { pack: 'كرتون × 7' }, total: 5000, tax_amount: 750 }, 700)
    const header = { ...cartons.p_sale, subtotal: 5000, tax: 750, total: 5750, paid: 5750 }
    await sell(cashier, { p_sale: header, p_items: cartons.p_items })
    const lines = (count: number) =>
      saleOf(Array.from({ length: count }, () => ({ product: { ...milk, sell_price: 9.995 }, quantity: 1 })))
    // The shortfall adds up over the whole sale: one line at 9.995 is 0.005 short before tax and
    // passes, nine lines are 0.045 short and don't.
    await sell(cashier, lines(1))
    await expect(sell(cashier, lines(9))).rejects.toMatchObject(refused('price_changed'))
  })
})

describe('a price that has changed', () => {
  // `lines` and `header` describe the sale at the old terms, `change` alters the shop afterwards,
  // and `least` is the lowest amount with tax that held at any time since the sale.
  type Change = {
    lines: Parameters<typeof saleOf>[0]
    header?: object
    change: () => Promise<unknown>
    least: number
  }
  const at = (product: TestProduct, price = product.sell_price, extra = {}) => [
    { product: { ...product, sell_price: price }, quantity: 1, extra },
  ]
  const update = (table: string, patch: object, id: string) =>
    shop.owner.update(table, patch, { id: `eq.${id}` })

  /** A queued sale at the old price is honest; one below all that held since then is told of, with what it should have cost. */
  it.each<[string, () => Promise<Change>]>([
    [
      'of the product itself',
      async () => {
        const bread = await newProduct(shop)
        return {
          lines: at(bread),
          // The price rises from 10 to 12, so the cheapest that held is the old one: 10 × 1.15 =
          // 11.5.
          change: () => update('products', { sell_price: 12 }, bread.id),
          least: 11.5,
        }
      },
    ],
    [
      'of its own customer',
      async () => {
        const [bread, buyer] = [await newProduct(shop), await newCustomer(shop)]
        const id = await idOf('customer_prices', { customer_id: buyer.id, product_id: bread.id, price: 7 })
        const header = { customer_id: buyer.id }
        return {
          lines: at(bread, 7),
          header,
          // Without the row the customer pays 10 again, but 7 held when the sale was made: 7 ×
          // 1.15 = 8.05.
          change: () => shop.owner.delete('customer_prices', { id: `eq.${id}` }),
          least: 8.05,
        }
      },
    ],
    [
      'of a list that is gone',
      async () => {
        const bread = await newProduct(shop)
        const list = await idOf('price_lists', { name: 'الجملة' })
        await shop.owner.insert('price_list_items', { price_list_id: list, product_id: bread.id, price: 8 })
        const buyer = await newCustomer(shop, { price_list_id: list })
        // Afterwards neither the customer nor the list shows the 8 any more, yet it must still be
        // known as a price that held: 8 × 1.15 = 9.2.
        const change = async () => {
          await update('customers', { price_list_id: null }, buyer.id)
          await shop.owner.delete('price_lists', { id: `eq.${list}` })
        }
        return { lines: at(bread, 8), header: { customer_id: buyer.id }, change, least: 9.2 }
      },
    ],
    [
      'of an option',
      async () => {
        const tea = await newProduct(shop)
        const option = await newOption(shop, tea, { price_delta: 2 })
        const extra = { meta: { modifiers: [option] } }
        return {
          lines: at(tea, 12, extra),
          // Tea at 10 with the option at 2 makes 12 × 1.15 = 13.8. At the new 5 it would be 17.25.
          change: () => update('modifier_options', { price_delta: 5 }, option.option_id),
          least: 13.8,
        }
      },
    ],
    [
      'by the parts of a bundle, which say what leaves the shelf',
      async () => {
        const part = await newProduct(shop)
        const meta = { bundle_components: [{ product_id: part.id, qty: 1 }] }
        const kit = await newProduct(shop, { is_service: true, stock_qty: 0, attrs: meta })
        const more = { bundle_components: [{ product_id: part.id, qty: 2 }] }
        return {
          lines: at(kit, 10, { meta }),
          // Only the content changes, from one part to two, while the price stays at 10. The
          // queued sale still names one part and must pass without a warning.
          change: () => update('products', { attrs: more }, kit.id),
          least: 11.5,
        }
      },
    ],
    [
      'by its tax',
      async () => {
        const rate = await idOf('tax_rates', { name: 'قديمة', rate: 15 })
        const bread = await newProduct(shop, { tax_rate_id: rate })
        // At 20% the bread would cost 12; the old 15% gives 11.5, which is the lower of the two.
        return { lines: at(bread), change: () => update('tax_rates', { rate: 20 }, rate), least: 11.5 }
      },
    ],
  ])('since a queued sale was made is measured by the cheapest that held: %s', async (_case, made) => {
    const { lines, header = {}, change, least } = await made()
    // The time is taken after the fixtures exist and before `change` runs. The other way round,
    // the old terms would already be history when the sale was made.
    const late = { offline_synced: true, created_at: new Date().toISOString(), ...header }
    await change()
    expect((await sell(cashier, saleOf(lines, late))).warnings).toEqual([])
    // The same lines at almost nothing: below everything that held, so the warning has to name
    // `least`.
    const cheap = lines.map((line) => ({ ...line, product: { ...line.product, sell_price: 0.01 } }))
    const { warnings } = await sell(cashier, saleOf(cheap, late))
    // The space after the amount keeps 11.5 from matching a longer number such as 11.55.
    expect(warnings).toEqual([expect.stringContaining(`0.01 بدل ${least} `)])
  })

  it('for one customer says nothing about the sales of all others', async () => {
    const [bread, mine] = [await newProduct(shop), await newCustomer(shop)]
    const late = { offline_synced: true, created_at: new Date().toISOString() }
    // The price of 2 is added after the sale's moment, so it falls into the period that is
    // searched. It may excuse only the sale that names this customer.
    await shop.owner.insert('customer_prices', { customer_id: mine.id, product_id: bread.id, price: 2 })
    const cheap = (header: object) => sell(cashier, saleOf(at(bread, 2), { ...late, ...header }))
    expect((await cheap({})).warnings).toHaveLength(1)
    expect((await cheap({ customer_id: mine.id })).warnings).toEqual([])
  })

  it('before a queued sale was made counts like now', async () => {
    const bread = await newProduct(shop)
    await update('products', { sell_price: 12 }, bread.id)
    // Puts a clear gap between the change and the sale's time, so that the old price of 10 had
    // already ended: 12 × 1.15 = 13.8 is due.
    await passing(20)
    const late = { offline_synced: true, created_at: new Date().toISOString() }
    expect((await sell(cashier, saleOf(at(bread), late))).warnings).toEqual([
      expect.stringContaining('بدل 13.8'),
    ])
  })

  it('was never one without an option that its dish had not yet been offered with', async () => {
    const tea = await newProduct(shop)
    const late = { offline_synced: true, created_at: new Date().toISOString() }
    // The option is created after the time in `late`. That it didn't exist at that moment must not
    // make 10 a price that held for tea with it: (10 + 2) × 1.15 = 13.8.
    const extra = { meta: { modifiers: [await newOption(shop, tea, { price_delta: 2 })] } }
    expect((await sell(cashier, saleOf(at(tea, 10, extra), late))).warnings).toEqual([
      expect.stringContaining('بدل 13.8'),
    ])
  })

  it('is one that the customer, a list, a quantity, a pack or an option makes', async () => {
    // The sales here without an expectation are checks too: a refusal would reject and fail the
    // test.
    await sell(cashier, milkAt(6, { customer_id: saad }))
    await sell(cashier, milkAt(8, {}, {}, 10))
    const mona = await idOf('customers', { name: 'منى' })
    await expect(sell(cashier, milkAt(8.5, { customer_id: mona }))).rejects.toMatchObject(
      refused('price_changed'),
    )
    // A default list applies to a customer who has no list of their own: the 8.5 refused a moment
    // ago is now accepted for the same customer, but still not for a sale that names none.
    const list = await idOf('price_lists', { name: 'العامة', is_default: true })
    await shop.owner.insert('price_list_items', { price_list_id: list, product_id: milk.id, price: 8.5 })
    await sell(cashier, milkAt(8.5, { customer_id: mona }))
    await expect(sell(cashier, milkAt(8.5))).rejects.toMatchObject(refused('price_changed'))
    const option = await newOption(shop, milk, { price_delta: -1 })
    await sell(cashier, milkAt(9, {}, { meta: { modifiers: [option] } }))
  })

  it('is asked for when it becomes a customer’s own', async () => {
    const own = { customer_id: await idOf('customers', { name: 'ليلى' }), product_id: milk.id }
    await expect(cashier.insert('customer_prices', { ...own, price: 1 })).rejects.toMatchObject({
      code: 'approval_needed',
    })
    // 11 lies above the ordinary 10 and needs no approval. Lowering that same row to 1 does, so
    // the rule can't be passed by in two steps.
    const [row] = (await cashier.insert('customer_prices', { ...own, price: 11 })) as { id: string }[]
    const lowered = cashier.update('customer_prices', { price: 1 }, { id: `eq.${row?.id}` })
    await expect(lowered).rejects.toMatchObject({ code: 'approval_needed' })
  })
})

it('a sale from a queue that nobody has signed has the rights of nobody, whatever name it bears', async () => {
  const [owner] = (await shop.owner.select('staff', { filters: { role: 'eq.owner' } })) as {
    user_id: string
  }[]
  // Both sales claim the owner's `user_id`. Sent by the cashier, the price of 1 is warned about;
  // sent by the owner, it isn't. The sender's rights count, not the name in the sale.
  const cheap = () => milkAt(1, { offline_synced: true, user_id: owner?.user_id })
  expect((await sell(cashier, cheap())).warnings.join()).toContain('1.15 بدل 11.5')
  expect((await sell(shop.owner, cheap())).warnings).toEqual([])
})

describe('a discount', () => {
  // Takes 2 off a milk at its ordinary price, so the discount is the only thing that can be
  // objected to.
  const sellOff = (extra: object, header = {}) =>
    sell(cashier, saleOf([{ product: milk, quantity: 1, discount: 2, extra: { ...extra } }], header))

  it('of a quotation is given once, to whoever rings it up, and asked for when it is written', async () => {
    const items_json = [{ product_id: milk.id, quantity: 1, unit_price: 10, discount: 2 }]
    const quote = { quote_number: 'Q-1', items_json }
    const [quotation] = (await shop.owner.insert('quotations', quote)) as { id: string }[]
    const source = { source_document: { kind: 'quotation', id: quotation?.id } }
    // The same discount is sent three times: refused without a source, accepted with the
    // quotation, and refused again once that quotation has been used.
    await expect(sellOff({})).rejects.toMatchObject(refused('sale_refused'))
    await sellOff({}, source)
    // It may have been changed since the cart took it over.
    await expect(sellOff({}, source)).rejects.toThrow(/عرض السعر .* من جديد/)

    // This cashier may write quotations, so the refusal concerns the discount alone: the same line
    // with a discount of 0 is accepted.
    const clerk = await shop.as('cashier', { pos: true, quotations: true })
    await expect(clerk.insert('quotations', quote)).rejects.toMatchObject({ code: 'approval_needed' })
    await clerk.insert('quotations', { quote_number: 'Q-2', items_json: [{ ...items_json[0], discount: 0 }] })
  })

  it('of a parked cart is a price that was asked for too, once and for its customer', async () => {
    const held = { id: randomUUID(), invoice_number: `HOLD-${randomUUID()}`, status: 'held' }
    const held_items = [{ product_id: milk.id, quantity: 1, unit_price: 1 }]
    // Parking a cart at 1 instead of 10 is refused to the cashier, since the parked price would
    // later count as granted. The owner may do it.
    await expect(cashier.insert('sales', { ...held, held_items })).rejects.toMatchObject({ status: 403 })
    await shop.owner.insert('sales', { ...held, held_items })
    // Two tills at the same moment: it was asked for once.
    const called = () =>
      sell(cashier, milkAt(1, { held_id: held.id, source_document: { kind: 'held', id: held.id } }))
    // Each call builds a sale of its own for the same parked cart. Either may win, hence the
    // sorting: exactly one has to succeed.
    const both = await Promise.allSettled([called(), called()])
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])

    const theirs = { ...held, id: randomUUID(), invoice_number: `HOLD-${randomUUID()}` }
    const cart = {
      meta: { customer_id: saad },
      held_items: [{ product_id: milk.id, quantity: 1, unit_price: 6 }],
    }
    // The cashier may park this one, because 6 is the price that this customer has anyway.
    await cashier.insert('sales', { ...theirs, ...cart })
    const parked = { held_id: theirs.id, source_document: { kind: 'held', id: theirs.id } }
    // The parked price is bound to the customer in the cart's `meta`: without them the 6 is
    // refused, and the same parked cart then goes through once they are named.
    await expect(sell(cashier, milkAt(6, parked))).rejects.toMatchObject(refused('price_changed'))
    await sell(cashier, milkAt(6, { ...parked, customer_id: saad }))
  })
})
