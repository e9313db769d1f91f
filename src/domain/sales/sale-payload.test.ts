/*
 * Checks the data that a posted sale sends, how the answer is read, and how a cart line survives
 * being held. The cases share one cart line and one sale, and change only what they are about. The
 * last test runs many random carts through the screen's totals and then through the payload,
 * because both must reach the same amount.
 */
import { expect, it } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { newCartLine } from '../cart/line.ts'
import { computeCartTotals } from '../cart/totals.ts'
import { posProduct } from '../catalogue/records.ts'
import { cartLineFromJson, cartLineToJson } from './held-items.ts'
import { buildSaleItemsPayload, buildSalePayload, type SubmitSaleInput } from './sale-payload.ts'
import { parsePostSaleResult } from './sale-posting.ts'

const uuid = '6f9619ff-8b86-4011-b42d-00c04fc964ff'
const rice = posProduct.parse({ id: 'p1', name: 'أرز', sell_price: 50 })
const line = {
  ...newCartLine(rice, { price: 50, qty: 2, base: 50, manual: false, special: null }),
  discount: 1,
  ruleDiscounts: [{ ruleId: 'promo', amount: 2.34567, label: 'عرض' }],
  note: '  ',
}
/**
 * The line's own discounts are cleared, and 10 off and 10 tax cancel out, so the total is 100
 * unless a case changes it.
 */
const sale = (input: Partial<SubmitSaleInput> = {}) =>
  buildSalePayload({
    id: uuid,
    items: [{ ...line, discount: 0, ruleDiscounts: [] }],
    discount: 10,
    tax: 10,
    extraFee: 0,
    paymentMethod: 'cash',
    saleChannel: 'retail',
    loyaltyEarn: 0,
    loyaltyRedeem: 0,
    ...input,
  })

// With another party in the sale, change is measured against the customer's own share: 100 - 80
// leaves 20, so 50 paid gives 30 back.
it.each([
  ['cash is paid in full unless said otherwise', {}, { total: 100, paid: 100, change_amount: 0 }],
  ['a credit sale is not paid', { paymentMethod: 'credit' }, { paid: 0, change_amount: 0 }],
  ['more than the total is change', { paid: 120 }, { paid: 120, change_amount: 20 }],
  ['less is none', { paid: 80 }, { paid: 80, change_amount: 0 }],
  [
    'what is no identifier stays at home',
    { shiftId: 'x', branchId: uuid },
    { shift_id: null, branch_id: uuid },
  ],
  [
    'a parked cart is the document that its prices come from',
    { heldId: uuid },
    { held_id: uuid, source_document: { kind: 'held', id: uuid } },
  ],
  ['a coupon code is tidied', { couponCode: ' ramadan ' }, { coupon_code: 'RAMADAN' }],
  [
    'another party owes no more than the total',
    { creditParty: { partyId: uuid, amount: 900 }, paymentDetails: { policy: 7 } },
    { credit_party_amount: 100, payment_details: { policy: 7, credit: 100, party_id: uuid } },
  ],
  [
    'change is what was paid beyond the own share',
    { creditParty: { partyId: uuid, amount: 80 }, paid: 50 },
    { total: 100, paid: 50, change_amount: 30 },
  ],
] as const)('%s', (_rule, input, expected) => {
  expect(sale(input as Partial<SubmitSaleInput>)).toMatchObject(expected)
})

it('a back-dated sale keeps its time of day', () => {
  // Months count from 0, so 4 is May. Both sides are built from local time, so the result does not
  // depend on the machine's time zone.
  const { created_at } = sale({ now: new Date(2026, 4, 20, 9, 30), saleDate: new Date(2026, 4, 2) })
  expect(created_at).toBe(new Date(2026, 4, 2, 9, 30).toISOString())
})

it('a line carries what was taken off and why', () => {
  // The line's own 1 and the rule's 2.34567 make 3.3457 at four decimals, which leaves 96.6543 of
  // 100.
  expect(buildSaleItemsPayload([line], () => uuid)).toEqual([
    expect.objectContaining({
      id: uuid,
      discount: 3.3457,
      total: 96.6543,
      meta: { rule_discounts: [{ rule_id: 'promo', amount: 2.3457, label: 'عرض' }] },
    }),
  ])
  // Without rule discounts there is no `meta` at all: the blank note does not create one.
  expect(buildSaleItemsPayload([{ ...line, ruleDiscounts: [] }])[0]).not.toHaveProperty('meta')
})

// Where the answer has no id, the one that was sent stands in for it, so even an empty answer
// leads to the sale.
it.each([
  ['a number alone', ['INV-7'], { saleId: uuid, invoiceNumber: 'INV-7' }],
  ['nothing', null, { saleId: uuid, invoiceNumber: '' }],
  [
    'a record',
    { id: 's', invoice_number: 'INV-8', status: 'pending', warnings: ['', 'نقص'], duplicate: true },
    { saleId: 's', invoiceNumber: 'INV-8', reconciliationPending: true, warnings: ['نقص'], duplicate: true },
  ],
])('an answer that is %s still means that the sale is posted', (_form, reply, expected) => {
  expect(parsePostSaleResult(reply, uuid)).toMatchObject(expected)
})

it('a held line comes back as it went, and a foreign one without harm', () => {
  // The zero price and the null expiry date are there because a careless reader would take them
  // for missing.
  const held = {
    ...line,
    note: 'هدية',
    customerPrice: 0,
    batchPicks: [{ batchId: 'b', batchNumber: '7', qty: 1, expiryDate: null }],
  }
  expect(cartLineFromJson(JSON.parse(JSON.stringify(cartLineToJson(held))))).toEqual(held)
  // A quantity of zero becomes 1, and rule discounts that are worth nothing or are no objects are
  // dropped.
  expect(
    cartLineFromJson({ quantity: '0', rule_discounts: [{ rule_id: 'x', amount: 0 }, 5], meta: [] }),
  ).toMatchObject({
    quantity: 1,
    productId: '',
    ruleDiscounts: [],
    meta: {},
  })
})

it.each([2, 3])('the total that is sent is the one on the screen, with %d decimals', (decimals) => {
  // The sale input carries no decimals, so the store's currency has to agree with those given to
  // `computeCartTotals` below.
  useAppStore.getState().setCurrency(decimals === 3 ? 'KWD' : 'SAR')
  const random = seeded(decimals)
  for (let cart = 0; cart < 2_000; cart++) {
    // Prices in hundredths times quantities in thousandths give up to five decimals, as in 1.99 *
    // 1.255 = 2.49745, so rounding matters in these carts.
    const items = Array.from({ length: 1 + Math.floor(random() * 4) }, () => ({
      ...line,
      discount: 0,
      ruleDiscounts: [],
      unitPrice: Math.ceil(random() * 4000) / 100,
      quantity: Math.ceil(random() * 3000) / 1000,
      taxRate: random() < 0.2 ? 0 : 15,
    }))
    const printed = computeCartTotals({
      items,
      invoiceDiscount: random() < 0.3 ? random() * 3 : 0,
      promoDiscount: 0,
      loyaltyDiscount: 0,
      couponDiscount: 0,
      extraFee: 0,
      defaultTaxRate: 15,
      paid: 0,
      splitCash: 0,
      decimals,
    })
    // The payload starts from the lines, discount and tax that the screen worked out. `paid` is
    // left out, so the cash default must equal the printed total too.
    const { total, paid } = sale({
      items: printed.tax.items,
      discount: printed.effectiveInvoiceDiscount,
      tax: printed.tax.totalTax,
    })
    expect([total, paid]).toEqual([printed.total, printed.total])
  }
  // The store is shared by the tests here, so the currency is put back.
  useAppStore.getState().setCurrency('SAR')
})
