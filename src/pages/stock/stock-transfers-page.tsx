/*
 * Lists transfers of stock between branches, filtered by status and paged, and lets people execute
 * or cancel those that are still open. Both actions ask for confirmation, call the server and name
 * the stock queries to be refreshed, so that the list follows what happened. A single dialog state
 * decides whether the form for a new transfer or the details of one are shown. The export reads
 * the transfers for the same status again and adds a footer with their number and total quantity.
 */
import { useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  isOpenTransfer,
  type StockTransferRow,
  stockTransfersApi,
  transferStatuses,
  transferStatusLabel,
} from '#src/domain/stock/transfers.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import { useStockTransfers } from '#src/domain/stock/use-stock-documents.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { NewTransferDialog } from './new-transfer-dialog.tsx'
import { TransferDetailDialog } from './transfer-detail-dialog.tsx'

/**
 * One value for both dialogs, so they can't be open together; null means that none is. The details
 * carry the row as it was when pressed, so a later refresh of the list doesn't change an open
 * dialog.
 */
type OpenDialog = { kind: 'new' } | { kind: 'detail'; transfer: StockTransferRow } | null

/**
 * The keys come from the status table itself, so a status added there is accepted here without a
 * second list to maintain.
 */
type StatusFilter = 'all' | (typeof transferStatuses.rows)[number]['key']

/** Goods on their way between branches and warehouses. */
export default function StockTransfersPage() {
  const api = useApi()
  const list = useListState({ status: 'all' as StatusFilter }, { pageSize: 50 })
  // The chips need a real value for no filter, while the query and the export take null. So 'all'
  // becomes null and any other key passes through unchanged.
  const status = list.filters.status === 'all' ? null : list.filters.status
  const query = useStockTransfers({ status, page: list.page, pageSize: list.pageSize })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // One action serves all rows: the transfer is given to run, and both the confirmation text and
  // the call receive it from there.
  const execute = useAction({
    // The key comes from useAction and has to be passed on with the id; cancelling takes the id
    // alone.
    call: ({ id }: StockTransferRow, key) => stockTransfersApi.execute(api, id, key),
    // Number and branch names may be missing. They become empty text here, so that the question
    // never shows the word null.
    confirm: (transfer) => ({
      title: 'تنفيذ التحويل',
      body: `تنفيذ التحويل ${transfer.transfer_number ?? ''}؟ ستُنقل الأرصدة من «${transfer.from_branch_name ?? ''}» إلى «${transfer.to_branch_name ?? ''}».`,
      confirmLabel: 'تنفيذ',
    }),
    success: 'تم تنفيذ التحويل',
    refresh: stockQueries,
  })
  // Built like execute, but marked as dangerous. The confirming button already says cancel the
  // transfer, so the other one is labelled as going back, to keep the two apart.
  const cancel = useAction({
    call: ({ id }: StockTransferRow) => stockTransfersApi.cancel(api, id),
    confirm: (transfer) => ({
      title: 'إلغاء التحويل',
      body: `إلغاء التحويل ${transfer.transfer_number ?? ''}؟`,
      confirmLabel: 'إلغاء التحويل',
      cancelLabel: 'رجوع',
      danger: true,
    }),
    success: 'تم إلغاء التحويل',
    refresh: stockQueries,
  })
  // Either action blocks both buttons in every row, so while one transfer is being executed nobody
  // can start to cancel it, or to execute another, from this list.
  const busy = execute.busy || cancel.busy

  // Shared by the table's last column and the cards. Executing and cancelling are offered only for
  // open transfers, details for all. The promise from run is dropped on purpose with void, as
  // nothing here waits for the result.
  const actions = (transfer: StockTransferRow) => (
    <span className="inline-flex gap-1">
      {isOpenTransfer(transfer) && (
        <>
          <IconButton
            icon="check"
            tone="success"
            title="تنفيذ"
            disabled={busy}
            onClick={() => void execute.run(transfer)}
          />
          <IconButton
            icon="close"
            tone="danger"
            title="إلغاء"
            disabled={busy}
            onClick={() => void cancel.run(transfer)}
          />
        </>
      )}
      <IconButton icon="info" title="تفاصيل" onClick={() => setDialog({ kind: 'detail', transfer })} />
    </span>
  )

  // The export passes the status but no page, so it doesn't depend on which page is shown. The
  // actions column is added at render time because its buttons need the state and the actions of
  // this component, which the shared columns can't reach.
  return (
    <Page>
      <PageHeader
        title="تحويلات المخزون"
        actions={
          <>
            <ExportButton
              disabled={!query.data}
              payload={async () => transferExport(status, await stockTransfersApi.list(api, status))}
            />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
              تحويل جديد
            </Button>
          </>
        }
      />
      <FilterBar>
        <FilterChips
          label="الحالة"
          options={transferStatuses.filters()}
          value={list.filters.status}
          onChange={(next) => list.setFilter('status', next)}
        />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={(transfer) => transfer.id}
        columns={[...transferColumns, { key: 'actions', align: 'end', cell: actions }]}
        card={(transfer) => (
          <RowCard
            title={
              <>
                <Name shipped>{transfer.from_branch_name ?? '—'}</Name>
                <Icon name="arrow_forward" size={16} className="mx-1.5 mt-1 shrink-0 text-secondary" />
                <Name shipped>{transfer.to_branch_name ?? '—'}</Name>
              </>
            }
            notes={
              <>
                <Badge {...transferStatuses.badge(transfer.status)} />
                <span className="num">{transfer.transfer_number}</span>
                <span className="num">{formatDate(transfer.created_at)}</span>
              </>
            }
            actions={actions(transfer)}
          />
        )}
        onRowClick={(transfer) => setDialog({ kind: 'detail', transfer })}
        pager={{ ...list, total: query.data?.total }}
        empty={{
          icon: 'swap_horiz',
          title: 'لا توجد تحويلات مخزون',
          hint: 'أنشئ تحويلاً لنقل مخزون بين فرعين أو مستودعين',
        }}
      />
      {dialog?.kind === 'new' && <NewTransferDialog onClose={close} />}
      {dialog?.kind === 'detail' && <TransferDetailDialog transfer={dialog.transfer} onClose={close} />}
    </Page>
  )
}

/**
 * Columns that depend on nothing but the row, so they are built once for the module. A missing
 * number or branch name is shown as a dash.
 */
const transferColumns: DataTableColumn<StockTransferRow>[] = [
  { key: 'no', header: 'الرقم', ltr: true, cell: (transfer) => transfer.transfer_number ?? '—' },
  {
    key: 'date',
    header: 'التاريخ',
    ltr: true,
    cell: (transfer) => formatDate(transfer.created_at),
  },
  {
    key: 'from',
    header: 'من',
    cell: (transfer) => <Name shipped>{transfer.from_branch_name ?? '—'}</Name>,
  },
  { key: 'to', header: 'إلى', cell: (transfer) => <Name shipped>{transfer.to_branch_name ?? '—'}</Name> },
  {
    key: 'items',
    header: 'الأصناف',
    align: 'center',
    // A count of items, apart from the total quantity in the next column: two products of 10 each
    // would be 2 here and 20 there.
    cell: (transfer) => <span className="num">{transfer.items_count}</span>,
  },
  {
    key: 'qty',
    header: 'الكمية',
    align: 'figure',
    cell: (transfer) => <span className="num">{formatQtyCompact(transfer.total_qty)}</span>,
  },
  {
    key: 'status',
    header: 'الحالة',
    cell: (transfer) => <Badge {...transferStatuses.badge(transfer.status)} />,
  },
]

/**
 * Takes the status as the query does, with null for all. Its label names the filter in the
 * subtitle, and where that label is empty the text for all statuses stands in.
 */
function transferExport(status: string | null, transfers: readonly StockTransferRow[]): ExportTable {
  // Each row and the footer have seven cells in the order of the header. The footer's fourth cell
  // counts transfers, though the column above it counts items; the fifth adds up the quantities,
  // so 10 and 4 give 14, and no transfers give 0.
  return {
    title: 'تحويلات المخزون',
    fileBaseName: 'stock_transfers',
    subtitle: transferStatusLabel(status) || 'كل الحالات',
    columns: ['رقم التحويل', 'من', 'إلى', 'الأصناف', 'الكمية', 'الحالة', 'التاريخ'],
    rows: transfers.map((transfer) => [
      transfer.transfer_number ?? '—',
      transfer.from_branch_name ?? '—',
      transfer.to_branch_name ?? '—',
      String(transfer.items_count),
      formatQtyCompact(transfer.total_qty),
      transferStatusLabel(transfer.status),
      formatDate(transfer.created_at),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      '',
      `${transfers.length} تحويل`,
      formatQtyCompact(transfers.reduce((sum, { total_qty }) => sum + total_qty, 0)),
      '',
      '',
    ],
  }
}
