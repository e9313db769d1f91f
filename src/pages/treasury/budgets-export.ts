/*
 * Builds the two tables that the budgets page can export: the plan by month, and the plan against
 * what was booked. Both functions are pure, taking rows the page has already loaded and returning
 * titles, columns and text cells. Amounts go through the caller's money formatter, so a cell holds
 * formatted text, not a number. The cells of a row are matched to the column headings by position
 * alone.
 */
import type { MoneyFormatter } from '#src/core/money.ts'
import type { Account } from '#src/domain/accounting/accounts.ts'
import {
  type Budget,
  type BudgetVsActualRow,
  budgetMonthShortNames,
  budgetToDate,
  budgetVariance,
  budgetVsActualTotals,
} from '#src/domain/accounting/budgets.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { budgetTypeLabel, percentText, verdictLabel } from './budget-report.tsx'

interface OfYear {
  year: number
  centerName: string
  money: MoneyFormatter
}

export function setupExport({
  accounts,
  budgets,
  year,
  centerName,
  money,
}: OfYear & { accounts: readonly Account[]; budgets: readonly Budget[] }): ExportTable {
  // Indexed by account code, so each account finds its budget without a scan; if a code came
  // twice, the later budget would win.
  const planned = new Map(budgets.map((budget) => [budget.account_code, budget]))
  return {
    title: `إعداد الموازنة ${year}`,
    fileBaseName: `budget_${year}`,
    subtitle: `مركز التكلفة: ${centerName}`,
    columns: ['الحساب', ...budgetMonthShortNames, 'الإجمالي'],
    rows: accounts.flatMap(({ code, name }) => {
      // An account without a budget yields an empty array, which flatMap drops, so the export
      // lists planned accounts only, while the screen shows the others with dashes.
      const budget = planned.get(code)
      return budget
        ? [
            [
              `${code} ${name}`,
              ...[...budget.amounts_json, budget.total].map((amount) => money.format(amount)),
            ],
          ]
        : []
    }),
  }
}

/** To date, whichever month the screen shows. */
export function comparisonExport({
  rows,
  year,
  centerName,
  money,
}: OfYear & { rows: readonly BudgetVsActualRow[] }): ExportTable {
  // The footer's deviation is actual minus budget: a planned net of 1000 against an actual net of
  // 800 gives -200.
  const { netBudget, netActual } = budgetVsActualTotals(rows)
  return {
    title: `الموازنة مقابل الفعلي ${year}`,
    fileBaseName: `budget_vs_actual_${year}`,
    subtitle: `مركز التكلفة: ${centerName}`,
    columns: [
      'الحساب',
      'النوع',
      'الموازنة حتى تاريخه',
      'الفعلي حتى تاريخه',
      'الانحراف',
      'النسبة %',
      'التقييم',
    ],
    rows: rows.map((row) => {
      // Budget, actual, variance, percentage and verdict all come from this one pair, so the cells
      // of a row cannot disagree about the period.
      const compared = budgetToDate(row)
      return [
        `${row.accountCode} ${row.accountName}`,
        budgetTypeLabel(row.accountType),
        ...[compared.budget, compared.actual, budgetVariance(compared)].map((amount) => money.format(amount)),
        percentText(compared),
        verdictLabel(compared),
      ]
    }),
    footerTotals: [
      'صافي الإيراد − المصروف',
      '',
      ...[netBudget, netActual, netActual - netBudget].map((amount) => money.format(amount)),
      '',
      '',
    ],
  }
}
