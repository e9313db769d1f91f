/*
 * Lists refunds page by page with search, a date range and summary figures, and opens the dialogs
 * for a new refund or the details of one. The list state feeds the query, whose answer fills the
 * cards, the rows and the pager's total. The export asks the server again with the same filters,
 * since the screen holds a single page. After a new refund, `useAfterRefund` is given the same
 * refresh that the header's button runs.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { RefundExchangeDialog } from '#src/domain/sales/refund-dialog/refund-exchange-dialog.tsx'
import { type RefundListRow, refundsApi } from '#src/domain/sales/refunds.ts'
import { useAfterRefund } from '#src/print/refund-receipt.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { noServerConnectionText, offlineWillLoadText } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { EmptyState } from '#src/ui/states.tsx'
import { RefundDetailDialog } from './refund-detail-dialog.tsx'
import { RefundKind } from './refund-kind.tsx'
import { salesQueries } from './sales-queries.ts'
import { useRefresh } from './use-refresh.ts'

/**
 * One value for both dialogs, so they can't be open together; the detail kind carries its refund
 * along, and null means that none is open.
 */
type OpenDialog = { kind: 'new' } | { kind: 'detail'; refund: RefundListRow } | null

/** What came back, for money or for other goods. */
export default function RefundsPage() {
  const api = useApi()
  const money = useMoney()
  const seesAll = useHasPermission('view_all_sales')
  const ownId = useAppStore((state) => state.session?.user.id ?? null)
  // Null asks for everybody's refunds, otherwise the user's own id goes out with the request. The
  // list and the export must both use this value, or the exported file would cover other refunds
  // than the screen does.
  const scopeUser = seesAll ? null : ownId
  const list = useListState<{ date: DateRange }>({ date: allDatesRange }, { pageSize: 50 })
  const { search, date, page, pageSize } = list.params
  // The scope, the search, the dates and the page are part of the key, so a change in one of them
  // is a new query with its own cache entry. Until its answer arrives, `keepPreviousData` leaves
  // the former rows in place instead of emptying the table.
  const query = useQuery({
    queryKey: queryKeys.list('refunds', { scopeUser, search, date, page }),
    queryFn: () => refundsApi.list(api, { search, date, userId: scopeUser, page, pageSize }),
    placeholderData: keepPreviousData,
  })
  // Nothing has been loaded at first, so all three are undefined: the cards stay hidden, the
  // export is disabled and the pager gets null as its total.
  const { found, today, rows } = query.data ?? {}
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  const show = (refund: RefundListRow) => setDialog({ kind: 'detail', refund })
  // `refresh` covers the queries named in `salesQueries`, not just this page's list.
  const refresh = useRefresh(salesQueries)
  const afterRefund = useAfterRefund(refresh)

  // Handed to the export button uncalled, so that the pages are fetched only when it asks for
  // them. `allPages` chooses the page number and size; the search, dates and scope are those on
  // screen.
  async function everything(): Promise<ExportTable> {
    const all = await allPages(async (next, size) => {
      const part = await refundsApi.list(api, { search, date, userId: scopeUser, page: next, pageSize: size })
      return part.rows
    })
    return refundsExport(all, date, money)
  }

  // The dialog for a new refund stays mounted and is steered by `open`, whereas the details are
  // mounted only while there is a refund to show. Closing them therefore drops their state, and
  // the next refund starts afresh.
  return (
    <Page>
      <PageHeader
        title="المرتجعات"
        actions={
          <>
            <RefreshButton query={{ isRefetching: query.isRefetching, refetch: refresh }} />
            <ExportButton disabled={!found?.count} payload={everything} />
            <Button size="sm" variant="danger" icon="plus" onClick={() => setDialog({ kind: 'new' })}>
              مرتجع جديد
            </Button>
          </>
        }
      />
      {found && today && (
        <Figures>
          <StatCard icon="undo" tone="danger" label="إجمالي المرتجعات" value={money.format(found.total)} />
          <StatCard icon="receipt" label="عدد المرتجعات" value={found.count} />
          <StatCard icon="calendar" tone="warning" label="مرتجعات اليوم" value={today.count} />
          <StatCard icon="payments" label="قيمة مرتجعات اليوم" value={money.format(today.total)} />
        </Figures>
      )}
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          aria-label="بحث"
          placeholder="بحث برقم الفاتورة أو المستخدم"
          className="min-w-52 flex-1 md:max-w-80"
        />
        <DateRangePicker dense value={date} onChange={(range) => list.setFilter('date', range)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={rows}
        rowKey={(refund) => refund.id}
        columns={columnsOf(money, show)}
        card={(refund) => <RefundCard refund={refund} money={money} />}
        onRowClick={show}
        dense
        empty={{
          icon: 'undo',
          title: 'لا توجد مرتجعات',
          hint: list.filtered
            ? 'لا شيء يطابق البحث والفلاتر المحددة'
            : 'يمكنك إنشاء مرتجع من زر "مرتجع جديد" أعلاه',
        }}
        offline={<EmptyState icon="wifiOff" title={noServerConnectionText} hint={offlineWillLoadText} />}
        pager={{ ...list, total: found?.count ?? null }}
      />
      <RefundExchangeDialog
        open={dialog?.kind === 'new'}
        variant="new"
        onClose={close}
        onDone={afterRefund}
      />
      {dialog?.kind === 'detail' && <RefundDetailDialog refund={dialog.refund} onClose={close} />}
    </Page>
  )
}

/**
 * Built anew on each render, because the cells need the current money formatter and the page's
 * `show`.
 */
const columnsOf = (
  money: MoneyFormatter,
  show: (refund: RefundListRow) => void,
): DataTableColumn<RefundListRow>[] => [
  { key: 'invoice', header: 'رقم الفاتورة', cell: (refund) => <Numbers refund={refund} /> },
  {
    key: 'amount',
    header: 'المبلغ',
    align: 'figure',
    cell: (refund) => (
      <Badge tone="danger" className="num text-xs">
        {money.format(refund.total)}
      </Badge>
    ),
  },
  { key: 'kind', header: 'النوع', cell: (refund) => <RefundKind refund={refund} /> },
  { key: 'reason', header: 'السبب', minWidth: '10rem', cell: (refund) => <Reason refund={refund} /> },
  { key: 'user', header: 'المستخدم', cell: (refund) => <Name>{refund.user_name ?? '-'}</Name> },
  { key: 'date', header: 'التاريخ', ltr: true, cell: (refund) => formatDateTime(refund.created_at) },
  {
    key: 'actions',
    align: 'end',
    width: 48,
    // Calls the same `show` as a click on the row. Should both fire, the second merely sets the
    // same refund again.
    cell: (refund) => <IconButton icon="search" title="عرض التفاصيل" onClick={() => show(refund)} />,
  },
]

const RefundCard = ({ refund, money }: { refund: RefundListRow; money: MoneyFormatter }) => (
  <div className="flex items-center gap-3">
    <div className="min-w-0 flex-1">
      <Numbers refund={refund} />
      <div className="mt-1 flex gap-2 text-secondary text-xs">
        <RefundKind refund={refund} />
        <span className="num">{formatDateTime(refund.created_at)}</span>
      </div>
    </div>
    <b className="num text-danger">{money.number(refund.total)}</b>
  </div>
)

/**
 * Shared by the table and the card. The refund's own number is optional and is left out when
 * empty, while a missing invoice number shows as a dash.
 */
const Numbers = ({ refund }: { refund: RefundListRow }) => (
  <span className="inline-flex flex-wrap items-baseline gap-x-2">
    <span className="num font-semibold">{refund.invoice_number ?? '-'}</span>
    {refund.refund_number && <span className="num text-2xs text-secondary">{refund.refund_number}</span>}
  </span>
)

/**
 * A reason made of spaces counts as none; any other is shown as it was written, untrimmed.
 */
const Reason = ({ refund: { reason } }: { refund: RefundListRow }) =>
  reason?.trim() ? <Name written>{reason}</Name> : <span className="text-hint">بدون سبب</span>

/**
 * Cells match the columns by position, so the header, each row and the footer need five entries in
 * the same order. The empty strings in the footer hold the places of the date and the user, which
 * puts the count under the reason and the sum under the amount. The sum adds the raw totals and is
 * formatted once, so rounding for display doesn't pile up.
 */
function refundsExport(
  refunds: readonly RefundListRow[],
  date: DateRange,
  money: MoneyFormatter,
): ExportTable {
  return {
    title: 'المرتجعات',
    fileBaseName: 'refunds',
    subtitle: dateRangeLabel(date),
    columns: ['رقم الفاتورة', 'التاريخ', 'المستخدم', 'السبب', 'المبلغ'],
    rows: refunds.map((refund) => [
      refund.invoice_number ?? '-',
      formatDateTime(refund.created_at),
      refund.user_name ?? '-',
      refund.reason?.trim() || 'بدون سبب',
      money.format(refund.total),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      '',
      `${refunds.length} مرتجع`,
      money.format(refunds.reduce((sum, refund) => sum + refund.total, 0)),
    ],
  }
}
