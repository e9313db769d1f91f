/*
 * Adds a card on appointments to the reports: tiles with the total and the count for each status,
 * then the number billed and the revenue of the linked invoices. The chosen range becomes the
 * period of one request, and its rows serve both the card, which sums them up, and the export,
 * which writes them out row by row.
 */
import { useQuery } from '@tanstack/react-query'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import {
  type AppointmentReportRow,
  appointmentStatuses,
  fetchAppointmentReport,
  summarizeAppointmentReport,
} from '../appointments.ts'

/**
 * Without the permission the inner component is not mounted, so the report is not requested
 * either.
 */
export default function AppointmentsReportEntry(props: SlotProps<'reports.entries'>) {
  return useHasPermission('reports') && <AppointmentsReport {...props} />
}

/**
 * Translates the tones of appointment statuses into those of the tiles; a status without a tone
 * counts as neutral. The cast where this is read hides a missing key from the compiler, so a new
 * status tone needs an entry here.
 */
const tones = { neutral: 'muted', primary: 'primary', success: 'success', danger: 'danger' } as const

function AppointmentsReport({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const api = useApi()
  const money = useMoney()
  const { from, to } = rangeToRpc(range)
  // The same object goes into the key and the request, so that a changed range is fetched anew and
  // cached apart.
  const period = { p_from: from, p_to: to }
  const query = useQuery({
    queryKey: queryKeys.rpc('report_appointments', period),
    queryFn: () => fetchAppointmentReport(api, period),
  })
  // The export button lies outside the function that receives `rows`, so it reads the data here
  // and stays disabled until there is some.
  const { data } = query
  return (
    <QueryCard
      title={`المواعيد — ${range.label}`}
      action={<ExportButton disabled={!data} payload={() => data && reportTable(data, range.label, money)} />}
      query={query}
      className="break-inside-avoid"
    >
      {(rows) => {
        const summary = summarizeAppointmentReport(rows)
        return (
          <>
            <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-6">
              <StatTile icon="event" label="الكل" value={summary.total} />
              {appointmentStatuses.rows.map(({ key, label, tone = 'neutral' }) => (
                <StatTile
                  key={key}
                  icon="event"
                  label={label}
                  value={summary.ofStatus(key)}
                  tone={tones[tone as keyof typeof tones]}
                />
              ))}
            </div>
            <div>
              <SummaryRow label="مواعيد مفوتَرة" value={summary.billed} />
              <SummaryRow bold label="إيراد الفواتير المرتبطة" value={money.format(summary.revenue)} />
            </div>
          </>
        )
      }}
    </QueryCard>
  )
}

/**
 * A row with 12 appointments, 9 of them billed, becomes its status label, '12', '9' and the
 * revenue as text. The title names the period; the file's base name does not.
 */
const reportTable = (
  rows: readonly AppointmentReportRow[],
  period: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: `المواعيد — ${period}`,
  fileBaseName: 'appointments_report',
  columns: ['الحالة', 'العدد', 'مفوتَر', 'الإيراد'],
  rows: rows.map((row) => [
    appointmentStatuses.label(row.status),
    String(row.total),
    String(row.billed),
    money.number(row.revenue),
  ]),
})
