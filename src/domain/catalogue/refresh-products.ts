import type { QueryClient } from '@tanstack/react-query'

/** What shows products or their stock; `rpc` stands for every report. */
export const productInvalidationKeys = [
  'products',
  'pos-products',
  'till-products',
  'stock_ledger',
  'stock_adjustments',
  'product_batches',
  'serial_numbers',
  'branch_stock',
  'branches',
  'rpc',
] as const

/** Has every list that a changed product or stock makes old read again. */
export async function invalidateProductQueries(
  queries: QueryClient,
  more: readonly string[] = [],
): Promise<void> {
  await Promise.all(
    [...productInvalidationKeys, ...more].map((root) => queries.invalidateQueries({ queryKey: [root] })),
  )
}

/** The same for `useAction`, after a change that may also touch the categories. */
export const productQueries = [...productInvalidationKeys, 'categories'].map((root) => [root])
