/*
 * Checks the rules by which a product or a group of variants shows its stock and price and answers
 * a press. Each case builds its products through the real schema, so the functions get records of
 * the same form as in the till.
 */
import { describe, expect, it } from 'vitest'
import { type PosProduct, posProduct } from '#src/domain/catalogue/records.ts'
import { catalogStockText, groupPriceText, groupStockText, isLow, pressEffect } from './product-face.ts'

/**
 * The schema fills in what a case leaves out. The values are typed as unknown, so it is the schema
 * and not the compiler that checks them.
 */
const product = (fields: Partial<Record<keyof PosProduct, unknown>>) =>
  posProduct.parse({ id: 'p', name: 'Product', ...fields })

const bundle = { attrs: { bundle_components: [{ product_id: 'a', qty: 1 }] } }
const tester = { attrs: { is_tester: true } }
const named = { scientific_name: 'Paracetamol' }

// Stock text and press are checked together. The tester has 5 in stock and an ingredient, and
// still gives null: alternatives are offered only when the stock is at 0 or below.
it.each<[string, Parameters<typeof product>[0], string, ReturnType<typeof pressEffect>]>([
  ['in stock', { stock_qty: 3 }, '3', 'add'],
  ['less than one left', { stock_qty: 0.4 }, '0.4', 'add'],
  ['out', { stock_qty: 0 }, 'نفد', null],
  ['out, with others in its place', { stock_qty: -1, alternatives_json: ['x'] }, 'نفد', 'alternatives'],
  ['out, with others of the same ingredient', { stock_qty: 0, ...named }, 'نفد', 'alternatives'],
  ['a service', { is_service: true }, '—', 'add'],
  ['a bundle, whatever its own stock', { stock_qty: 0, ...bundle }, 'طقم', 'add'],
  ['a tester', { stock_qty: 5, ...tester, ...named }, 'تستر', null],
])('%s', (_case, fields, stock, effect) => {
  expect(catalogStockText(product(fields))).toBe(stock)
  expect(pressEffect(product(fields), { scientificName: true })).toBe(effect)
})

it('offers the same ingredient only where the store works with ingredients', () => {
  expect(pressEffect(product({ stock_qty: 0, ...named }), { scientificName: false })).toBeNull()
})

it('calls a product low that has come down to its least stock', () => {
  // The limit itself counts as low: with a least stock of 5, both 4 and 5 are low and 6 is not.
  const quantities = [4, 5, 6].map((stock_qty) => isLow(product({ stock_qty, min_stock: 5 })))
  expect(quantities).toEqual([true, true, false])
})

describe('a group', () => {
  const group = (...variants: Parameters<typeof product>[0][]) => variants.map(product)

  it.each([
    ['adds up what is there', group({ stock_qty: 2 }, { stock_qty: 3 }), '5'],
    ['is not out because another size is oversold', group({ stock_qty: 2 }, { stock_qty: -2 }), '2'],
    ['is out when all are', group({ stock_qty: 0 }, { stock_qty: -1 }), 'نفد'],
    ['is made to order when one of them is', group({ stock_qty: 0 }, { is_service: true }), 'يُحضَّر'],
  ])('%s', (_case, variants, text) => {
    expect(groupStockText(variants, 'food')).toBe(text)
  })

  it.each([
    ['one price', [10, 10], false, '10'],
    ['the lowest of several', [12, 8], false, 'من 8'],
    ['what a wholesaler charges', [12, 8], true, '7'],
  ])('shows %s', (_case, prices, wholesale, text) => {
    // All variants share the wholesale price of 7, so its text has no "من", though the retail
    // prices 12 and 8 differ.
    const variants = prices.map((sell_price) => product({ sell_price, wholesale_price: 7 }))
    expect(groupPriceText(variants, { wholesale }, String)).toBe(text)
  })
})
