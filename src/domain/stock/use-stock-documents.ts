/*
 * Wraps the reads of transfers, counts, batches and serial numbers in React Query hooks. Each hook
 * takes the client from `useApi` and builds a key from a table's name and its own arguments, so a
 * changed argument is a new cache entry with its own request. The paged lists keep showing the
 * previous rows while the next page loads. Hooks for the contents of one document wait until there
 * is an id.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SerialRecord } from '../catalogue/stock-records.ts'
import { productBatchesApi } from './batches.ts'
import { inventoryCountsApi } from './counts.ts'
import type { ListPage } from './list-page.ts'
import { type SerialFilter, serialNumbersApi } from './serials.ts'
import { stockTransfersApi } from './transfers.ts'

export function useStockTransfers(list: ListPage & { status: string | null }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_transfers', list),
    queryFn: () => stockTransfersApi.page(api, list),
    placeholderData: keepPreviousData,
  })
}

/**
 * Shares the table's name in its key with the list of transfers; the `items` field tells the two
 * apart.
 */
export function useStockTransferItems(id: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_transfers', { items: id }),
    // The fallback satisfies the parameter's type: while `id` is null, `enabled` holds the request
    // back.
    queryFn: () => stockTransfersApi.items(api, id ?? ''),
    enabled: id !== null,
  })
}

export function useInventoryCounts() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('inventory_counts'),
    queryFn: () => inventoryCountsApi.list(api),
  })
}

/**
 * Exported so that other code can reach the very entry that `useInventoryCountItems` fills; a key
 * of another shape would miss it.
 */
export const countItemsKey = (countId: string | null) =>
  queryKeys.list('inventory_counts', { items: countId })

export function useInventoryCountItems(id: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: countItemsKey(id),
    queryFn: () => inventoryCountsApi.items(api, id ?? ''),
    enabled: id !== null,
  })
}

/** Without a product: what has expired or soon will. */
export function useProductBatches(productId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('product_batches', productId),
    queryFn: () => productBatchesApi.list(api, productId),
  })
}

export function useSerialNumbers(list: SerialFilter & ListPage) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('serial_numbers', list),
    queryFn: () => serialNumbersApi.page(api, list),
    placeholderData: keepPreviousData,
  })
}

/** The numbers of the documents that a page of serials names. */
export function useSerialDocuments(serials: readonly SerialRecord[]) {
  const api = useApi()
  // A serial stays if it names a sale or, failing that, a purchase order; with neither there is no
  // document to look up. If none is left, the query doesn't run.
  const named = serials.filter((serial) => serial.sale_id ?? serial.purchase_order_id)
  return useQuery({
    queryKey: queryKeys.list('serial_numbers', { documents: named.map(({ id }) => id) }),
    queryFn: () => serialNumbersApi.documents(api, named),
    enabled: named.length > 0,
  })
}

/**
 * Null isn't held back here: it goes to the API and has a cache entry of its own.
 */
export function useSerialStatusCounts(productId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('serial_numbers', { counts: productId }),
    queryFn: () => serialNumbersApi.statusCounts(api, productId),
  })
}
