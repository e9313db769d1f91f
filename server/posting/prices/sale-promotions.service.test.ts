/*
 * Sells through the harness to see which discounts claimed in the name of a promotion are
 * accepted, refused or booked with a warning, and how the promotions report adds them up. The
 * first group shares one store, and promotions that a test adds there stay for the later ones
 * unless switched off. Its first test therefore has to run before any other promotion is current,
 * as it expects the water's alone. The report is tested in a store of its own, because its sums
 * cover whatever was sold there.
 */
import { setTimeout as passing } from 'node:timers/promises'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { todayIso } from '#src/core/dates.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

let shop: TestStore
let cashier: ApiClient
/** At 10 each; 20 percent off the water, all day. */
let water: TestProduct
/**
 * Costs 10 as well, but starts without a promotion.
 */
let dates: TestProduct
let onWater: string

const idOf = async (table: string, row: Record<string, unknown>) =>
  ((await shop.owner.insert(table, row))[0] as { id: string }).id
const change = (id: string, patch: object) => shop.owner.update('promotions', patch, { id: `eq.${id}` })

beforeAll(async () => {
  shop = await newStore({ type: 'grocery' })
  cashier = await shop.as('cashier')
  water = await newProduct(shop)
  dates = await newProduct(shop)
  const scope = { apply_to: 'product', product_id: water.id }
  // 20 percent of 10 makes 2 the most that one piece may have off, so 2 passes below and 2.5
  // doesn't.
  onWater = await idOf('promotions', { name: 'عرض الماء', discount_value: 20, ...scope })
})

/** So much off one line in the name of a promotion. */
const off = (product: TestProduct, amount: number, rule_id = onWater, header = {}) => {
  // The claim equals the line's whole discount, which leaves nothing over that would count as
  // given by hand.
  const meta = { rule_discounts: [{ rule_id, amount, label: 'عرض الماء' }] }
  return saleOf([{ product, quantity: 1, discount: amount, extra: { meta } }], header)
}
const late = { offline_synced: true }

describe('a discount in the name of a promotion', () => {
  // Would give 2 off a sale of 10 if it still ran, so its end date alone decides the case.
  const expired = () => idOf('promotions', { name: 'عرض الأمس', discount_value: 20, end_date: '2020-01-01' })
  // The cases are functions because this table is built before `beforeAll` has made the store and
  // its products.
  it.each<[string, () => ReturnType<typeof off> | Promise<ReturnType<typeof off>>]>([
    ['that is for something else', () => off(dates, 2)],
    ['beyond what it gives', () => off(water, 2.5)],
    ['that has ended', async () => off(dates, 2, await expired())],
    ['that nobody has made', () => off(dates, 2, 'no promotion')],
  ])('%s is refused to everybody, and told of from the queue', async (_case, made) => {
    const sale = await made()
    for (const person of [cashier, shop.owner]) {
      // Turns the refusal into a value, so that several of its parts can be checked. A sale that
      // went through would fail the match, having no such code.
      const error = await sell(person, sale).catch((failure) => failure)
      expect(error).toMatchObject({ code: 'price_changed', status: 400, details: { lines: [] } })
      // Arrays have to match in length too: the promotion that has ended must not be listed as
      // running.
      expect(error.details.promotions).toMatchObject({ running: [{ id: onWater }], stacking: 'all' })
    }
    const queued = { ...sale, p_sale: { ...sale.p_sale, ...late } }
    // From the queue the same claim is booked, with exactly one warning.
    expect((await sell(cashier, queued)).warnings).toEqual([expect.stringContaining('تمنحه العروض')])
  })

  it('is given as far as it goes, whatever day the sale is booked on', async () => {
    await sell(cashier, off(water, 2))
    // Claiming less than the 2 on offer is fine, since only the lesser of claim and gift counts.
    await sell(cashier, off(water, 1))
    const yesterday = new Date(Date.now() - 86_400_000).toISOString()
    // Starts today while the sale is dated yesterday: the booking date must not rule the promotion
    // out. 5 percent of 10 is the 0.5 claimed.
    const today = { name: 'عرض اليوم', discount_value: 5, start_date: todayIso(), apply_to: 'product' }
    const id = await idOf('promotions', { ...today, product_id: dates.id })
    await sell(cashier, off(dates, 0.5, id, { created_at: yesterday }))
  })

  it('of the whole invoice may meet another by hand, which is still asked for', async () => {
    // Six dates at 10 make 60, which is over the minimum of 50, and 10 percent of that is 6.
    const id = await idOf('promotions', { name: 'عرض الكل', discount_value: 10, min_amount: 50 })
    const meta = { rule_discounts: [{ rule_id: id, amount: 6 }] }
    const goods = [{ product: dates, quantity: 6 }]
    await sell(cashier, saleOf(goods, { discount: 6, meta }))
    // Of these 8 the promotion explains 6; the other 2 are by hand, which the cashier may not give
    // and the owner may. The promotion on dates from the test before is not claimed here, so it
    // can't excuse them.
    const more = saleOf(goods, { discount: 8, meta })
    await expect(sell(cashier, more)).rejects.toMatchObject({ code: 'sale_refused' })
    await sell(shop.owner, more)
    // The store is shared, so this one must not run on into the next tests.
    await change(id, { is_active: false })
  })

  it('is believed of a sale that waited while the promotion changed, and not of one made later', async () => {
    const scope = { apply_to: 'product', product_id: dates.id }
    const id = await idOf('promotions', { name: 'عرض التمر', discount_value: 50, ...scope })
    const then = new Date().toISOString()
    // The pauses put `then` clearly before the change and the second sale clearly after it.
    await passing(20)
    await change(id, { discount_value: 10 })
    await passing(20)
    // Both sales claim 5, which is half of 10, and differ only in when they say they were made.
    const queued = (created_at: string) => sell(cashier, off(dates, 5, id, { ...late, created_at }))
    expect((await queued(then)).warnings).toEqual([])
    // By now the promotion gives 1, so the 5 is no longer covered.
    expect((await queued(new Date().toISOString())).warnings).toHaveLength(1)
  })

  it('is none where the store has no promotions', async () => {
    // With the feature off no promotion counts as running, though the water's row is still there
    // and active.
    await shop.owner.rpc('console_set_features', { p: { promotions: false } })
    const error = await sell(cashier, off(water, 2)).catch((failure) => failure)
    expect(error.details).toMatchObject({ rules: [onWater], promotions: { running: [] } })
    // Gives the shared store its promotions back.
    await shop.owner.rpc('console_set_features', { p: { promotions: true } })
  })
})

it('the report counts what promotions gave, less what came back or was voided', async () => {
  const store = await newStore({ type: 'grocery' })
  const [one, other] = [await newProduct(store), await newProduct(store)]
  const rows = (await store.owner.insert('promotions', [
    { name: 'نسبة', discount_value: 10 },
    { name: 'صنف', discount_value: 20, apply_to: 'product', product_id: one.id },
  ])) as { id: string }[]
  // Relies on the rows coming back in the order they were inserted.
  const [all, single] = rows.map(({ id }) => id)
  // 4 and 2 pieces at 10: 8 off the first line, and 6 off everything.
  const sale = () => {
    const meta = { rule_discounts: [{ rule_id: single, amount: 8, label: 'صنف' }] }
    const lines = [
      { product: one, quantity: 4, discount: 8, extra: { meta } },
      { product: other, quantity: 2 },
    ]
    // 10 percent of the full 60, not of the 52 that the first line's discount leaves.
    const invoice = { rule_discounts: [{ rule_id: all, amount: 6, label: 'نسبة' }] }
    return saleOf(lines, { discount: 6, meta: invoice })
  }
  const report = async () => {
    const { rules, ...sums } = (await store.owner.rpc('report_promotions', {})) as {
      rules: Record<string, unknown>[]
    }
    const figures = rules.map((row) => [row.name, row.applications, row.qty, row.discount, row.revenue])
    return { figures, sums }
  }
  const [kept, voided] = [sale(), sale()]
  await sell(store.owner, kept)
  await sell(store.owner, voided)
  // Has no promotion, so it must not show up in any of the figures.
  await sell(store.owner, saleOf([{ product: other, quantity: 1 }]))
  // Each sale brings 60 less 8 and 6, so 46; the two make 92, and 105.8 is 15 percent above that.
  expect(await report()).toEqual({
    figures: [
      ['صنف', 2, 8, 16, 105.8],
      ['نسبة', 2, 12, 12, 105.8],
    ],
    sums: { total_discount: 28, sales_with_promotions: 2, active_promotions: 2 },
  })
  await store.owner.rpc('void_sale', { p_sale_id: voided.p_sale.id, p_reason: 'خطأ' })
  // Half of the first line: 2 of its pieces, their discount, and what they brought.
  const half = { sale_item_id: kept.p_items[0]?.id, product_id: one.id, quantity: 2 }
  await store.owner.rpc('post_refund', { p_refund: { sale_id: kept.p_sale.id }, p_items: [half] })
  const left = await report()
  // The void takes one whole sale away, and the refund 2 pieces of the other: 6 less 2 under the
  // first promotion, 4 less 2 under the second.
  expect(left.figures.map((row) => row.slice(0, 3))).toEqual([
    ['نسبة', 1, 4],
    ['صنف', 1, 2],
  ])
  expect(left.sums).toMatchObject({ sales_with_promotions: 1 })
  // Half of the line's 8 remains.
  expect(left.figures[1]?.[3]).toBe(4)
  const rest = [{ ...half }, { sale_item_id: kept.p_items[1]?.id, product_id: other.id, quantity: 2 }]
  await store.owner.rpc('post_refund', { p_refund: { sale_id: kept.p_sale.id }, p_items: rest })
  // Once everything is back, the promotions drop out of the rows instead of standing there with
  // zeros, yet both still count as active.
  expect(await report()).toEqual({
    figures: [],
    sums: { total_discount: 0, sales_with_promotions: 0, active_promotions: 2 },
  })
})
