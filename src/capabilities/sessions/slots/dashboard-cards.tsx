/*
 * Shows three figures on the dashboard: sessions running now, and the average length and revenue
 * of those ended today. Two polled queries feed it, and the summary is computed from the ended
 * ones alone. Access is checked in the outer component before the inner one mounts.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { FigurePair } from '#src/ui/summary.tsx'
import {
  sessionDurationText,
  sessionsSummary,
  useActiveSessions,
  useSessionsEndedToday,
} from '../sessions.ts'

/** Who plays now and what today has brought, whatever period the dashboard shows. */
export default function SessionsDashboardCard(props: SlotProps<'dashboard.cards'>) {
  // The queries live in the child so that somebody without access to the sessions page never sends
  // them.
  return useCanAccess('/sessions').allowed && <SessionsToday {...props} />
}

function SessionsToday({ ctx }: SlotProps<'dashboard.cards'>) {
  const money = useMoney()
  const active = useActiveSessions()
  const ended = useSessionsEndedToday()
  const { count, avgMinutes, revenue } = sessionsSummary(ended.data ?? [], money.decimals)
  // While the ended sessions are loading, their query drives the card, so the tiles do not appear
  // with zeros first. After that, or as soon as the active query fails, the active one takes over,
  // and `running` is its list.
  return (
    <QueryCard
      title="الجلسات الزمنية"
      action={
        <Link to="/sessions" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          الجلسات
        </Link>
      }
      query={ended.isPending && !active.error ? ended : active}
      failure="تعذّر تحميل الجلسات"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {(running) => (
        <div className="grid grid-cols-3 gap-2">
          <StatTile icon="timer" label="جلسات نشطة" value={running.length} />
          <StatTile
            icon="schedule"
            label={`متوسط المدة (${count} اليوم)`}
            value={<FigurePair>{sessionDurationText(avgMinutes)}</FigurePair>}
          />
          <StatTile
            icon="payments"
            label="إيراد الجلسات اليوم"
            value={money.format(revenue)}
            tone="success"
          />
        </div>
      )}
    </QueryCard>
  )
}
