/*
 * Lists stock adjustments for a chosen date range, page by page, with figures for what was added,
 * removed and left over. The range held in the list state feeds the paged rows, the totals and the
 * export alike, so all three speak of the same period. Table and cards draw each row through the
 * same small components, which turn a type and a quantity into a signed figure. A dialog for a new
 * adjustment is mounted from here, and the export builder at the end turns rows and totals into a
 * table for a file.
 */
import { useState } from 'react'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  adjustmentTypeLabel,
  adjustmentTypes,
  isIncrease,
  isPostedByHand,
  type StockAdjustmentRow,
  type StockAdjustmentTotals,
  stockAdjustmentsApi,
} from '#src/domain/stock/adjustments.ts'
import { useStockAdjustments, useStockAdjustmentTotals } from '#src/domain/stock/use-stock.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { NewAdjustmentDialog } from './new-adjustment-dialog.tsx'
import { SignedQuantity } from './signed-quantity.tsx'

/** What people, counts and returns to suppliers changed in the stock, and the one place to change it by hand. */
export default function StockAdjustmentPage() {
  const api = useApi()
  // The range starts as all dates, so nothing is filtered out until somebody picks a period.
  const list = useListState({ range: allDatesRange }, { pageSize: 50 })
  const { range } = list.filters
  const query = useStockAdjustments({ range, page: list.page, pageSize: list.pageSize })
  // Totals depend on the range alone and not on the page, so the figures stay the same while
  // somebody turns pages. They are undefined until they arrive, and the cards wait for them.
  const totals = useStockAdjustmentTotals(range).data
  const [adding, setAdding] = useState(false)

  // Runs only when the export is asked for, and reads afresh instead of taking the rows on screen,
  // which are just one page. Both requests go out together; if either fails the whole export
  // rejects. The pair is spread in order, so rows must stay before totals to match the parameters
  // of adjustmentExport.
  const exported = async () =>
    adjustmentExport(
      range,
      ...(await Promise.all([
        stockAdjustmentsApi.recent(api, range),
        stockAdjustmentsApi.totals(api, range),
      ])),
    )

  // The figures need both the totals and at least one row on the current page, so an empty period
  // shows the empty message without cards of zeros. The dialog is mounted only while it is open,
  // so its own state starts anew each time.
  return (
    <Page>
      <PageHeader
        title="تعديلات المخزون"
        actions={
          <>
            <ExportButton payload={exported} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setAdding(true)}>
              تعديل جديد
            </Button>
          </>
        }
      />
      {totals && Boolean(query.data?.rows.length) && (
        <Figures>
          <StatCard
            icon="add"
            tone="success"
            label={withEnglish('إضافة', 'Added')}
            value={formatQtyCompact(totals.added)}
          />
          <StatCard
            icon="remove"
            tone="danger"
            label={withEnglish('سحب', 'Removed')}
            value={formatQtyCompact(totals.removed)}
          />
          <StatCard icon="tune" label="صافي" value={formatQtyCompact(totals.added - totals.removed)} />
        </Figures>
      )}
      <FilterBar>
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={query.data?.rows}
        rowKey={(row) => row.id}
        columns={columns}
        card={(row) => (
          <RowCard
            title={<Name>{row.product_name ?? '—'}</Name>}
            notes={
              <>
                <Badge {...adjustmentTypes.badge(row.type)} />
                <span className="num">{formatDateTime(row.created_at)}</span>
                <Reason row={row} />
              </>
            }
            end={<Change row={row} />}
          />
        )}
        pager={{ ...list, total: query.data?.total }}
        empty={{ icon: 'tune', title: 'لا توجد تعديلات مطابقة' }}
      />
      {adding && <NewAdjustmentDialog onClose={() => setAdding(false)} />}
    </Page>
  )
}

/**
 * The sign comes from the type, not from the quantity: 5 of a type that is no increase becomes -5
 * and is shown as −5 in the danger colour, while 5 of an increase is shown as +5.
 */
const Change = ({ row: { type, quantity } }: { row: StockAdjustmentRow }) => (
  <SignedQuantity value={isIncrease(type) ? quantity : -quantity} />
)

/** What a count or a return wrote is translated, what people typed is not. */
const Reason = ({ row: { type, reason } }: { row: StockAdjustmentRow }) =>
  isPostedByHand(type) ? <Name>{reason}</Name> : <span>{reason}</span>

/**
 * Defined after the page that uses it, which works because the page reads it only when it renders,
 * after the whole module has run.
 */
const columns: DataTableColumn<StockAdjustmentRow>[] = [
  { key: 'date', header: 'التاريخ', ltr: true, cell: (row) => formatDateTime(row.created_at) },
  { key: 'product', header: 'الصنف', cell: (row) => <Name>{row.product_name ?? '—'}</Name> },
  {
    key: 'branch',
    header: 'الفرع',
    cell: (row) => <Name shipped>{row.branch_name ?? '—'}</Name>,
  },
  { key: 'type', header: 'النوع', cell: (row) => <Badge {...adjustmentTypes.badge(row.type)} /> },
  {
    key: 'qty',
    header: 'الكمية',
    align: 'figure',
    cell: (row) => <Change row={row} />,
  },
  {
    key: 'reason',
    header: 'السبب',
    minWidth: '12rem',
    cell: (row) => <Reason row={row} />,
  },
]

/**
 * Builds the file's table from rows that are already read. Header, rows and footer each have six
 * cells in the same order, so a new column has to be added to all three.
 */
function adjustmentExport(
  range: DateRange,
  rows: readonly StockAdjustmentRow[],
  { added, removed }: StockAdjustmentTotals,
): ExportTable {
  // With 12 added and 5 removed the net is 7, and all three land in the footer's quantity cell as
  // one text.
  const [add, remove, net] = [added, removed, added - removed].map(formatQtyCompact)
  // Quantities are written here without the sign that the page shows; the type column beside them
  // tells the direction.
  return {
    title: 'تعديلات المخزون',
    fileBaseName: 'stock_adjustments',
    subtitle: dateRangeLabel(range),
    columns: ['التاريخ', 'الصنف', 'الفرع', 'النوع', 'الكمية', 'السبب'],
    rows: rows.map((row) => [
      formatDateTime(row.created_at),
      row.product_name ?? '—',
      row.branch_name ?? '—',
      adjustmentTypeLabel(row.type),
      formatQtyCompact(row.quantity),
      row.reason ?? '',
    ]),
    footerTotals: ['الإجمالي', '', '', '', `إضافة ${add} / سحب ${remove} / صافي ${net}`, ''],
  }
}
