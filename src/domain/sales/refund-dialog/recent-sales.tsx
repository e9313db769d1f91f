/*
 * Lists the latest sales so that one can be picked for a refund, and hands the pressed row to
 * `onChoose`. The query is narrowed to the signed-in user unless they may view all sales, and its
 * result is drawn through `QueryBody`, which also gets the texts for an empty list and a lost
 * connection. Along with the row goes whether the button was pressed by key, which is read from a
 * click count of 0. Nothing is checked here as to whether a sale can still be refunded.
 */
import { useQuery } from '@tanstack/react-query'
import { useHasPermission } from '#src/access/use-access.ts'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { IconButton } from '#src/ui/button.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { noServerConnectionText } from '#src/ui/query-state.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { saleLookupApi } from '../sale-lookup.ts'
import type { SaleLookupRow } from '../sale-records.ts'
import { useRefundOffline } from './find-sale.ts'

/**
 * Card and transfer share one label on purpose of display only; a method that isn't listed is
 * shown as it was saved.
 */
const refundPaymentLabels: Readonly<Record<string, string>> = {
  cash: 'نقدي',
  card: 'شبكة',
  transfer: 'شبكة',
  credit: 'آجل',
  split: 'مقسّم',
  wallet: 'محفظة',
}

/** The last receipts, one press away: most goods come back on the day they were sold. */
export function RecentSales({ onChoose }: { onChoose: (sale: SaleLookupRow, byKey: boolean) => void }) {
  const api = useApi()
  const money = useMoney()
  // When the till already counts as offline, `QueryBody` gets false in place of the connection
  // notice.
  const isOffline = useRefundOffline()
  const userId = useAppStore((state) => state.session?.user.id ?? null)
  // Null means no narrowing to one user. The value is part of the query key as well, so a list of
  // all sales and a list of one's own are cached apart and never stand in for each other.
  const scoped = useHasPermission('view_all_sales') ? null : userId
  const query = useQuery({
    queryKey: queryKeys.list('sales', { recent: true, scoped }),
    queryFn: () => saleLookupApi.recent(api, { limit: 10, userId: scoped }),
  })
  return (
    <section>
      <SectionTitle
        action={
          <IconButton
            icon="refresh"
            title="تحديث"
            disabled={query.isFetching}
            onClick={() => void query.refetch()}
          />
        }
      >
        آخر المبيعات — اضغط للاختيار
      </SectionTitle>
      <QueryBody
        query={query}
        offline={
          !isOffline && (
            <Notice kind="warning">
              <b>{noServerConnectionText}</b> — المرتجع يحتاج اتصالاً (البيع وحده يستمر بلا اتصال)
            </Notice>
          )
        }
        empty={(sales) => sales.length === 0 && { icon: 'receipt', title: 'لا توجد مبيعات بعد' }}
      >
        {(sales) => (
          <ul className="divide-y divide-border rounded-lg border border-border">
            {sales.map((sale) => (
              <li key={sale.id}>
                <button
                  type="button"
                  onClick={(event) => onChoose(sale, event.detail === 0)}
                  className="flex min-h-12 w-full items-center gap-3 px-3 py-1.5 text-start -outline-offset-2 hover:bg-accent-light"
                >
                  <span className="min-w-0 flex-1">
                    <span className="block font-bold text-sm">
                      <bdi className="num">{sale.invoice_number}</bdi>
                    </span>
                    <span className="text-secondary text-xs">
                      {timeAgoShort(sale.created_at)}
                      {' · '}
                      {refundPaymentLabels[sale.payment_method ?? ''] ?? sale.payment_method}
                    </span>
                  </span>
                  <span className="num font-bold">{money.format(sale.total)}</span>
                </button>
              </li>
            ))}
          </ul>
        )}
      </QueryBody>
    </section>
  )
}

/**
 * Gives the age in the largest unit that fits, rounded down: 150 minutes are 2 hours, 1439 minutes
 * are 23 hours, and 2000 minutes are 1 day. `now` can be passed in to get the same answer for the
 * same time.
 */
export function timeAgoShort(time: string, now: number = Date.now()): string {
  const minutes = Math.floor((now - Date.parse(time)) / 60_000)
  // A time that can't be parsed gives NaN, which fails each comparison below and would end up in
  // the text for days.
  if (Number.isNaN(minutes)) return ''
  // Also takes in times ahead of this device's clock, whose minutes are negative.
  if (minutes < 1) return 'الآن'
  if (minutes < 60) return `قبل ${minutes} د`
  if (minutes < 1440) return `قبل ${Math.floor(minutes / 60)} س`
  return `قبل ${Math.floor(minutes / 1440)} يوم`
}
