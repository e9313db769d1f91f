import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { activityLogApi } from '#src/domain/activity/activity-log.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let cashier: ApiClient
/** Of an ordinary product at 10, with prices of its own for ten pieces, a pack and one customer. */
let milk: TestProduct
let breakfast: TestProduct
let saad: string

const idOf = async (table: string, row: Record<string, unknown>) =>
  ((await shop.owner.insert(table, row))[0] as { id: string }).id

beforeAll(async () => {
  shop = await newStore()
  await shop.owner.rpc('console_set_features', { p: { wholesale: false, tiered_pricing: true } })
  cashier = await shop.as('cashier')
  milk = await newProduct(shop, {
    stock_qty: 2000,
    wholesale_price: 9,
    price_tiers: [{ qty: 10, price: 8 }],
    units_json: [{ name: 'كرتون', factor: 7, price: 50 }],
  })
  const bundle_components = [{ product_id: milk.id, qty: 1 }]
  breakfast = await newProduct(shop, { is_service: true, stock_qty: 0, attrs: { bundle_components } })
  saad = await idOf('customers', { name: 'سعد' })
  await shop.owner.insert('customer_prices', { customer_id: saad, product_id: milk.id, price: 6 })
})

const at = (price: number, header = {}, extra = {}, quantity = 1) =>
  saleOf([{ product: { ...milk, sell_price: price }, quantity, extra }], header)
const refused = (code: string) => ({ code, status: 400 })
const late = { offline_synced: true }

/** What the activity log says to somebody who looks for discounts. */
const underpriced = async () => (await activityLogApi.search(shop.owner, { search: 'خصم' })).rows[0]?.details

describe('a sale that costs less than it should', () => {
  const bundled = (product_id: string, qty: number) => ({ bundle_components: [{ product_id, qty }] })
  const untaxed = { tax_rate: 0, tax_amount: 0 }
  type Sale = ReturnType<typeof saleOf>
  type Case = [string, () => Sale | Promise<Sale>, string, object]
  it.each<Case>([
    ['a price below the product’s', () => at(7), '8.05 بدل 11.5', { price: { unit: 10, start: 10 } }],
    ['a price that another customer has', () => at(6), '6.9 بدل 11.5', { price: { unit: 10 } }],
    ['the price of ten for one', () => at(8), '9.2 بدل 11.5', { price: { unit: 10 } }],
    [
      'the price of a pack for a single piece',
      () => at(7.1429, {}, { meta: { pack: 'كرتون × 7' } }),
      '8.21 بدل 11.5',
      { price: { unit: 10 } },
    ],
    [
      'a wholesale price where nobody sells wholesale',
      () => at(9, { sale_channel: 'wholesale' }),
      '10.35 بدل 11.5',
      { price: { unit: 10 } },
    ],
    [
      'tax that nobody charged',
      () => {
        const { p_sale, p_items } = at(10)
        const items = p_items.map((item) => ({ ...item, ...untaxed }))
        return { p_sale: { ...p_sale, tax: 0, total: 10, paid: 10 }, p_items: items }
      },
      '10 بدل 11.5',
      { tax: { tax_rate_id: null, rate: 15 } },
    ],
    [
      'a bottle that consists of three bags of rice',
      async () => at(10, {}, { meta: bundled((await newProduct(shop)).id, 3) }),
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
        const option = await newOption(shop, milk, { price_delta: 3 })
        return at(11, {}, { meta: { modifiers: [{ ...option, price_delta: 1 }], modifiers_base: 10 } })
      },
      '12.65 بدل 14.95',
      { options: [{ price_delta: 3 }] },
    ],
    [
      'an option that only another dish has',
      async () => {
        const option = await newOption(shop, breakfast, { price_delta: -4 })
        return at(6, {}, { meta: { modifiers: [option], modifiers_base: 10 } })
      },
      '6.9 بدل 11.5',
      { options: [] },
    ],
  ])('is refused online and told of from the queue: %s', async (_case, made, told, off) => {
    const sale = await made()
    const error = await sell(cashier, sale).catch((failure) => failure)
    expect(error).toMatchObject({ ...refused('price_changed'), details: { rules: [] } })
    const [line, another] = error.details.lines
    expect(another).toBeUndefined()
    expect(Object.keys(line)).toEqual(['position', 'product_id', ...Object.keys(off)])
    expect(line).toMatchObject(off)
    const queued = { ...sale, p_sale: { ...sale.p_sale, ...late } }
    expect((await sell(cashier, queued)).warnings).toEqual([expect.stringContaining(told)])
    expect(await underpriced()).toContain(told)
  })

  it('is allowed a price by a right, but no other tax', async () => {
    const manager = await shop.as('manager')
    await expect(sell(manager, at(7))).resolves.toMatchObject({ warnings: [] })
    const { p_sale, p_items } = at(7)
    const untaxedSale = { ...p_sale, tax: 0, total: 7, paid: 7 }
    const sale = { p_sale: untaxedSale, p_items: p_items.map((item) => ({ ...item, ...untaxed })) }
    const error = await sell(manager, sale).catch((failure) => failure)
    expect(Object.keys(error.details.lines[0])).toEqual(['position', 'product_id', 'tax'])
  })

  it('is none within one coin a sale, measured with exact prices', async () => {
    const cartons = at(7.1429, {}, { meta: { pack: 'كرتون × 7' }, total: 5000, tax_amount: 750 }, 700)
    const header = { ...cartons.p_sale, subtotal: 5000, tax: 750, total: 5750, paid: 5750 }
    await sell(cashier, { p_sale: header, p_items: cartons.p_items })
    const lines = (count: number) =>
      saleOf(Array.from({ length: count }, () => ({ product: { ...milk, sell_price: 9.995 }, quantity: 1 })))
    await sell(cashier, lines(1))
    await expect(sell(cashier, lines(9))).rejects.toMatchObject(refused('price_changed'))
  })
})

describe('a price that has changed', () => {
  it('since a queued sale was made says nothing about that sale', async () => {
    const bread = await newProduct(shop)
    const then = new Date().toISOString()
    const sale = (created_at: string) => saleOf([{ product: bread, quantity: 1 }], { ...late, created_at })
    await shop.owner.update('products', { sell_price: 12 }, { id: `eq.${bread.id}` })
    expect((await sell(cashier, sale(then))).warnings).toEqual([])
    const now = new Date(Date.now() + 50).toISOString()
    await new Promise((done) => setTimeout(done, 60))
    expect((await sell(cashier, sale(now))).warnings).toEqual([expect.stringContaining('بدل 13.8')])
  })

  it('is one that the customer, a list, a quantity, a pack or an option makes', async () => {
    await sell(cashier, at(6, { customer_id: saad }))
    await sell(cashier, at(8, {}, {}, 10))
    const mona = await idOf('customers', { name: 'منى' })
    await expect(sell(cashier, at(8.5, { customer_id: mona }))).rejects.toMatchObject(
      refused('price_changed'),
    )
    const list = await idOf('price_lists', { name: 'العامة', is_default: true })
    await shop.owner.insert('price_list_items', { price_list_id: list, product_id: milk.id, price: 8.5 })
    await sell(cashier, at(8.5, { customer_id: mona }))
    await expect(sell(cashier, at(8.5))).rejects.toMatchObject(refused('price_changed'))
    const option = await newOption(shop, milk, { price_delta: -1 })
    await sell(cashier, at(9, {}, { meta: { modifiers: [option] } }))
  })

  it('is asked for when it becomes a customer’s own', async () => {
    const own = { customer_id: await idOf('customers', { name: 'ليلى' }), product_id: milk.id }
    await expect(cashier.insert('customer_prices', { ...own, price: 1 })).rejects.toMatchObject({
      code: 'approval_needed',
    })
    const [row] = (await cashier.insert('customer_prices', { ...own, price: 11 })) as { id: string }[]
    const lowered = cashier.update('customer_prices', { price: 1 }, { id: `eq.${row?.id}` })
    await expect(lowered).rejects.toMatchObject({ code: 'approval_needed' })
  })
})

describe('a discount', () => {
  const sellOff = (extra: object, header = {}) =>
    sell(cashier, saleOf([{ product: milk, quantity: 1, discount: 2, extra: { ...extra } }], header))

  it('of a quotation is given once, to whoever rings it up, and asked for when it is written', async () => {
    const items_json = [{ product_id: milk.id, quantity: 1, unit_price: 10, discount: 2 }]
    const quote = { quote_number: 'Q-1', items_json }
    const [quotation] = (await shop.owner.insert('quotations', quote)) as { id: string }[]
    const source = { source_document: { kind: 'quotation', id: quotation?.id } }
    await expect(sellOff({})).rejects.toMatchObject(refused('sale_refused'))
    await sellOff({}, source)
    await expect(sellOff({}, source)).rejects.toMatchObject(refused('sale_refused'))

    const clerk = await shop.as('cashier', { pos: true, quotations: true })
    await expect(clerk.insert('quotations', quote)).rejects.toMatchObject({ code: 'approval_needed' })
    await clerk.insert('quotations', { quote_number: 'Q-2', items_json: [{ ...items_json[0], discount: 0 }] })
  })

  it('of a parked cart is a price that was asked for too, once and for its customer', async () => {
    const held = { id: randomUUID(), invoice_number: `HOLD-${randomUUID()}`, status: 'held' }
    const held_items = [{ product_id: milk.id, quantity: 1, unit_price: 1 }]
    await expect(cashier.insert('sales', { ...held, held_items })).rejects.toMatchObject({ status: 403 })
    await shop.owner.insert('sales', { ...held, held_items })
    // Two tills at the same moment: it was asked for once.
    const called = () =>
      sell(cashier, at(1, { held_id: held.id, source_document: { kind: 'held', id: held.id } }))
    const both = await Promise.allSettled([called(), called()])
    expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])

    const theirs = { ...held, id: randomUUID(), invoice_number: `HOLD-${randomUUID()}` }
    const cart = {
      meta: { customer_id: saad },
      held_items: [{ product_id: milk.id, quantity: 1, unit_price: 6 }],
    }
    await cashier.insert('sales', { ...theirs, ...cart })
    const parked = { held_id: theirs.id, source_document: { kind: 'held', id: theirs.id } }
    await expect(sell(cashier, at(6, parked))).rejects.toMatchObject(refused('price_changed'))
    await sell(cashier, at(6, { ...parked, customer_id: saad }))
  })
})
