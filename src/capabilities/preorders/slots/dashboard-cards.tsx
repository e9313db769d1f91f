/*
 * Shows three dashboard tiles: preorders due today, those due tomorrow and those overdue. The
 * outer component checks access and mounts the inner one only where it is granted. The inner one
 * makes a single query up to tomorrow and works out the three figures from the day rows it
 * returns.
 */
import { Link } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { addDays } from '#src/core/date-presets.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { usePreordersDue } from '../preorders.ts'

/** What will be fetched today and tomorrow, whatever period the dashboard shows. */
export default function PreordersDashboardCard(props: SlotProps<'dashboard.cards'>) {
  // The query hook sits in the child, so without access it never runs and false renders nothing.
  return useCanAccess('/preorders').allowed && <PreordersAhead {...props} />
}

function PreordersAhead({ ctx }: SlotProps<'dashboard.cards'>) {
  const money = useMoney()
  const today = todayIso()
  // Stepping from local midnight by a whole day carries over month ends: 2024-01-31 gives
  // 2024-02-01. The result must have the same form as due_day, since the two are compared as
  // strings.
  const tomorrow = todayIso(addDays(localMidnight(today), 1))
  return (
    <QueryCard
      title="الطلبات المسبقة"
      action={
        <Link to="/preorders" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          الطلبات المسبقة
        </Link>
      }
      query={usePreordersDue({ p_from: null, p_to: tomorrow })}
      failure="تعذّر تحميل الطلبات المسبقة"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {(days) => {
        // A day without a row counts as zero orders and a zero total, so its tile still shows.
        const of = (day: string) => days.find((each) => each.due_day === day) ?? { orders: 0, total: 0 }
        // Adds up the overdue count of every returned day, not just one: rows with 2, 0 and 1 give
        // 3, which turns the tile to danger. The query has no start day, so it sets no lower limit
        // on this sum.
        const overdue = days.reduce((sum, day) => sum + day.overdue, 0)
        return (
          <div className="grid grid-cols-3 gap-2">
            <StatTile
              icon="cake"
              label={`مستحق اليوم · ${money.number(of(today).total)}`}
              value={of(today).orders}
            />
            <StatTile
              icon="event"
              label={`غداً · ${money.number(of(tomorrow).total)}`}
              value={of(tomorrow).orders}
            />
            <StatTile
              icon="warning"
              label="متأخّر عن الموعد"
              value={overdue}
              tone={overdue > 0 ? 'danger' : 'muted'}
            />
          </div>
        )
      }}
    </QueryCard>
  )
}
