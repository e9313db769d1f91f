/*
 * Shows stock movements, filtered by product, type, dates and a search by name. One filter object
 * drives the list, the counts by type and the export, so a change to it reaches all of them. When
 * the answer says that it has balances, the table and the cards gain a balance after each
 * movement. The export then writes the rows on screen; otherwise it asks for the matching ones
 * again.
 */
import { useState } from 'react'
import { allDatesRange, type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import {
  type StockLedgerRow,
  stockLedgerApi,
  stockMovementLabel,
  stockMovements,
} from '#src/domain/stock/stock-ledger.ts'
import {
  useStockLedger,
  useStockMovementSummary,
  useStockMovementTypes,
} from '#src/domain/stock/use-stock.ts'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, StatPill } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { ShownOfTotal } from '#src/ui/summary.tsx'
import { ProductFilter } from './chosen-product.tsx'
import { SignedQuantity } from './signed-quantity.tsx'

/** Of all products together; one product is shown whole, with its balances. */
const limit = 300

/** Every movement of goods: the newest of all, or one product's with what it held after each. */
export default function StockLedgerPage() {
  const api = useApi()
  // A type of null stands for all types; the first pill sets it back to that.
  const list = useListState({ type: null as string | null, range: allDatesRange })
  const { type, range } = list.filters
  // The chosen product lives beside the list state, not among its filters. The whole record is
  // kept because the export needs its name, while the queries get only the id.
  const [product, setProduct] = useState<ProductRecord | null>(null)
  const productId = product?.id ?? null
  // Once a product is picked its id decides, so the search is sent empty and its field is hidden.
  // The text stays in the list state: type "rice", pick a product, and the search goes out as ''
  // until the product is cleared.
  const filter = { productId, type, date: range, search: product ? '' : list.search }
  // The limit is added here and kept out of the filter, so the export that passes the filter on
  // doesn't carry it.
  const query = useStockLedger({ ...filter, limit })
  // Until data arrives there are no rows and no balance: the export button is disabled and the
  // plain columns are used. The default covers only undefined.
  const { rows, total, hasBalance = false } = query.data ?? {}

  // The note about the limit appears only if more exist than are shown: with 300 rows of 450 it
  // does, with 300 of 300 it doesn't. A missing total counts as the number of rows shown, and then
  // there is no note.
  return (
    <Page>
      <PageHeader
        title="دفتر حركات المخزون"
        actions={
          <>
            <RefreshButton query={query} />
            <ExportButton
              disabled={!rows}
              payload={async () =>
                ledgerExport(
                  range,
                  product,
                  hasBalance ? (rows ?? []) : await stockLedgerApi.matching(api, filter),
                )
              }
            />
          </>
        }
      />
      <FilterBar>
        <ProductFilter
          product={product}
          onPick={setProduct}
          placeholder="اختر صنفاً لعرض دفتره برصيد جارٍ"
          clearLabel="إلغاء التصفية"
          onClear={() => setProduct(null)}
        >
          — دفتر برصيد جارٍ
        </ProductFilter>
        {!product && (
          <SearchInput
            value={list.search}
            onChange={list.setSearch}
            placeholder="بحث باسم الصنف..."
            className="min-w-44 flex-1 md:max-w-72"
          />
        )}
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
      </FilterBar>
      <MovementTypes filter={filter} chosen={type} onChoose={(next) => list.setFilter('type', next)} />
      <ListBody
        dense
        query={query}
        rows={rows}
        rowKey={(row) => row.id}
        columns={hasBalance ? withBalance() : columns}
        card={(row) => (
          <RowCard
            title={<Name>{row.product_name ?? '—'}</Name>}
            notes={
              <>
                <Badge>{stockMovementLabel(row.type)}</Badge>
                <span className="num">{formatDateTime(row.created_at)}</span>
                {row.source_label && <span className="num">{row.source_label}</span>}
              </>
            }
            end={
              <>
                <SignedQuantity value={row.delta} unit={row.unit} />
                {hasBalance && (
                  <span className="block text-secondary text-xs">
                    الرصيد <b className="num">{formatQtyCompact(row.balance)}</b>
                  </span>
                )}
              </>
            }
          />
        )}
        empty={{
          icon: 'receipt_long',
          title: 'لا توجد حركات مخزون مطابقة',
          hint: 'غيّر الفترة أو النوع، أو اختر صنفاً آخر',
        }}
      />
      {rows && rows.length > 0 && (
        <div className="flex flex-wrap gap-x-2 text-secondary text-xs">
          <ShownOfTotal shown={rows.length} total={total ?? rows.length} unit="حركة" />
          {(total ?? 0) > rows.length && <span>(حدّ العرض {limit})</span>}
        </div>
      )}
    </Page>
  )
}

interface MovementTypesProps {
  /**
   * Typed after the summary hook's own parameter, so the two can't drift apart. The page hands
   * over its whole filter, which also holds the chosen type; the component leaves that out.
   */
  filter: Parameters<typeof useStockMovementSummary>[0]
  chosen: string | null
  onChoose: (type: string | null) => void
}

/** What moved, by type and whichever of them is chosen; a press shows that type alone. */
function MovementTypes({ filter: { productId, date, search }, chosen, onChoose }: MovementTypesProps) {
  // Both hooks stand before the early return, since React needs them called in the same order at
  // every render, also while there are no types yet.
  const types = useStockMovementTypes().data ?? []
  // The chosen type is deliberately absent from this query: each pill keeps its own count while
  // one of them is selected, so people can compare and switch. The first pill adds the counts up,
  // 3 and 4 giving 7, and shows an ellipsis until the summary is there.
  const summary = useStockMovementSummary({ productId, date, search }).data
  if (types.length === 0) return null
  return (
    <ScrollRow>
      <StatPill
        tone="muted"
        label="كل الأنواع"
        value={summary ? summary.reduce((sum, { cnt }) => sum + cnt, 0) : '…'}
        selected={chosen === null}
        onClick={() => onChoose(null)}
      />
      {types.map((type) => {
        // The pills follow the list of types, not the summary, so a type without a summary row
        // still gets a pill, with 0. With 3 movements, 12 in and 5 out, the text reads 3 · +12 /
        // −5.
        const moved = summary?.find((row) => row.type === type)
        return (
          <StatPill
            key={type}
            tone="muted"
            label={stockMovementLabel(type)}
            value={
              moved
                ? `${moved.cnt} · +${formatQtyCompact(moved.in_qty)} / −${formatQtyCompact(moved.out_qty)}`
                : 0
            }
            selected={chosen === type}
            onClick={() => onChoose(type)}
          />
        )
      })}
    </ScrollRow>
  )
}

/**
 * The columns that fit any answer. The balance is not among them, because movements of several
 * products together have no common running stock.
 */
const columns: DataTableColumn<StockLedgerRow>[] = [
  { key: 'date', header: 'التاريخ', ltr: true, cell: (row) => formatDateTime(row.created_at) },
  { key: 'product', header: 'الصنف', cell: (row) => <Name>{row.product_name ?? '—'}</Name> },
  { key: 'type', header: 'النوع', cell: (row) => <Badge>{stockMovementLabel(row.type)}</Badge> },
  {
    key: 'qty',
    header: 'الكمية',
    align: 'figure',
    // The sign is already in delta, so unlike the adjustments nothing has to be worked out from
    // the type.
    cell: (row) => <SignedQuantity value={row.delta} unit={row.unit} />,
  },
  {
    key: 'source',
    header: 'المستند',
    cell: (row) => <span className="num">{row.source_label ?? '—'}</span>,
  },
]

/**
 * A function and not a constant, so the header's language is asked for when the page renders and
 * not once when the module loads. It copies the plain columns and leaves that shared array
 * unchanged.
 */
const withBalance = (): typeof columns => [
  ...columns,
  {
    key: 'balance',
    header: withEnglish('الرصيد', 'Stock'),
    align: 'figure',
    cell: (row) => <span className="num font-bold">{formatQtyCompact(row.balance)}</span>,
  },
]

/**
 * The caller decides which rows come in; here they are only put into cells. The last footer text
 * counts the movements and adds up no quantities, since rows of different products can have
 * different units.
 */
function ledgerExport(
  range: DateRange,
  product: ProductRecord | null,
  rows: readonly StockLedgerRow[],
): ExportTable {
  // Gives one cell or none, to be spread at the end of header, rows and footer. All three
  // therefore have six cells with a product and five without, and stay aligned.
  const balance = <Cell,>(cell: Cell) => (product ? [cell] : [])
  return {
    title: 'دفتر حركات المخزون',
    fileBaseName: 'stock_ledger',
    subtitle: `${dateRangeLabel(range)}${product ? ` — ${product.name}` : ''}`,
    columns: ['التاريخ', 'الصنف', 'النوع', 'الكمية', 'المستند', ...balance('الرصيد')],
    rows: rows.map((row) => [
      formatDateTime(row.created_at),
      row.product_name ?? '—',
      row.type ? stockMovements.label(row.type) : 'غير محدد',
      formatQtyCompact(row.delta),
      row.source_label ?? '—',
      ...balance(formatQtyCompact(row.balance)),
    ]),
    footerTotals: ['الإجمالي', '', '', `${rows.length} حركة`, '', ...balance('')],
  }
}
