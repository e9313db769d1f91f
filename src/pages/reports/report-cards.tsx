/*
 * Draws the cards of the reports page from one `ReportOverview` that the caller has already
 * loaded. The cards fetch nothing and keep no state. Money goes through the formatter from
 * `useMoney`, and the tiles and the profit and loss card both take their profit from
 * `profitBreakdown`, so they can't disagree. Cards whose chart or list would have nothing to show
 * put a short message in its place.
 */
import { useMoney } from '#src/core/app-store.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import {
  BestSellers,
  BlockCard,
  NothingYet,
  StatTile,
  TaxNote,
  timesText,
} from '#src/domain/reports/blocks.tsx'
import {
  lastSaleAgoText,
  profitBreakdown,
  type ReportOverview,
  returnedCostLabel,
} from '#src/domain/reports/reports.ts'
import { KpiCard } from '#src/ui/card.tsx'
import { DonutChart, ShareBar } from '#src/ui/charts.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'
import { Badge, Pill } from '#src/ui/notice.tsx'
import { ShownOfTotal, SummaryRow } from '#src/ui/summary.tsx'
import { toneInk, toneTint } from '#src/ui/tones.ts'

/**
 * Every card takes the whole overview and picks its own fields, so all cards on a page speak of
 * the same period as long as they are handed the same object.
 */
type CardProps = { overview: ReportOverview }

/**
 * The four headline figures. A net profit of exactly 0 still counts as success here, as it does in
 * the profit and loss card; only a loss turns red. The invoice count is a plain number and
 * bypasses the money formatter.
 */
export function ReportKpiCards({ overview }: CardProps) {
  const money = useMoney()
  const { netSales, netProfit } = profitBreakdown(overview)
  const { beforeTax } = useTaxWords()
  return (
    <div className="grid grid-cols-2 gap-2.5 lg:grid-cols-4">
      <KpiCard icon="trendingUp" label="المبيعات" value={money.format(netSales)} hint={beforeTax} />
      <KpiCard
        icon="wallet"
        label="صافي الربح"
        value={money.format(netProfit)}
        tone={netProfit < 0 ? 'danger' : 'success'}
      />
      <KpiCard icon="expense" label="المصروفات" value={money.format(overview.expenses)} tone="muted" />
      <KpiCard icon="receipt" label="الفواتير" value={overview.invoiceCount} />
    </div>
  )
}

/** From the sales to the profit, line by line: each is what the one before it lacks. */
export function ReportProfitLossCard({ overview }: CardProps) {
  const money = useMoney()
  const { netSales, grossProfit, netProfit, pureRefunds } = profitBreakdown(overview)
  // For lines that lower the profit: the overview holds them as positive amounts, and the sign is
  // turned only for display. The cost of returned goods is printed without it, because it is added
  // back to the profit.
  const minus = (amount: number) => money.format(-amount)
  // One verdict sets both the background and the ink of the last row, so the two tones always
  // belong together.
  const verdict = netProfit >= 0 ? 'success' : 'danger'
  // What came back in exchanges less what went out for it. Goods of 50 replaced by goods of 30
  // give 20, printed as -20; replaced by goods of 70 they give -20, printed as a gain of 20.
  const exchangeLoss = overview.exchanges - overview.exchangeSales
  return (
    <BlockCard title="حساب الأرباح والخسائر" action={<TaxNote />}>
      <div>
        <SummaryRow label="إجمالي المبيعات" value={money.format(netSales)} />
        <SummaryRow sub label="تكلفة البضاعة المباعة" value={minus(overview.cogs)} />
        <SummaryRow
          bold
          className="my-1.5 border-border border-t pt-2"
          label="إجمالي الربح"
          value={money.format(grossProfit)}
          tone={grossProfit >= 0 ? 'success' : 'danger'}
        />
        <SummaryRow sub label="المصروفات" value={minus(overview.expenses)} />
        <SummaryRow sub label="المرتجعات النقدية" value={minus(pureRefunds)} />
        {/* An exchange whose new goods were voided counts no more, and still cost the store what came back. */}
        {(overview.exchangeCount > 0 || exchangeLoss !== 0) && (
          <SummaryRow
            sub
            label={`الاستبدالات (${overview.exchangeCount})`}
            value={minus(exchangeLoss)}
            tone="primary"
          />
        )}
        {overview.refundsCogs !== 0 && (
          <SummaryRow
            sub
            label={returnedCostLabel(overview.refundsCogs)}
            value={money.format(overview.refundsCogs)}
          />
        )}
      </div>
      <SummaryRow
        bold
        className={classNames('-mx-3 rounded-lg px-3 py-2.5', toneTint[verdict], toneInk[verdict])}
        label="صافي الربح"
        value={money.format(netProfit)}
      />
      <div className="mt-auto flex flex-wrap gap-1.5">
        <Pill tone="muted">
          أوامر الشراء: <span className="num">{money.format(overview.purchases)}</span>
        </Pill>
        <Pill tone="muted">
          الضريبة: <span className="num">{money.format(overview.tax)}</span>
        </Pill>
        <Pill tone="muted">{`المنتجات: ${overview.productCount}`}</Pill>
        {overview.lowStock > 0 && <Pill tone="danger">{`مخزون منخفض: ${overview.lowStock}`}</Pill>}
      </div>
    </BlockCard>
  )
}

/**
 * Shows sales by category. The message appears when the values add up to 0 or less, which covers
 * an empty list and also values that cancel out, as shares of such a total would mean nothing.
 * Rows are keyed by position, so two categories with the same label don't collide. The label for
 * goods without a category is the app's own word and stays plain text, while names that were typed
 * in go through `Name`.
 */
export function ReportCategoryDonut({ overview: { catData } }: CardProps) {
  const money = useMoney()
  const title = 'المبيعات حسب القسم'
  return (
    <BlockCard title={title} action={<TaxNote />}>
      {catData.reduce((sum, { value }) => sum + value, 0) <= 0 ? (
        <NothingYet>لا توجد بيانات</NothingYet>
      ) : (
        <DonutChart
          label={title}
          rows={catData.map(({ label, value }, index) => ({
            key: String(index),
            label: label === 'بدون' ? label : <Name>{label}</Name>,
            value,
          }))}
          format={(value) => money.format(value)}
        />
      )}
    </BlockCard>
  )
}

/**
 * `BestSellers` asks for the amount and the note by index, so the index must refer to
 * `topProducts` in the order in which it is passed. The bars measure money, and the quantity is
 * only the note beside it. The fallback to 0 covers an index without a product.
 */
export function ReportTopProductsCard({ overview: { topProducts } }: CardProps) {
  const money = useMoney()
  return (
    <BestSellers
      title="الأكثر مبيعاً"
      action={<TaxNote />}
      products={topProducts}
      measure={(index) => topProducts[index]?.amt ?? 0}
      format={(value) => money.format(value)}
      note={(index) => <span className="num">{timesText(topProducts[index]?.qty ?? 0)}</span>}
    />
  )
}

/**
 * Payments, purchases, supplier returns and discounts side by side, without a total: they are
 * different kinds of figures and are not meant to be added up.
 */
export function ReportFinanceCard({ overview }: CardProps) {
  const money = useMoney()
  return (
    <BlockCard title="الحركة المالية">
      <div className="grid grid-cols-2 gap-2 sm:grid-cols-3 lg:grid-cols-5">
        <StatTile icon="arrow_downward" label="تحصيل عملاء" value={money.format(overview.custPayments)} />
        <StatTile
          icon="arrowUp"
          label="دفع موردين"
          value={money.format(overview.suppPayments)}
          tone="danger"
        />
        <StatTile icon="cart" label="مشتريات" value={money.format(overview.purchases)} />
        <StatTile
          icon="undo"
          label="مرتجعات موردين"
          value={money.format(overview.suppReturns)}
          tone="muted"
        />
        <StatTile icon="promo" label="خصومات" value={money.format(overview.discounts)} tone="muted" />
      </div>
    </BlockCard>
  )
}

/**
 * Tones appear only above 0. A supplier balance that is settled, or in the store's favour, stays
 * neutral, and so does an empty list of pending orders.
 */
export function ReportBalancesCard({ overview }: CardProps) {
  const money = useMoney()
  return (
    <BlockCard title="ملخص الأرصدة والمخزون">
      <div className="flex flex-col gap-1">
        <SummaryRow label="ديون العملاء" value={money.format(overview.custBalance)} />
        <SummaryRow
          label="مستحقات الموردين"
          value={money.format(overview.suppBalance)}
          tone={overview.suppBalance > 0 ? 'danger' : undefined}
        />
        <SummaryRow label="قيمة المخزون" value={money.format(overview.invValue)} />
        <SummaryRow
          label="طلبات شراء معلقة"
          value={overview.pendingPO}
          tone={overview.pendingPO > 0 ? 'warning' : undefined}
        />
      </div>
    </BlockCard>
  )
}

/**
 * Splits sales into wholesale and retail. Only the sum of both decides whether the bar is drawn:
 * with 0 wholesale and 120 retail it still appears, and the message takes over when nothing is
 * left to share out. The labels carry invoice counts, while the shares follow the money.
 */
export function ReportChannelsCard({ overview }: CardProps) {
  const money = useMoney()
  const title = 'قنوات البيع — جملة / تجزئة'
  return (
    <BlockCard title={title} action={<TaxNote />}>
      {overview.wholesaleSales + overview.retailSales <= 0 ? (
        <NothingYet>لا مبيعات في هذه الفترة</NothingYet>
      ) : (
        <ShareBar
          label={title}
          decimals={1}
          rows={[
            {
              key: 'wholesale',
              label: `الجملة — ${overview.wholesaleCount} فاتورة`,
              value: overview.wholesaleSales,
            },
            {
              key: 'retail',
              label: `التجزئة — ${overview.retailCount} فاتورة`,
              value: overview.retailSales,
            },
          ]}
          format={(value) => money.format(value)}
        />
      )}
    </BlockCard>
  )
}

/**
 * Lists stock that has not been selling, at most 20 rows, in the order in which the overview gives
 * them. With 25 items the line below says that 20 of 25 are shown; with exactly 20 it is absent.
 * The badge prints `stagnantValue` as the overview gives it, not a sum of the visible rows, and is
 * left out at 0. Quantities are rounded to whole units for display only, so 2.4 reads as 2 while
 * the tied-up money is printed from its own field.
 */
export function ReportStagnantStockCard({ overview: { stagnantList, stagnantValue } }: CardProps) {
  const money = useMoney()
  return (
    <BlockCard
      title="البضاعة الراكدة (90 يوماً)"
      action={
        stagnantValue > 0 && <Badge tone="warning">{`رأس مال مجمّد: ${money.format(stagnantValue)}`}</Badge>
      }
    >
      {stagnantList.length === 0 ? (
        <NothingYet>ممتاز! لا توجد بضاعة راكدة</NothingYet>
      ) : (
        <ul className="divide-y divide-border">
          {stagnantList.slice(0, 20).map((item, index) => (
            <li
              // biome-ignore lint/suspicious/noArrayIndexKey: two products may share a name, and the list comes anew as a whole
              key={index}
              className="flex min-h-12 items-center gap-3 py-1.5 text-sm"
            >
              <span className="min-w-0 flex-1">
                <Name className="font-semibold">{item.name}</Name>
                <span className="block text-secondary text-xs">{lastSaleAgoText(item.last_sale)}</span>
              </span>
              <span className="text-secondary text-xs">كمية {Math.round(item.stock_qty)}</span>
              <b className="num">{money.format(item.tied)}</b>
            </li>
          ))}
        </ul>
      )}
      {stagnantList.length > 20 && <ShownOfTotal shown={20} total={stagnantList.length} unit="صنف" />}
    </BlockCard>
  )
}
