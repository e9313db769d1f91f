/*
 * Turns the dashboard's summary and period into the blocks that suit the store's kind of business.
 * The business type resolves to a preset, the preset's block kinds are grouped by spacing, and
 * each kind is mapped to its card in one switch. Most cards read from the summary handed down, but
 * a few are given only the period or nothing at all. Blocks may render nothing, and the wrappers
 * are styled so that such gaps close up.
 */
import { useBusinessType, useRouteAccess } from '#src/access/use-access.ts'
import { useTenant } from '#src/core/app-store.ts'
import { accountPortalUrl, useBrand } from '#src/core/brand/brand.ts'
import { type DateRange, dateRangeShortLabel } from '#src/core/date-presets.ts'
import { useConfig } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import { BlockPair, PaymentMix, WeekSales } from '#src/domain/reports/blocks.tsx'
import type { DashboardSummary } from '#src/domain/reports/dashboard.ts'
import { periodContext } from '#src/domain/reports/period-context.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { PeriodContext } from '#src/extensions/slots.ts'
import { useHasSlot } from '#src/extensions/use-extensions.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { GetStartedChecklist } from './get-started-checklist.tsx'
import { type BlockKind, groupTightBlocks, resolveDashboardPreset } from './presets.ts'
import { AgingBucketsCard, HourlySalesCard, InactiveCustomersCard, LoyaltyCard } from './reading-blocks.tsx'
import {
  AllTimeCard,
  Balances,
  GeneralStatsCard,
  KeyFigures,
  LowStockAlert,
  MoneyMovements,
  MonthCompareCard,
  OperatingIndicatorsCard,
  RecentInvoicesCard,
  RefundFigures,
  TopProductsCard,
} from './summary-blocks.tsx'

/**
 * The summary and the period travel together, since the captions are made from the period while
 * the figures come from the summary. They should describe the same range.
 */
export type DashboardBlocksProps = { summary: DashboardSummary; period: DateRange }

/** The blocks of the store's kind of business. */
export function DashboardBlocks(props: DashboardBlocksProps) {
  const { dashboardPreset, group } = useBusinessType()
  const { blocks } = resolveDashboardPreset(dashboardPreset, group)
  // Each group is a column of its own: tight ones use the smaller gap. A group is keyed by its
  // first kind and a block by its own kind, so a kind must not appear twice in a preset. With
  // empty:hidden a group whose blocks all return null takes no space in the page.
  return groupTightBlocks(blocks).map(({ tight, kinds }) => (
    <div key={kinds[0]} className={classNames('flex flex-col empty:hidden', tight ? 'gap-2.5' : 'gap-4')}>
      {kinds.map((kind) => (
        <Block key={kind} kind={kind} {...props} />
      ))}
    </div>
  ))
}

function Block({ kind, summary, period }: DashboardBlocksProps & { kind: BlockKind }) {
  // Comes from the viewport and not from CSS because it changes the order and nesting of blocks,
  // and is also passed on to the extensions.
  const { narrow } = useViewport()
  const caption = dateRangeShortLabel(period)
  // There is no default case, so a new BlockKind needs a case here: without one the function ends
  // with undefined and the block shows nothing.
  switch (kind) {
    case 'console':
      return <ConsoleCard />
    // One sale in the summary is enough to count as selling, which lets the checklist start
    // folded; with 0 sales it stays open.
    case 'getStarted':
      return <GetStartedChecklist isSelling={summary.sale_count > 0} />
    case 'capabilities':
      return <CapabilityCards context={periodContext(period, narrow)} />
    case 'kpi':
      return <KeyFigures {...{ summary, caption }} />
    case 'refunds':
      return <RefundFigures summary={summary} />
    case 'trend':
      return (
        <BlockPair ratio="3:2">
          <WeekSales days={summary.week_chart} />
          <MonthCompareCard summary={summary} />
        </BlockPair>
      )
    // On narrow screens the fragment adds no element, so the three cards become direct children of
    // the group and take its gap, with the general figures first. On wide ones the invoices come
    // first and fill the larger side, and the other two are stacked beside them.
    case 'activity':
      return narrow ? (
        <>
          <GeneralStatsCard summary={summary} />
          <RecentInvoicesCard summary={summary} />
          <TopProductsCard summary={summary} />
        </>
      ) : (
        <BlockPair ratio="3:2">
          <RecentInvoicesCard summary={summary} />
          <div className="flex flex-col gap-4">
            <GeneralStatsCard summary={summary} />
            <TopProductsCard summary={summary} />
          </div>
        </BlockPair>
      )
    // The same two cards as in the activity block but with the ratio turned round, and the
    // invoices limited by most={6}.
    case 'topRecent':
      return (
        <BlockPair ratio="2:3">
          <TopProductsCard summary={summary} />
          <RecentInvoicesCard summary={summary} most={6} />
        </BlockPair>
      )
    case 'stats':
      return <GeneralStatsCard summary={summary} />
    case 'allTime':
      return <AllTimeCard summary={summary} />
    case 'finance':
      return <MoneyMovements {...{ summary, caption }} />
    case 'balances':
      return <Balances summary={summary} />
    case 'payOps':
      return (
        <BlockPair>
          <PaymentMix
            cash={summary.cash_sales}
            card={summary.card_sales}
            credit={summary.credit_sales}
            sales={summary.today_sales}
            invoices={summary.today_invoices}
          />
          <OperatingIndicatorsCard summary={summary} />
        </BlockPair>
      )
    case 'lowStock':
      return <LowStockAlert summary={summary} />
    // From here on the cards are not given the summary. This one and the loyalty card get the
    // period; the aging and inactive customer cards get no props, so changing the period passes
    // nothing new to them.
    case 'hourly':
      return <HourlySalesCard period={period} />
    case 'agingBuckets':
      return <AgingBucketsCard />
    case 'inactiveCustomers':
      return <InactiveCustomersCard />
    case 'loyalty':
      return <LoyaltyCard {...{ period, caption }} />
  }
}

function ConsoleCard() {
  const can = useRouteAccess()
  // The three hooks run as arguments, before any return, so their order is the same on each
  // render. There may be no tenant, in which case the slug passed on is undefined.
  const address = accountPortalUrl(useBrand(), useConfig(), useTenant()?.slug)
  // Both conditions must hold: an address to open and access to /console. Otherwise the card is
  // absent rather than disabled.
  if (!address || !can('/console').allowed) return null
  return (
    <a
      href={address}
      target="_blank"
      rel="noopener noreferrer"
      title="تُفتح في لسان جديد"
      className="card flex items-center gap-3 px-4 py-2.5 transition-colors hover:border-accent-ink"
    >
      <Icon name="storefrontOutline" className="text-accent-ink" />
      <span className="min-w-0 flex-1">
        <span className="block font-bold text-sm">منطقة الإدارة — إدارة المتجر</span>
        <span className="line-clamp-2 text-secondary text-xs max-sm:hidden">
          الفروع · الموظفون · بيانات المتجر · ميزات متجري · سجل النشاط — تُفتح في لسان جديد
        </span>
      </span>
      <Icon name="openNew" size={16} className="text-hint" />
    </a>
  )
}

/** What the store's extensions add to its home page. */
function CapabilityCards({ context }: { context: PeriodContext }) {
  // The hook is called on each render, and only its result decides the return. Leaving early
  // avoids a labelled section with nothing in it; empty:hidden covers the other case, where the
  // slot is filled but its extensions draw nothing.
  if (!useHasSlot('dashboard.cards')) return null
  return (
    <section aria-label="بطاقات النشاط" className="grid gap-2.5 empty:hidden lg:grid-cols-2">
      <ExtensionSlot name="dashboard.cards" ctx={context} />
    </section>
  )
}
