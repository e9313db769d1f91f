/*
 * Draws the accounting dashboard for a chosen period from one query, whose data feeds the balance
 * notice, the tiles, the recent entries and the export. The period sits in page state and in the
 * query key, so choosing another one reads its own figures. tilesOf is the one source of the tile
 * figures, both on screen and in the exported rows. Clicking an entry puts it in page state, which
 * opens its dialog. Tiles and quick links lead only to routes the user may open.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Link, useNavigate } from 'react-router'
import { useRouteAccess } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDateTime } from '#src/core/dates.ts'
import type { IconName } from '#src/core/icon-names.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import {
  type AccountingDashboardData,
  readAccountingDashboard,
} from '#src/domain/accounting/accounting-dashboard.ts'
import type { JournalEntry } from '#src/domain/accounting/journal.ts'
import { EntryDescription, JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { StatementPage } from '#src/domain/accounting/statement-page.tsx'
import { Card, KpiCard } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { NoticeBox, type WidgetTone } from '#src/ui/notice.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { BalanceNotice } from './balance-notice.tsx'
import { GetStartedCard } from './get-started-card.tsx'

/**
 * QuickLinks checks each path against the user's access, so a link listed here may not appear for
 * everyone. The path is also the React key and has to be unique.
 */
const accountingQuickLinks: readonly { label: string; icon: IconName; path: string }[] = [
  { label: 'شجرة الحسابات', icon: 'tree', path: '/chart-of-accounts' },
  { label: 'القيود المحاسبية', icon: 'bank', path: '/journal-entries' },
  { label: 'دفتر الأستاذ', icon: 'ledger', path: '/general-ledger' },
  { label: 'الأرصدة الافتتاحية', icon: 'play', path: '/opening-balances' },
  { label: 'التقارير المالية', icon: 'chart', path: '/financial-reports' },
]

/** Where the books open: whether they balance, what the main accounts hold, and what was posted last. */
export default function AccountingDashboardPage() {
  const api = useApi()
  const money = useMoney()
  const [period, setPeriod] = useState(allDatesRange)
  const query = useQuery({
    queryKey: queryKeys.rpc('accounting_dashboard', period),
    queryFn: () => readAccountingDashboard(api, period),
  })
  // Holds the entry itself, not its id, so an open dialog doesn't depend on the list still
  // containing it after another read. Null means closed.
  const [entry, setEntry] = useState<JournalEntry | null>(null)
  return (
    <>
      <StatementPage
        title="لوحة المحاسبة"
        query={query}
        range={period}
        onRange={setPeriod}
        paper={(data) => {
          // The paper names the period twice, in the subtitle and in the first row. After that
          // comes one row for each tile, so a tile added to tilesOf reaches the export without a
          // change here.
          const caption = dateRangeLabel(period)
          return {
            title: 'لوحة المحاسبة',
            fileBaseName: 'accounting_dashboard',
            subtitle: `الفترة: ${caption}`,
            columns: ['البند', 'القيمة'],
            rows: [
              ['الفترة', caption],
              ...tilesOf(data).map(({ label, amount }) => [label, money.format(amount)]),
            ],
          }
        }}
      >
        {(data) => (
          <>
            <BalanceNotice balanced={data.balanced}>
              {data.balanced
                ? `الميزان متوازن — ${data.count.toLocaleString('en')} قيداً مسجلاً`
                : 'تنبيه: الميزان غير متوازن! راجع القيود'}
            </BalanceNotice>
            <GetStartedCard entriesCount={data.count} />
            <NegativeCashNotice cash={balanceOf(data, defaultAccountCodes.cash)} money={money} />
            <Tiles data={data} money={money} />
            <QuickLinks />
            <RecentEntries entries={data.recent} money={money} onOpen={setEntry} />
          </>
        )}
      </StatementPage>
      {entry && <JournalEntryDialog entry={entry} onClose={() => setEntry(null)} />}
    </>
  )
}

/**
 * An account with no balance in the data counts as 0, so callers always have a number to format
 * and compare.
 */
const balanceOf = ({ balances }: AccountingDashboardData, code: string) => balances[code] ?? 0

interface Tile {
  /**
   * Doubles as the React key in Tiles and as the row name on paper, so no two tiles may share one.
   */
  label: string
  amount: number
  icon: IconName
  tone: WidgetTone
  /** The account whose ledger the tile opens. */
  code?: string
}

/**
 * The order here is the order on screen and on paper. The two income figures come from the
 * period's income, not from an account's balance, so they carry no code and can't be clicked.
 */
function tilesOf(data: AccountingDashboardData): Tile[] {
  const { cash, bank, receivables, payables, inventory, customerDeposits } = defaultAccountCodes
  // Pairs a code with its balance, so one spread gives a tile both its amount and the ledger it
  // opens, and the two can't drift apart.
  const of = (code: string) => ({ code, amount: balanceOf(data, code) })
  // A balance of -1 gives 'danger', while 0 and above keep the tone passed in. Receivables,
  // payables and customer deposits don't go through this, so their tones stay the same whatever
  // the sign.
  const unlessBelowZero = ({ amount }: { amount: number }, tone: WidgetTone) => (amount < 0 ? 'danger' : tone)
  const { netRevenue, netProfit } = data.income
  return [
    { ...of(cash), label: 'الصندوق', icon: 'payments', tone: unlessBelowZero(of(cash), 'success') },
    { ...of(bank), label: 'البنك / الشبكة', icon: 'bank', tone: unlessBelowZero(of(bank), 'primary') },
    { ...of(receivables), label: 'ذمم العملاء', icon: 'people', tone: 'warning' },
    { ...of(payables), label: 'ذمم الموردين', icon: 'truck', tone: 'danger' },
    {
      ...of(inventory),
      label: 'المخزون',
      icon: 'inventory',
      tone: unlessBelowZero(of(inventory), 'primary'),
    },
    { label: 'إيرادات الفترة', amount: netRevenue, icon: 'chart', tone: 'success' },
    {
      label: 'ربح الفترة الصافي',
      amount: netProfit,
      icon: 'loyalty',
      tone: netProfit < 0 ? 'danger' : 'success',
    },
    { ...of(customerDeposits), label: 'أمانات العملاء', icon: 'wallet', tone: 'primary' },
  ]
}

function Tiles({ data, money }: { data: AccountingDashboardData; money: MoneyFormatter }) {
  const navigate = useNavigate()
  // The hook returns a function that is then asked about one path. Without access to the ledger
  // the tiles get no onClick and just show their figures.
  const mayOpen = useRouteAccess()('/general-ledger').allowed
  return (
    <section aria-label="الأرقام" className="grid grid-cols-2 gap-2.5 md:grid-cols-4">
      {tilesOf(data).map(({ label, amount, icon, tone, code }) => (
        <KpiCard
          key={label}
          label={label}
          value={money.format(amount)}
          icon={icon}
          tone={tone}
          onClick={code && mayOpen ? () => void navigate(`/general-ledger?code=${code}`) : undefined}
        />
      ))}
    </section>
  )
}

function NegativeCashNotice({ cash, money }: { cash: number; money: MoneyFormatter }) {
  // Very small shortfalls are let pass: -0.004 shows nothing, -0.01 shows the notice. Without this
  // margin, a remainder of floating-point sums could raise a warning over a balance that is zero
  // in practice.
  if (cash >= -0.005) return null
  return (
    <NoticeBox tone="warning" className="font-bold">
      رصيد الصندوق بالسالب (<bdi dir="ltr">{money.format(cash)}</bdi>) — غالباً لأن مدفوعاتك النقدية سُجّلت قبل
      إدخال رصيد أول المدة. أدخِل «الأرصدة الافتتاحية» (الصندوق ورأس المال) لتنضبط الأرقام.
    </NoticeBox>
  )
}

function QuickLinks() {
  // The hook runs once here, and the filter calls the function it returned, because hooks can't be
  // called from inside a callback that runs once per link.
  const can = useRouteAccess()
  return (
    <ScrollRow>
      {accountingQuickLinks
        .filter(({ path }) => can(path).allowed)
        .map(({ label, icon, path }) => (
          <Link key={path} to={path} className="btn btn-outline btn-sm shrink-0">
            <Icon name={icon} size={16} /> {label}
          </Link>
        ))}
    </ScrollRow>
  )
}

interface RecentEntriesProps {
  entries: readonly JournalEntry[]
  money: MoneyFormatter
  /**
   * Gets the whole entry, which the page keeps in state and hands to the dialog.
   */
  onOpen: (entry: JournalEntry) => void
}

/**
 * With no entries, a hint stands where the rows would be. The icon tells manual entries from the
 * others. One amount is enough for a row: in a balanced entry the debit total equals the credit
 * total.
 */
function RecentEntries({ entries, money, onOpen }: RecentEntriesProps) {
  return (
    <Card className="flex flex-col gap-1 p-4">
      <SectionTitle>آخر القيود</SectionTitle>
      {entries.length === 0 && (
        <p className="py-6 text-center text-hint text-sm">لا توجد قيود بعد — ابدأ بالأرصدة الافتتاحية</p>
      )}
      <ul className="divide-y divide-border">
        {entries.map((entry) => (
          <li key={entry.id}>
            <button
              type="button"
              onClick={() => onOpen(entry)}
              className="flex min-h-12 w-full items-center gap-3 rounded-md px-1 py-1.5 text-start hover:bg-surface-variant/60"
            >
              <Icon name={entry.is_manual ? 'edit' : 'repeat'} size={16} className="text-secondary" />
              <span className="min-w-0 flex-1">
                <EntryDescription entry={entry} className="block truncate font-semibold text-sm" />
                <span className="block text-secondary text-xs">
                  <span className="num">{entry.entry_number}</span> •{' '}
                  <span className="num">{formatDateTime(entry.created_at)}</span>
                </span>
              </span>
              <b className="num shrink-0 text-sm">{money.format(entry.total_debit)}</b>
            </button>
          </li>
        ))}
      </ul>
    </Card>
  )
}
