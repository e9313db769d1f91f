/*
 * Sums up the recipes on the dashboard: how many dishes there are, their average margin and the
 * one with the lowest. The rows come through the same cached query as the recipes page, and
 * `recipeSummary` reduces them, so the figures in both places agree.
 */
import { Link } from 'react-router'
import { StatTile } from '#src/domain/reports/blocks.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { marginTone, recipeSummary } from '../costing.ts'
import { useRecipeCosts } from '../recipes.ts'

/** What the dishes leave now, whatever period the dashboard shows. */
export default function RecipesDashboardCard({ ctx }: SlotProps<'dashboard.cards'>) {
  // `empty` yields a text for a list without rows and false otherwise, in which case the body
  // below is drawn. Of the context only `compact` is used, and it changes nothing but the spacing.
  return (
    <QueryCard
      title="هامش الأطباق"
      action={
        <Link to="/recipes" className="touch-target font-bold text-accent-ink text-sm hover:underline">
          الوصفات
        </Link>
      }
      query={useRecipeCosts()}
      failure="تعذّر تحميل تكلفة الوصفات"
      empty={(rows) => rows.length === 0 && 'لا أطباق بوصفة بعد — أضِف الوصفات لتظهر التكلفة والهامش هنا'}
      className={classNames(ctx.compact && 'gap-1.5! p-3!')}
    >
      {(rows) => {
        // Summed up inside the body, because the rows exist only once the query has answered.
        const { dishes, avgPct, lowest } = recipeSummary(rows)
        // `lowest` is tested in each place because its type allows null, though a list without
        // rows already has its own text. The last tile carries the dish's name as its label and
        // uses the full scale of tones, so a lowest margin of 35 percent is a warning here, while
        // the recipes page leaves it muted.
        return (
          <div className="grid grid-cols-3 gap-2">
            <StatTile
              icon="menu_book"
              label={<span className="whitespace-normal">أطباق بوصفة</span>}
              value={dishes}
            />
            <StatTile
              icon="chart"
              label={<span className="whitespace-normal">متوسط الهامش</span>}
              value={`${avgPct}%`}
              tone={marginTone(avgPct)}
            />
            <StatTile
              icon="trending_down"
              label={lowest ? <Name>{lowest.product_name}</Name> : 'أقل هامش'}
              value={lowest ? `${lowest.margin_pct}%` : '—'}
              tone={lowest ? marginTone(lowest.margin_pct) : 'muted'}
            />
          </div>
        )
      }}
    </QueryCard>
  )
}
