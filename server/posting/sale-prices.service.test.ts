import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let cashier: ApiClient
let milk: TestProduct

beforeAll(async () => {
  shop = await newStore()
  cashier = await shop.as('cashier')
  milk = await newProduct(shop, {
    wholesale_price: 9,
    price_tiers: [{ qty: 10, price: 8 }],
    // 7.1429 a piece, which four decimals cannot hold.
    units_json: [{ name: 'كرتون', factor: 7, price: 50 }],
  })
})

const at = (price: number, header = {}, extra = {}) =>
  saleOf([{ product: { ...milk, sell_price: price }, quantity: 1, extra }], header)
const refused = (code: string) => ({ code, status: 400 })

describe('a price below what the product costs anybody', () => {
  it('is refused to whoever may give no discount, with today’s price for the till', async () => {
    await expect(sell(cashier, at(7))).rejects.toMatchObject({
      ...refused('price_changed'),
      message: expect.stringContaining(`${milk.name} 10.00`),
      details: [{ product_id: milk.id, price: 10, price_tiers: [{ qty: 10, price: 8 }] }],
    })
    expect((await sell(cashier, at(7, { offline_synced: true }))).warnings).toHaveLength(1)
    await expect(sell(await shop.as('manager'), at(7))).resolves.toMatchObject({ warnings: [] })
  })

  it('is refused by the pack too, when that has become dearer', async () => {
    const pills = await newProduct(shop, { units_json: [{ name: 'علبة', factor: 5, price: 45 }] })
    const sale = saleOf([
      { product: { ...pills, sell_price: 8 }, quantity: 5, extra: { meta: { pack: 'علبة × 5' } } },
    ])
    await expect(sell(cashier, sale)).rejects.toMatchObject({
      message: expect.stringContaining(`${pills.name} 9.00`),
      details: [{ product_id: pills.id, price: 10, units_json: [{ factor: 5, price: 45 }] }],
    })
  })

  it('is one that a list, a customer, a pack or an option makes', async () => {
    await sell(cashier, at(7.1428))
    const [dear, cheap] = [6, 5]
    await expect(sell(cashier, at(dear))).rejects.toMatchObject(refused('price_changed'))
    const [saad] = (await shop.owner.insert('customers', { name: 'سعد' })) as { id: string }[]
    await shop.owner.insert('customer_prices', { customer_id: saad?.id, product_id: milk.id, price: dear })
    await sell(cashier, at(dear))
    await expect(sell(cashier, at(cheap))).rejects.toMatchObject(refused('price_changed'))
    const [group] = (await shop.owner.insert('modifier_groups', { name: 'بدون' })) as { id: string }[]
    const [option] = (await shop.owner.insert('modifier_options', {
      group_id: group?.id,
      name: 'بدون غطاء',
      price_delta: -1,
    })) as { id: string }[]
    await sell(cashier, at(cheap, {}, { meta: { modifiers: [{ option_id: option?.id }] } }))
  })

  it('is asked for when it becomes a customer’s own', async () => {
    const [mona] = (await cashier.insert('customers', { name: 'منى' })) as { id: string }[]
    const own = { customer_id: mona?.id, product_id: milk.id }
    await expect(cashier.insert('customer_prices', { ...own, price: 1 })).rejects.toMatchObject({
      code: 'approval_needed',
    })
    const [row] = (await cashier.insert('customer_prices', { ...own, price: 9 })) as { id: string }[]
    const lowered = cashier.update('customer_prices', { price: 1 }, { id: `eq.${row?.id}` })
    await expect(lowered).rejects.toMatchObject({ code: 'approval_needed' })
  })
})

describe('a discount', () => {
  const off = (rule_id: string) => ({ meta: { rule_discounts: [{ rule_id, amount: 2 }] } })
  const sellOff = (extra: object, header = {}) =>
    sell(cashier, saleOf([{ product: milk, quantity: 1, discount: 2, extra: { ...extra } }], header))

  it('of a promotion counts while it runs', async () => {
    const day = (offset: number) => new Date(Date.now() + offset * 86_400_000).toISOString().slice(0, 10)
    const [running, over] = (await shop.owner.insert('promotions', [
      { name: 'عرض', discount_value: 20, start_date: day(-2), end_date: day(2) },
      { name: 'انتهى', discount_value: 20, start_date: '', end_date: day(-3) },
    ])) as { id: string }[]
    await sellOff(off(String(running?.id)))
    await expect(sellOff(off(String(over?.id)))).rejects.toMatchObject(refused('sale_refused'))
    await expect(sellOff(off('promo'))).rejects.toMatchObject(refused('sale_refused'))
  })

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

  it('of a table’s order or a parked cart is a price that was asked for too', async () => {
    const { order_id: id } = (await cashier.rpc('order_open', { p_order: {} })) as { order_id: string }
    const dish = { id: randomUUID(), product_id: milk.id, product_name: milk.name }
    const change = (who: typeof cashier, p_changes: object) =>
      who.rpc('order_change', { p_order_id: id, p_changes })
    const refusal = { code: 'approval_needed' }
    await expect(change(cashier, { add: [{ ...dish, unit_price: 1 }] })).rejects.toMatchObject(refusal)
    await change(shop.owner, { add: [{ ...dish, unit_price: 1 }] })
    await expect(change(cashier, { change: [{ id: dish.id, by: 50 }] })).rejects.toMatchObject(refusal)
    await change(cashier, { add: [{ ...dish, id: randomUUID(), unit_price: 10 }] })
    await sell(cashier, at(1, { source_document: { kind: 'order', id } }))

    const held = { id: randomUUID(), invoice_number: `HOLD-${randomUUID()}`, status: 'held' }
    const held_items = [{ product_id: milk.id, quantity: 1, unit_price: 1 }]
    await expect(cashier.insert('sales', { ...held, held_items })).rejects.toMatchObject({ status: 403 })
    await shop.owner.insert('sales', { ...held, held_items })
    await sell(cashier, at(1, { held_id: held.id, source_document: { kind: 'held', id: held.id } }))
  })
})
