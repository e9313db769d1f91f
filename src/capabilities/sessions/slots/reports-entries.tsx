/*
 * Reports on the sessions of the chosen period, grouped by table, hour or day, as a table on
 * screen and as an export. The grouping is local state, the period comes from the slot's context,
 * and together they form the arguments of the server's report. The server does the grouping; only
 * the totals are added up here, by one helper that serves both the line below the table and the
 * footer of the export.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DataTable } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import {
  fetchSessionsReport,
  type SessionGrouping,
  type SessionReportRow,
  sessionDurationText,
} from '../sessions.ts'

/**
 * Heads the first column on screen and in the export, so both name the same grouping.
 */
const heads: Record<SessionGrouping, string> = { table: 'الطاولة', hour: 'الساعة', day: 'اليوم' }

/** What the tables have earned by the hour in the period, and when. */
export default function SessionsReport({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const api = useApi()
  const money = useMoney()
  const [group, setGroup] = useState<SessionGrouping>('table')
  const { from: p_from, to: p_to } = rangeToRpc(range)
  // The same object goes into the query key and into the call. A new period or grouping therefore
  // gets its own cache entry, and switching back finds the earlier one.
  const args = { p_from, p_to, p_group: group }
  const query = useQuery({
    queryKey: queryKeys.rpc('report_sessions', args),
    queryFn: () => fetchSessionsReport(api, args),
  })
  // The export button sits outside the card's render function, so it needs its own list; before
  // the data arrives this is empty and the button stays disabled.
  const rows = query.data ?? []
  return (
    <QueryCard
      title={`الجلسات الزمنية — ${range.label}`}
      action={
        <ExportButton
          disabled={rows.length === 0}
          payload={() => reportTable(rows, heads[group], range.label, money)}
        />
      }
      query={query}
    >
      {(all) => (
        <>
          <FilterChips<SessionGrouping>
            label="التجميع"
            value={group}
            onChange={setGroup}
            options={[
              { value: 'table', label: 'بالطاولة' },
              { value: 'hour', label: 'بالساعة' },
              { value: 'day', label: 'باليوم' },
            ]}
          />
          <DataTable
            dense
            rows={all}
            rowKey={(row) => row.key || row.label || '—'}
            emptyTitle="لا جلسات منتهية في هذه الفترة"
            columns={[
              {
                key: 'label',
                header: heads[group],
                ltr: group !== 'table',
                // Table names are free text and go through `Name`, with a dash for a null or empty
                // one. Hours and days are shown as the server wrote them, and their column runs
                // left to right.
                cell: (row) => (group === 'table' ? <Name>{row.label || '—'}</Name> : row.label),
              },
              { key: 'sessions', header: 'جلسات', align: 'figure', cell: (row) => row.sessions },
              {
                key: 'minutes',
                header: 'الدقائق',
                hideOnMobile: true,
                // Worded as hours and minutes here, while the export keeps the bare number.
                cell: (row) => sessionDurationText(row.minutes),
              },
              {
                key: 'average',
                header: 'متوسط المدة',
                hideOnMobile: true,
                cell: (row) => sessionDurationText(row.avg_minutes),
              },
              {
                key: 'revenue',
                header: 'الإيراد',
                align: 'figure',
                cell: (row) => money.number(row.revenue),
              },
            ]}
          />
          {all.length > 0 && <Totals rows={all} />}
        </>
      )}
    </QueryCard>
  )
}

/**
 * The average is missing on purpose from the sums: averages of groups of different size cannot be
 * added. One session of 60 minutes and three averaging 20 make 120 minutes over 4 sessions, which
 * is 30 each, not 80 and not 40.
 */
const totalsOf = (rows: readonly SessionReportRow[]) => {
  const sum = (key: 'revenue' | 'sessions' | 'minutes') => rows.reduce((total, row) => total + row[key], 0)
  return { revenue: sum('revenue'), sessions: sum('sessions'), minutes: sum('minutes') }
}

/**
 * Shown only when there are rows, so an empty period shows just the table's empty text.
 */
function Totals({ rows }: { rows: readonly SessionReportRow[] }) {
  const money = useMoney()
  const { revenue, sessions, minutes } = totalsOf(rows)
  return (
    <p className="text-secondary text-sm">
      <span>الإجمالي</span> <b className="num">{money.format(revenue)}</b>{' '}
      <span>{`من ${sessions} جلسة · ${sessionDurationText(minutes)}`}</span>
    </p>
  )
}

/**
 * Builds the export from the rows on screen. Counts and minutes go out as plain digits, so 65
 * minutes is written 65 and can still be calculated with in a spreadsheet.
 */
function reportTable(
  rows: readonly SessionReportRow[],
  head: string,
  subtitle: string,
  money: MoneyFormatter,
): ExportTable {
  const { revenue, sessions, minutes } = totalsOf(rows)
  // Each row and the footer must keep the order and number of `columns`. The footer's empty fourth
  // cell holds the place of the average, so that the revenue total stays under its own heading.
  return {
    title: 'تقرير الجلسات الزمنية',
    subtitle,
    fileBaseName: 'table_sessions',
    columns: [head, 'جلسات', 'الدقائق', 'متوسط المدة', 'الإيراد'],
    rows: rows.map((row) => [
      row.label || '—',
      String(row.sessions),
      String(row.minutes),
      String(row.avg_minutes),
      money.number(row.revenue),
    ]),
    footerTotals: ['الإجمالي', String(sessions), String(minutes), '', money.number(revenue)],
  }
}
