/*
 * Puts a card on the dashboard with the number of today's appointments and how many of them still
 * wait to be billed, and links to the patients screen. The outer component checks access and the
 * inner one fetches, so no request is made for someone who may not open that screen. From the
 * dashboard's context only `compact` is used, for tighter spacing.
 */
import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { todayAppointmentSummary } from '../appointments.ts'

/** Today's visits, whatever period the dashboard shows. */
export default function PatientsDashboardCard(props: SlotProps<'dashboard.cards'>) {
  return useCanAccess('/patients').allowed && <VisitsToday {...props} />
}

function VisitsToday({ ctx }: SlotProps<'dashboard.cards'>) {
  const api = useApi()
  // Asked again every minute while the card is shown, so that visits booked or billed elsewhere
  // appear without a reload.
  const query = useQuery({
    queryKey: queryKeys.list('appointments', 'today-summary'),
    queryFn: () => todayAppointmentSummary(api),
    refetchInterval: 60_000,
  })
  return (
    <QueryCard
      title="المرضى والمواعيد"
      action={
        <Link to="/patients" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          المواعيد
        </Link>
      }
      query={query}
      failure="تعذّر تحميل مواعيد اليوم"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {({ total, remaining }) => (
        <div className="grid grid-cols-2 gap-2">
          <StatTile icon="event" label="مواعيد اليوم" value={total} />
          <StatTile
            icon="medical_information"
            label="بانتظار الفوترة"
            value={remaining}
            tone={remaining > 0 ? 'warning' : 'muted'}
          />
        </div>
      )}
    </QueryCard>
  )
}
