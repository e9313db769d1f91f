/*
 * Works out how many days ahead to look, asks the expiry report for that span and shows the answer
 * three ways. The tiles count and value the goods by urgency, the list shows the first few rows,
 * and the export takes them all. The same number of days drives both the query and the date in the
 * titles, so the heading matches what was asked for.
 */
import { useMoney } from '#src/core/app-store.ts'
import { addDays } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Name } from '#src/ui/name.tsx'
import { Pill } from '#src/ui/notice.tsx'
import { QueryCard } from '#src/ui/query-card.tsx'
import type { Tone } from '#src/ui/tones.ts'
import { daysToExpiry } from '../catalogue/expiry.ts'
import { StatTile } from '../reports/blocks.tsx'
import { rangeToRpc } from '../reports/period-context.ts'
import { type ExpiringGoods, expiringGoodsKey, useExpiryReport } from './expiring-stock.ts'

/**
 * Both bounds are included and the ranges don't overlap, so a row is counted in one tile at most:
 * -1 day is expired, 0 and 30 fall in the second, 45 in the third. Rows beyond 90 days, which a
 * longer period brings in, appear in the list and the export but in no tile.
 */
const buckets: readonly { label: string; tone: Tone; from: number; to: number }[] = [
  { label: 'منتهٍ', tone: 'danger', from: Number.NEGATIVE_INFINITY, to: -1 },
  { label: '≤ 30 يوماً', tone: 'warning', from: 0, to: 30 },
  { label: '≤ 60 يوماً', tone: 'info', from: 31, to: 60 },
  { label: '≤ 90 يوماً', tone: 'neutral', from: 61, to: 90 },
]

/**
 * Limits the list only; tiles and export use every row.
 */
const shownRows = 8

/** What expires until the end of the period, and at least within 90 days. */
export function ExpiringStockCard({ range }: { range: { start: string | null; end: string | null } }) {
  const money = useMoney()
  // `daysToExpiry` serves here to measure the distance to the end of the period. An end 120 days
  // ahead gives 120; one 10 days ahead, one in the past or none at all gives 90.
  const days = Math.max(90, daysToExpiry({ expiry_date: rangeToRpc(range).to }) ?? 0)
  // Counted from `presentTime`, as the date that belongs to `days`.
  const horizon = todayIso(addDays(presentTime(), days))
  // The answer counts as fresh for a minute. The days are part of the query key, so a period with
  // another reach loads its own report.
  const query = useExpiryReport(days, { staleTime: 60_000 })
  const rows = query.data?.rows
  return (
    <QueryCard
      title={`الصلاحية — حتى ${formatDate(horizon)}`}
      action={
        <ExportButton disabled={!rows} payload={() => rows && expiringStockTable(rows, horizon, money)} />
      }
      query={query}
      empty={({ rows: goods }) => goods.length === 0 && 'لا أصناف تنتهي خلال الفترة'}
      className="break-inside-avoid"
    >
      {({ rows: goods }) => (
        <>
          <div className="grid grid-cols-2 gap-2 lg:grid-cols-4">
            {buckets.map(({ label, tone, from, to }) => {
              // Inside this filter `days` is what the row has left and hides the reach of the
              // report above. The tile's value is the number of rows, not their quantity.
              const own = goods.filter(({ days_left: days }) => days >= from && days <= to)
              return (
                <StatTile
                  key={label}
                  icon="event_busy"
                  tone={tone}
                  label={`${label} · ${money.format(costOf(own))}`}
                  value={own.length}
                />
              )
            })}
          </div>
          <ul className="divide-y divide-border">
            {goods.slice(0, shownRows).map((row) => (
              <li key={expiringGoodsKey(row)} className="flex flex-wrap items-center gap-x-3 py-1 text-sm">
                <span className="flex min-w-0 flex-1 items-center">
                  <Name className="font-semibold">{row.product_name}</Name>
                  {row.batch_number && (
                    <Pill tone="muted">
                      <span className="num">{row.batch_number}</span>
                    </Pill>
                  )}
                </span>
                <span className="num text-secondary text-xs">{formatDate(row.expiry_date)}</span>
                <span className={classNames('min-w-24 text-xs', urgency(row.days_left))}>
                  {row.days_left < 0 ? `منتهٍ منذ ${-row.days_left} يوم` : `${row.days_left} يوم`}
                </span>
                <span className="min-w-14 text-end">
                  <b className="num">{`× ${formatQty(row.qty)}`}</b>
                </span>
              </li>
            ))}
          </ul>
        </>
      )}
    </QueryCard>
  )
}

/**
 * Follows the bounds of the first two tiles: below 0 red, 0 to 30 warning, from 31 on plain.
 * Change them together, or a row's colour will disagree with its tile.
 */
const urgency = (days: number) =>
  days < 0 ? 'font-bold text-danger' : days <= 30 ? 'font-bold text-warning-ink' : 'text-secondary'

/**
 * Adds `cost_value` as it comes, without multiplying by the quantity. Tiles and export footer
 * share it; no rows give 0.
 */
const costOf = (rows: readonly ExpiringGoods[]) => rows.reduce((sum, { cost_value }) => sum + cost_value, 0)

/**
 * Cells and footer must keep the order of the columns: the empty strings in the footer put its two
 * sums under quantity and value. The expiry date goes out as it was read, unlike the formatted one
 * on the screen, and a missing batch number becomes an empty cell.
 */
const expiringStockTable = (
  rows: readonly ExpiringGoods[],
  horizon: string,
  money: MoneyFormatter,
): ExportTable => ({
  title: `تقرير الصلاحية — حتى ${formatDate(horizon)}`,
  fileBaseName: 'expiry_report',
  // untranslated: exports are Arabic
  columns: ['الصنف', 'رقم الدفعة', 'الانتهاء', 'الأيام', 'الكمية', 'القيمة (تكلفة)'],
  rows: rows.map((row) => [
    row.product_name,
    row.batch_number ?? '',
    row.expiry_date,
    String(row.days_left),
    formatQty(row.qty),
    money.number(row.cost_value),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    '',
    formatQty(rows.reduce((sum, { qty }) => sum + qty, 0)),
    money.number(costOf(rows)),
  ],
})
