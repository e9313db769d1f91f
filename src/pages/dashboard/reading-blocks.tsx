/*
 * Draws dashboard cards that fetch their own data. Each card calls a report hook and hands the
 * query to QueryCard together with a title, a test for emptiness and a function that draws the
 * result. The tests for emptiness return either false or the message to show, so they double as
 * the text. Where a card has a period, it comes from the caller; the loyalty card also depends on
 * a setting and may draw nothing.
 */
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { useAppStore, useMoney } from '#src/core/app-store.ts'
import type { DateRange } from '#src/core/date-presets.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { loyaltySettings } from '#src/domain/customers/loyalty.ts'
import { StatTile, TaxNote } from '#src/domain/reports/blocks.tsx'
import {
  type AgingTotals,
  agingBuckets,
  agingBucketTotals,
  hourlySalesBuckets,
  hourText,
  lastPurchaseText,
  over90Days,
} from '#src/domain/reports/dashboard-figures.ts'
import { useLoyaltySummary } from '#src/domain/reports/loyalty-summary.ts'
import { useDueAging, useHourlySales, useInactiveCustomers } from '#src/domain/reports/use-reports.ts'
import { BarChart, ProgressBar, type ProgressTone } from '#src/ui/charts.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'

/** The blocks that read for themselves. */

const MoreLink = ({ to, children }: { to: string; children: ReactNode }) => (
  <Link to={to} className="shrink-0 py-2 font-semibold text-accent-ink text-xs hover:underline">
    {children}
  </Link>
)

export function HourlySalesCard({ period }: { period: DateRange }) {
  const money = useMoney()
  const query = useHourlySales(period)
  // The buckets are worked out outside QueryCard because the badge and the empty test need the
  // peak too; an empty list stands in until there is data. The peak is compared with null, not
  // tested for truth, since 0 is an hour as well. As a string it matches the key of its bar, and a
  // null peak becomes 'null', which matches none.
  const { buckets, peak } = hourlySalesBuckets(query.data ?? [])
  const label = 'المبيعات بالساعة'
  return (
    <QueryCard
      title={label}
      action={
        peak !== null && (
          <span className="flex shrink-0 items-center gap-2">
            <TaxNote />
            <Badge tone="warning">الذروة: {hourText(peak)}</Badge>
          </span>
        )
      }
      query={query}
      empty={() => peak === null && 'لا مبيعات في هذه الفترة'}
    >
      {() => (
        <BarChart
          label={label}
          height={140}
          highlight={String(peak)}
          rows={buckets.map(({ hour, total, invoices }) => ({
            key: String(hour),
            label: hourText(hour),
            value: total,
            note: `${invoices} فاتورة`,
          }))}
          format={(value) => money.format(value)}
        />
      )}
    </QueryCard>
  )
}

/**
 * Leaving out just 'total' makes the compiler ask for a face when AgingTotals gains a bucket.
 */
const bucketFaces: Record<Exclude<keyof AgingTotals, 'total'>, { label: string; tone: ProgressTone }> = {
  current: { label: 'غير مستحق', tone: 'success' },
  d1_30: { label: '1–30 يوماً', tone: 'primary' },
  d31_60: { label: '31–60', tone: 'warning' },
  d61_90: { label: '61–90', tone: 'warning' },
  d90_plus: {
    // A getter asks over90Days at each read, so the text is made when the card draws, not once
    // when the module loads.
    get label() {
      return over90Days()
    },
    tone: 'danger',
  },
}

/**
 * Tones without an entry give undefined, which adds no colour class to the amount.
 */
const amountInk: Partial<Record<ProgressTone, string>> = {
  warning: 'text-warning-ink',
  danger: 'text-danger',
}

/**
 * A total of 0.001 or less counts as no open debts. That absorbs rounding remains and covers the
 * case where the shares behind the bars would be divided by zero.
 */
export function AgingBucketsCard() {
  const money = useMoney()
  const query = useDueAging()
  return (
    <QueryCard
      title="أعمار الذمم"
      action={<MoreLink to="/tax-aging-reports">التقرير الكامل</MoreLink>}
      query={query}
      empty={(rows) => agingBucketTotals(rows).total <= 0.001 && 'لا ذمم مفتوحة'}
    >
      {(rows) => {
        const totals = agingBucketTotals(rows)
        // toSorted returns a new array, so the rows held by the query keep their order. The list
        // stops at the five largest totals, while the buckets are added up from the full set of
        // rows.
        const debtors = rows.toSorted((a, b) => b.total - a.total).slice(0, 5)
        return (
          <>
            <dl className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-5">
              {agingBuckets.map((bucket) => {
                // A bar gets its bucket's share of the total: 250 out of 1,000 gives 0.25.
                const { label, tone } = bucketFaces[bucket]
                return (
                  <div key={bucket} className="rounded-lg border border-border px-3 py-2">
                    <dt className="text-2xs text-secondary">{label}</dt>
                    <dd
                      className={classNames('num block w-fit max-w-full truncate font-bold', amountInk[tone])}
                    >
                      {money.format(totals[bucket])}
                    </dd>
                    <ProgressBar height={3} value={totals[bucket] / totals.total} tone={tone} />
                  </div>
                )
              })}
            </dl>
            <ul className="divide-y divide-border">
              {debtors.map((row, index) => (
                <li key={row.party_id ?? index} className="flex min-h-10 items-center gap-2.5 text-sm">
                  <Icon name="person" size={16} className="text-hint" />
                  <span className="flex min-w-0 flex-1 items-center gap-2.5">
                    <Name className="min-w-0">{row.party_name}</Name>
                    {row.d90_plus > 0 && <Badge tone="danger">{over90Days()}</Badge>}
                  </span>
                  <b className="num text-danger">{money.format(row.total)}</b>
                </li>
              ))}
            </ul>
          </>
        )
      }}
    </QueryCard>
  )
}

/**
 * The same number of days goes to the report and into the text beside the title, so the two can't
 * disagree. A row with an empty name shows a dash.
 */
export function InactiveCustomersCard({ days = 60 }: { days?: number }) {
  return (
    <QueryCard
      title="عملاء راكدون"
      action={<span className="shrink-0 text-secondary text-xs">بلا شراء منذ {days} يوماً</span>}
      query={useInactiveCustomers(days)}
      empty={(rows) => rows.length === 0 && 'كل العملاء نشطون'}
    >
      {(rows) => (
        <ul className="grid gap-x-8 lg:grid-cols-2">
          {rows.map((row, index) => (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: the report names no identifiers, and two may share a name
              key={index}
              className="flex min-h-10 items-center gap-2.5 border-border border-b text-sm"
            >
              <Icon name="person" size={16} className="text-hint" />
              <span className="min-w-0 flex-1">
                <Name>{row.name || '—'}</Name>
              </span>
              <span className="text-secondary text-xs">{lastPurchaseText(row.last_sale)}</span>
            </li>
          ))}
        </ul>
      )}
    </QueryCard>
  )
}

export function LoyaltyCard({ period, caption }: { period: DateRange; caption: string }) {
  const { enabled } = loyaltySettings(useAppStore((state) => state.settings))
  // Runs before the early return because hooks must be called in the same order at each render;
  // the hook learns through its second argument whether the programme is on.
  const query = useLoyaltySummary(period, enabled)
  if (!enabled) return null
  return (
    <QueryCard
      title={`نقاط الولاء ${caption}`}
      action={<MoreLink to="/loyalty">برنامج الولاء</MoreLink>}
      query={query}
      empty={({ count }) => count === 0 && 'لا حركات نقاط في هذه الفترة'}
    >
      {({ earned, redeemed, adjusted, top_customer: top }) => (
        <>
          <div className="grid grid-cols-2 gap-2">
            <StatTile icon="trending_up" label="نقاط كُسبت" value={formatQtyCompact(earned)} tone="success" />
            <StatTile
              icon="trending_down"
              label="نقاط استُبدلت"
              value={formatQtyCompact(redeemed)}
              tone="warning"
            />
          </div>
          {adjusted !== 0 && (
            <p className="text-secondary text-xs">{`تعديلات/انتهاء: ${signed(adjusted)} نقطة`}</p>
          )}
          {top && (
            <div className="flex items-center gap-3 rounded-lg border border-border px-3 py-2">
              <Icon name="stars" className="text-warning" />
              <span className="min-w-0 flex-1">
                <span className="block text-2xs text-secondary">الأكثر كسباً {caption}</span>
                <Name className="font-bold text-sm">{top.name}</Name>
              </span>
              <b className="num">{signed(top.points)}</b>
            </div>
          )}
        </>
      )}
    </QueryCard>
  )
}

/**
 * Puts a plus before gains, so 5 points get one, while 0 and negative numbers go to the formatter
 * without an added sign. The constant stands below its users, which works because they call it
 * while drawing, after the module has loaded.
 */
const signed = (points: number) => `${points > 0 ? '+' : ''}${formatQtyCompact(points)}`
