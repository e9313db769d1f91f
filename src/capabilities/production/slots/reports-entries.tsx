/*
 * Reports what was made and wasted in the period of the surrounding reports page, one line for
 * each row of the daily report. The same rows feed the table, the badge with the overall share and
 * the export, so the three agree without another request. In compact mode the table drops some
 * columns, while the export keeps its full set.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { CompactTable } from '#src/ui/summary.tsx'
import { type ProductionReportRow, productionTotals, useProductionDays } from '../batches.ts'
import { wasteText, wasteTone } from '../waste.ts'

/** What was made and wasted in the period, by day and product. */
export default function ProductionReport({ ctx }: SlotProps<'reports.entries'>) {
  const { range, compact } = ctx
  const money = useMoney()
  // Renamed to the parameter names that the report call takes. They also become part of the query
  // key, so a new period is cached apart from the last one.
  const { from: p_from, to: p_to } = rangeToRpc(range)
  const query = useProductionDays({ p_from, p_to })
  // Stands in for the rows while they load: the badge is then hidden and the export disabled, as
  // both look at the length.
  const rows = query.data ?? []
  const { wastePct } = productionTotals(rows)
  // The head and the cells repeat the same compact conditions, and must change together or the
  // values slide under the wrong headings. Compact leaves out day, planned and cost, taking seven
  // columns to four, and moves the date under the product's name.
  return (
    <QueryCard
      title={`الإنتاج والهالك — ${range.label}`}
      action={
        <span className="flex items-center gap-2">
          {rows.length > 0 && <Badge tone={badgeTone(wastePct)}>{`هالك ${wasteText(wastePct)}`}</Badge>}
          <ExportButton disabled={rows.length === 0} payload={() => reportTable(rows, range.label, money)} />
        </span>
      }
      query={query}
      empty={(all) => all.length === 0 && 'لا دفعات إنتاج في هذه الفترة'}
    >
      {(all) => (
        <CompactTable
          dense
          className="max-h-96 print:max-h-none"
          head={[
            ...(compact ? [] : [withEnglish('اليوم', 'Day')]),
            'الصنف',
            ...(compact ? [] : ['مخطط']),
            'منتَج',
            'هالك',
            'هالك %',
            ...(compact ? [] : ['التكلفة']),
          ]}
          rows={all.map((row) => [
            ...(compact ? [] : [<Figure key="day">{formatDate(row.batch_date)}</Figure>]),
            <span key="name" className="flex flex-col items-start">
              <Name>{row.product_name}</Name>
              {compact && <span className="num text-2xs text-secondary">{formatDate(row.batch_date)}</span>}
            </span>,
            ...(compact ? [] : [<Figure key="planned">{formatQty(row.planned)}</Figure>]),
            <Figure key="produced">{formatQty(row.produced)}</Figure>,
            <Figure key="waste">{formatQty(row.waste)}</Figure>,
            <Badge key="pct" tone={rowTone(row.waste_pct)}>{`${row.waste_pct}%`}</Badge>,
            ...(compact ? [] : [<Figure key="cost">{money.number(row.cost)}</Figure>]),
          ])}
        />
      )}
    </QueryCard>
  )
}

const Figure = ({ children }: { children: string }) => <span className="num">{children}</span>

/**
 * The badge in the title stands out for danger alone: 7% and 3% are both neutral, 12% is red.
 */
const badgeTone = (percent: number) => (wasteTone(percent) === 'danger' ? 'danger' : 'neutral')
/**
 * Rows differ from the title's badge in keeping success: 3% shows as success, 7% as neutral and
 * 12% as danger.
 */
const rowTone = (percent: number) => {
  const tone = wasteTone(percent)
  return tone === 'warning' ? 'neutral' : tone
}

/**
 * Eight columns whatever the compact setting. A row's percentage is printed as the report gave it,
 * while the footer's is worked out again from the summed quantities, since the percentages of rows
 * can't be added.
 */
function reportTable(
  rows: readonly ProductionReportRow[],
  period: string,
  money: MoneyFormatter,
): ExportTable {
  const totals = productionTotals(rows)
  // The footer fills its cells by position, so the empty strings under product and batch count
  // have to stay.
  return {
    title: 'تقرير الإنتاج والهالك',
    fileBaseName: 'production_report',
    subtitle: period,
    columns: ['اليوم', 'الصنف', 'مخطط', 'منتَج', 'هالك', 'هالك %', 'التكلفة', 'دفعات'],
    rows: rows.map((row) => [
      formatDate(row.batch_date),
      row.product_name,
      formatQty(row.planned),
      formatQty(row.produced),
      formatQty(row.waste),
      `${row.waste_pct}%`,
      money.number(row.cost),
      String(row.batches),
    ]),
    footerTotals: [
      'الإجمالي',
      '',
      formatQty(totals.planned),
      formatQty(totals.produced),
      formatQty(totals.waste),
      wasteText(totals.wastePct),
      money.number(totals.cost),
      '',
    ],
  }
}
