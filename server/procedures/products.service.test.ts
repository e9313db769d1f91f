/*
 * Tries the price revaluation and the report of variant sales on one store that all the tests
 * share. Products and sales come from the till harness, then the procedures are called as the
 * owner, or as a warehouse user where a refusal is wanted. Sales stay in the store, so order
 * matters: the full lists by size, colour, season and brand hold only while no earlier test has
 * sold such goods. The last test picks out its own random brand instead of comparing the whole
 * report.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore()
})

const read = async (id: string) => (await shop.owner.select('products', { filters: { id: `eq.${id}` } }))[0]

describe('new prices', () => {
  it('hold for one category, for packs and tiers too, and for the cost when asked', async () => {
    const [category] = (await shop.owner.insert('categories', { name: 'حلويات' })) as { id: string }[]
    const units_json = [{ name: 'كرتون', factor: 12, price: 100 }]
    const sweet = await newProduct(shop, {
      category_id: category?.id,
      sell_price: 10,
      cost_price: 6,
      units_json,
    })
    const free = await newProduct(shop, { category_id: category?.id, sell_price: 0 })
    const other = await newProduct(shop, { sell_price: 10 })
    // 12.5 percent is a factor of 1.125: 10 becomes 11.25, the cost 6 becomes 6.75 and the carton
    // 100 becomes 112.5. A step of 0 leaves these figures unrounded.
    const change = { p_mode: 'percent' as const, p_value: 12.5, p_round_to: 0, p_include_cost: true }
    // Two products are in the category but one is counted: a price of 0 stays 0 and is no update.
    expect(
      await shop.owner.rpc('bulk_revalue_product_prices', { ...change, p_category_id: category?.id }),
    ).toEqual({ updated_count: 1 })
    expect(await read(sweet.id)).toMatchObject({
      sell_price: 11.25,
      cost_price: 6.75,
      wholesale_price: null,
      units_json: [{ name: 'كرتون', factor: 12, price: 112.5 }],
    })
    expect([await read(free.id), await read(other.id)]).toMatchObject([{ sell_price: 0 }, { sell_price: 10 }])
  })

  it.each([
    ['a fall of more than nine tenths', { p_mode: 'percent', p_value: -95 }, 400],
    ['a factor of nothing', { p_mode: 'multiplier', p_value: 0 }, 400],
  ] as const)('refuse %s', async (_case, change, status) => {
    await expect(shop.owner.rpc('bulk_revalue_product_prices', change)).rejects.toMatchObject({ status })
  })

  it('are for managers', async () => {
    const warehouse = await shop.as('warehouse')
    // The change itself is within range, so the 403 comes from the caller's role.
    const change = { p_mode: 'percent', p_value: 1 } as const
    await expect(warehouse.rpc('bulk_revalue_product_prices', change)).rejects.toMatchObject({ status: 403 })
  })
})

it('sales are summed up by size, colour, both, season and brand', async () => {
  const variant = (color: string, size: string) =>
    newProduct(shop, { color, size, attrs: { season: 'شتاء', brand: color === 'أحمر' ? 'نخلة' : '' } })
  const [red, redLarge, blue] = await Promise.all([
    variant('أحمر', 'M'),
    variant('أحمر', 'L'),
    variant('أزرق', 'M'),
  ])
  await sell(
    shop.owner,
    saleOf([
      { product: red, quantity: 1 },
      { product: redLarge, quantity: 2, discount: 5 },
    ]),
  )
  await sell(shop.owner, saleOf([{ product: blue, quantity: 4 }]))
  const by = async (p_group: 'size' | 'color' | 'color_size' | 'season' | 'brand') =>
    ((await shop.owner.rpc('report_variant_sales', { p_group })) as { label: string; qty: number }[]).map(
      ({ label, qty }) => [label, qty],
    )
  // Red brought 10 + (2 × 10 − 5) = 25. Its two lines lie in one sale, so they make one invoice.
  // The larger total comes first.
  expect(await shop.owner.rpc('report_variant_sales', { p_group: 'color' })).toEqual([
    { key: 'أزرق', label: 'أزرق', invoices: 1, qty: 4, total: 40, discount: 0 },
    { key: 'أحمر', label: 'أحمر', invoices: 1, qty: 3, total: 25, discount: 5 },
  ])
  expect(await by('size')).toEqual([
    ['M', 5],
    ['L', 2],
  ])
  expect(await by('color_size')).toEqual([
    ['أزرق / M', 4],
    ['أحمر / L', 2],
    ['أحمر / M', 1],
  ])
  expect(await by('season')).toEqual([['شتاء', 7]])
  // The blue product drops out of this list, which leaves 1 + 2 red pieces.
  expect(await by('brand')).toEqual([['نخلة', 3]])
})

it('sales of variants add up to what the goods brought, also after a discount of the whole invoice and a void', async () => {
  const brand = randomUUID()
  const product = await newProduct(shop, { attrs: { brand }, sell_price: 33.33 })
  // The line comes to 3 × 33.33 − 3 = 96.99 and the invoice to 86.99 after its own discount. The
  // report must show both discounts together, 3 + 10 = 13.
  await sell(shop.owner, saleOf([{ product, quantity: 3, discount: 3 }], { discount: 10 }))
  const voided = await sell(shop.owner, saleOf([{ product, quantity: 1 }]))
  await shop.owner.rpc('void_sale', { p_sale_id: voided.id, p_reason: 'خطأ' })
  const rows = (await shop.owner.rpc('report_variant_sales', { p_group: 'brand' })) as { key: string }[]
  // The voided sale is counted once with each sign: 3 + 1 − 1 pieces, 2 − 1 invoices.
  expect(rows.find(({ key }) => key === brand)).toMatchObject({ invoices: 1, qty: 3, discount: 13 })
  const products = await shop.owner.rpc('report_top_products', { p_limit: 100 })
  const row = (products as { product_id: string; amt: number }[]).find((p) => p.product_id === product.id)
  expect(rows.find(({ key }) => key === brand)).toMatchObject({ total: row?.amt })
})
