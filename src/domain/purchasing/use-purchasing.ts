import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { productInvalidationKeys } from '../catalogue/refresh-products.ts'
import { type PurchaseOrderFilter, purchaseOrdersApi } from './purchase-orders.ts'
import { type SupplierReturnFilter, supplierReturnsApi } from './supplier-returns.ts'
import {
  fetchSupplierOrders,
  fetchSupplierStatement,
  type SupplierPageQuery,
  supplierPaymentsApi,
  suppliersApi,
} from './suppliers.ts'

/** What `useAction` refreshes after a change of suppliers or a payment to one. */
export const supplierQueries = [
  ['suppliers'],
  ['supplier_history'],
  ['supplier_returns'],
  ['rpc', 'supplier_statement'],
  ['rpc', 'held_advances'],
]

/** The same after orders, receipts and returns, which show in the stock too. */
export const purchasingQueries = [
  ...productInvalidationKeys.map((root) => [root]),
  ...supplierQueries,
  ['purchase_orders'],
  ['purchase_order_items'],
]

export function usePurchaseOrders(filter: PurchaseOrderFilter) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('purchase_orders', filter),
    queryFn: () => purchaseOrdersApi.list(api, filter),
    placeholderData: keepPreviousData,
  })
}

export function usePurchaseOrderItems(orderId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('purchase_order_items', orderId),
    queryFn: () => purchaseOrdersApi.items(api, orderId ?? ''),
    enabled: Boolean(orderId),
  })
}

/** An order and its items as they stand when goods arrive; what was read for another dialog may be old by then. */
export function useArrivingOrder(orderId: string) {
  const api = useApi()
  return useQuery({
    // A key of its own, which no refresh reads again: nothing may replace the quantities while they are typed in.
    queryKey: queryKeys.list('arriving_order', orderId),
    queryFn: async () => {
      const [order, items] = await Promise.all([
        purchaseOrdersApi.get(api, orderId),
        purchaseOrdersApi.items(api, orderId),
      ])
      if (!order) throw new Error('أمر الشراء غير موجود')
      return { order, items }
    },
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })
}

/** The last page stays in sight while the next one is read. */
export function useSuppliersPage(query: SupplierPageQuery) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('suppliers', query),
    queryFn: () => suppliersApi.page(api, query),
    placeholderData: keepPreviousData,
  })
}

/** Also those who are no longer bought from. */
export function useAllSuppliers(enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('suppliers', { all: true }),
    queryFn: () => suppliersApi.all(api),
    staleTime: 60_000,
    enabled,
  })
}

export function useActiveSuppliers() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('suppliers', { active: true }),
    queryFn: () => suppliersApi.all(api, true),
  })
}

export function useSupplierStats(date: DateRange) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('suppliers', { stats: true, date }),
    queryFn: () => suppliersApi.stats(api, date),
  })
}

export function useSupplierStatement(supplierId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('supplier_statement', supplierId),
    queryFn: () => fetchSupplierStatement(api, supplierId),
  })
}

export function useSupplierHistory(supplierId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('supplier_history', supplierId),
    queryFn: async () => {
      const [orders, payments] = await Promise.all([
        fetchSupplierOrders(api, supplierId),
        supplierPaymentsApi.bySupplier(api, supplierId),
      ])
      return { orders, payments }
    },
  })
}

export function useSupplierReturns(filter: SupplierReturnFilter) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('supplier_returns', filter),
    queryFn: () => supplierReturnsApi.list(api, filter),
    placeholderData: keepPreviousData,
  })
}

export function useSupplierReturnItems(returnId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('supplier_return_items', returnId),
    queryFn: () => supplierReturnsApi.items(api, returnId ?? ''),
    enabled: Boolean(returnId),
  })
}
