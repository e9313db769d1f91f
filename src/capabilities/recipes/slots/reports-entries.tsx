/*
 * Shows what the dishes with a recipe sell for, cost and leave as margin, in one card of the
 * reports. A single query feeds both the average in the card's badge and the table's rows. In the
 * compact layout the margin amount is dropped from the head and from the rows by the same test,
 * which keeps the cells under their headings.
 */
import { useMoney } from '#src/core/app-store.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import { CompactTable } from '#src/ui/summary.tsx'
import { marginTone, recipeSummary } from '../costing.ts'
import { useRecipeCosts } from '../recipes.ts'

/** Prices and costs as they are now: a recipe has no period. */
export default function RecipeCostsReport({ ctx }: SlotProps<'reports.entries'>) {
  const money = useMoney()
  const query = useRecipeCosts()
  // While the query has no data, the summary is taken of an empty list. The badge stays away until
  // there is at least one dish.
  const { dishes, avgPct } = recipeSummary(query.data ?? [])
  return (
    <QueryCard
      title="تكلفة الوصفات والهامش (الحالي — لا يتبع الفترة)"
      action={dishes > 0 && <Badge>{`متوسط الهامش ${avgPct}%`}</Badge>}
      query={query}
      failure="تعذّر تحميل تكلفة الوصفات"
      empty={(rows) => rows.length === 0 && 'لا أطباق بوصفة بعد'}
    >
      {(rows) => (
        <CompactTable
          dense
          className="max-h-96 print:max-h-none"
          head={['الطبق', 'سعر البيع', 'التكلفة', ...(ctx.compact ? [] : ['الهامش']), 'الهامش %']}
          rows={rows.map((row) => [
            <Name key="name">{row.product_name}</Name>,
            <Figure key="price">{money.number(row.sell_price)}</Figure>,
            <Figure key="cost">{money.number(row.unit_cost)}</Figure>,
            ...(ctx.compact ? [] : [<Figure key="margin">{money.number(row.margin)}</Figure>]),
            <Badge key="pct" tone={marginTone(row.margin_pct) === 'danger' ? 'danger' : 'success'}>
              {`${row.margin_pct}%`}
            </Badge>,
          ])}
        />
      )}
    </QueryCard>
  )
}

const Figure = ({ children }: { children: string }) => <span className="num">{children}</span>
