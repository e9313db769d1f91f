/*
 * Tries amounts on both sides of a country's small-change limit, in a new store for each case:
 * what a sale may be short of without approval, and what a drawer may lack before its cashier is
 * charged.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { round4 } from '#src/core/rounding.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'

it.each([
  ['KW', 10, 0.099, 0.1],
  ['IQ', 10_100, 100, 250],
])('in %s some coins may be missing, and no more', async (country, price, little, much) => {
  const shop = await newStore({ country })
  const cashier = await shop.as('cashier', { pos: true })
  const product = await newProduct(shop, { sell_price: price })
  const untaxed = { tax: 0, total: price }
  const pay = (missing: number) => {
    const { p_sale, p_items } = saleOf([{ product, quantity: 1 }], {
      ...untaxed,
      paid: round4(price - missing),
    })
    // The lines carry no tax either, to agree with `untaxed`: the price is all that is due.
    return sell(cashier, {
      p_sale,
      p_items: p_items.map((item) => ({ ...item, tax_rate: 0, tax_amount: 0 })),
    })
  }
  // Approval is asked for the whole gap, not for what exceeds the limit.
  await expect(pay(much)).rejects.toMatchObject({ details: { needs_approval: much } })
  await pay(little)
})

it.each([
  ['SA', 0.5, 0.51],
  ['KW', 0.05, 0.051],
  ['IQ', 125, 126],
])('in %s a drawer lacks nothing until it comes to half of it', async (country, little, missing) => {
  const { owner } = await newStore({ country })
  // Nothing is sold, so 1000 is expected and the difference is exactly `-short`.
  const close = async (short: number) => {
    const p_shift_id = randomUUID()
    await owner.rpc('open_shift', { p_opening: 1000, p_shift_id })
    await owner.rpc('close_shift', { p_shift_id, p_closing: 1000 - short })
    return owner.rpc('charge_shift_shortage', { p_shift_id })
  }
  // Exactly half is still refused, as `chargeShortage` compares strictly: in SA 0.5 passes, 0.51
  // is charged in full.
  await expect(close(little)).rejects.toMatchObject({ code: 'no_shortage' })
  expect(await close(missing)).toMatchObject({ amount: missing })
})
