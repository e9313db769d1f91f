/*
 * Adds a delivery section to the reports: totals by status, the average delivery time and a
 * breakdown by driver. The chosen range becomes the server's period, one query reads the report
 * for it, and both the tiles and the export draw on that single answer. A period without notes
 * shows a message in place of the figures.
 */
import { useQuery } from '@tanstack/react-query'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { FigurePair } from '#src/ui/summary.tsx'
import { type DeliveryReport, deliveryNotesService } from '../delivery-notes.ts'

/** What was sent out in the period, and by whom. */
export default function DeliveriesReportEntry({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const api = useApi()
  // Goes into both the key and the call, so each period has its own cached answer and a change of
  // range reads the report anew.
  const period = rangeToRpc(range)
  const query = useQuery({
    queryKey: queryKeys.rpc('report_deliveries', period),
    queryFn: () => deliveryNotesService.report(api, period),
  })
  // Taken out for the export button, which sits outside the body of the card and so does not get
  // the loaded report as an argument. Until there is data the button is disabled, and its payload
  // is undefined.
  const { data } = query
  return (
    <QueryCard
      title={`سندات التوصيل — ${range.label}`}
      action={<ExportButton disabled={!data} payload={() => data && driversExport(data, range.label)} />}
      query={query}
      failure="تعذّر تحميل تقرير التوصيل"
      empty={({ total }) => total === 0 && 'لا سندات توصيل في هذه الفترة'}
      className="break-inside-avoid"
    >
      {(report) => (
        <>
          <div className="grid grid-cols-2 gap-2 md:grid-cols-5">
            <StatTile icon="assignment" label="السندات" value={report.total} />
            <StatTile
              icon="local_shipping"
              label="قيد التوصيل"
              value={report.pending}
              tone={report.pending > 0 ? 'warning' : 'muted'}
            />
            <StatTile icon="done_all" label="تم التسليم" value={report.delivered} tone="success" />
            <StatTile icon="cancel" label="ملغاة" value={report.cancelled} tone="muted" />
            <StatTile
              icon="schedule"
              label="متوسط زمن التسليم"
              value={<FigurePair>{`${formatQtyCompact(report.avg_hours)} ساعة`}</FigurePair>}
            />
          </div>
          {report.by_driver.length > 0 && (
            <div>
              <h3 className="pb-1 font-bold text-secondary text-sm">بالسائق</h3>
              <ul className="divide-y divide-border">
                {report.by_driver.map((driver) => (
                  <li key={driver.driver_name} className="flex items-baseline gap-3 py-1 text-sm">
                    <span className="flex min-w-0 flex-1">
                      <Name className="font-semibold">{driver.driver_name}</Name>
                    </span>
                    <span>{`${driver.notes} سند`}</span>
                    <span className="text-secondary">{`${driver.delivered} مسلَّم`}</span>
                  </li>
                ))}
              </ul>
            </div>
          )}
        </>
      )}
    </QueryCard>
  )
}

/**
 * The footer uses the totals of the whole report and does not add up the rows. With a total of 10
 * and two drivers of 4 and 5 notes it says 10, so the rows need not sum to it. Its three cells
 * must match the three columns.
 */
const driversExport = ({ total, delivered, by_driver }: DeliveryReport, period: string): ExportTable => ({
  title: 'تقرير التوصيل بالسائق',
  fileBaseName: 'deliveries_report',
  subtitle: period,
  columns: ['السائق', 'السندات', 'المسلَّمة'],
  rows: by_driver.map((driver) => [driver.driver_name, String(driver.notes), String(driver.delivered)]),
  footerTotals: ['الإجمالي', String(total), String(delivered)],
})
