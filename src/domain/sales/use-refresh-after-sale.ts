import { useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { whenIdle } from '#src/core/when-idle.ts'
import { invalidateProductQueries } from '../catalogue/refresh-products.ts'

/** Has everything that a sale changes read again, behind the cashier's back. */
export function useRefreshAfterSale(): () => void {
  const queries = useQueryClient()
  return useCallback(() => {
    // The next customer's first scan comes before it.
    const documents = ['orders', 'kitchen', 'quotations', 'sales', 'sales-stats', 'refunds']
    const more = ['pos-categories', 'pos-food-tables', 'customer_credit_status', ...documents]
    whenIdle(() => void invalidateProductQueries(queries, more))
    // A sold piece must not be offered again, not even for the moment until the list is renewed.
    for (const root of ['serial_numbers', 'product_batches']) queries.removeQueries({ queryKey: [root] })
  }, [queries])
}
