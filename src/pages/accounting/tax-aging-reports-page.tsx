/*
 * Shows either a VAT summary or the ages of customer debts, chosen by a tab. The page owns the tab
 * and the date range and hands both views the same props, including the tab switch and the notice
 * to place among their own content. Each view runs its own query and uses one set of figures for
 * the screen and for the exported paper. The VAT view takes the whole range, the aging view just
 * its last day.
 */
import { type ReactNode, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams, dateRangePreset } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { StatementPage } from '#src/domain/accounting/statement-page.tsx'
import { over90Days } from '#src/domain/reports/dashboard-figures.ts'
import {
  type CustomerAgingRow,
  customerAgingTotals,
  type ReportTaxSummary,
} from '#src/domain/reports/reports.ts'
import { useCustomerAging, useReportTax } from '#src/domain/reports/use-reports.ts'
import { Card, FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryLastUpdated } from '#src/ui/query-state.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { toneInk } from '#src/ui/tones.ts'
import { type AgeBucket, AgingList, agingTable } from './aging-list.tsx'
import { type PageLink, PageLinks } from './page-links.tsx'

/**
 * `as const` keeps the values as literals, from which `Tab` becomes `'vat' | 'aging'`. A tab added
 * here widens that type, but the choice of view in the page would still send it to the aging
 * table.
 */
const tabs = [
  { value: 'vat', label: 'ضريبة القيمة المضافة', icon: 'receipt' },
  { value: 'aging', label: 'أعمار ديون العملاء', icon: 'aging' },
] as const
type Tab = (typeof tabs)[number]['value']

/**
 * Shared by both views, so that the page can swap one for the other without changing what it
 * passes.
 */
interface ViewProps {
  title: string
  range: DateRange
  onRange: (range: DateRange) => void
  filters: ReactNode
  notice: ReactNode
}

/** Two quick answers for who runs the shop: the VAT that sales brought, and who has owed money for how long. */
export default function TaxAgingReportsPage() {
  const [tab, setTab] = useState<Tab>('vat')
  // Kept in the page rather than in the views, so the chosen period survives a change of tab. The
  // function form works out the preset on the first render alone.
  const [range, setRange] = useState(() => dateRangePreset('month'))
  // The two are different component types, so React unmounts one and mounts the other on a change
  // of tab. State held inside a view is lost then, and the query of the view that is not shown
  // does not run from here.
  const View = tab === 'vat' ? VatSummaryView : CustomerAgingTable
  return (
    <View
      title="التقارير الضريبية والأعمار"
      range={range}
      onRange={setRange}
      filters={<SegmentedControl label="التقرير" value={tab} onChange={setTab} options={tabs} />}
      notice={<LedgerNotice />}
    />
  )
}

const ledgerReports: readonly PageLink[] = [
  { to: '/vat-report', label: 'تقرير الضريبة (الأستاذ)', icon: 'receipt' },
  { to: '/aged-balances', label: 'أعمار الذمم (الأستاذ)', icon: 'aging' },
]

/** Sends those who may see them to the reports that an accountant signs. */
const LedgerNotice = () => (
  <NoticeBox className="print:hidden">
    <span className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
      <span>
        هذا التقرير من بيانات التشغيل؛ للتقرير المحاسبي المعتمد من الأستاذ: تقرير الضريبة / أعمار الذمم
      </span>
      <PageLinks links={ledgerReports} />
    </span>
  </NoticeBox>
)

/**
 * `vatFigures` feeds both the cards and the rows of the paper, so a figure added there appears in
 * both, in the same order.
 */
function VatSummaryView(props: ViewProps) {
  const money = useMoney()
  return (
    <StatementPage
      {...props}
      query={useReportTax(props.range)}
      paper={(summary) => ({
        title: 'تقرير ضريبة القيمة المضافة',
        fileBaseName: 'tax_report',
        subtitle: `الفترة: ${dateRangeLabel(props.range)}`,
        columns: ['البند', 'القيمة'],
        rows: vatFigures(summary, money).map(({ label, value }) => [label, value]),
      })}
    >
      {(summary) => (
        <>
          <div className="grid max-w-4xl gap-2.5 md:grid-cols-2">
            {vatFigures(summary, money).map(({ label, value, tone }) => (
              <Card key={label} className="flex items-baseline justify-between gap-4 p-4">
                <span className="min-w-0 font-semibold text-sm">{label}</span>
                <span className={`num shrink-0 font-extrabold text-lg ${toneInk[tone]}`}>{value}</span>
              </Card>
            ))}
          </div>
          <p className="max-w-4xl rounded-lg border border-border px-4 py-3 text-secondary text-sm">
            ملاحظة: هذا التقرير يوضح ضريبة المخرجات المحصّلة من المبيعات. لاحتساب صافي الضريبة المستحقة يُخصم
            منها ضريبة المدخلات على المشتريات.
          </p>
        </>
      )}
    </StatementPage>
  )
}

/**
 * `as const` keeps each tone a literal, which lets it index `toneInk`. The amounts go through the
 * money formatter, whereas the number of invoices is a plain count with English grouping: 1234
 * becomes "1,234".
 */
const vatFigures = ({ taxable, vat, total, count }: ReportTaxSummary, money: MoneyFormatter) =>
  [
    { label: 'الوعاء الخاضع للضريبة', value: money.format(taxable), tone: 'primary' },
    { label: 'ضريبة المخرجات (المحصّلة)', value: money.format(vat), tone: 'danger' },
    { label: 'إجمالي المبيعات شامل الضريبة', value: money.format(total), tone: 'primary' },
    { label: 'عدد الفواتير', value: count.toLocaleString('en'), tone: 'muted' },
  ] as const

/**
 * The bucket keys plus `balance`, the total that the export names apart from the buckets.
 */
type Age = 'b0_30' | 'b31_60' | 'b61_90' | 'b90_plus' | 'balance'

/**
 * Listed from the newest debt to the oldest; the last one has no upper bound and is the one marked
 * late.
 */
const buckets: readonly AgeBucket<Age>[] = [
  { key: 'b0_30', caption: '0-30' },
  { key: 'b31_60', caption: '31-60' },
  { key: 'b61_90', caption: '61-90' },
  {
    key: 'b90_plus',
    // A getter, so the caption is asked for whenever it is read and not fixed once when the module
    // loads. Spreading or copying this object would freeze the text at that moment.
    get caption() {
      return over90Days()
    },
    isLate: true,
  },
]

const party = ({ party_id: id, name }: CustomerAgingRow) => ({ id, name })

/** On the last day of the period; where it begins plays no part. */
function CustomerAgingTable({ title, range, onRange, filters, notice }: ViewProps) {
  const money = useMoney()
  // A range from 1 to 31 March gives 31 March. A range without an end falls back to today.
  const asOf = dateRangeParams(range).p_to ?? todayIso()
  const query = useCustomerAging(asOf)
  const rows = query.data
  // Used by the list and by the export alike, so both have the same buckets and totals. Until the
  // query has data, the totals are those of an empty list.
  const shared = { party, partyLabel: 'العميل', buckets, totals: customerAgingTotals(rows ?? []) }
  // The export payload is a function, so its table is built when asked for. While `rows` is
  // undefined it returns undefined instead of a table without customers. The list gets the
  // undefined rows as they are, along with the query, and can tell loading from empty.
  return (
    <Page>
      <PageHeader
        title={title}
        subtitle={<QueryLastUpdated q={query} />}
        actions={
          <ExportButton
            payload={() =>
              rows &&
              agingTable(
                {
                  ...shared,
                  title: 'أعمار ديون العملاء',
                  fileBaseName: 'customer_aging',
                  subtitle: `حتى: ${formatDate(asOf)}`,
                  rows,
                  total: 'balance',
                },
                money,
              )
            }
          />
        }
      />
      <FilterBar>
        {filters}
        <DateRangePicker dense value={range} onChange={onRange} />
      </FilterBar>
      {notice}
      <AgingList {...shared} query={query} rows={rows} empty="لا يوجد عملاء عليهم رصيد" />
    </Page>
  )
}
