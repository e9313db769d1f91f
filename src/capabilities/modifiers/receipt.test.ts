/*
 * Checks that the receipt names options from the sold items first, falls back to the order's
 * dishes, and adds nothing when neither has any.
 */
import { expect, it } from 'vitest'
import { currencyByCode } from '#src/core/money.ts'
import type { ReceiptSale } from '#src/extensions/receipt-contribution.ts'
import modifiersReceipt from './receipt.ts'

const context = { currency: currencyByCode('SAR'), fmt: (amount: number) => amount.toFixed(2) }
/**
 * One option with a price and one without, as just the first may show an amount.
 */
const modifiers = [
  { name: 'جبن', price_delta: 3 },
  { name: 'بلا بصل', price_delta: 0 },
]

it.each([
  [
    'of its items',
    [{ name: 'برجر', quantity: 1, meta: { modifiers } }],
    ['إضافات برجر: +جبن (+3.00)، بلا بصل'],
  ],
  [
    'of the order, where the items say nothing',
    [{ name: 'طلب', quantity: 1, meta: null }],
    ['إضافات بيتزا: +جبن (+3.00)، بلا بصل'],
  ],
])('a receipt names the options %s', (_whose, items, lines) => {
  // The order has options in both cases, so the first also proves that the items win. The 7 is no
  // dish and must be skipped without an error.
  const sale: ReceiptSale = {
    createdAt: '',
    paymentMethod: 'cash',
    items,
    meta: { order_lines: [{ product_name: 'بيتزا', meta: { modifiers } }, 7] },
  }
  expect(modifiersReceipt(sale, context)).toEqual([{ place: 'afterItems', lines }])
  // No lines means no block at all, not an empty one.
  expect(modifiersReceipt({ ...sale, items: [], meta: {} }, context)).toEqual([])
})
