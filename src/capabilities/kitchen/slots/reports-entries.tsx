/*
 * Reports preparation times for the chosen period: four tiles of totals above a table by hour. The
 * limit for lateness comes from the kitchen settings and goes along with the query, so the late
 * dishes are counted by the same figure that the labels name.
 */
import { useAppStore } from '#src/core/app-store.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { DataTable } from '#src/ui/data-table.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { kitchenTimesSummary, useKitchenTimes } from '../kitchen-queue.ts'
import { kitchenThresholds } from '../thresholds.ts'

/** How long guests waited for the kitchen, by the hour. */
export default function KitchenTimesReport({ ctx: { range } }: SlotProps<'reports.entries'>) {
  const settings = useAppStore((state) => state.settings)
  const { lateMin } = kitchenThresholds(settings)
  const { from, to } = rangeToRpc(range)
  const query = useKitchenTimes({ p_from: from, p_to: to, p_late_minutes: lateMin })
  return (
    <QueryCard title={`زمن التحضير في المطبخ — ${range.label}`} query={query} className="break-inside-avoid">
      {(rows) => {
        // The tiles are worked out from the very rows that the table lists. Two hours with 4 of 20
        // and 1 of 30 dishes late show '5 · 10%'.
        const { items, avg, max, late, latePct } = kitchenTimesSummary(rows)
        // Without rows the tiles are left out, and the table stays to show its empty title.
        return (
          <>
            {rows.length > 0 && (
              <div className="grid grid-cols-2 gap-2 md:grid-cols-4">
                <StatTile icon="check_circle" label="بنود جاهزة" value={items} tone="muted" />
                <StatTile icon="clock" label="متوسط التحضير" value={`${avg} د`} />
                <StatTile icon="hourglass_bottom" label="الأقصى" value={`${max} د`} tone="warning" />
                <StatTile
                  icon="alarm"
                  label={`متأخّر (> ${lateMin} د)`}
                  value={`${late} · ${latePct}%`}
                  tone={late > 0 ? 'danger' : 'success'}
                />
              </div>
            )}
            <DataTable
              dense
              rows={rows}
              rowKey={(row) => row.key}
              emptyTitle="لا بنود جاهزة في هذه الفترة"
              columns={[
                { key: 'hour', header: 'الساعة', ltr: true, cell: (row) => row.label },
                { key: 'items', header: 'بنود جاهزة', align: 'figure', cell: (row) => row.items },
                {
                  key: 'avg',
                  header: 'متوسط التحضير (د)',
                  align: 'figure',
                  // Always one decimal, so 7 appears as 7.0 here, while the tile of the average
                  // shows a plain 7.
                  cell: (row) => row.avg_minutes.toFixed(1),
                },
                {
                  key: 'max',
                  header: 'الأقصى (د)',
                  align: 'figure',
                  hideOnMobile: true,
                  // Rounded for the table only: 12.34 reads 12.3 here, but the tile shows the
                  // maximum as it came.
                  cell: (row) => row.max_minutes.toFixed(1),
                },
                {
                  key: 'late',
                  header: `متأخّر > ${lateMin} د`,
                  align: 'figure',
                  // Already counted against `lateMin` when the rows arrive; nothing is compared
                  // here.
                  cell: (row) => row.late_items,
                },
              ]}
            />
          </>
        )
      }}
    </QueryCard>
  )
}
