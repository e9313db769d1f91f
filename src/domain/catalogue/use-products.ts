import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { posTaxRatesApi } from './pos-catalogue.ts'
import { fetchProductStats } from './product-stats.ts'
import { type ProductListQuery, productsApi } from './products.ts'

export function useProductStats(range: DateRange) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('products', { figures: range }),
    queryFn: () => fetchProductStats(api, range),
  })
}

/** The page before stays in view while the next one loads. */
export function useProductsPage(query: ProductListQuery) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('products', query),
    queryFn: () => productsApi.page(api, query),
    placeholderData: keepPreviousData,
  })
}

export function useProduct(id: string | undefined) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('products', id ?? ''),
    queryFn: () => productsApi.get(api, id ?? ''),
    enabled: Boolean(id),
    staleTime: 0,
  })
}

/** Also those that are no longer given: a product may still have one. */
export function useProductTaxRates() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('tax_rates', { forProduct: true }),
    queryFn: () => posTaxRatesApi.all(api),
    staleTime: 60_000,
  })
}

/** For `ProductPickDialog`. Screens that add one product after another take the `ProductPickerField`. */
export function usePickerProducts() {
  const api = useApi()
  return useQuery({
    queryKey: ['products', 'picker'],
    queryFn: () => productsApi.listPickerProducts(api),
    staleTime: 60_000,
  })
}
