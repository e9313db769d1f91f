import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { newStore } from '#tests/harness/store.ts'
import { newProduct, saleOf, sell } from '#tests/harness/till.ts'
import { posProductsApi } from '../../catalogue/pos-catalogue.ts'
import { refundsApi } from '../refunds.ts'
import { correctionsIn } from '../submit-sale.ts'
import { correctedReplacements, type Replacement, replacementTotals, sellReplacement } from './give-back.ts'

it('goods that have become dearer during an exchange are refused once, and then go out at their new price', async () => {
  const shop = await newStore()
  await shop.owner.rpc('console_set_features', { p: { wholesale: false } })
  const cashier = await shop.as('cashier', { pos: true, refunds: true })
  useAppStore.getState().setCurrency('SAR')
  const [old, other] = [await newProduct(shop), await newProduct(shop)]
  const sale = saleOf([{ product: old, quantity: 1 }])
  await sell(cashier, sale)
  const refund = { saleId: sale.p_sale.id, reason: 'استبدال', items: [{ product_id: old.id, quantity: 1 }] }
  const posted = await refundsApi.create(cashier, refund as never, randomUUID())

  const [product] = await posProductsApi.byIds(cashier, [other.id])
  if (!product) throw new Error('no such product')
  const replacements: Replacement[] = [{ product, quantity: 2, unitPrice: 10, serials: [] }]
  await shop.owner.update('products', { sell_price: 12 }, { id: `eq.${other.id}` })
  const saleId = randomUUID()
  const exchange = (goods: readonly Replacement[]) =>
    sellReplacement(
      cashier,
      { id: posted.id, refundedSaleId: sale.p_sale.id },
      replacementTotals(goods, [], 15),
      saleId,
    )
  const corrections = correctionsIn(await exchange(replacements).catch((error) => error))
  if (!corrections) throw new Error('The old price was not refused')
  const corrected = correctedReplacements(replacements, corrections)
  expect(corrected).toMatchObject([{ unitPrice: 12, quantity: 2 }])
  await expect(exchange(corrected)).resolves.toMatchObject({ warnings: [] })
})
