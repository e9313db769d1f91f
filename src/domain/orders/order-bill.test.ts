/*
 * Bills the same two dishes, worth 2 × 20 + 60 = 100, under different rules. Each case lays its
 * own rules over `plain`, which has no tax, serving or offers, so a sum other than 100 comes from
 * what the case names.
 */
import { expect, it } from 'vitest'
import { promotion } from '../promotions/promotion.ts'
import { type BillRules, orderBill } from './order-bill.ts'

const dishes = [
  { item: { product_id: 'soup', unit_price: 20 }, quantity: 2 },
  {
    item: { product_id: 'rice', unit_price: 60, products: { tax_rate_id: null, category_id: 'mains' } },
    quantity: 1,
  },
]
const offer = (fields: object) =>
  promotion.parse({ id: 'p', name: 'عرض', discount_type: 'percentage', ...fields })
const plain: BillRules = {
  rates: [],
  taxRate: 0,
  service: { pct: 0, scope: 'dine_in' },
  decimals: 2,
  promotions: [],
}
const tenOffAll = [offer({ discount_value: 10 })]
/**
 * Takes 30 off the rice at 60, so 70 is due; the soup has no category and keeps its price.
 */
const halfMains = [offer({ discount_value: 50, apply_to: 'category', category_id: 'mains' })]
const forWholesale = [offer({ discount_value: 10, rules: { customer_types: ['wholesale'] } })]

// With 10 off, tax is 15% of 90. Serving is 10% of the full 100 and is taxed as well: 15% of 90 +
// 10, so 115 is due.
it.each<[string, Partial<BillRules>, object]>([
  ['the dishes alone', {}, { due: 100, tax: 0, service: 0 }],
  [
    'an offer on the whole bill, before tax',
    { promotions: tenOffAll, taxRate: 15 },
    { due: 103.5, tax: 13.5 },
  ],
  ['an offer on one category', { promotions: halfMains }, { due: 70 }],
  // As at the till: serving is charged on the dishes as they stand on the bill.
  [
    'serving, taxed and without the offer',
    { promotions: tenOffAll, service: { pct: 10, scope: 'dine_in' }, taxRate: 15 },
    { due: 115, tax: 15, service: 10 },
  ],
  ['an offer for others', { promotions: forWholesale }, { due: 100 }],
])('a bill holds %s', (_case, rules, expected) => {
  expect(orderBill({ orderType: 'dine_in' }, dishes, { ...plain, ...rules })).toMatchObject(expected)
})
