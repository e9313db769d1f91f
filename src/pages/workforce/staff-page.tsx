/*
 * Builds the staff dashboard from three separate queries: the staff list, the shifts and the HR
 * figures for the chosen period. The page passes their data down to the figure cards, the team
 * list and the export, which match people to sales rows by user id. The queries finish
 * independently, so each part must cope with some data still being undefined and shows an ellipsis
 * instead of a misleading zero. Route access decides which links, warnings and clickable cards a
 * user gets.
 */
import { Link } from 'react-router'
import { useStore } from 'zustand'
import { roleLabel } from '#src/access/roles.ts'
import { useRouteAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { isShiftOpen } from '#src/domain/shifts/shift.ts'
import { useShifts } from '#src/domain/shifts/use-shifts.ts'
import { type HrDashboardStats, useHrDashboard } from '#src/domain/workforce/hr-dashboard.ts'
import { hrFilterStore, monthLabel } from '#src/domain/workforce/hr-period.ts'
import { type StaffMember, useStaff } from '#src/domain/workforce/staff.ts'
import { Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { ErrorState } from '#src/ui/states.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { Initial } from './employee-pieces.tsx'

/** The staff at a glance: who is here, who sells, what is missing in drawers and what is owed. */
export default function StaffPage() {
  const money = useMoney()
  // The shortage warning links to the performance report, so it is shown only to those who may
  // open that route.
  const can = useRouteAccess()
  // The period lives in a store, not in component state: the picker writes it through `setFilter`,
  // and the new value goes into `useHrDashboard`, the export's subtitle and the picker itself.
  const { filter, setFilter } = useStore(hrFilterStore)
  const staff = useStaff()
  const shifts = useShifts()
  const figures = useHrDashboard(filter)
  // Undefined until figures have arrived. The error state replaces the cards only in that case; if
  // an error comes while earlier figures are still held, those stay on screen.
  const stats = figures.data
  // Presents the three queries to the refresh button as if they were one. `Promise.all` starts the
  // refetches together, so none waits for another.
  const everything = {
    isRefetching: figures.isRefetching,
    refetch: () => Promise.all([staff.refetch(), shifts.refetch(), figures.refetch()]),
  }
  // Stays undefined while the shifts are loading, which the subtitle and the card show as an
  // ellipsis; 0 means the list is there and no shift is open.
  const open = shifts.data?.filter(isShiftOpen).length

  return (
    <Page>
      <PageHeader
        title="لوحة الموظفين"
        subtitle={
          <span>
            {stats
              ? `${staff.data?.length ?? '…'} موظفاً • ${open ?? '…'} وردية مفتوحة • ${stats.present} حاضر اليوم`
              : `${staff.data?.length ?? '…'} موظفاً • ${open ?? '…'} وردية مفتوحة`}
          </span>
        }
        actions={
          <>
            <DateRangePicker dense value={filter} onChange={setFilter} />
            <RefreshButton query={everything} />
            <ExportButton
              disabled={!staff.data || !stats}
              payload={() =>
                staff.data && stats && salesTable(staff.data, stats, dateRangeLabel(filter), money)
              }
            />
          </>
        }
      />
      {stats && stats.shortage_unsettled_total > 0 && can('/employee-performance').allowed && (
        <NoticeBox tone="danger" icon="warning">
          <Link
            to="/employee-performance?filter=shortage"
            className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1 font-semibold text-danger"
          >
            <span>
              {`تنبيه عجز صندوق غير مسوّى بقيمة ${money.format(stats.shortage_unsettled_total)} (${stats.shortage_shifts_count} وردية في الفترة)`}
            </span>
            <span className="font-bold">مراجعة الجرد وتحميل العجز ←</span>
          </Link>
        </NoticeBox>
      )}
      {figures.error && !stats ? (
        <ErrorState error={figures.error} onRetry={() => void figures.refetch()} />
      ) : (
        <StaffFigures staff={staff.data} openShifts={open} stats={stats} />
      )}
      <QuickLinks />
      <section className="flex flex-col gap-2">
        <SectionTitle>الفريق</SectionTitle>
        <QueryBody
          query={staff}
          empty={(all) => all.length === 0 && { icon: 'people', title: 'لا يوجد موظفون بعد' }}
        >
          {(all) => <Team staff={all.slice(0, 12)} stats={stats} />}
        </QueryBody>
      </section>
    </Page>
  )
}

interface StaffFiguresProps {
  staff: readonly StaffMember[] | undefined
  openShifts: number | undefined
  /**
   * If `net_due` is undefined, the two payroll cards are left out. A `net_due` of 0 still shows
   * them, so test for undefined here and not for a falsy value.
   */
  stats: HrDashboardStats | undefined
}

/**
 * Also rendered before anything has loaded, with all three props undefined, so the grid stands in
 * place from the start and fills in as each query answers.
 */
function StaffFigures({ staff, openShifts, stats }: StaffFiguresProps) {
  const money = useMoney()
  // Counts the members whose role is one of those given, so `count('admin', 'manager')` adds both
  // up. No match gives 0; the ellipsis is kept for a list that has not loaded.
  const count = (...roles: string[]) => staff?.filter(({ role }) => roles.includes(role)).length ?? '…'
  // `filter` makes a new array, so the `sort` after it does not reorder the rows held by the
  // query. Totals of zero or less drop out first: 300, 0 and 450 leave 450 and 300, and 450 wins.
  // With no sales, or before loading, the fallback to an empty array leaves `best` undefined.
  const [best] = stats?.sales.filter(({ total }) => total > 0).sort((a, b) => b.total - a.total) ?? []
  // Sales rows are matched by user id and the name comes from the staff list. Without a match the
  // card shows a dash once the figures are there.
  const bestName = staff?.find(({ id }) => id === best?.user_id)?.displayName
  // Together with `unsettled` this picks one of three texts. A shortage of 80 with 30 unsettled
  // names the 30 in red, 80 with 0 unsettled says all is settled, and 0 says there is no shortage.
  const missing = stats?.shortage_total ?? 0
  const unsettled = stats?.shortage_unsettled_total ?? 0
  // On narrow screens the grid has two columns, and a last card at an odd position is stretched
  // over both so no gap remains. There are 7 cards without the payroll pair and 9 with it, so the
  // attendance card is stretched in either case; adding a single card changes that.
  return (
    <section
      aria-label="الأرقام"
      className="grid grid-cols-2 gap-2.5 md:grid-cols-3 lg:grid-cols-5 max-md:[&>:last-child:nth-child(odd)]:col-span-2"
    >
      <StatCard icon="badge" label="إجمالي الموظفين" value={staff?.length ?? '…'} />
      <StatCard icon="shield" label="المديرون" value={count('admin', 'manager')} />
      <StatCard
        icon="pos"
        tone="success"
        label={withEnglish('الكاشير', 'Cashiers')}
        value={count('cashier')}
      />
      <StatCard
        icon="clock"
        tone={openShifts ? 'warning' : 'muted'}
        label="ورديات مفتوحة"
        value={openShifts ?? '…'}
      />
      <StatCard
        icon="loyalty"
        label="الأفضل في الفترة"
        value={stats ? bestName ? <Name>{bestName}</Name> : '—' : '…'}
        sub={best && money.format(best.total)}
      />
      <StatCard
        icon="warning"
        tone={unsettled > 0 ? 'danger' : 'muted'}
        label="عجز الصندوق بالورديات"
        value={stats ? money.format(missing) : '…'}
        sub={
          stats &&
          (unsettled > 0
            ? `غير مسوّى ${money.format(unsettled)}`
            : missing > 0
              ? 'مسوّى بالكامل ✓'
              : 'لا يوجد عجز')
        }
      />
      {stats?.net_due !== undefined && (
        <>
          <StatCard
            icon="payments"
            label={`الرواتب المستحقة — ${monthLabel(stats.period)}`}
            value={money.format(stats.net_due)}
            sub={`مدفوع ${money.format(stats.ledger?.salary ?? 0)}`}
          />
          <StatCard
            icon="wallet"
            tone={(stats.net_remaining ?? 0) > 0 ? 'danger' : 'success'}
            label="متبقٍّ للرواتب"
            value={money.format(stats.net_remaining ?? 0)}
          />
        </>
      )}
      <StatCard icon="fingerprint" label="أيام الحضور" value={stats?.attendance_days ?? '…'} />
    </section>
  )
}

/**
 * Shown in this order. `to` serves as the link, as the React key and as the path checked for
 * access, so each must be unique and a real route.
 */
const links: readonly { to: string; label: string; icon: IconName }[] = [
  { to: '/employee-performance', label: 'تقرير وجرد الموظفين', icon: 'leaderboard' },
  { to: '/attendance', label: 'الحضور والدوام', icon: 'fingerprint' },
  { to: '/payroll', label: 'الرواتب والمستحقات', icon: 'payments' },
  { to: '/employees', label: 'إدارة المستخدمين', icon: 'users' },
  { to: '/shifts', label: 'الورديات', icon: 'clock' },
]

/**
 * Drops the links the user may not open. When none is left it renders nothing, so no empty
 * navigation landmark is announced.
 */
function QuickLinks() {
  const can = useRouteAccess()
  const open = links.filter(({ to }) => can(to).allowed)
  return (
    open.length > 0 && (
      <nav aria-label="اختصارات سريعة">
        <ScrollRow>
          {open.map(({ to, label, icon }) => (
            <Link key={to} to={to} className="btn btn-outline btn-sm shrink-0 rounded-full">
              <Icon name={icon} size={16} />
              {label}
            </Link>
          ))}
        </ScrollRow>
      </nav>
    )
  )
}

/**
 * The page passes at most the first 12 members, in the order of the staff list; the export still
 * covers all of them.
 */
function Team({ staff, stats }: { staff: readonly StaffMember[]; stats: HrDashboardStats | undefined }) {
  const money = useMoney()
  const can = useRouteAccess()
  // One target for the whole list: the performance report if allowed, otherwise user management.
  // With neither, `find` gives undefined and the cards become plain boxes, so nobody is led to a
  // page that is closed to them.
  const target = ['/employee-performance', '/employees'].find((path) => can(path).allowed)
  return (
    <ul className="grid gap-2 sm:grid-cols-2 xl:grid-cols-3">
      {staff.map(({ id, displayName, role }) => {
        // A member without a sales row gets a dash, as do all members until the figures have
        // loaded. A row whose total is 0 is still shown as an amount.
        const sales = stats?.sales.find(({ user_id }) => user_id === id)
        const card = (
          <>
            <Initial name={displayName} />
            <span className="min-w-0 flex-1">
              <span className="flex min-w-0 font-bold">
                <Name>{displayName}</Name>
              </span>
              <span className="block text-secondary text-xs">{roleLabel(role)}</span>
            </span>
            {sales ? (
              <span className="shrink-0 text-end">
                <span className="num block font-bold text-sm">{money.format(sales.total)}</span>
                <span className="block text-secondary text-xs">{`${sales.cnt} فاتورة`}</span>
              </span>
            ) : (
              <span className="text-hint">—</span>
            )}
          </>
        )
        // Shared by the link and the plain box, so a card looks the same in both forms apart from
        // the hover border.
        const look = 'card flex min-w-0 items-center gap-3 p-3'
        return (
          <li key={id} className="min-w-0">
            {target ? (
              <Link to={target} className={`${look} hover:border-accent-ink`}>
                {card}
              </Link>
            ) : (
              <div className={look}>{card}</div>
            )}
          </li>
        )
      })}
    </ul>
  )
}

/**
 * Makes one row per staff member, including those who sold nothing. Columns, rows and footer are
 * matched by position, so a new column needs a cell in all three. The export button stays disabled
 * until both staff and figures exist, which this function relies on.
 */
function salesTable(
  staff: readonly StaffMember[],
  { sales }: HrDashboardStats,
  subtitle: string,
  money: MoneyFormatter,
): ExportTable {
  // Adds up the raw numbers of the sales rows, before any formatting; an empty list gives 0.
  const sum = (figure: 'total' | 'cnt') => sales.reduce((all, row) => all + row[figure], 0)
  return {
    title: 'لوحة وجرد الموظفين',
    fileBaseName: 'employees_dashboard',
    subtitle,
    columns: ['الموظف', 'المبيعات', 'عدد الفواتير', 'متوسط الفاتورة', 'آخر بيع'],
    rows: staff.map(({ id, displayName }) => {
      // Someone without a sales row falls back to an empty object and so to 0 and 0. The check on
      // `cnt` below then keeps the average at 0 where dividing would give NaN; a total of 900 over
      // 4 invoices gives 225.
      const { total = 0, cnt = 0, last_at } = sales.find(({ user_id }) => user_id === id) ?? {}
      return [
        displayName,
        money.format(total),
        String(cnt),
        money.format(cnt > 0 ? total / cnt : 0),
        formatDateTime(last_at),
      ]
    }),
    footerTotals: ['الإجمالي', money.format(sum('total')), String(sum('cnt')), '', ''],
  }
}
