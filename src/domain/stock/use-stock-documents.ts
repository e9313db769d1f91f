import { useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productBatchesApi } from './batches.ts'
import { inventoryCountsApi } from './counts.ts'
import { type SerialFilter, serialNumbersApi } from './serials.ts'
import { stockTransfersApi } from './transfers.ts'

export function useStockTransfers(status: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_transfers', status),
    queryFn: () => stockTransfersApi.list(api, status),
  })
}

export function useStockTransferItems(id: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('stock_transfers', { items: id }),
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

export function useInventoryCountItems(id: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('inventory_counts', { items: id }),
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

export function useSerialNumbers(filter: SerialFilter) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('serial_numbers', filter),
    queryFn: () => serialNumbersApi.list(api, filter),
  })
}

export function useSerialStatusCounts(productId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('serial_numbers', { counts: productId }),
    queryFn: () => serialNumbersApi.statusCounts(api, productId),
  })
}
