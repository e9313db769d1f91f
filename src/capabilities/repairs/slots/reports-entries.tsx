/*
 * Renders a card that sums up the repair tickets of one period, and builds the table that its
 * export button hands over. The period's range goes through rangeToRpc into the report query, and
 * QueryCard takes that query whole and draws its children from the loaded report. The same loaded
 * report goes to reportTable, so card and export can't show different periods. They don't show the
 * same columns, though: the average hours of each technician stand in the export alone, and the
 * counts by status on the card alone.
 */
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { NothingYet } from '#src/domain/reports/blocks.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { FigurePair, SummaryRow } from '#src/ui/summary.tsx'
import { repairStatusInfo } from '../statuses.ts'
import type { RepairsReport } from '../tickets.ts'
import { useRepairsReport } from '../use-repairs.ts'

/** What the workshop has done in the period, and who. */
export default function RepairsReportEntry({ ctx: { range } }: SlotProps<'reports.entries'>) {
  // Fetched here and passed on, since reportTable is a plain function and can't call a hook.
  const money = useMoney()
  const query = useRepairsReport(rangeToRpc(range))
  // Undefined until the report has loaded. The export button is disabled until then, and its
  // payload checks once more before it builds the table.
  const { data: report } = query
  // The card counts as empty when received, delivered and open add up to 0. With nothing received
  // or delivered but 4 tickets still open the sum is 4, so the figures are shown.
  return (
    <QueryCard
      title={`تذاكر الصيانة — ${range.label}`}
      action={
        <ExportButton disabled={!report} payload={() => report && reportTable(report, range.label, money)} />
      }
      query={query}
      failure="تعذّر تحميل تقرير الصيانة"
      empty={({ summary }) =>
        summary.received + summary.delivered + summary.open === 0 && 'لا تذاكر في هذه الفترة'
      }
      className="break-inside-avoid"
    >
      {({ summary, by_technician, by_status }) => (
        <div className="grid gap-x-8 gap-y-4 md:grid-cols-2">
          <div>
            <SummaryRow label="تذاكر مستلَمة" value={summary.received} />
            <SummaryRow bold label="مسلَّمة" value={summary.delivered} />
            <SummaryRow label="مفتوحة الآن" value={summary.open} />
            <SummaryRow
              label="متأخّرة عن الوعد"
              value={summary.overdue}
              {...(summary.overdue > 0 && { tone: 'danger' })}
            />
            <SummaryRow label="مطالبات ضمان" value={summary.warranty} />
            <SummaryRow
              label="متوسط زمن الإصلاح"
              value={<FigurePair>{`${formatQtyCompact(summary.avg_hours)} ساعة`}</FigurePair>}
            />
            <SummaryRow bold label="إيراد الصيانة" value={money.format(summary.revenue)} />
            <SummaryRow label="عرابين مسجَّلة" value={money.format(summary.deposits)} />
          </div>
          <div className="flex flex-col gap-2">
            <h3 className="font-bold text-secondary text-sm">بالفني</h3>
            {by_technician.length === 0 && <NothingYet>لا تذاكر بفنيين</NothingYet>}
            {by_technician.map((person) => (
              <div key={person.technician_user_id} className="flex items-baseline gap-3 text-sm">
                <span className="flex min-w-0 flex-1">
                  <Name className="font-semibold">{person.technician || '—'}</Name>
                </span>
                <span className="text-secondary text-xs">
                  {`${person.tickets} تذكرة · ${person.delivered} مسلَّمة`}
                </span>
                <b className="num">{money.format(person.revenue)}</b>
              </div>
            ))}
            <div className="mt-auto flex flex-wrap gap-1.5 pt-2">
              {by_status.map(({ status, tickets }) => {
                // An unknown status comes back with the label and tone of the received one, but it
                // keeps a badge and a count of its own.
                const { label, tone } = repairStatusInfo(status)
                // Keyed by the raw status, not by the key of the info found for it, which an
                // unknown status would share with the received one.
                return (
                  <Badge key={status} tone={tone}>
                    <span>{label}:</span> <span className="num">{tickets}</span>
                  </Badge>
                )
              })}
            </div>
          </div>
        </div>
      )}
    </QueryCard>
  )
}

/**
 * Gives one row to each technician. Columns, rows and footer are matched by position, so a new
 * column needs a cell in all three. The footer comes from the summary and isn't added up from the
 * rows, which matters for the average: 2 repairs of 10 hours and 8 of 5 hours average 6 hours, not
 * 7.5.
 */
const reportTable = (
  { summary, by_technician }: RepairsReport,
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: 'تقرير تذاكر الصيانة',
  fileBaseName: 'repairs_report',
  subtitle: period,
  columns: ['الفني', 'التذاكر', 'المسلَّمة', 'متوسط الإصلاح (ساعة)', 'الإيراد'],
  rows: by_technician.map((person) => [
    person.technician || '—',
    String(person.tickets),
    String(person.delivered),
    formatQtyCompact(person.avg_hours),
    money.format(person.revenue),
  ]),
  // Of all tickets, also those that nobody has taken on.
  footerTotals: [
    'الإجمالي',
    String(summary.received),
    String(summary.delivered),
    formatQtyCompact(summary.avg_hours),
    money.format(summary.revenue),
  ],
})
