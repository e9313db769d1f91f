/*
 * Puts a summary of expiry on the dashboard: the number and value of expired goods, and the counts
 * for 30, 60 and 90 days, with a link to the full list. One report for 90 days fills all four
 * tiles. The number of days from the settings appears in the text of the link and does not change
 * the figures.
 */
import { Link } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import { useExpiryReport } from '#src/domain/stock/expiring-stock.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { useAlertDays } from '../alert-days.ts'

export default function ExpiryDashboardCard({ ctx: { compact } }: SlotProps<'dashboard.cards'>) {
  // Keeps the report from being requested for somebody without the permission, as `ExpiryCard` is
  // then not mounted.
  return useHasPermission('products') && <ExpiryCard compact={compact} />
}

function ExpiryCard({ compact }: { compact: boolean }) {
  const money = useMoney()
  const days = useAlertDays()
  // The answer counts as fresh for 300,000 ms, which is five minutes, so coming back to the
  // dashboard within that time does not load it again.
  return (
    <QueryCard
      title="الصلاحية والدفعات"
      action={
        <Link to="/expiry-alerts" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          {`التنبيهات (${days} يوماً)`}
        </Link>
      }
      query={useExpiryReport(90, { staleTime: 300_000 })}
      failure="تعذّر تحميل الصلاحية"
      className={classNames(compact && 'gap-1.5! p-3!')}
    >
      {(report) => (
        <div className={classNames('grid grid-cols-2 gap-2', !compact && 'xl:grid-cols-4')}>
          <StatTile
            icon="event_busy"
            tone="danger"
            label={`منتهية · ${money.format(report.expired_value)}`}
            value={report.expired_count}
          />
          <StatTile icon="schedule" tone="warning" label="خلال 30 يوماً" value={report.within_30} />
          <StatTile icon="schedule" tone="info" label="خلال 60 يوماً" value={report.within_60} />
          <StatTile icon="schedule" label="خلال 90 يوماً" value={report.within_90} />
        </div>
      )}
    </QueryCard>
  )
}
