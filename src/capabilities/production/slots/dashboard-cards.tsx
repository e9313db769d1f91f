/*
 * Shows today's production as three tiles: made against planned, wasted, and the cost of
 * ingredients. The period is fixed to today and fetched again every minute, and the dashboard's
 * context affects nothing but the spacing. QueryCard hands over the loaded rows, which
 * productionTotals reduces to one set of sums.
 */
import { Link } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeParams, dateRangePreset } from '#src/core/date-presets.ts'
import { formatQty } from '#src/core/numbers.ts'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { QueryCard } from '#src/ui/query-card.tsx'
import { productionTotals, useProductionDays } from '../batches.ts'
import { wasteText, wasteTone } from '../waste.ts'

/** What has come out of the oven today, whatever period the dashboard shows. */
export default function ProductionDashboardCard({ ctx }: SlotProps<'dashboard.cards'>) {
  const money = useMoney()
  return (
    <QueryCard
      title="إنتاج اليوم"
      action={
        <Link to="/production" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          الإنتاج
        </Link>
      }
      query={useProductionDays(dateRangeParams(dateRangePreset('today')), 60_000)}
      failure="تعذّر تحميل دفعات اليوم"
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {(rows) => {
        // There is a row for each product, so they are added up first: 45 good with 5 wasted and
        // 50 good with none make 95 and 5, a share of 5%. A day without rows gives zeros.
        const { planned, produced, waste, wastePct, cost } = productionTotals(rows)
        // Waste below 5% has the tone success, which the tile below turns into muted, so that a
        // good day draws no attention. Warning and danger pass through.
        const tone = wasteTone(wastePct)
        return (
          <div className="grid grid-cols-3 gap-2">
            <StatTile
              icon="factory"
              label={<span className="whitespace-normal">{`منتَج من ${formatQty(planned)} مخطط`}</span>}
              value={formatQty(produced)}
            />
            <StatTile
              icon="trash"
              label={`هالك ${wasteText(wastePct)}`}
              value={formatQty(waste)}
              tone={tone === 'success' ? 'muted' : tone}
            />
            <StatTile
              icon="calculate"
              label={<span className="whitespace-normal">تكلفة المكوّنات</span>}
              value={money.number(cost)}
            />
          </div>
        )
      }}
    </QueryCard>
  )
}
