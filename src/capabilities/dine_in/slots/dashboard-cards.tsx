/*
 * Draws one dashboard card with the open orders, the busy tables and today's average bill, and
 * links to the orders page. QueryCard takes the query from useDineSummary and hands the loaded
 * summary to the child function, so the tiles read its fields without null checks. Of the slot
 * context only compact is used, for tighter spacing; the closed orders count from local midnight.
 */
import { Link } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { StatTile, TaxNote } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { useDineSummary } from '../reports.ts'

/** The hall as it is now, whatever period the dashboard shows. */
export default function DineInDashboardCard({ ctx }: SlotProps<'dashboard.cards'>) {
  // The summary carries the average as a plain number; it is formatted only when the tile is
  // drawn.
  const money = useMoney()
  return (
    <QueryCard
      title="الطاولات والطلبات"
      action={
        <Link to="/orders" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          الطلبات
        </Link>
      }
      query={useDineSummary()}
      failure="تعذّر تحميل الطلبات المفتوحة"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {({ openOrders, busyTables, closedToday, avgTicket }) => (
        <>
          <div className="grid grid-cols-3 gap-2">
            <StatTile icon="receipt" label="طلبات مفتوحة" value={openOrders} />
            <StatTile icon="table_restaurant" label="طاولات مشغولة" value={busyTables} />
            <StatTile
              icon="payments"
              label="متوسط الفاتورة اليوم"
              value={money.format(avgTicket)}
              tone="success"
              hint={<TaxNote />}
            />
          </div>
          <p className="text-end text-secondary text-xs">{`${closedToday} طلب مغلق`}</p>
        </>
      )}
    </QueryCard>
  )
}
