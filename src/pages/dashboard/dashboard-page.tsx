/*
 * Shows the home page: a greeting with today's date, shortcuts, a notice about waiting transfers,
 * and the report blocks for a chosen period. The period is held here and drives the summary query,
 * whose result feeds the blocks, the notice and the export. Loading and errors replace only the
 * body, so the header and the shortcuts stay usable in the meantime. What a user may not open is
 * left out of the shortcuts and the notice.
 */
import { type ReactNode, useState } from 'react'
import { Link } from 'react-router'
import { useAccessUser, useBusinessLabel, useBusinessType, useRouteAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import { dateRangeLabel, dateRangePreset } from '#src/core/date-presets.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { getLanguage } from '#src/core/language/language.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { useNow } from '#src/core/use-now.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import type { DashboardSummary } from '#src/domain/reports/dashboard.ts'
import { dashboardExportTable } from '#src/domain/reports/dashboard-figures.ts'
import { useDashboardSummary } from '#src/domain/reports/use-reports.ts'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, NoticeBox } from '#src/ui/notice.tsx'
import { isQueryPending, QueryLastUpdated, QueryLoadState } from '#src/ui/query-state.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { DashboardBlocks } from './dashboard-blocks.tsx'

/** What an owner looks at in the evening: what came in, what is left, and what needs somebody. */
export default function DashboardPage() {
  // The initialiser is passed as a function, so the preset is worked out once on mount and not on
  // each render. After that only the date picker changes the period.
  const [period, setPeriod] = useState(() => dateRangePreset('today'))
  const query = useDashboardSummary(period)
  const { data: summary, error } = query
  const money = useMoney()
  const businessName = useBusinessName()
  const { nameAr } = useBusinessType()
  const { phone } = useViewport()
  const refetch = () => void query.refetch()

  // The order matters: pending wins over an error, and an error wins over a summary. If a refetch
  // fails while older data is still held, the error takes the body, yet the notice above it and
  // the export still use that summary. If none applies, the body stays null.
  let body: ReactNode = null
  if (isQueryPending(query)) body = <QueryLoadState q={query} full />
  else if (error) body = <ErrorState error={error} onRetry={refetch} />
  else if (summary) body = <DashboardBlocks summary={summary} period={period} />

  // The date picker has two places, in the header or on a line of its own on phones. The two
  // conditions exclude each other and both pickers use the same state, so switching layouts keeps
  // the chosen period. Until a summary exists the export payload is undefined.
  return (
    <Page className="gap-3">
      <PageHeader
        title={
          <>
            مرحباً بك في <Name>{businessName}</Name>
          </>
        }
        subtitle={
          <>
            <Badge tone="primary" title="نشاط المتجر">
              {nameAr}
            </Badge>
            <Today />
            <QueryLastUpdated q={query} />
          </>
        }
        actions={
          <>
            {!phone && <DateRangePicker dense value={period} onChange={setPeriod} />}
            <RefreshButton query={query} />
            <ExportButton
              payload={() =>
                summary && dashboardExportTable(summary, dateRangeLabel(period), (n) => money.format(n))
              }
            />
          </>
        }
      />
      {phone && <DateRangePicker value={period} onChange={setPeriod} />}
      <QuickActions />
      {summary && <NeedsSomebody summary={summary} />}
      {body}
    </Page>
  )
}

function Today() {
  // The returned value is not needed: the call is there to render again every 60,000 ms, one
  // minute, so that a page left open past midnight moves on to the new date.
  useNow(60_000)
  // Any language but English gets Arabic. The suffix in that locale fixes the Gregorian calendar
  // and Latin digits, which would otherwise depend on the browser's defaults for Arabic. British
  // English puts the day before the month.
  const locale = getLanguage() === 'en' ? 'en-GB' : 'ar-u-ca-gregory-nu-latn'
  return (
    <time translate="no">
      {presentTime().toLocaleDateString(locale, {
        weekday: 'long',
        day: 'numeric',
        month: 'long',
        year: 'numeric',
      })}
    </time>
  )
}

function QuickActions() {
  const can = useRouteAccess()
  const user = useAccessUser()
  const product = useBusinessLabel()('product', 'صنف')
  // The access field is only for an action whose permission is held under another route than its
  // link: /products/add is judged by /products.
  const actions: { label: string; to: string; access?: string; icon: IconName }[] = [
    { label: 'فتح الكاشير', to: '/pos', icon: 'pos' },
    { label: `إضافة ${product}`, to: '/products/add', access: '/products', icon: 'plus' },
    { label: 'سجل الفواتير', to: '/sales', icon: 'receipt' },
    { label: 'تسجيل مصروف', to: '/expenses', icon: 'wallet' },
    { label: 'التقارير', to: '/reports', icon: 'barChart' },
  ]
  // Where access is missing it defaults to the link itself, so /sales is checked as /sales. With
  // no user known, nothing is filtered and all five actions show.
  const allowed = actions.filter(({ to, access = to }) => !user || can(access).allowed)
  // Returns before the nav so that a user with no allowed action does not get an empty labelled
  // landmark.
  if (allowed.length === 0) return null
  return (
    <nav aria-label="اختصارات سريعة">
      <ScrollRow>
        {allowed.map(({ label, to, icon }) => (
          <Link
            key={to}
            to={to}
            className={classNames('btn shrink-0', to === '/pos' ? 'btn-primary' : 'btn-outline')}
          >
            <Icon name={icon} size={16} />
            {label}
          </Link>
        ))}
      </ScrollRow>
    </nav>
  )
}

/**
 * The figures come from the page's summary, so the notice makes no query of its own.
 */
function NeedsSomebody({ summary }: { summary: DashboardSummary }) {
  const money = useMoney()
  const can = useRouteAccess()
  const { pending_transfers_count: count, pending_transfers_total: total } = summary
  // The route checked is the one the link below leads to, so the notice appears only to somebody
  // who can act on it. These checks come after the hooks, which must run on each render.
  if (count === 0 || !can('/transfer-reconciliation').allowed) return null
  return (
    <NoticeBox tone="warning" icon="schedule">
      <span className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <span className="min-w-0 flex-1 basis-60">
          لديك <b>{count}</b> عملية دفع عبر «بنكك» بانتظار المطابقة بقيمة <b>{money.format(total)}</b> — لا
          تُضاف للإحصائيات والتقارير المالية حتى اعتمادها.
        </span>
        <Link to="/transfer-reconciliation" className="btn btn-outline btn-sm">
          <Icon name="fact_check" size={16} />
          مطابقة التحويلات
        </Link>
      </span>
    </NoticeBox>
  )
}
