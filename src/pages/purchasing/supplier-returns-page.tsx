/*
 * Lists supplier returns under a search and a period, adds them up, exports them, and opens a
 * dialog for a new return or for the row clicked. Search and period live in the list state and go
 * into the query; its result feeds the figures, the rows and the export, so all three cover the
 * same set. One piece of dialog state decides which dialog is mounted, and closing sets it back to
 * null.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { type SupplierReturn, supplierReturnStatuses } from '#src/domain/purchasing/supplier-returns.ts'
import { useSupplierReturns } from '#src/domain/purchasing/use-purchasing.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { NewSupplierReturnDialog } from './new-supplier-return-dialog.tsx'
import { sumOf } from './sums.ts'
import { SupplierReturnDetailDialog } from './supplier-return-detail-dialog.tsx'

/**
 * One value for all dialogs means that two can't be open together. `ret` exists only on the
 * `detail` kind, so the compiler insists on a check of `kind` before it is read.
 */
type OpenDialog = { kind: 'new' } | { kind: 'detail'; ret: SupplierReturn } | null

/**
 * Gives the bare number for summing, both in the figure above the list and in the export's footer,
 * so the two add up the same field.
 */
const totalOf = ({ total }: SupplierReturn) => total

/** Goods that went back to their suppliers. */
export default function SupplierReturnsPage() {
  const money = useMoney()
  // Starts with the range for all dates, so no return is left out by period until the user picks
  // one. The same `filters.date` later gives the export its subtitle.
  const list = useListState<{ date: DateRange }>({ date: allDatesRange })
  const { search, filters } = list
  const query = useSupplierReturns({ search, date: filters.date })
  // Undefined until the query has data. Meanwhile the export payload is undefined too and the
  // figures stay hidden; they are also hidden for an empty list.
  const returns = query.data
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)

  // The rendered counterpart of `totalOf`, shared by the amount column and the card end.
  const total = (ret: SupplierReturn) => <span className="num font-semibold">{money.format(ret.total)}</span>
  // `SupplierOf` is a `const` declared further down. That works because the cells run at render
  // time, after the whole module has been evaluated; calling it at module level up here would
  // throw.
  const columns: DataTableColumn<SupplierReturn>[] = [
    { key: 'supplier', header: 'المورد', cell: (ret) => <SupplierOf ret={ret} /> },
    { key: 'number', header: 'رقم المرتجع', ltr: true, cell: (ret) => ret.return_number },
    { key: 'date', header: 'التاريخ', ltr: true, cell: (ret) => formatDate(ret.created_at) },
    { key: 'user', header: 'بواسطة', cell: (ret) => <Name>{ret.user_name ?? '-'}</Name> },
    { key: 'total', header: 'المبلغ', align: 'figure', cell: total },
  ]

  // A row click stores the whole return and not just its id, so the detail dialog needs no lookup
  // and keeps its record even when the list is filtered or loaded again behind it.
  return (
    <Page>
      <PageHeader
        title="مرتجعات الموردين"
        actions={
          <>
            <ExportButton payload={() => returns && returnsExport(returns, filters.date, money)} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
              {withEnglish('مرتجع جديد', 'New return')}
            </Button>
          </>
        }
      />
      {returns && returns.length > 0 && (
        <Figures>
          <StatCard icon="undo" label={withEnglish('عدد المرتجعات', 'Returns')} value={returns.length} />
          <StatCard icon="payments" label="إجمالي المبلغ" value={money.number(sumOf(returns, totalOf))} />
        </Figures>
      )}
      <FilterBar>
        <SearchInput
          value={search}
          onChange={list.setSearch}
          placeholder="بحث باسم المورد..."
          aria-label="بحث باسم المورد"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <DateRangePicker dense value={filters.date} onChange={(range) => list.setFilter('date', range)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={returns}
        rowKey={({ id }) => id}
        columns={columns}
        onRowClick={(ret) => setDialog({ kind: 'detail', ret })}
        empty={{
          icon: 'undo',
          title: list.filtered ? 'لا توجد نتائج' : withEnglish('لا توجد مرتجعات', 'No returns'),
        }}
        card={(ret) => (
          <RowCard
            title={<SupplierOf ret={ret} />}
            notes={
              <>
                <span className="num">{formatDate(ret.created_at)}</span>
                <span>
                  بواسطة: <Name>{ret.user_name ?? '-'}</Name>
                </span>
              </>
            }
            end={total(ret)}
          />
        )}
      />
      {dialog?.kind === 'new' && <NewSupplierReturnDialog onClose={close} />}
      {dialog?.kind === 'detail' && <SupplierReturnDetailDialog ret={dialog.ret} onClose={close} />}
    </Page>
  )
}

/**
 * Tests for truthiness, so an empty name gets the grey placeholder just as a null one does.
 */
const SupplierOf = ({ ret }: { ret: SupplierReturn }) =>
  ret.supplier_name ? (
    <Name>{ret.supplier_name}</Name>
  ) : (
    <span className="text-secondary">مورد غير معروف</span>
  )

/**
 * Works on the returns already loaded and asks for nothing more. A return without a number is
 * listed by its id, so that its row can still be told apart. Row cells and footer are matched to
 * `columns` by position: the sum sits fourth, under the amounts, and a new column needs a cell in
 * all three. The status appears here although the page's table leaves it out.
 */
const returnsExport = (
  returns: readonly SupplierReturn[],
  date: DateRange,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'مرتجعات الموردين',
  fileBaseName: 'supplier_returns',
  subtitle: dateRangeLabel(date),
  columns: ['رقم المرتجع', 'التاريخ', 'المورد', 'المبلغ', 'الحالة'],
  rows: returns.map((ret) => [
    ret.return_number ?? ret.id,
    formatDate(ret.created_at),
    ret.supplier_name ?? 'مورد غير معروف',
    money.format(ret.total),
    supplierReturnStatuses.label(ret.status),
  ]),
  footerTotals: ['', '', 'الإجمالي', money.format(sumOf(returns, totalOf)), ''],
})
