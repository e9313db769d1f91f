/*
 * Checks the comparison of budgets with actual amounts, the verdict on it and the spreading of a
 * year's total. Accounts, budgets and the present day are all handed in, so the results don't
 * depend on when the tests run.
 */
import { describe, expect, it } from 'vitest'
import { roundMoney } from '#src/core/rounding.ts'
import {
  budgetToDate,
  budgetVariancePercent,
  budgetVsActualTotals,
  buildBudgetVsActualRows,
  isBudgetFavourable,
  normalizeBudgetMonths,
  spreadEvenly,
} from './budgets.ts'

/**
 * Out of order on purpose, with an asset among them that must not show up in the comparison.
 */
const accounts = [
  { code: '5201', name: 'إيجار', type: 'expense' },
  { code: '1101', name: 'الصندوق', type: 'asset' },
  { code: '4102', name: 'أخرى', type: 'revenue' },
  { code: '4101', name: 'مبيعات', type: 'revenue' },
  { code: '5202', name: 'رواتب', type: 'expense' },
] as const

it('compares what was planned or has moved, income first, up to the present month of this year alone', () => {
  // Fourteen amounts are cut to twelve, and 'x' counts as 0, which leaves 150 for 4102.
  const budgets = [
    { account_code: '5201', amounts_json: normalizeBudgetMonths(Array(14).fill(1000)) },
    { account_code: '4102', amounts_json: normalizeBudgetMonths([100, '50', 'x']) },
  ]
  const actuals = { '4101': normalizeBudgetMonths([70, 0, 0, 0, 0, 9]) }
  // Months count from 0 here, so 4 is May.
  const may = new Date(2026, 4, 5)
  const rows = buildBudgetVsActualRows(accounts, budgets, actuals, 2026, may)
  // Five months of 1000 make 5000. The 9 of June lies after May and isn't counted, and 5202 is
  // missing for want of both budget and movement.
  expect(rows.map((row) => [row.accountCode, budgetToDate(row).budget, budgetToDate(row).actual])).toEqual([
    ['4101', 0, 70],
    ['4102', 150, 0],
    ['5201', 5000, 0],
  ])
  // The net budget is 150 - 5000 = -4850.
  expect(budgetVsActualTotals(rows)).toMatchObject({ revenueActual: 70, netBudget: -4850, netActual: 70 })
  // A past year counts all twelve months: 70 + 9 = 79 and 12 × 1000 = 12,000.
  const earlier = buildBudgetVsActualRows(accounts, budgets, actuals, 2025, may)
  expect(budgetVsActualTotals(earlier)).toMatchObject({ revenueActual: 79, expenseBudget: 12_000 })
})

describe('a verdict forgives half a coin', () => {
  // The tolerance is 0.005, so a cost of 5000.004 still fits into 5000 and 5000.01 doesn't.
  it.each([
    ['expense', 5000, 5000.004, true, 0],
    ['expense', 5000, 5000.01, false, 0],
    ['revenue', 1000, 999.996, true, 0],
    ['revenue', 1000, 999.99, false, 0],
    ['expense', 200, 150, true, -25],
    ['expense', 0, 10, false, 100],
    ['revenue', 0, 0, true, 0],
  ] as const)('%s of %d, in fact %d', (accountType, budget, actual, isGood, percent) => {
    const compared = { accountType, budget, actual }
    expect(isBudgetFavourable(compared)).toBe(isGood)
    expect(budgetVariancePercent(compared)).toBeCloseTo(percent, 2)
  })
})

// Eleven times 83.33 is 916.63, which leaves 83.37 of 1000 for December.
it.each([
  [1000, 2, 83.33, 83.37],
  [100, 3, 8.333, 8.337],
  [0, 2, 0, 0],
])('%d over a year with %d decimals', (total, decimals, month, december) => {
  const months = spreadEvenly(total, (amount) => roundMoney(amount, decimals))
  expect(months).toEqual([...Array(11).fill(month), december])
})
