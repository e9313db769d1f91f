/*
 * Checks the money arithmetic of a cart against worked amounts: rounding, the spread of discounts,
 * tax by rate, change, split payment, prices by quantity and the notes suggested for cash. The
 * tests build their lines with `line` and take the remaining inputs from `nothing`, so a case
 * states just the amounts it is about. The functions are called directly, without a store or a
 * server.
 */
import { describe, expect, it } from 'vitest'
import { round2, round4 } from '#src/core/rounding.ts'
import { type CartLine, effectiveUnitPrice } from './line.ts'
import { computeCartTotals, quickCashAmounts, splitTaxByRate } from './totals.ts'

const line = (unitPrice: number, quantity: number, taxRate = 0, extra: Partial<CartLine> = {}) =>
  ({
    unitPrice,
    quantity,
    taxRate,
    discount: 0,
    ruleDiscounts: [],
    priceTiers: [],
    ...extra,
  }) as unknown as CartLine

/**
 * The default rate of 15 reaches the fee alone; a line is taxed at its own rate, which is 0 unless
 * a case sets it.
 */
const nothing = {
  invoiceDiscount: 0,
  promoDiscount: 0,
  loyaltyDiscount: 0,
  couponDiscount: 0,
  extraFee: 0,
  defaultTaxRate: 15,
  paid: 0,
  splitCash: 0,
}

it.each([
  ['a half that is stored a hair low goes up', round2(1.005), 1.01],
  ['so does the tax on 14.50', round2((14.5 * 15) / 100), 2.18],
  ['halves go up, also below zero', round2(-0.125), -0.12],
  ['four decimals', round4(0.00005), 0.0001],
])('rounding: %s', (_rule, actual, expected) => {
  expect(actual).toBe(expected)
})

describe('totals', () => {
  it('spreads the invoice discount by share and taxes each rate on what remains', () => {
    const totals = computeCartTotals({
      ...nothing,
      items: [line(100, 1, 15), line(50, 1, 0)],
      invoiceDiscount: 30,
    })
    // The first line is 100 of 150, so it bears 20 of the 30 and is taxed on 80: 12. The other 10
    // falls on the untaxed line.
    expect(totals.tax.items.map((item) => item.taxAmount)).toEqual([12, 0])
    expect([...totals.tax.byRate]).toEqual([
      [15, 12],
      [0, 0],
    ])
    expect(totals).toMatchObject({ taxable: 120, total: 132 })
  })

  it.each([
    ['an empty cart still pays and taxes its fee', { items: [], extraFee: 10 }, { subtotal: 0, total: 11.5 }],
    [
      'all invoice discounts together never exceed the subtotal',
      { items: [line(100, 1, 15)], invoiceDiscount: 70, promoDiscount: 20, couponDiscount: 30, extraFee: 10 },
      { effectiveInvoiceDiscount: 100, taxable: 0, total: 11.5 },
    ],
    ['money still due is a negative change', { items: [line(100, 1)], paid: 95 }, { change: -5 }],
    [
      'a split takes no more cash than is due',
      { items: [line(100, 1)], splitCash: 140 },
      { splitCash: 100, splitCard: 0 },
    ],
    [
      'a currency of three decimals keeps three',
      { items: [line(0.35, 3, 5)], decimals: 3, paid: 2 },
      { total: 1.103, change: 0.897 },
    ],
  ])('%s', (_rule, input, expected) => {
    // A fee of 10 carries 1.5 tax, hence 11.5 even when discounts of 120 are cut to the subtotal
    // of 100. With three decimals, 1.05 plus 0.053 tax gives 1.103.
    expect(computeCartTotals({ ...nothing, ...input })).toMatchObject(expected)
  })

  it('rounds the tax once, not line by line', () => {
    const split = splitTaxByRate([line(0.1, 1, 15), line(0.1, 1, 15), line(0.1, 1, 15)], 0, 0, 0)
    // Each exact tax is 0.015 and shows as 0.02, but the total rounds 0.045 to 0.05; adding the
    // rounded ones would give 0.06.
    expect(split.items.map((item) => item.taxAmount)).toEqual([0.02, 0.02, 0.02])
    expect(split.totalTax).toBe(0.05)
  })
})

it.each([
  ['below the first tier', 9, 10],
  ['from a tier on', 10, 9],
  ['up to the next', 49, 9],
  ['the highest tier reached', 50, 8],
])('automatic price: %s', (_rule, quantity, expected) => {
  const tiers = [
    { qty: 10, price: 9 },
    { qty: 50, price: 8 },
  ]
  const tiered = line(10, 1, 0, { basePrice: 10, priceTiers: tiers, customerPrice: null })
  expect(effectiveUnitPrice(tiered, quantity)).toBe(expected)
  expect(effectiveUnitPrice({ ...tiered, customerPrice: 7 }, quantity)).toBe(7)
})

it.each([
  [0, [5, 10, 20, 50]],
  [12.5, [20, 50, 100, 200]],
  [480, [500]],
  [1000, []],
])('notes for %d', (amount, expected) => {
  // For 480 the 1000 note is left out, being 520 above the amount.
  expect(quickCashAmounts(amount)).toEqual(expected)
})
