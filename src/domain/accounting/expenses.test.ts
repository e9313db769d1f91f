/*
 * Checks that damaged or empty settings still give categories, and that sums by category are
 * exact.
 */
import { expect, it } from 'vitest'
import { defaultExpenseCategories, expenseSummary, parseExpenseCategories } from './expenses.ts'

it.each([
  ['names without the spaces round them', '[" وقود ", "إيجار", ""]', ['وقود', 'إيجار']],
  ['nothing was ever saved', null, defaultExpenseCategories],
  ['only blanks', '[" "]', defaultExpenseCategories],
  ['no list', '{"a": 1}', defaultExpenseCategories],
  ['damaged', '["إيجار"', defaultExpenseCategories],
])('reads the categories: %s', (_case, stored, expected) => {
  expect(parseExpenseCategories(stored)).toEqual(expected)
})

// The two parts of نقل, 10.1 and 20.2, are rounded to 30.3 and tie with إيجار; the name met first
// wins. The null category is counted under أخرى, giving 5 + 1 = 6.
it('adds a category up from what the server and the device know, and names the first of equal ones', () => {
  const of = (category: string | null, total: number, count = 1) => ({ category, total, count })
  const figures = [of('نقل', 10.1), of('إيجار', 30.3, 2), of(null, 5), of('نقل', 20.2), of('أخرى', 1)]
  expect(expenseSummary(figures)).toEqual({ total: 66.6, count: 6, topCategory: 'نقل' })
  expect(expenseSummary([])).toEqual({ total: 0, count: 0, topCategory: '-' })
})
