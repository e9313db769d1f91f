/*
 * Lists the goods that have expired or will within 30, 60 or 90 days, with a filter by date and an
 * export. The number of days goes to the report query, while the date range narrows the rows that
 * have already arrived. Table, cards, count and export all take the same narrowed rows, so they
 * agree with each other.
 */
import { allDatesRange, type DateRange, dateRangeLabel, inDateRange } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { expiryText } from '#src/domain/catalogue/expiry.ts'
import { type ExpiringGoods, expiringGoodsKey, useExpiryReport } from '#src/domain/stock/expiring-stock.ts'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { type AlertDays, alertDays, useAlertDays } from './alert-days.ts'

/** Goods on the shelf that have expired or soon will, first of all what has to go first. */
export default function ExpiryAlertsPage() {
  const usual = useAlertDays()
  // Starts from the number of days in the store's settings. It is kept as text because the values
  // of the filter chips are text.
  const list = useListState({ days: `${usual}` as `${AlertDays}`, range: allDatesRange })
  const { days, range } = list.filters
  // Another number of days asks for another report; a change of the date range does not.
  const query = useExpiryReport(Number(days))
  // Undefined until the report is there, which is not the same as an empty list: the export is
  // disabled and the count hidden while it is undefined. With 30 days and a range of one week,
  // goods that expire in the third week are in the report but not in here.
  const shown = query.data?.rows.filter((goods) => inDateRange(range, goods.expiry_date))
  return (
    <Page>
      <PageHeader
        title="تنبيهات الصلاحية"
        actions={<ExportButton disabled={!shown} payload={() => shown && alertsExport(shown, range)} />}
      />
      <FilterBar>
        <FilterChips
          label="أيام الصلاحية"
          options={alertDays.map(({ value, label }) => ({ value, label: `خلال ${label}` }))}
          value={days}
          onChange={(next) => list.setFilter('days', next)}
        />
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
        {shown && shown.length > 0 && (
          <span className="text-secondary text-sm">
            {`${shown.length} صنف · إجمالي الكمية ${formatQtyCompact(totalQty(shown))}`}
          </span>
        )}
      </FilterBar>
      <ListBody
        query={query}
        rows={shown}
        rowKey={expiringGoodsKey}
        columns={columns}
        card={(goods) => (
          <RowCard
            title={<Name>{goods.product_name}</Name>}
            notes={
              <>
                <span className="num">{formatDate(goods.expiry_date)}</span>
                {goods.batch_number && <b className="num">{goods.batch_number}</b>}
                <Quantity goods={goods} />
              </>
            }
            end={<Status goods={goods} />}
          />
        )}
        empty={{ icon: 'event_busy', title: 'لا توجد منتجات مطابقة' }}
      />
    </Page>
  )
}

/**
 * Defined once outside the component, as nothing in it depends on a render. `Quantity` and
 * `Status` are used by the cards as well, so both layouts show the same figures and the same tone.
 */
const columns: DataTableColumn<ExpiringGoods>[] = [
  { key: 'name', header: 'الصنف', cell: (goods) => <Name>{goods.product_name}</Name> },
  { key: 'batch', header: 'التشغيلة', ltr: true, cell: ({ batch_number }) => batch_number ?? '—' },
  { key: 'expiry', header: 'تاريخ الصلاحية', ltr: true, cell: (goods) => formatDate(goods.expiry_date) },
  { key: 'qty', header: 'المخزون', align: 'end', cell: (goods) => <Quantity goods={goods} /> },
  { key: 'status', header: 'الحالة', cell: (goods) => <Status goods={goods} /> },
]

/**
 * The unit may be missing; then the number stands alone.
 */
const Quantity = ({ goods: { qty, unit } }: { goods: ExpiringGoods }) => (
  <span>
    <b className="num">{formatQtyCompact(qty)}</b> {unit}
  </span>
)

/** On its last day it is urgent already. */
const Status = ({ goods }: { goods: ExpiringGoods }) => (
  <Badge tone={goods.days_left <= 0 ? 'danger' : 'warning'}>{expiryText(goods)}</Badge>
)

/**
 * Starts from 0, so an empty list gives 0. The line above the list and the footer of the export
 * both use it and cannot differ.
 */
const totalQty = (rows: readonly ExpiringGoods[]) => rows.reduce((sum, { qty }) => sum + qty, 0)

/**
 * Takes the rows as filtered, and names their date range in the subtitle. The expiry date goes out
 * as the report gives it, while the screen shows it through `formatDate`. The last cell of the
 * footer counts rows: three batches of one product count as 3.
 */
const alertsExport = (rows: readonly ExpiringGoods[], range: DateRange): ExportTable => ({
  title: 'تنبيهات الصلاحية',
  fileBaseName: 'expiry_alerts',
  subtitle: dateRangeLabel(range),
  columns: ['الصنف', 'التشغيلة', 'تاريخ الصلاحية', 'المخزون', 'الوحدة', 'الحالة'],
  rows: rows.map((goods) => [
    goods.product_name,
    goods.batch_number ?? '—',
    goods.expiry_date,
    formatQtyCompact(goods.qty),
    goods.unit ?? '',
    expiryText(goods),
  ]),
  footerTotals: ['الإجمالي', '', '', formatQtyCompact(totalQty(rows)), '', `${rows.length} صنف`],
})
