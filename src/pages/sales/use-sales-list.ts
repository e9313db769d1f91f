/*
 * Gathers what the sales register needs: the filters, one page of posted sales, the sums and the
 * rows queued on this device. The list state drives two queries, one for the page and one for the
 * sums, and the sums do not depend on the page number. Permission decides whose sales are asked
 * for. Queued rows go through the same filters and are merged with the posted ones at the end.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useHasPermission } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import { useListState } from '#src/ui/list-body.tsx'
import { useOfflineState } from '#src/ui/query-state.tsx'
import { mergeQueuedRows, queuedRowMatchesFilters } from './queued-rows.ts'
import { useQueuedSaleRows } from './use-queued-rows.ts'

export type SalesFilters = {
  /** `all`, `pending_reconciliation` or one payment method. */
  payment: string
  date: DateRange
  /** One seller's; everybody's without. */
  userId: string | null
}

/** The register: a page of posted sales with what still waits on this device, and the sums of all that match. */
export function useSalesList() {
  const api = useApi()
  const seesAll = useHasPermission('view_all_sales')
  const ownId = useAppStore((state) => state.session?.user.id ?? null)
  const list = useListState<SalesFilters>(
    { payment: 'all', date: allDatesRange, userId: null },
    { pageSize: 50 },
  )
  const { page, pageSize, ...filters } = list.params
  const { userId, ...shared } = filters
  // With the permission this is the chosen seller, or null for everybody. Without it the user's
  // own id is used, whatever the filter holds.
  const scopeUser = seesAll ? userId : ownId

  const query = useQuery({
    queryKey: queryKeys.list('sales', { ...shared, page, scopeUser }),
    queryFn: ({ signal }) => salesApi.page(api, { ...shared, page, pageSize, userId: scopeUser }, signal),
    placeholderData: keepPreviousData,
  })
  // Of all sellers, so that each keeps a chip to be chosen by.
  const statsUser = seesAll ? null : ownId
  const statsQuery = useQuery({
    queryKey: queryKeys.list('sales-stats', { ...shared, scopeUser: statsUser }),
    queryFn: ({ signal }) => salesApi.stats(api, { ...shared, userId: statsUser }, signal),
    placeholderData: keepPreviousData,
  })
  const stats = statsQuery.data
  // The sums cover all sellers, so choosing one needs no new request: the figures are picked from
  // the list. They are undefined if that seller has no entry.
  const figures = userId ? stats?.sellers.find((seller) => seller.user_id === userId) : stats?.all

  const queuedRows = useQueuedSaleRows()
  // Queued rows join the first page only, as they would otherwise be repeated on each page.
  const queued =
    page === 0
      ? queuedRows.filter((row) => queuedRowMatchesFilters(row, { ...shared, userId: scopeUser }))
      : []
  const { blocked } = useOfflineState(query)
  // When the query is blocked, an empty list takes the place of its data, so the queued rows still
  // show. Data not yet read stays undefined, and so does rows.
  const posted = blocked ? [] : query.data
  return {
    list,
    query,
    stats,
    figures,
    queuedRows,
    rows: posted && mergeQueuedRows(queued, posted),
    everything: () =>
      allPages((next, size) =>
        salesApi.page(api, { ...shared, page: next, pageSize: size, userId: scopeUser }),
      ),
    seesAll,
  }
}
