/*
 * Draws the dashboard card for promotions from two separate queries. The running promotions decide
 * whether the card itself is loading, failed or filled. The report of the period only feeds the
 * savings tile, for users who hold the `reports` permission.
 */
import { Link } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { useRunningPromotions } from '#src/domain/promotions/running-promotions.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { usePromotionsReport } from '../use-promotions.ts'

/** What runs now, and what customers saved in the period that the dashboard shows. */
export default function PromotionsDashboardCard({ ctx: { range, compact } }: SlotProps<'dashboard.cards'>) {
  const money = useMoney()
  // Used twice: it keeps the report from being requested at all without the permission, and it
  // takes the second tile and the second grid column away.
  const mayRead = useHasPermission('reports')
  // Only `data` is taken, so a report that is still loading or has failed shows as '—' in its tile
  // and leaves the rest of the card standing.
  const { data: report } = usePromotionsReport(range, mayRead)
  // The tile counts all running promotions while the list names the first three: with five running
  // it says 5 above three names. A promotion without an `end_date` is listed without a day.
  return (
    <QueryCard
      title="العروض الترويجية"
      action={
        <Link to="/promotions" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          العروض
        </Link>
      }
      query={useRunningPromotions()}
      failure="تعذّر تحميل العروض"
      className={classNames(compact && 'gap-1.5! p-3!')}
    >
      {(running) => (
        <>
          <div className={classNames('grid gap-2', mayRead && 'grid-cols-2')}>
            <StatTile icon="local_offer" label="عروض سارية الآن" value={running.length} />
            {mayRead && (
              <StatTile
                icon="sell"
                label={`وفّره العملاء — ${range.label || 'الفترة'}`}
                value={report ? money.format(report.total_discount) : '—'}
                tone="success"
              />
            )}
          </div>
          {running.length > 0 && (
            <ul className="flex flex-col gap-1 text-sm">
              {running.slice(0, 3).map(({ id, name, end_date }) => (
                <li key={id} className="flex items-baseline justify-between gap-3">
                  <Name>{name}</Name>
                  {end_date && (
                    <span className="num shrink-0 text-secondary text-xs">{formatDate(end_date)}</span>
                  )}
                </li>
              ))}
            </ul>
          )}
        </>
      )}
    </QueryCard>
  )
}
