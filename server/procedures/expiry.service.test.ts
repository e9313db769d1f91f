/*
 * Runs the expiry report and the till against stores of a pharmacy, with dates counted from today.
 * The first two tests share one store and depend on their order: the report compares exact counts
 * and sums, which the expired goods added for the selling test would change. The last test has a
 * store of its own and gives each sale a fixed moment instead of the present one.
 */
import { beforeAll, expect, it } from 'vitest'
import { callProcedure, type Procedure } from '#server/procedure.ts'
import { loadProcedures } from '#server/procedures/registry.ts'
import { callerOf } from '#server/seed/history.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { fetchExpiryReport } from '#src/domain/stock/expiring-stock.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

let shop: TestStore
beforeAll(async () => {
  shop = await newStore({ type: 'pharmacy' })
})

const inDays = (days: number) => todayIso(addDays(new Date(), days))

it('lists each batch with its own quantity, and what no dated batch holds by the date of the product', async () => {
  // The cost of 9 given to each batch differs on purpose from that of the product: batch A of 3 is
  // expected at 6, so the report values goods at the product's cost of 2.
  const add = (product_id: string, batch_number: string, qty: number, expiry_date: string | null) =>
    shop.owner.rpc('add_product_batch', {
      p_batch: { product_id, batch_number, qty, expiry_date, cost_price: 9 },
    })
  // Tracked by batches, so its own date of 90 days ago and its stock of 10 must not show up as a
  // row.
  const syrup = await newProduct(shop, {
    name: 'شراب',
    cost_price: 2,
    track_batch: true,
    stock_qty: 10,
    expiry_date: inDays(-90),
  })
  await add(syrup.id, 'A', 3, inDays(-1))
  await add(syrup.id, 'B', 4, inDays(30))
  // One day outside the list of 30 days, yet inside the 60-day figure.
  await add(syrup.id, 'C', 1, inDays(31))
  // Of these 6, the dated batch M holds 2; the other 4 go by the product's date, which is today.
  // That is 0 days left and counts as soon, not as expired.
  const milk = await newProduct(shop, { name: 'حليب', cost_price: 5, stock_qty: 6, expiry_date: inDays(0) })
  await add(milk.id, 'M', 2, inDays(80))
  // Neither empty stock nor a product that is switched off may give a row, though both dates have
  // passed.
  await newProduct(shop, { name: 'نفد', stock_qty: 0, expiry_date: inDays(-5) })
  await newProduct(shop, { name: 'موقوف', is_active: false, stock_qty: 5, expiry_date: inDays(-5) })

  const report = await fetchExpiryReport(shop.owner, 30)
  expect(
    report.rows.map((row) => [row.product_name, row.batch_number, row.qty, row.cost_value, row.days_left]),
  ).toEqual([
    ['شراب', 'A', 3, 6, -1],
    ['حليب', null, 4, 20, 0],
    ['شراب', 'B', 4, 8, 30],
  ])
  // Soon are the milk at 20 and batch B at 8, together 28.
  expect(report).toMatchObject({ expired_count: 1, expired_value: 6, soon_count: 2, soon_value: 28 })
  // These windows don't depend on the 30 days asked for: C joins at 60 and M at 90, and the
  // expired batch A is in none of them.
  expect(report).toMatchObject({ within_30: 2, within_60: 3, within_90: 4 })
  expect((await fetchExpiryReport(shop.owner, 90)).rows).toHaveLength(5)
})

it('refuses goods past their own date, and takes them from a queue with a warning', async () => {
  const cashier = await shop.as('cashier')
  const old = await newProduct(shop, { name: 'جبن', stock_qty: 5, expiry_date: inDays(-3) })
  const last = await newProduct(shop, { name: 'زبادي', stock_qty: 5, expiry_date: inDays(1) })
  await expect(sell(cashier, saleOf([{ product: old, quantity: 1 }]))).rejects.toThrow('منتهي الصلاحية')
  await sell(cashier, saleOf([{ product: last, quantity: 1 }]))

  // A sale made offline can't be refused afterwards, so it is posted and judged by the day it was
  // made. The goods expired 3 days ago: day 0 brings the warning, day -5 lies before the expiry
  // and brings none.
  const queued = (day: number) =>
    saleOf([{ product: old, quantity: 1 }], {
      offline_synced: true,
      created_at: addDays(new Date(), day).toISOString(),
    })
  expect((await sell(cashier, queued(0))).warnings?.join()).toContain('منتهي الصلاحية')
  // It was still good when it was sold.
  expect((await sell(cashier, queued(-5))).warnings?.join() ?? '').not.toContain('منتهي الصلاحية')
})

it('what expired yesterday is refused from the store’s own midnight on, also inside a bundle', async () => {
  const own = await newStore({ type: 'pharmacy' })
  const [owner] = (await own.owner.select('staff', {})) as {
    user_id: string
    role: string
    display_name: string
  }[]
  const old = await newProduct(own, { name: 'قطرة', expiry_date: '2027-01-04' })
  const bundle_components = [{ product_id: old.id, qty: 1 }]
  const kit = await newProduct(own, { name: 'حقيبة', stock_qty: 0, attrs: { bundle_components } })
  // Called directly, so that the caller can carry the moment of the sale.
  const post = (await loadProcedures()).get('post_sale') as Procedure
  const sellAt = (moment: string, product: typeof old) => {
    const created_at = new Date(moment).toISOString()
    const caller = callerOf(own.id, owner as NonNullable<typeof owner>, new Date(moment))
    return callProcedure(
      database(),
      'post_sale',
      post,
      saleOf([{ product, quantity: 1 }], { created_at }),
      caller,
    )
  }
  // The kit has no date of its own; its refusal must name the component that has expired.
  for (const product of [old, kit]) {
    await sellAt('2027-01-04T23:50:00+03:00', product)
    // In Greenwich it is still the day before.
    await expect(sellAt('2027-01-05T00:10:00+03:00', product)).rejects.toThrow('"قطرة" منتهي الصلاحية')
  }
})
