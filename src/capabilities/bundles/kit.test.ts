/*
 * Checks the arithmetic of a kit on made-up parts: the cost and retail sums, and the quantities
 * written on the receipt.
 */
import { expect, it } from 'vitest'
import { currencyByCode } from '#src/core/money.ts'
import { kitTotals } from './kit.ts'
import kitReceiptLines from './receipt.ts'

it('a kit costs what its goods cost, and its parts would sell for more', () => {
  const part = { product_id: '', name: '', unit: '', stock_qty: 0 }
  const views = [
    { ...part, qty: 1.5, cost_price: 4, sell_price: 6, is_service: false },
    { ...part, qty: 1, cost_price: 9, sell_price: 2, is_service: true },
  ]
  // Cost is 4 × 1.5 = 6, since the service adds nothing; retail is 6 × 1.5 + 2 × 1 = 11.
  expect(kitTotals(views)).toEqual({ cost: 6, retail: 11 })
})

it('the receipt says how much of each part is in all boxes', () => {
  const bundle_components = [{ product_id: 'a', qty: 1.5, name: 'تمر' }, { product_id: 'b', qty: 0.3335 }, 7]
  const items = [
    { name: 'هدية', quantity: 2, meta: { bundle_components } },
    { name: 'ماء', quantity: 1 },
  ]
  const sale = { createdAt: '', paymentMethod: 'cash', items, meta: {} }
  // Two boxes hold 1.5 × 2 = 3 and 0.3335 × 2 = 0.667. The stray 7 is dropped, the nameless part
  // gets the general word, and the plain item adds no line.
  expect(kitReceiptLines(sale, { currency: currencyByCode('SAR'), fmt: String })).toEqual([
    { place: 'afterItems', lines: ['طقم «هدية» يشمل: تمر ×3، صنف ×0.667'] },
  ])
})
