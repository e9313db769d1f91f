/*
 * Draws the dashboard blocks whose figures come from a single DashboardSummary passed in as a
 * prop. The components fetch no figures themselves: they format amounts, take derived values such
 * as profit and growth from shared helpers, and pick some colours by sign or threshold. Two of
 * them are tied together by an element id, since the low stock pill under the key figures scrolls
 * to the alert further down. The pills and the alert vanish when they have nothing to report,
 * while the other cards stay and show zeros or a short note.
 */
import type { ReactNode } from 'react'
import { Link, useNavigate } from 'react-router'
import { useMoney } from '#src/core/app-store.ts'
import { formatTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import {
  BestSellers as BestSellersCard,
  BlockCard,
  NothingYet,
  StatTile,
  TaxNote,
  timesText,
} from '#src/domain/reports/blocks.tsx'
import type { DashboardSummary } from '#src/domain/reports/dashboard.ts'
import {
  exchangeDifference,
  grossMarginPercent,
  growthPercent,
  paymentMethodShortLabel,
  todayNetProfit,
} from '#src/domain/reports/dashboard-figures.ts'
import { Card, KpiCard, type KpiCardProps } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, StatPill } from '#src/ui/notice.tsx'
import { ShownOfTotal, SummaryRow, sumFigure } from '#src/ui/summary.tsx'
import { type Tone, toneInk, toneMark, toneTint } from '#src/ui/tones.ts'

/** The blocks that draw on the page's one summary. `caption` names the period in a word or two. */

type SummaryProps = { summary: DashboardSummary }
/**
 * The today_ fields are shown under this caption, so the summary has to cover the period that it
 * names.
 */
type PeriodProps = SummaryProps & { caption: string }

/**
 * Two columns on narrow screens and four from the lg width on, so four cards fill whole rows at
 * either size.
 */
const FourInARow = ({ children }: { children: ReactNode }) => (
  <div className="grid grid-cols-2 gap-2.5 lg:grid-cols-4">{children}</div>
)

export function KeyFigures({ summary, caption }: PeriodProps) {
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  // Profit is derived from the summary here, whereas the all-time card reads a ready field. Zero
  // counts as success; the danger tone starts below it.
  const profit = todayNetProfit(summary)
  return (
    <>
      <FourInARow>
        <KpiCard
          icon="trendingUp"
          label={`مبيعات ${caption}`}
          value={money.format(summary.today_sales)}
          hint={beforeTax}
        />
        <KpiCard
          icon="wallet"
          label="صافي الربح"
          value={money.format(profit)}
          tone={profit >= 0 ? 'success' : 'danger'}
        />
        <KpiCard
          icon="expense"
          label="المصروفات"
          value={money.format(summary.today_expenses)}
          tone="warning"
        />
        <KpiCard icon="receipt" label={`فواتير ${caption}`} value={summary.today_invoices} tone="muted" />
      </FourInARow>
      <WhatNeedsYou summary={summary} />
    </>
  )
}

/** In view together with the figures: on a phone the alert itself stands far below them. */
function WhatNeedsYou({ summary: { low_stock_count: low, pending_po_count: orders } }: SummaryProps) {
  const navigate = useNavigate()
  // With nothing to report, not even the wrapper is drawn. The low stock pill goes by the count,
  // but the alert goes by its product list, so the scroll target may be absent; the ?. then makes
  // the click do nothing.
  if (low + orders === 0) return null
  return (
    <div className="flex flex-wrap gap-2">
      {low > 0 && (
        <StatPill
          label="مخزون منخفض"
          value={low}
          tone="danger"
          onClick={() => document.getElementById(lowStockId)?.scrollIntoView({ behavior: 'smooth' })}
        />
      )}
      {orders > 0 && (
        <StatPill
          label="طلبات معلقة"
          value={orders}
          tone="warning"
          onClick={() => void navigate('/purchase-orders')}
        />
      )}
    </div>
  )
}

export function RefundFigures({ summary }: SummaryProps) {
  const money = useMoney()
  const { phone } = useViewport()
  const { beforeTax } = useTaxWords()
  // The sign chooses label and tone, and the amount is shown without it: -20 appears as 20 under
  // the label that puts it on the customer, in the warning tone. A difference of 0 takes the label
  // in the customer's favour.
  const difference = exchangeDifference(summary)
  // One list serves both layouts, so labels and amounts can't drift apart between them. The icon
  // doubles as the React key, so no two figures may share one; the phone rows use it for nothing
  // else.
  const figures: { icon: IconName; label: string; value: string; tone: KpiCardProps['tone'] }[] = [
    { icon: 'undo', label: 'المرتجعات النقدية', value: money.format(summary.today_refunds), tone: 'danger' },
    {
      icon: 'swap',
      label: `الاستبدالات (${summary.today_exchange_count})`,
      value: money.format(summary.today_exchanges),
      tone: 'primary',
    },
    {
      icon: 'swapVert',
      label: difference >= 0 ? 'فرق الاستبدال (للعميل)' : 'فرق الاستبدال (على العميل)',
      value: money.format(Math.abs(difference)),
      tone: difference >= 0 ? 'success' : 'warning',
    },
  ]
  // Three cards one below the other would push what matters more off a phone's screen.
  return phone ? (
    <Card className="px-3.5 py-2">
      {figures.map(({ icon, ...figure }) => (
        <SummaryRow
          key={icon}
          {...figure}
          label={
            <>
              {figure.label} <TaxNote />
            </>
          }
        />
      ))}
    </Card>
  ) : (
    <div className="grid grid-cols-3 gap-2.5">
      {figures.map((figure) => (
        <KpiCard key={figure.icon} {...figure} hint={beforeTax} />
      ))}
    </div>
  )
}

export function Balances({ summary }: SummaryProps) {
  const money = useMoney()
  // owed is what customers have yet to pay, owing what suppliers have yet to receive. The alarming
  // tones start above zero, so a balance of 0 or below shows as success.
  const { customer_balance: owed, supplier_balance: owing, pending_po_count: orders } = summary
  return (
    <FourInARow>
      <KpiCard
        icon="people"
        label="ديون العملاء"
        value={money.format(owed)}
        tone={owed > 0 ? 'warning' : 'success'}
      />
      <KpiCard
        icon="truck"
        label="مستحقات الموردين"
        value={money.format(owing)}
        tone={owing > 0 ? 'danger' : 'success'}
      />
      <KpiCard icon="inventory" label="قيمة المخزون" value={money.format(summary.inventory_value)} />
      <KpiCard
        icon="schedule"
        label={`طلبات معلقة (${orders})`}
        value={money.format(summary.pending_po_total)}
        tone={orders > 0 ? 'warning' : 'muted'}
      />
    </FourInARow>
  )
}

export function AllTimeCard({ summary }: SummaryProps) {
  // Four tones are fixed; the profit's depends on its value, with 0 counted as success.
  const money = useMoney()
  return (
    <BlockCard title="الإحصائيات الكلية" action={<TaxNote />}>
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-5">
        <StatTile icon="trendingUp" label="إجمالي المبيعات" value={money.format(summary.all_sales)} />
        <StatTile
          icon="expense"
          label="إجمالي المصروفات"
          value={money.format(summary.all_expenses)}
          tone="warning"
        />
        <StatTile
          icon="undo"
          label="إجمالي المرتجعات"
          value={money.format(summary.all_refunds)}
          tone="danger"
        />
        <StatTile
          icon="swap"
          label="إجمالي الاستبدالات"
          value={money.format(summary.all_exchanges)}
          tone="violet"
        />
        <StatTile
          icon="wallet"
          label="صافي الربح الكلي"
          value={money.format(summary.all_net_profit)}
          tone={summary.all_net_profit >= 0 ? 'success' : 'danger'}
        />
      </div>
    </BlockCard>
  )
}

export function MoneyMovements({ summary, caption }: PeriodProps) {
  // The tones mark the kind of movement, such as money in from customers or out to suppliers, and
  // don't react to the amounts.
  const money = useMoney()
  return (
    <BlockCard title={`الحركة المالية ${caption}`}>
      <div className="grid grid-cols-2 gap-2 lg:grid-cols-4">
        <StatTile
          icon="arrow_downward"
          label="تحصيل عملاء"
          value={money.format(summary.today_cust_payments)}
          tone="success"
        />
        <StatTile
          icon="arrowUp"
          label="دفع موردين"
          value={money.format(summary.today_supp_payments)}
          tone="danger"
        />
        <StatTile icon="cart" label="مشتريات" value={money.format(summary.today_purchases)} tone="violet" />
        <StatTile icon="undo" label="مرتجعات موردين" value={money.format(summary.today_supp_returns)} />
      </div>
    </BlockCard>
  )
}

export function GeneralStatsCard({ summary }: SummaryProps) {
  const { low_stock_count: low, pending_po_count: orders } = summary
  // The label is also the React key, so labels must stay distinct. The first four tones are fixed;
  // the last two follow their counts, so 0 products low on stock shows as success and 0 pending
  // orders as muted.
  const counters: [label: string, value: number, icon: IconName, tone: Tone][] = [
    ['المنتجات', summary.product_count, 'inventory', 'primary'],
    ['العملاء', summary.customer_count, 'people', 'success'],
    ['الموردين', summary.supplier_count, 'truck', 'violet'],
    ['إجمالي الفواتير', summary.sale_count, 'expense', 'violet'],
    ['مخزون منخفض', low, 'warning', low > 0 ? 'danger' : 'success'],
    ['طلبات معلقة', orders, 'schedule', orders > 0 ? 'warning' : 'muted'],
  ]
  // The label comes before its value in the markup, as a description list needs, and
  // flex-col-reverse turns the column round, so the icon is seen on top and the label at the
  // bottom. The one-pixel gaps let the border-coloured background through, which draws the lines
  // between the cells.
  return (
    <BlockCard title="إحصائيات عامة">
      <dl className="grid grid-cols-3 gap-px overflow-hidden rounded-lg border border-border bg-border">
        {counters.map(([label, value, icon, tone]) => (
          <div key={label} className="flex flex-col-reverse items-center gap-0.5 bg-surface px-1 py-2.5">
            <dt className="text-center text-2xs text-secondary">{label}</dt>
            <dd className={classNames('num font-bold text-lg', toneInk[tone])}>
              {value.toLocaleString('en')}
            </dd>
            <Icon name={icon} size={16} className={toneMark[tone]} />
          </div>
        ))}
      </dl>
    </BlockCard>
  )
}

export function MonthCompareCard({ summary }: SummaryProps) {
  const money = useMoney()
  const { this_month_sales: current, prev_month_sales: previous, prev_month_so_far: soFar } = summary
  // Growth is measured against the previous month up to the same day, not against its full total:
  // 300 by now against 240 by then is a rise, although that whole month came to 1,200. The result
  // is shown just when soFar is above 0; otherwise a note takes its place.
  const growth = growthPercent(current, soFar)
  // Both months share one scale, set by the larger full value. soFar can be left out as long as it
  // is a part of previous and so no taller.
  const larger = Math.max(current, previous)
  // The floor of 5% keeps a sliver visible for tiny or zero sales, and the test of larger avoids
  // dividing by zero when neither month has any. With 300 now and 1,200 before, the bars stand at
  // 25% and 100%, and 240 so far fills 20%.
  const height = (value: number) => ({ height: `${larger > 0 ? Math.max(5, (value / larger) * 100) : 5}%` })
  // The current month has no later days to show, so its soFar equals its value and the solid bar
  // covers the pale one completely.
  const months = [
    { label: 'الشهر الحالي', bar: 'الحالي', value: current, soFar: current, fill: 'bg-chart-2' },
    {
      label: 'الشهر السابق',
      bar: withEnglish('السابق', 'Last'),
      value: previous,
      soFar,
      fill: 'bg-border-strong',
    },
  ]
  // Growth of 0 takes the success tone, the rising icon and a plus sign; for a fall, the minus
  // comes from the number itself.
  return (
    <BlockCard title="مقارنة شهرية" action={<TaxNote />}>
      {months.map(({ label, value, fill }) => (
        <p key={label} className="flex items-center gap-2 text-sm">
          <span aria-hidden className={classNames('size-2.5 rounded-full', fill)} />
          <span className="flex-1">{label}</span>
          <b className={sumFigure}>{money.format(value)}</b>
        </p>
      ))}
      {soFar > 0 ? (
        <div
          className={classNames(
            'rounded-lg px-3 py-2 text-sm',
            growth >= 0
              ? classNames(toneTint.success, toneInk.success)
              : classNames(toneTint.danger, toneInk.danger),
          )}
        >
          <p className="flex items-center gap-2">
            <Icon name={growth >= 0 ? 'trendingUp' : 'trendingDown'} size={16} />
            <b className="num">{`${growth >= 0 ? '+' : ''}${growth}%`}</b>
            <span>{growth >= 0 ? 'نمو عن الشهر السابق' : 'انخفاض عن الشهر السابق'}</span>
          </p>
          <p className="text-xs">{`مقارنةً بالعدد نفسه من أيامه: ${money.format(soFar)}`}</p>
        </div>
      ) : (
        <p className="rounded-lg bg-surface-variant px-3 py-2 text-secondary text-sm">
          لا مبيعات في العدد نفسه من أيام الشهر السابق
        </p>
      )}
      <div aria-hidden className="flex min-h-24 flex-1 justify-center gap-8">
        {/* Full up to the same day, pale above it: three days beside a whole month would look like a fall. */}
        {months.map(({ bar, value, soFar: untilNow, fill }) => (
          <span
            key={bar}
            className="flex w-12 flex-col justify-end gap-1 text-center text-2xs text-secondary"
          >
            <span className="relative flex-1 *:absolute *:inset-x-0 *:bottom-0 *:rounded-t-md">
              <span className={classNames('opacity-30', fill)} style={height(value)} />
              <span className={fill} style={height(untilNow)} />
            </span>
            {bar}
          </span>
        ))}
      </div>
    </BlockCard>
  )
}

/** Shows as many as fit beside its neighbour. */
export function RecentInvoicesCard({ summary, most = 10 }: SummaryProps & { most?: number }) {
  const money = useMoney()
  const { phone } = useViewport()
  // The summary's own order is kept, nothing is sorted here. A phone gets at most 5, whatever the
  // caller asked for.
  const sales = summary.recent_sales.slice(0, phone ? 5 : most)
  // The invoice number is encoded for the link because a character such as & or # in it would
  // otherwise cut the query value short.
  return (
    <BlockCard title="آخر الفواتير">
      {sales.length === 0 ? (
        <NothingYet>لا توجد فواتير بعد</NothingYet>
      ) : (
        <ul className="-my-1 divide-y divide-border">
          {sales.map((sale) => (
            <li key={sale.id}>
              <Link
                to={`/sales?invoice=${encodeURIComponent(sale.invoice_number)}`}
                className="flex min-h-12 items-center gap-3 rounded-md px-1 py-1.5 hover:bg-surface-variant"
              >
                <Icon name="receipt" className="text-hint" />
                <span className="min-w-0 flex-1">
                  <span className="block truncate font-semibold text-sm">
                    فاتورة <span className="num">#{sale.invoice_number}</span>
                  </span>
                  <span className="text-secondary text-xs">
                    {paymentMethodShortLabel(sale.payment_method)} •{' '}
                    <span className="num">{formatTime(sale.created_at)}</span>
                  </span>
                </span>
                <b className="num text-primary-ink text-sm">{money.format(sale.total)}</b>
              </Link>
            </li>
          ))}
        </ul>
      )}
    </BlockCard>
  )
}

/**
 * The card asks for a measure by position, so it and this function must see the products in the
 * same order; sorting one side would put quantities beside the wrong names. The 0 covers an index
 * outside the list.
 */
export const TopProductsCard = ({ summary: { top_products: products } }: SummaryProps) => (
  <BestSellersCard
    title="الأكثر مبيعاً هذا الشهر"
    products={products}
    measure={(index) => products[index]?.qty ?? 0}
    format={timesText}
  />
)

export function OperatingIndicatorsCard({ summary }: SummaryProps) {
  const money = useMoney()
  const margin = grossMarginPercent(summary.today_sales, summary.today_cogs)
  // The margin's tone changes at 15 and at 30, both bounds included: 14 is danger, 15 is warning,
  // 30 is success. The last entry of a row colours its icon and its value alike.
  const rows: [icon: IconName, label: string, value: string, tone: Tone][] = [
    ['percent', 'هامش الربح', `${margin}%`, margin >= 30 ? 'success' : margin >= 15 ? 'warning' : 'danger'],
    ['promo', 'الخصومات', money.format(summary.today_discounts), 'violet'],
    ['truck', 'الموردين', summary.supplier_count.toLocaleString('en'), 'violet'],
  ]
  return (
    <BlockCard title="مؤشرات تشغيلية">
      <dl className="divide-y divide-border">
        {rows.map(([icon, label, value, tone]) => (
          <div key={label} className="flex min-h-11 items-center gap-3 text-sm">
            <Icon name={icon} className={toneMark[tone]} />
            <dt className="flex-1">{label}</dt>
            <dd className={classNames('num font-bold', toneInk[tone])}>{value}</dd>
          </div>
        ))}
      </dl>
    </BlockCard>
  )
}

/**
 * Shared by the alert and the pill that scrolls to it. The pill's code stands above this line but
 * reads the constant on click, after the module has loaded.
 */
export const lowStockId = 'low-stock'

export function LowStockAlert({
  summary: { low_stock_products: products, low_stock_count: all },
}: SummaryProps) {
  // The list decides whether the alert is drawn, the count what the badge says, and the two can
  // differ. With 10 products listed and a count of 25, a line below the list gives both numbers;
  // with equal numbers it is left out.
  if (products.length === 0) return null
  // One constant for the heading and the section's label keeps what is read out equal to what is
  // seen. Quantities are rounded for display, so 2.4 in stock with a minimum of 5 reads 2 / 5.
  const title = 'تنبيه: مخزون منخفض'
  return (
    <section id={lowStockId} aria-label={title} className="card scroll-mt-4 border-danger/40 p-4">
      <h2 className="flex items-center gap-2 font-bold text-danger">
        <Icon name="warning" />
        {title}
        <Badge tone="danger" className="num">
          {all}
        </Badge>
      </h2>
      <ul className="grid gap-x-8 py-2 lg:grid-cols-2">
        {products.map((product) => (
          <li key={product.id} className="flex min-h-9 items-center gap-2.5 border-border border-b text-sm">
            <span aria-hidden className="size-1.5 shrink-0 rounded-full bg-danger" />
            <span className="min-w-0 flex-1">
              <Name>{product.name}</Name>
            </span>
            <span className="num font-semibold text-danger">
              {Math.round(product.stock_qty)} / {Math.round(product.min_stock)}
            </span>
          </li>
        ))}
      </ul>
      {all > products.length && <ShownOfTotal shown={products.length} total={all} unit="صنف" />}
    </section>
  )
}
