/*
 * Checks how VAT lines are classified and measured, with plain amounts and no database: each entry
 * goes straight to `countedVat`, with a fixed map in place of the account query that `withVat`
 * runs. A helper cuts the result down to its VAT accounts, so that the tables state just a kind
 * and a base. The first table posts as a manual entry, where the other lines decide whether tax
 * counts; the second as a purchase, where the net worth of the goods does. The rest covers the
 * rate guessed for a fee and the split of a sale's tax by rate.
 */
import { describe, expect, it } from 'vitest'
import { countedVat, feeRate, type Use, type VatKind, vatLines } from './vat.ts'

/**
 * An account missing here would count as a `liability` in `countedVat`, so a new code in the
 * tables needs its use here too.
 */
const uses = new Map<string, Use>([
  ['1101', 'payment'],
  ['1102', 'payment'],
  ['1103', 'payment'],
  ['2101', 'payment'],
  ['2102', 'payment'],
  ['1105', 'vat'],
  ['2103', 'vat'],
  ['4101', 'sold'],
  ['4102', 'sold'],
  ['5102', 'sold'],
  ['1104', 'asset'],
  ['1109', 'asset'],
  ['1160', 'asset'],
  ['1200', 'asset'],
  ['5101', 'expense'],
  ['5201', 'expense'],
  ['2105', 'liability'],
  ['3101', 'equity'],
])

/** Account and amount, above zero on the debit side. */
type Lines = Record<string, number>
/** What the return takes of each tax: the kind of document, and what it was taken on. */
type Counted = Record<string, [kind: VatKind | null, taxed?: number | null]>

/**
 * Keyed by account, so an entry can show one line for each VAT account. A line that does not count
 * comes out as `[null]`, without a base.
 */
const countedOf = (lines: Lines, sourceType: string) => {
  // A credit is a debit below zero here, which `signed` reads the same way.
  const entry = Object.entries(lines).map(([account, amount]) => ({ account, debit: amount }))
  const counted = countedVat({ sourceType, description: '', lines: entry }, uses, 15)
  return Object.fromEntries(
    counted.flatMap(({ account, kind, taxed }) =>
      account === '1105' || account === '2103' ? [[account, kind === null ? [kind] : [kind, taxed]]] : [],
    ),
  )
}

// At 15 percent a tax of 3 speaks for a base of 20, though 100 stands beside it; a tax of 20 would
// need 133.33 and gets the 40 there is. A base of null means that nothing stands on the tax's own
// side.
it.each<[string, Lines, Counted]>([
  ['a cost', { 5201: 100, 1105: 15, 1101: -115 }, { 1105: ['purchase', 100] }],
  ['a part of a cost', { 5201: 100, 1105: 3, 2101: -103 }, { 1105: ['purchase', 20] }],
  ['no more than stands beside it', { 1101: 60, 4101: -40, 2103: -20 }, { 2103: ['income', 40] }],
  ['goods of another entry', { 1101: 15, 2103: -15 }, { 2103: ['income', null] }],
  [
    'a service from abroad',
    { 5201: 1000, 1105: 150, 2103: -150, 1102: -1000 },
    { 1105: ['purchase', 1000], 2103: ['income', 1000] },
  ],
  [
    'the same, whose price stands elsewhere',
    { 1105: 150, 2103: -150 },
    { 1105: ['purchase', null], 2103: ['income', null] },
  ],
  [
    'an asset sold at a loss',
    { 1102: 11_500, 5201: 500, 1200: -10_500, 2103: -1500 },
    { 2103: ['income', 10_000] },
  ],
  [
    'an asset sold at a gain',
    { 1102: 11_500, 1200: -9500, 4102: -500, 2103: -1500 },
    { 2103: ['income', 10_000] },
  ],
  ['returned goods', { 5102: 100, 2103: 15, 1101: -115 }, { 2103: ['correction', 100] }],
  ['a bad debt', { 5201: 1000, 2103: 150, 1103: -1150 }, { 2103: ['correction', 1000] }],
  ['a bad debt that was allowed for', { 1109: 1000, 2103: 150, 1103: -1150 }, { 2103: ['correction', 1000] }],
  ['an advance that goes back', { 2102: 1000, 2103: 150, 1102: -1150 }, { 2103: ['correction', 1000] }],
  ['the advance in a final invoice', { 2102: 1000, 2103: 150, 1103: -1150 }, { 2103: ['correction', 1000] }],
  ['an advance from a supplier', { 1102: 1150, 2101: -1000, 1105: -150 }, { 1105: ['return', 1000] }],
  ['a rebate in cash', { 1102: 115, 4102: -100, 1105: -15 }, { 1105: ['return', 100] }],
  ['tax that no purchase may take off', { 5201: 150, 1105: -150 }, { 1105: ['return', null] }],
  ['a cost that was credited', { 2101: 115, 5201: -100, 1105: -15 }, { 1105: ['return', 100] }],
  ['a supplier’s discount', { 2101: 115, 4102: -100, 1105: -15 }, { 1105: ['return', 100] }],
  ['nothing the authority pays back', { 1102: 240, 5201: 5, 1105: -245 }, { 1105: [null] }],
  ['nothing the authority is paid', { 2103: 300.4, 1102: -300, 4102: -0.4 }, { 2103: [null] }],
  ['nothing paid together with rent', { 2103: 300, 5201: 1000, 1102: -1300 }, { 2103: [null] }],
  ['no quarter that is closed', { 2103: 1000, 1105: -600, 2105: -400 }, { 2103: [null], 1105: [null] }],
  ['no quarter without sales', { 1160: 400, 1105: -400 }, { 1105: [null] }],
  ['nothing paid together with a loan', { 2103: 300, 2105: 1000, 1102: -1300 }, { 2103: [null] }],
  ['no opening balance', { 1101: 10_000, 1200: 50_000, 2103: -500, 3101: -59_500 }, { 2103: [null] }],
  ['a cost that the owner has paid', { 5201: 100, 1105: 15, 3101: -115 }, { 1105: ['purchase', 100] }],
])('VAT counts on %s', (_what, lines, expected) => {
  expect(countedOf(lines, 'manual')).toEqual(expected)
})

// Goods are netted first: 100 - 40 leaves 60, less than the 100 that a tax of 15 speaks for. A tax
// of -5 finds no goods on the credit side, yet stays a `purchase` by its source.
it.each<[string, Lines, Counted]>([
  ['goods', { 1104: 100, 1105: 15, 2101: -115 }, { 1105: ['purchase', 100] }],
  [
    'what goods and their cost come to together',
    { 1104: 100, 5101: -40, 1105: 15, 2101: -75 },
    { 1105: ['purchase', 60] },
  ],
  [
    'a tax that was too high at first',
    { 1104: 10, 5101: 5, 1105: -5, 2101: -10 },
    { 1105: ['purchase', null] },
  ],
])('the VAT of a purchase counts on %s', (_what, lines, expected) => {
  expect(countedOf(lines, 'purchase')).toEqual(expected)
})

// With two decimals a rate may miss by less than 0.011: 15 percent of 0.5 is 0.075, near enough to
// 0.08. For 2.8 on 20 the nearest, 5 percent, misses by 1.8, so the rate is worked out as 280 / 20
// = 14.
it.each([
  ['that of its goods', 5, 0.75, [15, 5], 15],
  ['none', 5, 0.004, [15, 5], 0],
  ['one that a coin hides', 0.5, 0.08, [15, 5], 15],
  ['one that nothing else has by now', 20, 2.8, [0, 5], 14],
])('a fee was taxed at %s', (_rate, net, tax, rates, expected) => {
  expect(feeRate({ net, tax }, rates, 2)).toBe(expected)
})

describe('the tax of a sale', () => {
  it('has a line for each rate, which add up to what the receipt says', () => {
    // The nets add up to 67.004 and are scaled to 67, giving 33.33, 16.67, 10 and 7.
    const goods = [
      { rate: 15, net: 33.333 },
      { rate: 15, net: 16.667 },
      { rate: 5, net: 10.004 },
      { rate: 0, net: 7 },
    ]
    // The tax of 8 is shared by rate times base, 750 to 50. Goods at rate 0 take their 7 of the
    // net but get no line, so the bases add up to 60.
    expect(vatLines('credit', goods, { net: 67, tax: 8, decimals: 2 })).toEqual([
      { account: '2103', credit: 7.5, taxRate: 15, taxed: 50 },
      { account: '2103', credit: 0.5, taxRate: 5, taxed: 10 },
    ])
  })
})
