/*
 * Checks the arithmetic of the stock valuation on small made-up rows: the comparison with the
 * account balance, its absence for a part of the stock, and the grouping by category. No server is
 * involved, as both tested functions work on plain data.
 */
import { expect, it } from 'vitest'
import { type ValuationRow, valuationByCategory, valuationSummary } from './inventory-valuation.ts'

/**
 * The share stays 0 because the tested functions work from quantity and cost and give shares of
 * their own.
 */
const row = (qty: number, cost: number, category_name = 'مشروبات'): ValuationRow => ({
  product_id: `${qty} ${cost}`,
  name: '',
  barcode: null,
  category_name,
  qty,
  cost,
  value: qty * cost,
  share: 0,
})

it.each([
  ['less than half a coin apart is the same', [row(1, 0.004)], 0.003, { isMatched: true, variancePct: 0 }],
  ['books without stock are off by all of it', [row(4, 25)], 0, { variance: 100, variancePct: 100 }],
  ['books below zero turn the percentage round', [row(4, 25)], -50, { variance: 150, variancePct: -300 }],
  ['sold before it came lowers the value', [row(-2, 5), row(3, 10)], 20, { variance: 0, isMatched: true }],
])('%s', (_rule, rows, glBalance, match) => {
  // In the third case 4 × 25 = 100 against -50 differs by 150, and 150 / -50 gives -300 percent.
  expect(valuationSummary({ asOf: '2026-12-31', glBalance, rows })).toMatchObject({ match })
})

it('compares no part of the stock with the books', () => {
  const part = valuationSummary({ asOf: '2026-12-31', glBalance: null, rows: [row(-2, 5)] })
  expect(part).toEqual({ stockValue: -10, itemCount: 1, negativeQtyCount: 1 })
})

it('adds up the categories, the dearest first', () => {
  const rows = [row(1, 10, 'ألبان'), row(2, 15), row(3, 0, 'خبز'), row(1, 10)]
  expect(valuationByCategory(rows)).toEqual([
    { name: 'مشروبات', itemCount: 2, qty: 3, value: 40, share: 80 },
    { name: 'ألبان', itemCount: 1, qty: 1, value: 10, share: 20 },
    { name: 'خبز', itemCount: 1, qty: 3, value: 0, share: 0 },
  ])
})
