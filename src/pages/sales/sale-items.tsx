/*
 * Loads and draws the goods of a sale, with line discounts and batch chips below them. The hook
 * and the component are separate so that a caller can use the items elsewhere too and spread the
 * hook's result into SaleItems. Items come first, from the queued record or the server; batches
 * follow, because their request is built from the item ids.
 */
import { useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { daysToExpiry } from '#src/domain/catalogue/expiry.ts'
import type { SaleItemBatch } from '#src/domain/sales/sale-records.ts'
import { salesApi } from '#src/domain/sales/sales.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice, ToneBadge } from '#src/ui/notice.tsx'
import { isQueryPending, noServerConnectionText, useOfflineState } from '#src/ui/query-state.tsx'
import { ErrorState, LoadingBlock } from '#src/ui/states.tsx'
import { GoodsLines } from './goods-lines.tsx'

/** The lines of a sale: from the server, or from this device while it waits there. */
export function useSaleItems(sale: SalesRegisterRow) {
  const api = useApi()
  // When the queued sale carries its own lines, the server query stays disabled. An empty array
  // counts as carrying them too, since only a missing value is falsy here.
  const waiting = sale.offline_pending?.items
  const query = useQuery({
    queryKey: queryKeys.one('sale_items', sale.id),
    queryFn: () => salesApi.items(api, sale.id),
    enabled: !waiting,
  })
  return { query, items: waiting ?? query.data }
}

type SaleItemsProps = ReturnType<typeof useSaleItems> & { sale: SalesRegisterRow }

export function SaleItems({ sale, query, items }: SaleItemsProps) {
  const api = useApi()
  const money = useMoney()
  const { blocked } = useOfflineState(query)
  // A queued sale gives no ids, and neither does a list that has not loaded; both keep the batch
  // query from running.
  const ids = sale.offline_pending ? [] : (items ?? []).map((item) => item.id)
  // The key needs only the sale id, as the item ids follow from the sale. Results count as fresh
  // for 300,000 ms, five minutes. Until they arrive the goods are drawn without chips.
  const { data: batches = [] } = useQuery({
    queryKey: queryKeys.list('sale_item_batches', { saleId: sale.id }),
    queryFn: () => salesApi.itemBatches(api, ids),
    enabled: ids.length > 0,
    staleTime: 300_000,
  })
  // Being blocked is tested before pending, so that without a connection the user reads that the
  // lines will load later instead of watching a loading block.
  if (!items) {
    if (blocked) {
      return (
        <Notice kind="warning">{`${noServerConnectionText} — بنود الفاتورة تُحمَّل عند عودة الاتصال`}</Notice>
      )
    }
    if (isQueryPending(query)) return <LoadingBlock />
    return <ErrorState error={query.error} onRetry={() => void query.refetch()} />
  }
  return (
    <GoodsLines
      goods={items}
      more={(item) => (
        <>
          {item.discount > 0 && (
            <span className="block text-secondary text-xs">
              الخصم <span className="num">{money.number(-item.discount)}</span>
            </span>
          )}
          <SaleItemBatchChips batches={batches.filter((batch) => batch.saleItemId === item.id)} />
        </>
      )}
    />
  )
}

function SaleItemBatchChips({ batches }: { batches: readonly SaleItemBatch[] }) {
  if (batches.length === 0) return null
  return (
    <div className="flex flex-wrap gap-1 pt-1">
      {batches.map((batch) => {
        const days = daysToExpiry({ expiry_date: batch.expiryDate })
        // The quantity appears only when the line drew on several batches; with one batch it would
        // repeat the quantity of the line. A blank batch number becomes a dash.
        return (
          <ToneBadge key={`${batch.batchNumber} ${batch.expiryDate}`} tone={expiryTone(days)}>
            <span>
              تشغيلة: <Name>{batch.batchNumber.trim() || '—'}</Name>
            </span>
            {batch.expiryDate && (
              <span>
                ينتهي: <span className="num">{formatDate(batch.expiryDate)}</span>
              </span>
            )}
            {days !== null && days < 0 && <span>(منتهية)</span>}
            {batches.length > 1 && <span className="num">{`×${formatQty(batch.qty)}`}</span>}
          </ToneBadge>
        )
      })}
    </div>
  )
}

/**
 * Bounds are inclusive: 30 days gives danger, 31 and 90 give warning, 91 gives primary. Expired
 * goods, such as -3, share the danger tone and are told apart by the extra word in the chip. Null
 * means there are no days to judge by.
 */
function expiryTone(days: number | null) {
  if (days === null) return 'muted'
  if (days <= 30) return 'danger'
  return days <= 90 ? 'warning' : 'primary'
}
