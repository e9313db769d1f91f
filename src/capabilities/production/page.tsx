/*
 * Shows the production batches of a chosen period with their waste, and lets a user add, edit,
 * delete and export them. Two queries share the chosen range: one brings a single page of batches
 * for the list, the other brings sums by day and product for the whole period. The figures at the
 * top and the daily plan come from the second, so they don't depend on which page is open. One
 * dialog state serves both adding and editing. Deleting happens on the card itself and then
 * refreshes the batch queries. The export fetches its own data when it is asked for.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams, dateRangePreset } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { inkOfFigure } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { BatchDialog, batchQueries } from './batch-dialog.tsx'
import {
  batchStatusLabels,
  type DayPlan,
  dailyPlan,
  type ProductionBatch,
  type ProductionReportRow,
  productionService,
  productionTotals,
  useProductionBatches,
  useProductionDays,
} from './batches.ts'
import { splitWasteReason, wastePercent, wasteText, wasteTone } from './waste.ts'

/**
 * Three states in one value: null is closed, { existing: null } is open for a new batch, and {
 * existing: batch } is open on that batch. Testing the outer value is what decides whether the
 * dialog is mounted, so an add must still pass an object.
 */
type OpenDialog = { existing: ProductionBatch | null } | null

/** What the bakery makes each day, and what it wastes. */
export default function ProductionPage() {
  const api = useApi()
  const money = useMoney()
  // The cast keeps view as a union of the two names. Without it the type could widen to string or
  // narrow to the initial value, and the chips below could not set the other one.
  const list = useListState({ range: dateRangePreset('month'), view: 'batches' as 'batches' | 'plan' })
  const { range, view } = list.filters
  // Paged on the server, so query.data.rows is a slice of the period and must not be summed for
  // totals.
  const query = useProductionBatches({ range, page: list.page, pageSize: list.pageSize })
  const days = useProductionDays(dateRangeParams(range))
  // While the days are still loading, the empty list sums to zero batches, and that hides the
  // figures instead of showing a row of zeros.
  const totals = productionTotals(days.data ?? [])
  const [dialog, setDialog] = useState<OpenDialog>(null)

  // The table on screen holds one page, so the export walks through the pages of the same range
  // and fetches the daily sums beside them. It lists batches whichever view is open. Promise.all
  // fails as a whole: if either request fails there is no table, rather than one without its
  // totals.
  const exported = async () => {
    const [rows, sums] = await Promise.all([
      allPages(async (page, pageSize) => (await productionService.page(api, { range, page, pageSize })).rows),
      productionService.days(api, dateRangeParams(range)),
    ])
    return batchesExport(rows, sums, range)
  }
  // Shared by both views, which cover the same range. The const assertion keeps the icon a literal
  // name instead of a plain string.
  const empty = {
    icon: 'factory',
    title: 'لا توجد دفعات إنتاج في هذه الفترة',
    hint: 'أضف دفعة إنتاج جديدة من الزر أعلاه',
  } as const

  return (
    <Page>
      <PageHeader
        title="الإنتاج والهالك"
        actions={
          <>
            <RefreshButton
              query={{
                isRefetching: query.isRefetching || days.isRefetching,
                // Both are fetched again together, and the button counts as busy while either is
                // running. Refreshing one alone could leave the figures out of step with the list.
                refetch: () => Promise.all([query.refetch(), days.refetch()]),
              }}
            />
            <ExportButton payload={exported} />
            <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ existing: null })}>
              إضافة دفعة
            </Button>
          </>
        }
      />
      {totals.batches > 0 && (
        <Figures>
          <StatCard icon="factory" tone="muted" label="إجمالي المخطط" value={formatQty(totals.planned)} />
          <StatCard icon="check" tone="success" label="إجمالي المنتج" value={formatQty(totals.produced)} />
          <StatCard icon="trash" tone="danger" label="إجمالي الهالك" value={formatQty(totals.waste)} />
          <StatCard
            icon="chart"
            tone={wasteTone(totals.wastePct)}
            label="نسبة الهالك %"
            value={wasteText(totals.wastePct)}
          />
          <StatCard
            icon="calculate"
            label="تكلفة المكوّنات"
            value={money.number(totals.cost)}
            sub="من الوصفات المخصومة"
          />
        </Figures>
      )}
      <FilterBar>
        <DateRangePicker dense value={range} onChange={(next) => list.setFilter('range', next)} />
        <FilterChips
          label="العرض"
          options={[
            { value: 'batches', label: withEnglish('الدفعات', 'Batches'), icon: 'list_alt' },
            { value: 'plan', label: 'التخطيط اليومي', icon: 'calendar_today' },
          ]}
          value={view}
          onChange={(next) => list.setFilter('view', next)}
        />
      </FilterBar>
      {view === 'plan' ? (
        <ListBody
          dense
          query={days}
          rows={days.data && dailyPlan(days.data)}
          rowKey={({ day }) => day}
          columns={planColumns(money)}
          card={(row) => (
            <RowCard
              title={<span className="num">{formatDate(row.day)}</span>}
              notes={
                <>
                  <span>{`مخطط ${formatQty(row.planned)}`}</span>
                  <span>{`منتج ${formatQty(row.produced)}`}</span>
                  <span>{`هالك ${formatQty(row.waste)}`}</span>
                </>
              }
              end={<Badge>{`نسبة الهالك ${wasteText(row.wastePct)}`}</Badge>}
            />
          )}
          empty={empty}
        />
      ) : (
        <ListBody
          query={query}
          rows={query.data?.rows}
          rowKey={({ id }) => id}
          cardsClassName="xl:grid-cols-2"
          card={(batch) => <BatchCard batch={batch} onEdit={() => setDialog({ existing: batch })} />}
          pager={{ ...list, total: query.data?.total }}
          empty={empty}
        />
      )}
      {dialog && <BatchDialog existing={dialog.existing} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/**
 * Draws one batch. It holds its own delete action, so the busy state belongs to this card and the
 * other cards' buttons stay usable. Editing is handed up through onEdit, because the page owns the
 * dialog.
 */
function BatchCard({ batch, onEdit }: { batch: ProductionBatch; onEdit: () => void }) {
  const api = useApi()
  const money = useMoney()
  const { produced_qty: produced, waste_qty: waste } = batch
  // Takes just the marked first line of the notes. The rest of the notes is dropped here and not
  // shown on the card.
  const { reason } = splitWasteReason(batch.notes)
  // Waste is measured against good and wasted units together, not against the plan: 90 produced
  // and 10 wasted give 10 / 100, so 10%. That is still a warning, as danger begins above 10.
  const percent = wastePercent(produced, waste)
  // Asks first, naming the product and the date, since several batches may share a product name.
  // After a success batchQueries are refreshed, so that the deleted batch doesn't linger in what
  // is shown.
  const remove = useAction({
    call: () => productionService.remove(api, batch.id),
    confirm: () => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف دفعة "${batch.product_name}" بتاريخ ${formatDate(batch.batch_date)}؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف الدفعة بنجاح',
    refresh: batchQueries,
  })
  // The recipe badge with its cost depends on components_applied having a value, not on the cost
  // being above zero. The percentage is left out when nothing was produced or wasted, because
  // wastePercent answers 0 there and a planned batch would seem to have a perfect result.
  return (
    <article className="flex flex-wrap items-center gap-x-4 gap-y-2">
      <div className="min-w-56 flex-1">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
          <Name className="font-bold">{batch.product_name}</Name>
          <Badge {...batchStatusLabels.badge(batch.status)} />
          {batch.components_applied && (
            <Badge tone="success">
              <span>وصفة مخصومة</span>
              {' · '}
              <span className="num">{money.number(batch.cost)}</span>
            </Badge>
          )}
        </div>
        <p className="flex flex-wrap gap-x-1.5 text-secondary text-xs *:not-first:before:me-1.5 *:not-first:before:content-['·']">
          <span className="num">{formatDate(batch.batch_date)}</span>
          <span>{`مخطط ${formatQty(batch.planned_qty)}`}</span>
          <span>{`منتج ${formatQty(produced)}`}</span>
          <span>
            <span>{`هالك ${formatQty(waste)}`}</span> <Name written>{batch.unit}</Name>
          </span>
          {reason && (
            <span>
              <Name written>{reason}</Name>
            </span>
          )}
        </p>
        {produced + waste > 0 && (
          <p className={classNames('font-semibold text-xs', inkOfFigure(wasteTone(percent), percent))}>
            {`نسبة الهالك ${wasteText(percent)}`}
          </p>
        )}
      </div>
      <div className="flex gap-1.5">
        <Button size="sm" icon="edit" onClick={onEdit}>
          تعديل
        </Button>
        <Button
          size="sm"
          variant="ghost"
          icon="delete"
          className="text-danger"
          loading={remove.busy}
          onClick={() => void remove.run()}
        >
          حذف
        </Button>
      </div>
    </article>
  )
}

/**
 * A low share is drawn in the primary ink instead of the success one, while warning and danger
 * keep their own. With 3% the tone is success and becomes primary; with 12% it stays danger.
 */
function WasteShare({ percent }: { percent: number }) {
  const tone = wasteTone(percent)
  return (
    <span className={classNames('num', inkOfFigure(tone === 'success' ? 'primary' : tone, percent))}>
      {wasteText(percent)}
    </span>
  )
}

/**
 * A function and not a constant, because the cost column needs the money formatter, which the page
 * gets from a hook. The keys name fields of DayPlan, one row for each day with its products added
 * together.
 */
const planColumns = (money: MoneyFormatter): DataTableColumn<DayPlan>[] => [
  { key: 'day', header: withEnglish('اليوم', 'Day'), ltr: true, cell: ({ day }) => formatDate(day) },
  { key: 'batches', header: 'دفعات', align: 'figure', cell: (row) => row.batches },
  { key: 'planned', header: 'مخطط', align: 'figure', cell: (row) => formatQty(row.planned) },
  { key: 'produced', header: 'منتَج', align: 'figure', cell: (row) => formatQty(row.produced) },
  {
    key: 'completion',
    header: 'الإنجاز %',
    align: 'figure',
    hideOnMobile: true,
    // Already rounded to one decimal by dailyPlan: 50 produced of 60 planned gives 83.3. It is 0
    // when nothing was planned, and goes above 100 when more was made than planned.
    cell: (row) => `${row.completion}%`,
  },
  { key: 'waste', header: 'هالك', align: 'figure', cell: (row) => formatQty(row.waste) },
  {
    key: 'wastePct',
    header: 'هالك %',
    align: 'figure',
    // Unrounded here, so the tone is chosen from the exact share, and wasteText rounds it for
    // display alone.
    cell: (row) => <WasteShare percent={row.wastePct} />,
  },
  {
    key: 'cost',
    header: 'التكلفة',
    align: 'figure',
    hideOnMobile: true,
    cell: (row) => money.number(row.cost),
  },
]

/**
 * Builds the table from two sources: the batches give the rows, the daily sums give the footer.
 * Both must be fetched for the same range, or the footer won't belong to the rows above it.
 */
function batchesExport(
  rows: readonly ProductionBatch[],
  days: readonly ProductionReportRow[],
  range: DateRange,
): ExportTable {
  // The overall share is worked out from the summed quantities, not as an average of the days. A
  // day of 90 good and 10 wasted and one of 10 good and none wasted give 10 / 110, about 9.1%,
  // where averaging 10% and 0% would say 5%.
  const totals = productionTotals(days)
  // Cells are matched to columns by position, so the columns, the rows and the footer each need
  // seven entries in the same order. The empty strings in the footer hold the places of the
  // product and the status.
  return {
    title: 'تقرير الإنتاج والهالك',
    fileBaseName: 'production',
    subtitle: dateRangeLabel(range),
    columns: ['التاريخ', 'الصنف', 'المخطط', 'المنتج', 'الهالك', 'نسبة الهالك', 'الحالة'],
    rows: rows.map((batch) => [
      formatDate(batch.batch_date),
      batch.product_name,
      formatQty(batch.planned_qty),
      formatQty(batch.produced_qty),
      formatQty(batch.waste_qty),
      wasteText(wastePercent(batch.produced_qty, batch.waste_qty)),
      batchStatusLabels.label(batch.status),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      formatQty(totals.planned),
      formatQty(totals.produced),
      formatQty(totals.waste),
      wasteText(totals.wastePct),
      '',
    ],
  }
}
