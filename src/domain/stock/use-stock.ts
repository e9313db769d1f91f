/*
 * Offers React Query hooks for branches, balances, adjustments and the stock ledger, along with
 * the keys to refresh after stock has changed. Arguments are part of the keys, so each combination
 * is cached by itself. `useMainBalances` builds on two other hooks: it finds the main branch in
 * the list of branches and then asks for that branch's balances. How long an answer counts as
 * fresh depends on how quickly it changes, from not at all for balances to five minutes for
 * movement types.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productInvalidationKeys } from '../catalogue/refresh-products.ts'
import { stockAdjustmentsApi } from './adjustments.ts'
import { branchesApi } from './branches.ts'
import type { ListPage } from './list-page.ts'
import { type StockLedgerFilter, type StockSummaryFilter, stockLedgerApi } from './stock-ledger.ts'

/** Everything that shows stock: what `useAction` refreshes after any change of it. */
export const stockQueries = [...productInvalidationKeys, 'stock_transfers', 'inventory_counts'].map(
  (root) => [root],
)

/** The main branch first. */
export function useBranches(activeOnly = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('branches', { activeOnly }),
    queryFn: () => branchesApi.list(api, activeOnly),
    staleTime: 60_000,
  })
}

/** What a place holds of some products. Nothing while no place is chosen. */
export function useBranchBalances(branchId: string, productIds: readonly string[]) {
  const api = useApi()
  // Duplicates go and the order is fixed, so the same products share one cache entry however they
  // are listed: `b, a, b` and `a, b` both become `a, b`.
  const ids = [...new Set(productIds)].sort()
  // With `staleTime` 0 a cached balance is stale at once and is read again when a component mounts
  // with it.
  return useQuery({
    queryKey: queryKeys.list('branch_stock', { branchId, ids }),
    queryFn: () => branchesApi.balances(api, branchId, ids),
    enabled: branchId !== '' && ids.length > 0,
    staleTime: 0,
  })
}

/** What the main branch holds of some products: adjustments and returns to suppliers take from there. */
export function useMainBalances(productIds: readonly string[]): Map<string, number> | undefined {
  // Looks among the active branches only. Until they have loaded, or if none is the main one, the
  // empty id keeps the balance query from running and the result is undefined, which is not the
  // same as a balance of zero.
  const main = useBranches().data?.find(({ is_main }) => is_main)
  return useBranchBalances(main?.id ?? '', productIds).data
}

export function useStockAdjustments(list: ListPage & { range: DateRange }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_adjustments', list),
    queryFn: () => stockAdjustmentsApi.page(api, list),
    placeholderData: keepPreviousData,
  })
}

/**
 * Takes the range without the page, so turning pages doesn't ask for the totals again.
 */
export function useStockAdjustmentTotals(range: DateRange) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_adjustments', { totals: range }),
    queryFn: () => stockAdjustmentsApi.totals(api, range),
    placeholderData: keepPreviousData,
  })
}

/** Of one product with its balances, else the newest of all. */
export function useStockLedger(filter: StockLedgerFilter) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_ledger', filter),
    // Brings two different reads to one shape; `hasBalance` tells the screen whether the rows
    // carry a running balance.
    queryFn: async () => {
      const { productId, date, type } = filter
      if (!productId) return { ...(await stockLedgerApi.list(api, filter)), hasBalance: false }
      const rows = await stockLedgerApi.runningBalance(api, productId, date, type)
      // The running balance arrives as one plain list, so its length is the total: 12 rows give
      // 12.
      return { rows, total: rows.length, hasBalance: true }
    },
  })
}

export function useStockMovementSummary(filter: StockSummaryFilter) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('stock_movement_summary', filter),
    queryFn: () => stockLedgerApi.summary(api, filter),
  })
}

export function useStockMovementTypes() {
  const api = useApi()
  return useQuery({
    queryKey: ['rpc', 'stock_movement_types'],
    queryFn: () => stockLedgerApi.types(api),
    staleTime: 300_000,
  })
}
