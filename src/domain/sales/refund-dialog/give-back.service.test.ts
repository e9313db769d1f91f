/*
 * Runs exchanges from the first sale to the replacement against a fresh store for each test. Both
 * tests sell something, post its refund, build the totals of the new goods with
 * `replacementTotals` and send them with `sellReplacement` under the refund's id. The first covers
 * a price that changes in between, the second a deposit that pays for part of the new goods.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { faultsInBooks } from '#tests/harness/books.ts'
import { newStore } from '#tests/harness/store.ts'
import { newCustomer, newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { posProductsApi } from '../../catalogue/pos-catalogue.ts'
import { settleExchange } from '../refund-plan.ts'
import { refundsApi } from '../refunds.ts'
import { correctionsIn } from '../submit-sale.ts'
import { correctedReplacements, type Replacement, replacementTotals, sellReplacement } from './give-back.ts'

it('goods that have become dearer during an exchange are refused once, and then go out at their new price', async () => {
  const shop = await newStore()
  await shop.owner.rpc('console_set_features', { p: { wholesale: false } })
  const cashier = await shop.as('cashier', { pos: true, refunds: true })
  // `replacementTotals` takes the number of decimals from the app store's currency, so it is set
  // before any totals are computed.
  useAppStore.getState().setCurrency('SAR')
  const [old, other] = [await newProduct(shop), await newProduct(shop)]
  const sale = saleOf([{ product: old, quantity: 1 }])
  await sell(cashier, sale)
  const refund = { saleId: sale.p_sale.id, reason: 'استبدال', items: [{ product_id: old.id, quantity: 1 }] }
  const posted = await refundsApi.create(cashier, refund as never, randomUUID())

  // Read before the price goes up, so the till keeps working with 10 while the store already has
  // 12.
  const [product] = await posProductsApi.byIds(cashier, [other.id])
  if (!product) throw new Error('no such product')
  const replacements: Replacement[] = [{ product, quantity: 2, unitPrice: 10, serials: [] }]
  await shop.owner.update('products', { sell_price: 12 }, { id: `eq.${other.id}` })
  // Both attempts use this one id, as a cashier's second try after a refusal would.
  const saleId = randomUUID()
  const exchange = (goods: readonly Replacement[]) =>
    sellReplacement(
      cashier,
      { id: posted.id, sale: { id: sale.p_sale.id, customer_id: null }, deposit: 0 },
      replacementTotals(goods, [], 15),
      saleId,
    )
  // The catch turns the refusal into a plain value for `correctionsIn`. Had the sale gone through
  // at 10, there would be no corrections and the next line would fail the test.
  const corrections = correctionsIn(await exchange(replacements).catch((error) => error))
  if (!corrections) throw new Error('The old price was not refused')
  const corrected = correctedReplacements(replacements, corrections)
  expect(corrected).toMatchObject([{ unitPrice: 12, quantity: 2 }])
  await expect(exchange(corrected)).resolves.toMatchObject({ warnings: [] })
})

it('a deposit that came back pays for the new goods, and nothing changes hands', async () => {
  const shop = await newStore()
  useAppStore.getState().setCurrency('SAR')
  const [cake, buyer] = [await newProduct(shop), await newCustomer(shop)]
  const order = {
    id: randomUUID(),
    customer_id: buyer.id,
    due_at: new Date().toISOString(),
    items: [{ product_id: cake.id, product_name: cake.name, quantity: 1, unit_price: 10 }],
    deposit: 5,
  }
  await shop.owner.rpc('preorder_create', { p_order: order })
  // The deposit of 5 and the 6.5 paid now make up 11.5, which is 10 with 15% on top.
  const ofDeposit = { customer_id: buyer.id, credit_party_id: buyer.id, credit_party_amount: 5, paid: 6.5 }
  const source_document = { kind: 'preorder', id: order.id }
  const sold = await sell(
    shop.owner,
    saleOf([{ product: cake, quantity: 1 }], { source_document, ...ofDeposit }),
  )
  const sale = await refundsApi.refundableSale(shop.owner, sold.id)
  // Each line goes back in full: it keeps its quantity, and its own id becomes the `sale_item_id`
  // that the refund refers to.
  const items = sale.lines.map((line) => ({ ...line, sale_item_id: line.id }))
  const posted = await refundsApi.create(
    shop.owner,
    { saleId: sale.id, reason: 'استبدال', items },
    randomUUID(),
  )

  const [product] = await posProductsApi.byIds(shop.owner, [cake.id])
  if (!product) throw new Error('no such product')
  const bought = replacementTotals([{ product, quantity: 1, unitPrice: 10, serials: [] }], [], 15)
  const { deposit, toCustomer } = settleExchange(posted, bought.total)
  // The old and the new goods cost the same, so the 5 goes over to the new sale and nothing is
  // left to hand out.
  expect([deposit, toCustomer]).toEqual([5, 0])
  // `sellReplacement` uses the deposit only when the sale has a customer, and then counts the
  // total less 5 as paid.
  await sellReplacement(shop.owner, { id: posted.id, sale, deposit }, bought, randomUUID())
  // A deposit that was lost or counted twice would leave a balance other than 0.
  expect(await buyer.balance()).toBe(0)
  expect(await faultsInBooks(shop.id)).toEqual([])
})
