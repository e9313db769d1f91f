/*
 * Keeps the planned amounts of a year by account and cost centre, and compares them with what has
 * actually moved. Stored, typed and summed amounts all take the form of twelve numbers with
 * January first, and the comparison relies on that. Writing goes through `upsert`, which merges
 * the user's changes into the row as it stands and tries again if somebody else was faster;
 * copying a year uses it too. The comparing functions are pure: rows are built first, then reduced
 * to a pair of budget and actual, from which variance, verdict and totals follow. The hooks at the
 * end load both sides for a screen.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { changedFields } from '#src/core/changed-fields.ts'
import { monthNames } from '#src/core/month-names.ts'
import { newId } from '#src/core/new-id.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { anything, numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { insertOnce } from '#src/core/table-crud.ts'
import { isUuid } from '../is-uuid.ts'
import type { Account } from './accounts.ts'

export const budgetMonthShortNames = [
  'ينا',
  'فبر',
  'مار',
  'أبر',
  'ماي',
  'يون',
  'يول',
  'أغس',
  'سبت',
  'أكت',
  'نوف',
  'ديس',
] as const
export const budgetMonthNames = monthNames

/** Twelve amounts, January first, whatever was stored or typed. */
export function normalizeBudgetMonths(value: unknown): number[] {
  // Mapping over the month names fixes the length at twelve: missing months become 0 and a
  // thirteenth amount is dropped. The array is new on every call, so a caller may change it.
  const amounts: unknown[] = Array.isArray(value) ? value : []
  return budgetMonthNames.map((_, month) => toNumber(amounts[month] as NumberInput))
}

const budget = z.object({
  id: z.string(),
  fiscal_year: z.number(),
  account_code: z.string(),
  /** Null is the store as a whole. */
  cost_center_id: optionalText,
  amounts_json: anything.transform(normalizeBudgetMonths),
  total: numberOrZero,
  notes: optionalText,
  updated_at: optionalText,
})
/** What one account is meant to earn or cost in each month of a year. */
export type Budget = z.output<typeof budget>

const actualRow = z.object({ account_code: z.string(), month: z.number(), amount: numberOrZero })
const readActuals = rpcFigures('budget_actuals', actualRow)

/** By account code, January first. */
export type BudgetActuals = Readonly<Record<string, number[]>>

/**
 * `amounts` may be of any length, as `upsert` brings them to twelve.
 */
export type BudgetInput = {
  fiscalYear: number
  accountCode: string
  /** Empty is the store as a whole. */
  costCenterId: string
  amounts: readonly number[]
  notes?: string | null
}

export type BudgetCopyInput = {
  from: number
  to: number
  /** 1.1 adds a tenth. */
  factor: number
  costCenterId: string
}

const table = 'budgets'
/**
 * A null is found with `is.null`; an `eq.` filter doesn't match it, so the store's own budgets
 * need a filter of their own.
 */
const ofCenter = (id: string): Filters => ({ cost_center_id: id ? `eq.${id}` : 'is.null' })
const invalid = (message: string, code = 'validation') => new ApiError(message, 400, code)

/**
 * 23505 is PostgreSQL's code for a broken unique constraint. Here it means that somebody else has
 * just created the row, so the answer is an empty list and `upsert` reads again. Any other failure
 * is passed on.
 */
function noneWhereTaken(failure: unknown): never[] {
  if (failure instanceof ApiError && failure.code === '23505') return []
  throw failure
}

export const budgetsService = {
  table,

  async year(api: ApiClient, year: number, costCenterId = ''): Promise<Budget[]> {
    const filters = { fiscal_year: `eq.${year}`, ...ofCenter(costCenterId) }
    return validateRows(budget, await api.select(table, { filters, order: 'account_code.asc' }))
  },

  async years(api: ApiClient): Promise<number[]> {
    const rows = (await api.select(table, { select: 'fiscal_year' })) as { fiscal_year: number }[]
    // `sort()` compares as text, which gives the right order for years of four digits.
    return [...new Set(rows.map((row) => Number(row.fiscal_year)))].sort()
  },

  /**
   * There is one budget for a year, account and centre. `id` is the dialog's own, for a new one; `opened` is what the dialog
   * showed: a month that is unchanged since stays as somebody else may have written it, and so do the notes.
   */
  async upsert(
    api: ApiClient,
    input: BudgetInput,
    id: string,
    opened?: Pick<Budget, 'amounts_json' | 'notes'>,
  ): Promise<Budget> {
    const code = input.accountCode.trim()
    if (!code) throw invalid('كود الحساب مطلوب')
    // Brought to twelve numbers first, so that they can be compared month by month with what is
    // stored.
    const typed = normalizeBudgetMonths(input.amounts)
    const notes = input.notes?.trim() || null
    const place = { fiscal_year: input.fiscalYear, account_code: code }
    const filters = {
      fiscal_year: `eq.${input.fiscalYear}`,
      account_code: `eq.${code}`,
      ...ofCenter(input.costCenterId),
    }
    // The total is always worked out from the months that are written with it, so the two can't
    // drift apart.
    const planned = (months: readonly number[]) => ({ amounts_json: months, total: round4(sumOf(months)) })
    // Of two people who write at once the second reads what the first has written, and writes again.
    for (let attempt = 1; attempt <= 5; attempt++) {
      // Read anew in each round, because a failed attempt means that the row has changed or has
      // come into being meanwhile.
      const [existing] = validateRows(budget, await api.select(table, { filters, limit: 1 }))
      if (!existing) {
        const cost_center_id = isUuid(input.costCenterId) ? input.costCenterId : null
        // The id stays the same through all rounds, as the caller has chosen it.
        const row = { id, ...place, cost_center_id, ...planned(typed), notes }
        const [created] = await insertOnce(api, table, row).catch(noneWhereTaken)
        if (created) return budget.parse(created)
        // Somebody else has taken the place; the next round finds that row and merges into it.
        continue
      }
      // Without `opened` the row is compared with itself, and so all typed amounts win.
      const before = opened ?? existing
      // Say the dialog showed 100 for January and somebody has since stored 120. If 100 is still
      // typed, the 120 stays; if 150 is typed, the 150 is written.
      const months = existing.amounts_json.map((amount, month) =>
        typed[month] === before.amounts_json[month] ? amount : (typed[month] ?? 0),
      )
      // Compared with the row as it is now, not with what the dialog showed: if both people typed
      // the same amount, there is nothing to write.
      const isPlanned = months.some((amount, month) => amount !== existing.amounts_json[month])
      // Spreading `false` adds nothing, so months and total are left out of the patch when no
      // month differs. The notes are measured against what the dialog showed.
      const patch = { ...(isPlanned && planned(months)), ...changedFields({ notes }, before) }
      if (Object.keys(patch).length === 0) return existing
      // The update matches the row only while `updated_at` is still what was read. If somebody has
      // written in between, no row comes back and the loop starts over. This relies on
      // `updated_at` changing with each write.
      const asRead = existing.updated_at ? `eq.${existing.updated_at}` : 'is.null'
      const [updated] = await api.update(table, patch, { id: `eq.${existing.id}`, updated_at: asRead })
      if (updated) return budget.parse(updated)
    }
    // Reached after five rounds without success; the code 'changed' sets it apart from wrong
    // input.
    throw invalid('يعدّل غيرك هذه الموازنة الآن — أعد المحاولة', 'changed')
  },

  remove: (api: ApiClient, id: string) => api.delete(table, { id: `eq.${id}` }),

  /** Answers how many accounts were copied. Those that the target year has a budget for keep it. */
  async copyFromYear(api: ApiClient, { from, to, factor, costCenterId }: BudgetCopyInput): Promise<number> {
    // Checked before anything is read, as a year can't be copied onto itself.
    if (from === to) throw invalid('اختر سنةً مصدراً مختلفة عن الهدف')
    const source = await budgetsService.year(api, from, costCenterId)
    if (source.length === 0) throw invalid(`لا توجد موازنات في سنة ${from}`, 'empty')
    // Accounts that already have a budget in the target year are set aside, so 0 is answered if
    // that goes for all of them.
    const planned = new Set((await budgetsService.year(api, to, costCenterId)).map((row) => row.account_code))
    const missing = source.filter((row) => !planned.has(row.account_code))
    for (const { account_code: accountCode, amounts_json, notes } of missing) {
      // Rounding removes what the multiplication leaves behind: 100 * 1.1 gives 110.00000000000001
      // and is stored as 110.
      const amounts = amounts_json.map((amount) => round4(amount * factor))
      // Written one after the other. A failure on the way leaves the earlier copies in place, and
      // a second run takes up the rest.
      await budgetsService.upsert(api, { fiscalYear: to, accountCode, costCenterId, amounts, notes }, newId())
    }
    return missing.length
  },

  // Accounts without movement have no entry, so readers must allow for a missing key.
  async actuals(api: ApiClient, year: number, costCenterId = ''): Promise<BudgetActuals> {
    const center = isUuid(costCenterId) ? costCenterId : null
    const actuals: Record<string, number[]> = {}
    for (const row of await readActuals(api, { p_year: year, p_cost_center_id: center })) {
      const month = Math.trunc(row.month)
      // A month outside 1 to 12 has no place in the array.
      if (!row.account_code || month < 1 || month > 12) continue
      const months = actuals[row.account_code] ?? normalizeBudgetMonths([])
      // Months come counted from 1 and are stored from 0. Several rows for one account and month
      // add up.
      months[month - 1] = (months[month - 1] ?? 0) + row.amount
      actuals[row.account_code] = months
    }
    return actuals
  },
}

/**
 * Both arrays hold the whole year; `throughMonth` merely marks where `budgetToDate` cuts them.
 */
export interface BudgetVsActualRow {
  accountCode: string
  accountName: string
  accountType: 'revenue' | 'expense'
  budget: readonly number[]
  actual: readonly number[]
  /** The last month that is counted to date. */
  throughMonth: number
}

/** Budget and actual of the same months. */
export interface Compared {
  accountType: BudgetVsActualRow['accountType']
  budget: number
  actual: number
}

/**
 * Amounts closer than this count as equal, so that leftovers of rounding don't turn a verdict.
 */
const budgetTolerance = 0.005
const sumOf = (amounts: readonly number[]) => amounts.reduce((sum, amount) => sum + amount, 0)

/**
 * A type guard: after filtering with it, `type` is known to be 'revenue' or 'expense', which the
 * rows of the comparison require.
 */
export const takesBudget = <Item extends Pick<Account, 'type'>>(
  account: Item,
): account is Item & { type: BudgetVsActualRow['accountType'] } =>
  account.type === 'revenue' || account.type === 'expense'

/** What was planned or has moved, income first. The present year is compared up to the present month. */
export function buildBudgetVsActualRows(
  accounts: readonly Pick<Account, 'code' | 'name' | 'type'>[],
  budgets: readonly Pick<Budget, 'account_code' | 'amounts_json'>[],
  actuals: BudgetActuals,
  year: number,
  now: Date,
): BudgetVsActualRow[] {
  // Keyed by account alone, so the budgets must all be of one year and one centre; of two with the
  // same code the later one would win.
  const planned = new Map(budgets.map((row) => [row.account_code, row.amounts_json]))
  // `getMonth` counts from 0, so May gives 5. Any other year, past or coming, counts in full.
  const throughMonth = year === now.getFullYear() ? now.getMonth() + 1 : 12
  const none = normalizeBudgetMonths([])
  // An account needs a budget or an actual amount to appear; the side that it lacks is filled with
  // zeros. Within income and within costs the codes are ordered as text.
  return accounts
    .filter(takesBudget)
    .filter(({ code }) => planned.has(code) || actuals[code])
    .map(({ code, name, type }) => ({
      accountCode: code,
      accountName: name,
      accountType: type,
      budget: planned.get(code) ?? none,
      actual: actuals[code] ?? none,
      throughMonth,
    }))
    .sort(
      (a, b) =>
        Number(a.accountType === 'expense') - Number(b.accountType === 'expense') ||
        (a.accountCode < b.accountCode ? -1 : 1),
    )
}

/** Up to the last month that counts. */
export const budgetToDate = (row: BudgetVsActualRow): Compared => ({
  accountType: row.accountType,
  budget: sumOf(row.budget.slice(0, row.throughMonth)),
  actual: sumOf(row.actual.slice(0, row.throughMonth)),
})

/** Counted from 1. */
export const budgetOfMonth = (row: BudgetVsActualRow, month: number): Compared => ({
  accountType: row.accountType,
  budget: row.budget[month - 1] ?? 0,
  actual: row.actual[month - 1] ?? 0,
})

/**
 * Above zero means more than planned, which is good for income and bad for costs;
 * `isBudgetFavourable` tells the two apart.
 */
export const budgetVariance = ({ budget, actual }: Compared): number => actual - budget

export function budgetVariancePercent(compared: Compared): number {
  const { budget, actual } = compared
  // 150 against a budget of 200 gives -50 / 200, that is -25 percent.
  if (Math.abs(budget) >= budgetTolerance) return (budgetVariance(compared) / budget) * 100
  // Without a budget there is nothing to divide by, so any movement counts as 100 percent and none
  // as 0.
  return Math.abs(actual) < budgetTolerance ? 0 : 100
}

/** Costs that stayed within their budget, income that reached it. */
export const isBudgetFavourable = ({ accountType, budget, actual }: Compared): boolean =>
  accountType === 'expense' ? actual <= budget + budgetTolerance : actual >= budget - budgetTolerance

export interface BudgetVsActualTotals {
  revenueBudget: number
  revenueActual: number
  expenseBudget: number
  expenseActual: number
  netBudget: number
  netActual: number
}

/** To date. */
export function budgetVsActualTotals(rows: readonly BudgetVsActualRow[]): BudgetVsActualTotals {
  // Each row is cut to its own `throughMonth` before the sums, so the totals agree with the rows
  // shown to date.
  const all = rows.map(budgetToDate)
  const sum = (type: Compared['accountType'], side: 'budget' | 'actual') =>
    sumOf(all.filter((row) => row.accountType === type).map((row) => row[side]))
  const totals = {
    revenueBudget: sum('revenue', 'budget'),
    revenueActual: sum('revenue', 'actual'),
    expenseBudget: sum('expense', 'budget'),
    expenseActual: sum('expense', 'actual'),
  }
  return {
    ...totals,
    netBudget: totals.revenueBudget - totals.expenseBudget,
    netActual: totals.revenueActual - totals.expenseActual,
  }
}

/** A year's total over its months in whole coins; what can't be divided falls to December. */
export function spreadEvenly(total: number, round: (amount: number) => number): number[] {
  // The caller's `round` decides how small a coin is. With two decimals 200 gives 16.67 a month,
  // and December takes 200 - 183.37 = 16.63, so it can be less than the others as well as more.
  const month = round(total / 12)
  return budgetMonthNames.map((_, place) => (place < 11 ? month : round(total - 11 * month)))
}

/** What is read again after a budget was written. */
export const budgetQueries = [['budgets']]

/**
 * Year and centre are part of the key, so each pair is cached by itself and a change of either
 * loads anew.
 */
export function useBudgets(year: number, costCenterId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('budgets', { year, cc: costCenterId }),
    queryFn: () => budgetsService.year(api, year, costCenterId),
  })
}

/**
 * Loaded apart from the budgets, under a key of its own with the same year and centre.
 */
export function useBudgetActuals(year: number, costCenterId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('budget_actuals', { year, cc: costCenterId }),
    queryFn: () => budgetsService.actuals(api, year, costCenterId),
  })
}
