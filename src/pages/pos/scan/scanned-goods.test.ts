/*
 * Checks that a scale label naming a price yields the right weight, and that the cart's total for
 * that weight comes back to the price on the label. Real label building, weight parsing and tax
 * totals run against a look-up that knows one product.
 */
import { expect, it } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { splitTaxByRate, totalDue } from '#src/domain/cart/totals.ts'
import { type CodeLookup, posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { buildWeightBarcode, defaultWeightBarcodeFormat } from '#src/domain/catalogue/weight-barcode.ts'
import { scannedGoods } from './scanned-goods.ts'

const weightFormat = { ...defaultWeightBarcodeFormat, valueKind: 'price', decimals: 2 } as const

// Weight is the paid amount over the price with tax, to three decimals: 60 with 15 percent is 69,
// so a label of 10 gives 10 / 69 = 0.145.
it.each([
  [60, 15, 69, 1],
  [60, 15, 10, 0.145],
  [60, 0, 69, 1.15],
  [13.3333, 5, 345.67, 24.691],
  // By the gram, whose price with tax is less than half a coin.
  [0.004, 15, 4.6, 1000],
])('goods at %d with %d percent tax, whose label says %d, weigh %d', async (price, taxRate, paid, weight) => {
  const cheese = { name: 'جبن', sell_price: price } as PosProduct
  const lookup: CodeLookup = {
    byBarcode: async (_api, code) => (code === '2000123' ? cheese : null),
    byUnitBarcode: async () => null,
    byWeightBarcode: posProductLookup.byWeightBarcode,
  }
  const code = buildWeightBarcode('2000123', paid, weightFormat)
  const goods = await scannedGoods({} as ApiClient, lookup, code, {
    features: { unitConversion: false, weightBarcode: true },
    weightFormat,
    priceWithTax: async ({ sell_price }) => sell_price * (1 + taxRate / 100),
  })
  expect(goods).toEqual({ product: cheese, qty: weight, isPriced: true })
  const line = { unitPrice: price, quantity: weight, discount: 0, ruleDiscounts: [], taxRate }
  const due = totalDue(price * weight, {
    discount: 0,
    tax: splitTaxByRate([line], 0, 0, 0).totalTax,
    fee: 0,
  })
  // Rounding to a gram can miss by half a gram's price, and rounding the money by a coin: at 69
  // per unit that allows 0.0345 + 0.01.
  const ofOneGram = (price * (1 + taxRate / 100)) / 1000
  expect(Math.abs(due - paid)).toBeLessThanOrEqual(ofOneGram / 2 + 0.01)
})
