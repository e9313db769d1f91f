/*
 * Looks up product names for a list of identifiers and returns them as a map.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'

/** What products are called that promotions know by their identifiers alone. */
export function useProductNames(ids: readonly string[]): ReadonlyMap<string, string> {
  const api = useApi()
  // Blanks and duplicates go and the rest is sorted, so ['b', 'a', '', 'b'] and ['a', 'b'] share
  // one cache entry.
  const names = [...new Set(ids.filter(Boolean))].sort()
  const { data } = useQuery({
    queryKey: queryKeys.list('products', { names }),
    // Cached as a plain object, which the query library can compare between fetches, unlike a
    // `Map`.
    queryFn: async () => Object.fromEntries(await productsApi.namesOf(api, names)),
    enabled: names.length > 0,
    placeholderData: keepPreviousData,
  })
  // The map keeps its identity until the data changes.
  return useMemo(() => new Map(Object.entries(data ?? {})), [data])
}
