/*
 * Shows the current counts of open, late and ready tickets as three tiles, with a link to the
 * ticket list. One summary query without a customer feeds all three, and the late tile turns to
 * danger above 0. The dashboard's context affects only the spacing.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { useRepairOpenSummary } from '../use-repairs.ts'

/** What waits in the workshop now, whatever period the dashboard shows. */
export default function RepairsDashboardCard(props: SlotProps<'dashboard.cards'>) {
  // Split in two so that the summary is queried only for those who may open the ticket page; hooks
  // can't sit behind a condition in one component.
  return useCanAccess('/repairs').allowed && <TicketsInWorkshop {...props} />
}

function TicketsInWorkshop({ ctx }: SlotProps<'dashboard.cards'>) {
  return (
    <QueryCard
      title="تذاكر الصيانة"
      action={
        <Link to="/repairs" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          التذاكر
        </Link>
      }
      query={useRepairOpenSummary()}
      failure="تعذّر تحميل التذاكر"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {({ open, overdue, ready }) => (
        <div className="grid grid-cols-3 gap-2">
          <StatTile icon="build" label="تذاكر مفتوحة" value={open} />
          <StatTile
            icon="warning_amber"
            label="متأخّرة عن الوعد"
            value={overdue}
            tone={overdue > 0 ? 'danger' : 'muted'}
          />
          <StatTile icon="check_circle" label="جاهزة للتسليم" value={ready} tone="success" />
        </div>
      )}
    </QueryCard>
  )
}
