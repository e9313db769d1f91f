/*
 * Checks which objections saleObjections raises against a sale, and which amounts the two input
 * schemas read at all. A case states only how it differs from a plain sale of one line for 10;
 * objectionsTo parses those differences through the real schemas, lays them over the shared facts
 * and joins the reasons into one string. An empty string therefore means that nothing speaks
 * against the sale. The later group covers discounts and low prices that a promotion or the source
 * document may account for.
 */
import { describe, expect, it } from 'vitest'
import { type SaleInput, type SaleItemInput, saleInput, saleItemInput } from './sale-input.ts'
import { type SaleFacts, saleObjections } from './sale-rules.ts'

/**
 * One identifier serves as line, sale, product and customer, so lookups by id match as soon as a
 * case names it.
 */
const id = '00000000-0000-4000-8000-000000000001'
/**
 * These facts grant nothing, so a case must bring each right or document that it relies on. The
 * merge is shallow: a case that passes settings replaces the whole object.
 */
const facts: SaleFacts = {
  settings: {},
  customer: null,
  coupon: null,
  promotions: new Map(),
  source: null,
  underpriced: [],
  approved: null,
  isInsured: false,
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
  const line = saleItemInput.parse({ id, quantity: 1, unit_price: 10, total: 10, ...item })
  const total = header.total ?? line.total
  // The total comes after the header's fields so that line, sale and default payment agree. Unless
  // a case sets paid, the sale is paid in full and no debt gets in its way.
  const sale = saleInput.parse({ id, subtotal: line.total, paid: Math.max(0, total), ...header, total })
  return saleObjections(sale, [line], { ...facts, ...known })
    .map(({ reason }) => reason)
    .join()
}

/**
 * Paid must be 0 here, as the helper would otherwise count the full 10 as paid besides the share.
 */
const onOwnAccount = { customer_id: id, credit_party_id: id, credit_party_amount: 10, paid: 0 }
/**
 * An unpaid 10 brings the balance of 90 to exactly the limit of 100, which still passes; from 95
 * it reaches 105 and is refused.
 */
const saad = { name: 'سعد', balance: 90, credit_limit: 100, loyalty_points: 0 }

// Columns are the name, line, header, facts and expected reasons. The tolerance of a line grows
// with quantity and price: 2400 × 2.0833 is 4999.92, and the missing 0.08 lies within about 0.155.
it.each([
  ['a plain sale', {}, {}, {}, /^$/],
  // 24 pieces for 50 are 2.083333 each, and four decimals travel.
  ['a hundred packs by the piece', { quantity: 2400, unit_price: 2.0833, total: 5000 }, {}, {}, /^$/],
  ['gold by the gram', { quantity: 1.2346, unit_price: 5000, total: 6172.8 }, {}, {}, /^$/],
  ['a line that is not its price', { quantity: 2, total: 19 }, {}, {}, /لا تتطابق/],
  ['a discount beyond the price', { discount: 60, total: 0 }, {}, { isAdmin: true }, /لا تتطابق/],
  ['a share that nobody has taken over', {}, { credit_party_amount: 5 }, {}, /لا تتطابق/],
  ['a share above the total', {}, { credit_party_id: id, credit_party_amount: 11 }, {}, /لا تتطابق/],
  ['a share on a stranger’s account', {}, { credit_party_id: id, credit_party_amount: 5 }, {}, /شركة تأمين/],
  ['a share of an insurer', {}, { credit_party_id: id, credit_party_amount: 5 }, { isInsured: true }, /^$/],
  ['a deposit that is used up', {}, onOwnAccount, { customer: { ...saad, balance: -10 } }, /^$/],
  ['a deposit that is too small', {}, onOwnAccount, { customer: { ...saad, balance: 95 } }, /سقف الدين/],
  ['paid short, with nobody to owe it', {}, { paid: 8 }, {}, /اختر العميل/],
  ['paid short by some coins', {}, { paid: 9.01 }, {}, /^$/],
  ['paid short as a supervisor allowed', {}, { paid: 8 }, { approved: 0 }, /^$/],
  ['free pieces without the right', { free_qty: 1 }, {}, {}, /موافقة مشرف/],
  ['free pieces with the right', { free_qty: 1 }, {}, { mayDiscount: true }, /^$/],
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
  // Only /^$/ demands that there is no objection; the other patterns also match when further
  // reasons are joined on.
  expect(objectionsTo(item, header, known)).toMatch(objections)
})

it.each([
  ['money back to the customer', { total: -5 }],
  ['a quantity below zero', { quantity: -1 }],
  ['more than a till can show', { unit_price: 1e200 }],
  ['no number at all', { total: Number.POSITIVE_INFINITY }],
])('%s is unreadable, also from a queue', (_case, amounts) => {
  expect(saleItemInput.safeParse({ id, ...amounts }).success).toBe(false)
  // The header is more lenient than a line: a negative previous balance stays, while an unreadable
  // payment becomes 0 instead of failing the parse.
  const rest = { id, total: -0.004, prev_balance: -20, paid: 'x' }
  expect(saleInput.parse(rest)).toMatchObject({ total: 0, prev_balance: -20, paid: 0 })
})

describe('a discount that nobody typed', () => {
  // Without rules a bogo has a get_qty of 0 and can take nothing off, so all 10 of its claimed
  // discount is left over. Ten percent of 10 covers a claim of 1, but leaves 2 of a claim of 3.
  const promotion = (discount_type: string, discount_value: number, rules = {}) => ({
    promotions: new Map([['p1', { id: 'p1', discount_type, discount_value, rules }]]),
  })
  // The line discount belongs to both pieces together: granted(2) allows 1 for a single piece. A
  // line without the product_id finds no match and is granted nothing.
  const granted = (discount: number, unit_price = 10) => ({
    source: { discount: 2, lines: [{ product_id: id, quantity: 2, unit_price, discount }] },
  })
  const off = (amount: number, rule_id: string) => ({ meta: { rule_discounts: [{ rule_id, amount }] } })
  /** Of a line of 10: by what it was taken off, what the store knows of it, and whether it needs a supervisor. */
  it.each([
    ['a promotion that ran', { discount: 1, total: 9, ...off(1, 'p1') }, promotion('percentage', 10), /^$/],
    ['more than it gives', { discount: 3, total: 7, ...off(3, 'p1') }, promotion('percentage', 10), /موافقة/],
    ['a free third of nothing', { discount: 10, total: 0, ...off(10, 'p1') }, promotion('bogo', 0), /موافقة/],
    ['an invented rule', { discount: 1, total: 9, ...off(1, 'p2') }, promotion('percentage', 10), /موافقة/],
    ['its document', { product_id: id, discount: 1, total: 9 }, granted(2), /^$/],
    ['beyond its document', { product_id: id, discount: 2, total: 8 }, granted(2), /موافقة/],
    ['the document of other goods', { discount: 1, total: 9 }, granted(2), /موافقة/],
  ])('%s', (_case, item, known, objections) => {
    expect(objectionsTo(item, {}, known)).toMatch(objections)
  })

  it('of the whole invoice counts as far as the document holds it', () => {
    // The line discount is 0, so only the document's own discount of 2 can cover the claim; 3
    // leaves 1 over. The total falls with the discount to keep the sums matching.
    const handedOver = (discount: number) =>
      objectionsTo({}, { discount, total: 10 - discount, ...off(discount, 'handoff_discount') }, granted(0))
    expect(handedOver(2)).toBe('')
    expect(handedOver(3)).toMatch(/موافقة/)
  })

  it('a price below all others is named, unless the document has it for all the pieces', () => {
    const current = { product_id: id, price: 12, price_tiers: [] }
    const cheap = { underpriced: [{ itemId: id, name: 'حليب', price: 12, current }] }
    expect(objectionsTo({ product_id: id }, {}, cheap)).toMatch(/حليب 12.00/)
    // With the right to discount, a low price alone needs no approval.
    expect(objectionsTo({ product_id: id }, {}, { ...cheap, mayDiscount: true })).toBe('')
    expect(objectionsTo({ product_id: id }, {}, { ...cheap, ...granted(0) })).toBe('')
    // The document holds two pieces at 10. A third stays open, so its price is granted to none of
    // them and the line counts as too cheap again.
    expect(objectionsTo({ product_id: id, quantity: 3, total: 30 }, {}, { ...cheap, ...granted(0) })).toMatch(
      /حليب/,
    )
  })
})
