/*
 * Tries small sales against the rules and looks at what is said against them. Apart from one table
 * that tries the input schemas alone, the cases go through objectionsTo, which builds one line and
 * its header, lays the case's facts over the plain ones and joins the reasons of saleObjections
 * and measureSale. An empty string means that neither objected, which is what /^$/ stands for in
 * the tables.
 */
import { describe, expect, it } from 'vitest'
import type { KnownProduct } from '#src/domain/cart/measure.ts'
import { parseInsurancePolicy } from '#src/domain/customers/insurance-policy.ts'
import { promotionTerms } from '#src/domain/promotions/promotion.ts'
import { measureSale } from '../prices/sale-measure.ts'
import { type SaleInput, type SaleItemInput, saleInput, saleItemInput } from '../sale-input.ts'
import { type SaleFacts, saleObjections } from './sale-rules.ts'

const id = '00000000-0000-4000-8000-000000000001'
/**
 * A store that grants nothing: no right, no approval, no customer. Cases replace whole top-level
 * keys, so one that changes prices has to spread facts.prices again.
 */
const facts: SaleFacts = {
  settings: {},
  customer: null,
  coupon: null,
  prices: {
    products: new Map(),
    options: new Map(),
    isWholesale: false,
    isTiered: false,
    taxRates: [],
    defaultTaxRate: 0,
    decimals: 2,
  },
  source: null,
  approved: null,
  isInsured: false,
  paidInAdvance: 0,
  policy: null,
  smallChange: 1,
  mayDiscount: false,
  isAdmin: false,
  daysOff: 0,
  now: new Date(),
}

function objectionsTo(
  item: Partial<SaleItemInput>,
  header: Partial<SaleInput> = {},
  known: Partial<SaleFacts> = {},
): string {
  // The case's own fields win, so one that changes the quantity has to set the total too: 2 pieces
  // at 10 make 20, and a total of 19 is further off than the 0.012 that lineTolerance allows
  // there.
  const line = saleItemInput.parse({ id, quantity: 1, unit_price: 10, total: 10, ...item })
  const total = header.total ?? line.total
  // Paid in full unless the header says otherwise, so that money left open is an issue just where
  // a case sets paid.
  const sale = saleInput.parse({ id, subtotal: line.total, paid: Math.max(0, total), ...header, total })
  const all = { ...facts, ...known }
  const { objection } = measureSale(sale, [line], all)
  return [...saleObjections(sale, [line], all), objection].map((found) => found?.reason).join()
}

/**
 * The customer owes the whole 10 themselves. creditObjections does not subtract an own share as it
 * does an insurer's, so 10 stay due.
 */
const onOwnAccount = { customer_id: id, credit_party_id: id, credit_party_amount: 10, paid: 0 }
/**
 * With 90 owed and a limit of 100, another 10 just fits; a case with a balance of 95 comes to 105
 * and is refused.
 */
const saad = { name: 'سعد', balance: 90, credit_limit: 100, loyalty_points: 0, days_late: null }
const policy = parseInsurancePolicy({ insurance: { insurer_id: id } })
/**
 * Days late count for wholesale alone, hence isWholesale. The balance of 0 keeps the debt limit
 * out of it: 31 days against 30 are held, 30 are not.
 */
const onHold = (days_late: number): Partial<SaleFacts> => ({
  customer: { ...saad, balance: 0, days_late },
  settings: { credit_hold_days: '30' },
  prices: { ...facts.prices, isWholesale: true },
})

// Columns are the changes to line, header and facts, then the expected reasons. 2400 pieces at
// 2.0833 make 4999.92, which is 0.08 off 5000 where about 0.155 is allowed. A deposit of 10 leaves
// nothing due that could be held, one of 9 leaves 1.
it.each([
  ['a plain sale', {}, {}, {}, /^$/],
  // 24 pieces for 50 are 2.083333 each, and four decimals travel.
  ['a hundred packs by the piece', { quantity: 2400, unit_price: 2.0833, total: 5000 }, {}, {}, /^$/],
  ['gold by the gram', { quantity: 1.2346, unit_price: 5000, total: 6172.8 }, {}, {}, /^$/],
  ['a line that is not its price', { quantity: 2, total: 19 }, {}, {}, /لا تتطابق/],
  ['a line without a piece', { quantity: 0, total: 0 }, {}, {}, /لا تتطابق/],
  ['a discount beyond the price', { discount: 60, total: 0 }, {}, { isAdmin: true }, /لا تتطابق/],
  ['a share that nobody has taken over', {}, { credit_party_amount: 5 }, {}, /لا تتطابق/],
  ['a share above the total', {}, { credit_party_id: id, credit_party_amount: 11 }, {}, /لا تتطابق/],
  ['a share on a stranger’s account', {}, { credit_party_id: id, credit_party_amount: 5 }, {}, /شركة تأمين/],
  [
    'a share of an insurer',
    {},
    { credit_party_id: id, credit_party_amount: 5 },
    { isInsured: true, policy },
    /^$/,
  ],
  [
    'a share of an insurer whom the customer has no policy with',
    {},
    { credit_party_id: id, credit_party_amount: 5 },
    { isInsured: true },
    /بوليصة/,
  ],
  ['a deposit that is used up', {}, onOwnAccount, { customer: { ...saad, balance: -10 } }, /^$/],
  [
    'a deposit of somebody whose credit is on hold',
    {},
    onOwnAccount,
    { ...onHold(31), paidInAdvance: 10 },
    /^$/,
  ],
  [
    'what a deposit leaves open, by the same customer',
    {},
    onOwnAccount,
    { ...onHold(31), paidInAdvance: 9 },
    /ائتمان محجوز/,
  ],
  ['a deposit that is too small', {}, onOwnAccount, { customer: { ...saad, balance: 95 } }, /سقف الدين/],
  ['paid short, with nobody to owe it', {}, { paid: 8 }, {}, /اختر العميل/],
  ['paid short by some coins', {}, { paid: 9.01 }, {}, /^$/],
  ['paid short as a supervisor allowed', {}, { paid: 8 }, { approved: 0 }, /^$/],
  ['free pieces without the right', { free_qty: 1 }, {}, {}, /موافقة مشرف/],
  ['free pieces with the right', { free_qty: 1 }, {}, { mayDiscount: true }, /^$/],
  [
    'cash that was not paid, by a customer on hold',
    {},
    { paid: 0, customer_id: id },
    onHold(31),
    /ائتمان محجوز/,
  ],
  ['what a customer on hold pays at once', {}, { customer_id: id }, onHold(31), /^$/],
  ['a debt of somebody who is not late enough', {}, { paid: 0, customer_id: id }, onHold(30), /^$/],
  [
    'cash that was not paid, past the limit',
    {},
    { paid: 0, customer_id: id },
    { customer: { ...saad, balance: 95 } },
    /سقف الدين/,
  ],
  ['cash that was not paid, within it', {}, { paid: 0, customer_id: id }, { customer: saad }, /^$/],
  ['next week', {}, {}, { daysOff: -7 }, /تاريخ/],
  [
    'next week, where days may be chosen',
    {},
    {},
    { daysOff: -7, settings: { backdate_sales_enabled: '1' } },
    /^$/,
  ],
])('%s', (_case, item, header, known, objections) => {
  expect(objectionsTo(item, header, known)).toMatch(objections)
})

it.each([
  ['money back to the customer', { total: -5 }],
  ['a quantity below zero', { quantity: -1 }],
  ['more than a till can show', { unit_price: 1e200 }],
  ['no number at all', { total: Number.POSITIVE_INFINITY }],
])('%s is unreadable, also from a queue', (_case, amounts) => {
  expect(saleItemInput.safeParse({ id, ...amounts }).success).toBe(false)
  // The header is mended where a line is refused: a total just below zero and an unreadable paid
  // both become 0, while a negative prev_balance is kept.
  const rest = { id, total: -0.004, prev_balance: -20, paid: 'x' }
  expect(saleInput.parse(rest)).toMatchObject({ total: 0, prev_balance: -20, paid: 0 })
})

describe('a discount that nobody typed', () => {
  // The document is for two pieces, and its grants are measured by the piece: 2 off covers 1 on
  // the single piece sold, and two free pieces cover one.
  const granted = (discount: number, unit_price = 10, free_qty = 0) => ({
    source: {
      discount: 2,
      customer_id: null,
      lines: [{ product_id: id, quantity: 2, unit_price, discount, free_qty }],
    },
  })
  const off = (amount: number, rule_id: string) => ({ meta: { rule_discounts: [{ rule_id, amount }] } })
  // Nothing runs, so 'p1' names no promotion, and even an admin's right does not excuse the claim.
  const promotions = promotionTerms.parse({ running: [], categories: {} })
  /** Of a line of 10: by what it was taken off, what the store knows of it, and whether it needs a supervisor. */
  it.each([
    [
      'a promotion that is none',
      { discount: 1, total: 9, ...off(1, 'p1') },
      { isAdmin: true, promotions },
      /العروض/,
    ],
    ['its document', { product_id: id, discount: 1, total: 9 }, granted(2), /^$/],
    ['beyond its document', { product_id: id, discount: 2, total: 8 }, granted(2), /موافقة/],
    ['the document of other goods', { discount: 1, total: 9 }, granted(2), /موافقة/],
    ['pieces that its document gives', { product_id: id, free_qty: 1 }, granted(0, 10, 2), /^$/],
    ['more of them', { product_id: id, free_qty: 2 }, granted(0, 10, 2), /موافقة/],
  ])('%s', (_case, item, known, objections) => {
    expect(objectionsTo(item, {}, known)).toMatch(objections)
  })

  it('of the whole invoice counts as far as the document holds it', () => {
    // The line stays at 10 and the total falls by the discount, so the sums agree and only the
    // document's own discount of 2 decides.
    const handedOver = (discount: number) =>
      objectionsTo({}, { discount, total: 10 - discount, ...off(discount, 'handoff_discount') }, granted(0))
    expect(handedOver(2)).toBe('')
    expect(handedOver(3)).toMatch(/موافقة/)
  })

  it('a price below all others is named, unless the document has it for all the pieces', () => {
    const milk: KnownProduct = {
      id,
      name: 'حليب',
      sell_price: 12,
      wholesale_price: null,
      price_tiers: [],
      units_json: [],
      tax_rate_id: null,
      parts: [],
      hasRecipe: false,
      offers: [],
    }
    // The line asks 10 for what sells at 12. The document has that price for two pieces, which
    // covers one but not three.
    const dearer = { prices: { ...facts.prices, products: new Map([[id, milk]]) } }
    expect(objectionsTo({ product_id: id }, {}, dearer)).toMatch(/حليب 12.00/)
    expect(objectionsTo({ product_id: id }, {}, { ...dearer, mayDiscount: true })).toBe('')
    expect(objectionsTo({ product_id: id }, {}, { ...dearer, ...granted(0) })).toBe('')
    expect(
      objectionsTo({ product_id: id, quantity: 3, total: 30 }, {}, { ...dearer, ...granted(0) }),
    ).toMatch(/حليب/)
  })
})
