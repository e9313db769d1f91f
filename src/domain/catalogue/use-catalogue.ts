import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useCallback } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { getSyncEngine, type SyncEngine, useIsOffline } from '#src/core/sync-status.ts'
import { posCategoriesApi, posProductsApi, posTaxRatesApi } from './pos-catalogue.ts'
import { productsByIds } from './product-lookup.ts'
import { applyQueuedStockToList, useQueuedStock } from './queued-stock.ts'
import { category, type PosProduct, taxRate } from './records.ts'
import { readWholeSnapshot } from './snapshot-products.ts'

/** The copy on this device while the engine is offline, else null: then the server is asked. */
const snapshotWhen = (offline: boolean): SyncEngine['snapshot'] | null =>
  offline ? (getSyncEngine()?.snapshot ?? null) : null

/** The products that the till shows: those that match the search, else those of the category, else all. */
export function usePosProducts(search = '', categoryId: string | null = null) {
  const api = useApi()
  const offline = useIsOffline()
  return useQuery({
    queryKey: queryKeys.list('pos-products', { search, categoryId, offline }),
    queryFn: () => {
      const snapshot = snapshotWhen(offline)
      return snapshot ? storedProducts(snapshot, search, categoryId) : listedProducts(api, search, categoryId)
    },
    select: useLessQueued(),
    placeholderData: keepPreviousData,
    networkMode: 'always',
  })
}

const listedProducts = (api: ApiClient, search: string, categoryId: string | null) => {
  if (search) return posProductsApi.search(api, search)
  return categoryId ? posProductsApi.byCategory(api, categoryId) : posProductsApi.active(api)
}

async function storedProducts(
  snapshot: SyncEngine['snapshot'],
  search: string,
  categoryId: string | null,
): Promise<PosProduct[]> {
  const rows = await (search ? snapshot.searchProducts(search) : snapshot.products())
  return (await readWholeSnapshot(rows)).filter(
    (product) => product.is_active && (search !== '' || !categoryId || product.category_id === categoryId),
  )
}

/** Lowers the stock of a cached list by what queued sales have taken, without reading the list again. */
function useLessQueued() {
  const queued = useQueuedStock()
  return useCallback((products: PosProduct[]) => applyQueuedStockToList(products, queued), [queued])
}

export function usePosProductsByIds(productIds: readonly string[]) {
  const api = useApi()
  const offline = useIsOffline()
  const ids = [...new Set(productIds.filter(Boolean))].sort()
  return useQuery({
    queryKey: queryKeys.list('pos-products', { ids, offline }),
    queryFn: () => productsByIds(api, ids),
    select: useLessQueued(),
    enabled: ids.length > 0,
    staleTime: 60_000,
    networkMode: 'always',
  })
}

export function usePosCategories() {
  const api = useApi()
  const offline = useIsOffline()
  return useQuery({
    queryKey: queryKeys.list('pos-categories', { offline }),
    queryFn: async () => {
      const rows = await snapshotWhen(offline)?.categories()
      return rows
        ? validateRows(category, rows).filter((each) => each.is_active)
        : posCategoriesApi.active(api)
    },
    networkMode: 'always',
  })
}

export function usePosTaxRates() {
  const api = useApi()
  const offline = useIsOffline()
  return useQuery({
    queryKey: queryKeys.list('tax_rates', { offline }),
    queryFn: async () => {
      const rows = await snapshotWhen(offline)?.taxRates()
      return rows ? validateRows(taxRate, rows) : posTaxRatesApi.all(api)
    },
    staleTime: 300_000,
    networkMode: 'always',
  })
}
