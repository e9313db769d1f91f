/*
 * Offers expense categories read from the server and cost centers split from a store setting,
 * trimmed and without blank lines.
 */
import { useQuery } from '@tanstack/react-query'
import { useSetting } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultExpenseCategories, expensesApi } from '#src/domain/accounting/expenses.ts'

export function useExpenseCategories(): readonly string[] {
  const api = useApi()
  const { data } = useQuery({
    queryKey: queryKeys.list('settings', 'expense_categories'),
    queryFn: () => expensesApi.categories(api),
    staleTime: 60_000,
  })
  // The defaults stand in while the answer is pending or has failed. An empty list from the server
  // is kept as it is.
  return data ?? defaultExpenseCategories
}

/** The names that stand in the store's settings, one a line. */
export const useTextCostCenters = (): string[] =>
  useSetting('cost_centers')
    .split('\n')
    .map((name) => name.trim())
    .filter(Boolean)
