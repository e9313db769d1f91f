import { useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { priceListsApi } from '#src/domain/catalogue/price-lists.ts'

/** How many lines each list has. */
export function useItemCounts() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('price_lists', { counts: true }),
    queryFn: () => priceListsApi.itemCounts(api),
  }).data
}

/** How many customers each list is for. */
export function useCustomerCounts() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('customers', { byPriceList: true }),
    queryFn: () => priceListsApi.customerCounts(api),
  }).data
}
