import { keepPreviousData, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  getSyncEngine,
  type SnapshotRow,
  type SyncEngine,
  useIsOffline,
  useSyncStatus,
} from '#src/core/sync-status.ts'
import { storeSettings } from '../settings/store-settings.ts'
import { posCategoriesApi, posProductsApi, posTaxRatesApi } from './pos-catalogue.ts'
import { productsByIds } from './product-lookup.ts'
import { applyQueuedStockToList, useQueuedStock } from './queued-stock.ts'
import { category, type PosProduct, taxRate } from './records.ts'
import { byArabicName, readWholeSnapshot } from './snapshot-products.ts'

/** The copy on this device while the engine is offline, else null: then the server is asked. */
const snapshotWhen = (offline: boolean): SyncEngine['snapshot'] | null =>
  offline ? (getSyncEngine()?.snapshot ?? null) : null

/** The products that the till shows: those that match the search, else those of the category, else all. */
export function usePosProducts(search = '', categoryId: string | null = null) {
  const api = useApi()
  const offline = useIsOffline()
  const lessQueued = useLessQueued()
  const select = useCallback(
    (products: PosProduct[]) =>
      lessQueued(
        search === '' && categoryId
          ? products.filter((product) => product.category_id === categoryId)
          : products,
      ),
    [lessQueued, search, categoryId],
  )
  return useQuery({
    // The whole catalogue is one list for all categories, and not kept a second time with the other queries.
    queryKey:
      search === ''
        ? queryKeys.list('till-products', { offline })
        : queryKeys.list('pos-products', { search, offline }),
    queryFn: () => (search === '' ? wholeCatalogue(api, offline) : foundProducts(api, offline, search)),
    select,
    // Comparing 20,000 products with their predecessors takes longer than drawing them; the copy keeps those that
    // have not changed.
    structuralSharing: search !== '' || ((before, now) => (sameItems(before, now) ? before : now)),
    placeholderData: keepPreviousData,
    networkMode: 'always',
  })
}

const sameItems = (before: unknown, now: unknown): boolean =>
  Array.isArray(before) &&
  Array.isArray(now) &&
  before.length === now.length &&
  now.every((item, place) => item === before[place])

async function foundProducts(api: ApiClient, offline: boolean, search: string): Promise<PosProduct[]> {
  const snapshot = snapshotWhen(offline)
  if (!snapshot) return posProductsApi.search(api, search)
  return activeProducts(await snapshot.searchProducts(search))
}

/**
 * From the copy on this device, brought up to date with what has changed since: a till that read 20,000 products again
 * after each sale would keep the next customer waiting.
 */
async function wholeCatalogue(api: ApiClient, offline: boolean): Promise<PosProduct[]> {
  const engine = getSyncEngine()
  if (engine) await engineHasLooked()
  // A new till fetches its copy just now: reading 20,000 products a second time would double the wait.
  if (engine && !engine.state.hasSnapshot && !offline) await firstCopy(engine)
  if (!engine?.state.hasSnapshot) return activeInOrder(api)
  const { snapshot } = engine
  const isCurrent =
    offline ||
    (await snapshot.renewProducts(
      async (time) =>
        (await api.select('products', { filters: { updated_at: `gte.${time}` } })) as SnapshotRow[],
    ))
  return isCurrent ? activeProducts(await snapshot.products()) : activeInOrder(api)
}

/** Resolves with the device's first copy, or when there is none to be had. */
const firstCopy = (engine: SyncEngine) =>
  new Promise<void>((resolve) => {
    const done = () => {
      stop()
      resolve()
    }
    const stop = useSyncStatus.subscribe(({ hasSnapshot }) => hasSnapshot && done())
    engine.refreshSnapshot().then(done, done)
  })

/** As the copy on this device has them: no tile may change its place once the copy is there. */
const activeInOrder = async (api: ApiClient) => (await posProductsApi.active(api)).sort(byArabicName)

const activeProducts = async (rows: readonly SnapshotRow[]): Promise<PosProduct[]> =>
  (await readWholeSnapshot(rows)).filter((product) => product.is_active)

/** Right after the start nobody knows yet whether the device has a copy. A broken database never says. */
const engineHasLooked = () =>
  new Promise<void>((resolve) => {
    const done = () => {
      clearTimeout(patience)
      stop()
      resolve()
    }
    const patience = setTimeout(done, 3_000)
    const stop = useSyncStatus.subscribe(({ ready }) => ready && done())
    if (useSyncStatus.getState().ready) done()
  })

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

/** Reads again what the till taxes by: a refused sale has said that it is another by now. */
export function useRenewTaxes(): () => Promise<unknown> {
  const api = useApi()
  const queries = useQueryClient()
  return () =>
    Promise.allSettled([
      queries.refetchQueries({ queryKey: queryKeys.list('tax_rates') }),
      storeSettings.reload(api),
    ])
}

export function usePosTaxRates() {
  const api = useApi()
  // While the device has no copy yet, what the page has read holds: without any rate all goods would be taxed alike.
  const offline = useSyncStatus(({ status, hasSnapshot }) => status === 'offline' && hasSnapshot)
  // The default template's rate is a setting too, which every open page follows: a new one has all rates read again.
  const standard = useAppStore((state) => state.settings.tax_rate)
  return useQuery({
    queryKey: queryKeys.list('tax_rates', { offline, standard }),
    queryFn: async () => {
      const rows = await snapshotWhen(offline)?.taxRates()
      return rows ? validateRows(taxRate, rows) : posTaxRatesApi.all(api)
    },
    staleTime: 300_000,
    networkMode: 'always',
  })
}
