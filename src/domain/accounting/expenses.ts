import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type DateRange, dateRangeParams, dateRangePreset, inDateRange } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { optionalText, textOr } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { rpcFigures, rpcObject, rpcRows } from '#src/core/rpc.ts'
import { searched } from '#src/core/search-filter.ts'
import { presentTime } from '#src/core/server-clock.ts'
import type { OutboxOp } from '#src/offline/outbox-op.ts'
import { postOrKeep } from '#src/offline/post-or-keep.ts'
import { toast } from '#src/ui/toast.tsx'
import { renewShiftFigures } from '../shifts/shift-figures.ts'

const expense = z.object({
  id: z.string(),
  title: z.string(),
  amount: z.number(),
  category: optionalText,
  /** One of the names in the store's settings. */
  cost_center: optionalText,
  /** One of the ledger's cost centres. */
  cost_center_id: optionalText,
  payment_method: textOr('cash'),
  /** The day that it is booked on. */
  expense_date: optionalText,
  user_id: optionalText,
  /** Who it was for. */
  employee_id: optionalText,
  notes: optionalText,
  /** When it was recorded. */
  created_at: z.string(),
})
export type Expense = z.output<typeof expense>

export type ExpenseMethod = 'cash' | 'bank' | 'card'

export type ExpenseInput = Pick<
  Expense,
  | 'title'
  | 'amount'
  | 'category'
  | 'cost_center'
  | 'cost_center_id'
  | 'expense_date'
  | 'employee_id'
  | 'notes'
> & { payment_method: ExpenseMethod }

// untranslated: names that a store may change; `Name shipped` has their English
export const defaultExpenseCategories: readonly string[] = [
  'إيجار',
  'رواتب',
  'كهرباء',
  'مياه',
  'صيانة',
  'نقل',
  'تسويق',
  'ضرائب',
  'مشتريات',
  'أخرى',
]

export const expensePaymentMethods: readonly { value: ExpenseMethod; label: string }[] = [
  { value: 'cash', label: 'نقداً (الصندوق)' },
  { value: 'bank', label: 'تحويل بنكي' },
  { value: 'card', label: 'شبكة / بطاقة' },
]

/** Whatever the setting holds, there are categories to choose from. */
export function parseExpenseCategories(stored: string | null | undefined): readonly string[] {
  try {
    const names: unknown = JSON.parse(stored ?? '')
    const known = Array.isArray(names) ? names.map((name) => String(name).trim()).filter(Boolean) : []
    return known.length > 0 ? known : defaultExpenseCategories
  } catch {
    return defaultExpenseCategories
  }
}

export interface ExpenseFilter {
  search: string
  /** `all` or a name. */
  category: string
  /** By the time of recording. */
  range: DateRange
}

const categoryTotal = z.object({ category: optionalText, total: z.number(), count: z.number() })
export type CategoryTotal = z.output<typeof categoryTotal>

/** One page of the expenses that match, with the sums of all of them. */
export interface ExpensePage {
  rows: Expense[]
  categories: CategoryTotal[]
  /** What was recorded today, whatever the filter. */
  today: number
}

const posted = rpcObject(
  'post_expense',
  z.object({ id: z.string(), entry_number: z.string().nullish() }),
  'لم يُرجِع الخادم بيانات المصروف',
)
const deleted = rpcObject(
  'delete_expense',
  z.object({ reversed: z.boolean(), reversal_entry_number: z.string().nullish() }),
)
const listed = rpcRows('list_expenses', expense)
const totals = rpcFigures('expenses_by_category', categoryTotal)

const asked = ({ search, category, range }: ExpenseFilter) => ({
  ...dateRangeParams(range),
  p_search: search,
  p_category: category === 'all' ? null : category,
})

export const expensesApi = {
  table: 'expenses',

  /** Newest first. */
  list: (api: ApiClient, filter: ExpenseFilter, page = 0, pageSize = 200): Promise<Expense[]> =>
    listed(api, { ...asked(filter), p_limit: pageSize, p_offset: page * pageSize }),

  async page(api: ApiClient, filter: ExpenseFilter, page: number, pageSize: number): Promise<ExpensePage> {
    const [rows, categories, today] = await Promise.all([
      expensesApi.list(api, filter, page, pageSize),
      expensesApi.byCategory(api, filter),
      totals(api, dateRangeParams(dateRangePreset('today'))),
    ])
    return { rows, categories, today: expenseSummary(today).total }
  },

  byCategory: (api: ApiClient, filter: ExpenseFilter): Promise<CategoryTotal[]> => totals(api, asked(filter)),

  /**
   * Records an expense. Without a connection it waits on the device. The identifier is the dialog's own, so that a second
   * press after a lost answer posts nothing twice.
   */
  create(
    api: ApiClient,
    input: ExpenseInput,
    id = newId(),
  ): Promise<{ id: string; entryNumber: string | null }> {
    const payload = {
      id,
      user_id: useAppStore.getState().session?.user.id ?? null,
      shift_id: useAppStore.getState().shift?.id ?? null,
      title: input.title.trim(),
      amount: input.amount,
      category: input.category?.trim() || null,
      cost_center: input.cost_center?.trim() || null,
      cost_center_id: input.cost_center_id || null,
      payment_method: input.payment_method,
      expense_date: input.expense_date,
      employee_id: input.employee_id || null,
      notes: input.notes?.trim() || null,
      created_at: presentTime().toISOString(),
    }
    return postOrKeep({
      async post() {
        const { entry_number } = await posted(api, { p_expense: payload, p_may_move: false })
        void renewShiftFigures(api, useAppStore.getState().shift?.id)
        return { id, entryNumber: entry_number ?? null }
      },
      document: {
        id,
        kind: 'expense_create',
        refPrefix: 'EXP',
        payload,
        createdAt: payload.created_at,
      },
      kept({ offlineRef }) {
        toast.info(`تم حفظ المصروف محلياً (${offlineRef}) — سيُرحَّل قيده المحاسبي تلقائياً عند عودة الإنترنت`)
        return { id, entryNumber: offlineRef }
      },
    })
  },

  /** Reverses the entry and removes the expense. Only with a connection. */
  async remove(api: ApiClient, id: string): Promise<{ reversed: boolean; reversalNumber: string | null }> {
    const { reversed, reversal_entry_number } = await deleted(api, { p_expense_id: id })
    void renewShiftFigures(api, useAppStore.getState().shift?.id)
    return { reversed, reversalNumber: reversal_entry_number ?? null }
  },

  async categories(api: ApiClient): Promise<readonly string[]> {
    const filters = { key: 'eq.expense_categories' }
    const rows = (await api.select('settings', { select: 'value', filters, limit: 1 })) as { value: string }[]
    return parseExpenseCategories(rows[0]?.value)
  },

  /** Changes the list as it stands by now: somebody else may have added to it. */
  async changeCategories(
    api: ApiClient,
    change: (names: readonly string[]) => readonly string[],
  ): Promise<void> {
    const value = JSON.stringify(change(await expensesApi.categories(api)))
    await api.insert('settings', { key: 'expense_categories', value }, { upsert: true })
  },
}

export const waitingExpenseNote = 'بانتظار المزامنة التلقائية'

/** An expense as it is listed while it waits on this device. */
export function queuedExpense({ id, offlineRef, createdAt, userId, payload }: OutboxOp): Expense {
  const text = (field: string) => (payload[field] ? String(payload[field]) : null)
  return {
    id,
    title: `${payload.title} (${offlineRef})`,
    amount: toNumber(payload.amount as NumberInput),
    category: text('category'),
    cost_center: text('cost_center'),
    cost_center_id: text('cost_center_id'),
    payment_method: text('payment_method') ?? 'cash',
    expense_date: text('expense_date') ?? todayIso(new Date(createdAt)),
    user_id: userId ?? text('user_id'),
    employee_id: text('employee_id'),
    notes: text('notes') ?? waitingExpenseNote,
    created_at: createdAt,
  }
}

/** As the server chooses them, for those that are on this device. */
export function filterExpenses(
  expenses: readonly Expense[],
  { search, category, range }: ExpenseFilter,
): Expense[] {
  const isFound = searched(search)
  return expenses.filter(
    (row) =>
      isFound(row.title, row.notes) &&
      (category === 'all' || row.category === category) &&
      inDateRange(range, row.created_at),
  )
}

/** The same figures as the server's, of expenses that are on this device. */
export const categoryTotals = (expenses: readonly Expense[]): CategoryTotal[] =>
  expenses.map(({ category, amount }) => ({ category, total: amount, count: 1 }))

export interface ExpenseSummary {
  total: number
  count: number
  /** Of equal ones the first. */
  topCategory: string
}

/** Adds figures up; a category may come several times. */
export function expenseSummary(figures: readonly CategoryTotal[]): ExpenseSummary {
  const byCategory = new Map<string, number>()
  const summary = { total: 0, count: 0, topCategory: '-' }
  for (const { category, total, count } of figures) {
    const name = category || 'أخرى'
    byCategory.set(name, round4((byCategory.get(name) ?? 0) + total))
    summary.total = round4(summary.total + total)
    summary.count += count
  }
  let most = Number.NEGATIVE_INFINITY
  for (const [name, total] of byCategory) {
    if (total <= most) continue
    summary.topCategory = name
    most = total
  }
  return summary
}
