/*
 * Runs sales, refunds and production batches through the shop owner's procedure calls against one
 * test store, then compares the stock levels, ledger sums and warnings they leave behind. Every
 * test shares that store, and each describe block sets its own flour and butter once, so a test
 * starts from the quantities the one before it left and the order of the tests matters. Small
 * helpers write recipes, save batches, read stock in the order asked for and measure what the
 * ledger took since they were last called. The later tests turn to rejected writes and to edits
 * built on an outdated view.
 */
import { randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it } from 'vitest'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import { changedMeanwhile } from '#src/core/changed-fields.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore, type TestStore } from '#tests/harness/store.ts'
import { newCustomer, newOption, newProduct, saleOf, sell, type TestProduct } from '#tests/harness/till.ts'

/**
 * Assigned in the hooks, not here: flour and butter are replaced by each describe block's own
 * hook, and the tests after the last block go on using the pair that block made.
 */
let shop: TestStore
let flour: TestProduct
let butter: TestProduct

beforeAll(async () => {
  shop = await newStore({ type: 'bakery' })
})

/**
 * Sends the complete list of parts, so calling it with no parts stores an empty recipe. It passes
 * no p_seen and therefore overwrites without the comparison that the test of simultaneous edits
 * relies on.
 */
const write = (dish: TestProduct, ...parts: [TestProduct, number][]) =>
  shop.owner.rpc('save_recipe', {
    p_product_id: dish.id,
    p_components: parts.map(([part, qty]) => ({ component_product_id: part.id, qty })),
  })

const read = async (products: readonly TestProduct[]) => {
  const rows = (await shop.owner.select('products', {
    filters: { id: `in.(${products.map(({ id }) => id).join(',')})` },
  })) as { id: string; stock_qty: number; cost_price: number }[]
  // The rows are put back into the order of the arguments, because an "in" filter promises none
  // and the expectations compare by position. A product that isn't found gives undefined, which
  // then fails the comparison.
  return products.map(({ id }) => rows.find((row) => row.id === id))
}
const stock = async (...products: TestProduct[]) => (await read(products)).map((row) => row?.stock_qty)

/** What the accounts of stock, sold goods and losses have taken since the last call. */
async function sinceLast() {
  const rows = (await shop.owner.select('journal_entry_lines', {
    filters: { account_code: 'in.(1104,5101,5206)' },
  })) as { account_code: string; debit: number; credit: number }[]
  // Debit less credit, so a positive figure means more stock, or more cost and loss. The order of
  // the codes here is the order of the three numbers in every expectation.
  const sums = ['1104', '5101', '5206'].map((code) =>
    rows.reduce((sum, row) => sum + (row.account_code === code ? row.debit - row.credit : 0), 0),
  )
  // The difference is rounded to two decimals because adding fractions leaves tiny remainders that
  // an exact comparison would trip over. The unrounded sums are what is kept for the next call.
  const change = sums.map((sum, index) => Math.round((sum - (last[index] ?? 0)) * 100) / 100)
  last = sums
  return change
}
/**
 * Shared by all tests of the file. A test that checks ledger changes first calls sinceLast and
 * drops the result, otherwise it would also count what earlier tests and the opening stock have
 * booked.
 */
let last: number[] = []

type Batch = ProcedureArgs['save_production_batch']['p_batch']
/**
 * One call both creates and changes: the same id sent again alters the batch, and fields that are
 * left out keep their values, which is why later steps send only a status or a quantity.
 */
const batch = (id: string, fields: Batch) =>
  shop.owner.rpc('save_production_batch', { p_id: id, p_batch: fields }) as Promise<{
    cost: number
    warnings: string[]
  }>

describe('what is sold leaves stock once', () => {
  beforeAll(async () => {
    flour = await newProduct(shop, { name: 'دقيق', cost_price: 4 })
    butter = await newProduct(shop, { name: 'زبدة', cost_price: 30, stock_qty: 1 })
  })

  it('pieces from the shelf first, then the ingredients, also in a kit and as an option', async () => {
    const dough = await newProduct(shop, { name: 'عجين', stock_qty: 1 })
    const bun = await newProduct(shop, { name: 'كعكة', stock_qty: 3 })
    const tea = await newProduct(shop, { stock_qty: 10 })
    await write(dough, [flour, 0.5])
    await write(bun, [dough, 0.25], [butter, 0.1])
    const bundle_components = [
      { product_id: bun.id, qty: 2 },
      { product_id: tea.id, qty: 1 },
    ]
    // The kit is a service with no stock of its own, so selling it can only move its components.
    // The sale line carries the same component list in its meta.
    const box = await newProduct(shop, { is_service: true, stock_qty: 0, attrs: { bundle_components } })
    const modifiers = [await newOption(shop, tea, { component_product_id: bun.id, component_qty: 1 })]

    // Four in two boxes, six by themselves, one beside a tea: three are there, eight are baked.
    const sale = saleOf([
      { product: box, quantity: 2, extra: { meta: { bundle_components } } },
      { product: bun, quantity: 6 },
      { product: tea, quantity: 1, extra: { meta: { modifiers } } },
    ])
    // Eleven buns are wanted: 2 × 2 in boxes, 6 alone and 1 as an option. Eight baked ones take 8
    // × 0.1 = 0.8 butter, and the missing dough is itself made from 0.5 flour. Tea loses two in
    // the boxes and one alone, 10 to 7.
    const { warnings } = await sell(shop.owner, sale)
    // Eight buns take two doughs; one is there.
    expect(await stock(bun, dough, flour, butter, tea)).toEqual([0, 0, 99.5, 0.2, 7])
    expect(warnings).toEqual([])

    // Two boxes hold four buns and two teas. Only three buns return to the shelf, as that is how
    // many were taken from it; the fourth was baked for the sale, and its ingredients stay used.
    const back = { p_refund: { sale_id: sale.p_sale.id }, p_items: [{ product_id: box.id, quantity: 2 }] }
    await shop.owner.rpc('post_refund', back)
    expect(await stock(bun, dough, flour, butter, tea)).toEqual([3, 0, 99.5, 0.2, 9])

    // Three come from the shelf and six are baked, which needs 0.6 butter where 0.2 is left. The
    // sale still goes through, with the resulting -0.4 reported as a warning.
    const more = saleOf([{ product: bun, quantity: 9 }])
    const second = await sell(shop.owner, more)
    expect(second.warnings).toEqual([expect.stringMatching(/زبدة.*-0\.4/)])
    // Unlike the refund above, voiding also gives back the ingredients, so every level returns to
    // what it was before this sale.
    await shop.owner.rpc('void_sale', { p_sale_id: more.p_sale.id, p_reason: null })
    expect(await stock(bun, dough, flour, butter)).toEqual([3, 0, 99.5, 0.2])
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('a refund of some pieces brings back those that were on the shelf', async () => {
    const roll = await newProduct(shop, { stock_qty: 2 })
    await write(roll, [flour, 1])
    const sale = saleOf([{ product: roll, quantity: 5 }])
    await sell(shop.owner, sale)
    const refund = (quantity: number) =>
      shop.owner.rpc('post_refund', {
        p_refund: { sale_id: sale.p_sale.id },
        p_items: [{ product_id: roll.id, quantity }],
      })
    // Two of the five rolls came from the shelf and three were baked from 3 flour. The first
    // refund restores a shelf piece, the second of four restores just the one remaining. Flour
    // stays at 96.5, which is the 99.5 left by the previous test less 3.
    await refund(1)
    expect(await stock(roll)).toEqual([1])
    await refund(4)
    expect(await stock(roll, flour)).toEqual([2, 96.5])
  })
})

it('an empty shelf keeps nobody from a cake that was ordered', async () => {
  const cake = await newProduct(shop, { name: 'تورتة', stock_qty: 0 })
  const id = randomUUID()
  const { id: customer_id } = await newCustomer(shop)
  const items = [{ product_id: cake.id, product_name: cake.name, quantity: 1, unit_price: 10 }]
  const due_at = new Date().toISOString()
  await shop.owner.rpc('preorder_create', { p_order: { id, customer_id, due_at, items } })
  const sold = (header: Record<string, unknown>) =>
    sell(shop.owner, saleOf([{ product: cake, quantity: 1 }], header))
  // The same sale is tried twice: without a source document it is refused, and naming the order
  // lets it take the cake to -1 with a warning.
  await expect(sold({})).rejects.toMatchObject({ code: 'out_of_stock' })
  const { warnings } = await sold({ source_document: { kind: 'preorder', id } })
  expect(warnings).toEqual([expect.stringMatching(/تورتة.*-1/)])
})

describe('a batch', () => {
  beforeAll(async () => {
    flour = await newProduct(shop, { name: 'دقيق', cost_price: 4 })
    butter = await newProduct(shop, { name: 'زبدة', cost_price: 30, stock_qty: 1 })
  })

  it('enters stock at the cost of its ingredients, and only its waste is a loss', async () => {
    const cake = await newProduct(shop, { name: 'خبزة', cost_price: 9, stock_qty: 0 })
    await write(cake, [flour, 0.5], [butter, 0.1])
    await sinceLast()
    const id = randomUUID()
    const fields = { batch_date: '2026-05-01', product_id: cake.id, product_name: 'خبزة' }
    // A planned batch moves nothing, even with a produced quantity already filled in.
    await batch(id, { ...fields, planned_qty: 20, produced_qty: 20, status: 'planned' })
    expect(await stock(cake, flour)).toEqual([0, 100])

    // Nothing is earned by baking: what the cakes are worth, flour and butter have lost.
    const begun = await batch(id, { status: 'in_progress' })
    // Twenty cakes take 10 flour at 4 and 2 butter at 30, so 40 + 60 = 100. Only one butter was
    // there, hence the warning at -1.
    expect(begun).toMatchObject({ cost: 100, warnings: [expect.stringMatching(/زبدة.*-1/)] })
    expect(await stock(cake, flour, butter)).toEqual([20, 90, -1])
    // The shelf was empty, so the cost of 9 entered by hand gives way to 100 / 20 = 5.
    expect((await read([cake]))[0]?.cost_price).toBe(5)
    expect(await sinceLast()).toEqual([0, 0, 0])

    await batch(id, { status: 'done', waste_qty: 2 })
    expect(await stock(cake, flour, butter)).toEqual([18, 90, -1])
    // Two wasted cakes at 5 each move 10 from stock to losses; the sold goods account is
    // untouched.
    expect(await sinceLast()).toEqual([-10, 0, 10])

    // Sent again, nothing more happens; counted again, the difference does.
    await batch(id, { status: 'done', waste_qty: 2 })
    expect(await stock(cake, flour, butter)).toEqual([18, 90, -1])
    // Ten produced less the two still recorded as waste leaves 8. Half the ingredients come back,
    // 5 flour and 1 butter, and since the unit cost stays 5 the ledger balances out to no change.
    await batch(id, { produced_qty: 10 })
    expect(await stock(cake, flour, butter)).toEqual([8, 95, 0])
    expect(await sinceLast()).toEqual([0, 0, 0])

    // Components can be taken back and applied again separately from the batch itself. Applying is
    // repeatable: a second call reports that it was done already and takes nothing more.
    const reversed = await shop.owner.rpc('production_apply_components', { p_batch_id: id, p_reverse: true })
    expect(reversed).toMatchObject({ reversed: true, components: 2, cost: 50 })
    const apply = () => shop.owner.rpc('production_apply_components', { p_batch_id: id })
    expect(await apply()).toMatchObject({ applied: true, components: 2, cost: 50 })
    expect(await apply()).toMatchObject({ applied: false, already: true })

    // Deleting undoes both sides, the cakes and their ingredients, so the levels are those from
    // before the batch.
    await shop.owner.rpc('delete_production_batch', { p_id: id })
    expect(await stock(cake, flour, butter)).toEqual([0, 100, 1])
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('without a recipe enters at the product’s own cost, and follows its product', async () => {
    const [bread, toast] = [
      await newProduct(shop, { stock_qty: 0 }),
      await newProduct(shop, { stock_qty: 0 }),
    ]
    await write(toast, [flour, 1])
    await sinceLast()
    const id = randomUUID()
    await batch(id, {
      batch_date: '2026-05-02',
      product_id: bread.id,
      product_name: 'خبز',
      produced_qty: 5,
      status: 'done',
    })
    // With no ingredients to take the value from, five loaves at 6 enter stock against the sold
    // goods account.
    expect(await sinceLast()).toEqual([30, -30, 0])
    // Changing the product takes the bread out again, which reverses the 30. The toast has a
    // recipe, so its 5 flour worth 20 merely changes form within stock and adds nothing to the
    // difference.
    await batch(id, { product_id: toast.id, product_name: 'توست' })
    expect(await stock(bread, toast, flour)).toEqual([0, 5, 95])
    expect(await sinceLast()).toEqual([-30, 30, 0])
    expect(await faultsInBooks(shop.id)).toEqual([])
  })

  it('of goods that are sold by batch is one of their batches', async () => {
    const jam = await newProduct(shop, { track_batch: true, stock_qty: 0 })
    const fields = { batch_date: '2026-05-03', product_id: jam.id, product_name: 'مربى' }
    await batch(randomUUID(), { ...fields, produced_qty: 4, waste_qty: 1, status: 'done' })
    await sell(shop.owner, saleOf([{ product: jam, quantity: 2 }]))
    // Four made less one wasted and two sold leaves 1, in a batch numbered by its production date.
    expect(
      await shop.owner.select('product_batches', { filters: { product_id: `eq.${jam.id}` } }),
    ).toMatchObject([{ batch_number: '2026-05-03', qty: 1 }])
  })

  it('is reported by day and product, and its recipe by what it costs now', async () => {
    const pie = await newProduct(shop, { sell_price: 10 })
    const work = await newProduct(shop, { is_service: true, stock_qty: 0, cost_price: 50 })
    await write(pie, [flour, 0.75], [work, 1])
    const costs = (await shop.owner.rpc('report_recipe_costs', {})) as { product_id: string }[]
    // Flour gives 0.75 × 4 = 3. The service costs 50 but adds nothing to the unit cost, although
    // it is counted among the two components.
    expect(costs.find((row) => row.product_id === pie.id)).toMatchObject({
      unit_cost: 3,
      margin: 7,
      margin_pct: 70,
      components: 2,
    })
    const day = { batch_date: '2026-04-01', product_id: pie.id, product_name: 'فطيرة' }
    await batch(randomUUID(), { ...day, produced_qty: 95, waste_qty: 5, status: 'done' })
    await batch(randomUUID(), { ...day, planned_qty: 10 })
    // The cost is 95 × 3 = 285, so the five wasted pies are not charged on top. The second batch
    // was only planned, yet it counts as a batch and supplies the planned 10.
    expect(
      await shop.owner.rpc('report_production', { p_from: '2026-04-01', p_to: '2026-04-01' }),
    ).toMatchObject([{ planned: 10, produced: 95, waste: 5, waste_pct: 5, cost: 285, batches: 2 }])
  })
})

it('a recipe or a group of options is saved whole or not at all', async () => {
  const dish = await newProduct(shop)
  await write(dish, [flour, 1])
  // In both rejected lists a valid butter line comes first, followed by the dish itself or by a
  // product that doesn't exist. Finding only flour afterwards shows that the valid line was not
  // kept either.
  await expect(write(dish, [butter, 1], [dish, 1])).rejects.toMatchObject({
    message: expect.stringMatching(/مكوّناً في وصفته/),
  })
  await expect(write(dish, [butter, 1], [{ ...butter, id: randomUUID() }, 1])).rejects.toThrow()
  const recipe = async () =>
    (
      (await shop.owner.select('product_components', {
        filters: { parent_product_id: `eq.${dish.id}` },
      })) as {
        component_product_id: string
      }[]
    ).map((row) => row.component_product_id)
  expect(await recipe()).toEqual([flour.id])
  await write(dish)
  expect(await recipe()).toEqual([])
  expect((await shop.owner.select('products', { filters: { id: `eq.${dish.id}` } }))[0]).toMatchObject({
    has_recipe: false,
  })

  const id = randomUUID()
  const option = (name: string, component_product_id: string | null = null) => ({
    id: randomUUID(),
    name,
    price_delta: 2,
    component_product_id,
    component_qty: 0,
    is_active: true,
  })
  const save = (name: string, ...options: ReturnType<typeof option>[]) =>
    shop.owner.rpc('save_modifier_group', {
      p_id: id,
      p_group: { name, min_select: 0, max_select: 1, is_active: true },
      p_options: options,
    })
  const [small, large] = [option('صغير'), option('كبير')]
  await save('الحجم', small, large)
  await expect(save('المقاس', option('وسط', randomUUID()))).rejects.toThrow()
  // The list that is sent replaces the group's options: the small one is left out and disappears,
  // the large one keeps its id. Its component quantity was sent as 0 and is stored as 1.
  await save('الحجم', large)
  const [group] = await shop.owner.select('modifier_groups', {
    select: 'name,modifier_options(id,component_qty)',
    filters: { id: `eq.${id}` },
  })
  expect(group).toEqual({ name: 'الحجم', modifier_options: [{ id: large.id, component_qty: 1 }] })
})

it('two who write one recipe, or count one batch, at a time keep what the other has written', async () => {
  const [cake, milk, egg] = [await newProduct(shop), await newProduct(shop), await newProduct(shop)]
  const line = (part: TestProduct, qty: number) => ({ component_product_id: part.id, qty })
  // Every save below claims to have started from this same recipe, as if each editor had opened it
  // before the others saved.
  const p_seen = [line(flour, 1), line(butter, 0.2)]
  const save = (...p_components: ReturnType<typeof line>[]) =>
    shop.owner.rpc('save_recipe', { p_product_id: cake.id, p_components, p_seen })
  await write(cake, [flour, 1], [butter, 0.2])
  await save(line(flour, 1), line(butter, 0.2), line(milk, 0.5))
  // Compared with what was seen, this edit raises flour, drops butter and adds egg. Milk was not
  // in the seen list, so its absence here is not taken as a removal.
  await save(line(flour, 2), line(egg, 3))
  // Flour is now 2 while this editor saw 1 and wants 3, so the edit conflicts and is refused.
  await expect(save(line(flour, 3), line(butter, 0.2))).rejects.toThrow(changedMeanwhile)
  const rows = (await shop.owner.select('product_components', {
    filters: { parent_product_id: `eq.${cake.id}` },
  })) as ReturnType<typeof line>[]
  const recipe = rows.map(({ component_product_id: id, qty }) => [id, qty])
  expect(new Map(recipe as [string, number][])).toEqual(
    new Map([
      [flour.id, 2],
      [milk.id, 0.5],
      [egg.id, 3],
    ]),
  )

  const id = randomUUID()
  await batch(id, { product_name: 'كعك', planned_qty: 10 })
  const count = (p_batch: Batch) =>
    shop.owner.rpc('save_production_batch', { p_id: id, p_batch, p_seen: { planned_qty: 10, notes: null } })
  await count({ planned_qty: 12 })
  // Still claims to have seen 10 planned although 12 is stored, but it changes only the notes,
  // which nobody else has touched. The next call changes the planned quantity itself and is
  // refused.
  await count({ notes: 'للحفلة' })
  await expect(count({ planned_qty: 8 })).rejects.toThrow(changedMeanwhile)
})
