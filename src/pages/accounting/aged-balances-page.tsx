/*
 * Shows what customers owe, or what is owed to suppliers, up to a chosen day, split by the age of
 * the debt. The side, the day and the basis live in state and together form the argument of
 * useAgedBalances, so changing one of them asks for other figures. The rows that come back go two
 * ways, to AgingList on the screen and through agingTable to the export. Both get the same shared
 * bundle of buckets, totals and party reader, which keeps their columns and sums alike.
 */
import { useState } from 'react'
import { useMoney, useSetting } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { type AgingQuery, type AgingRow, agingTotals } from '#src/domain/accounting/statements.ts'
import { useAgedBalances } from '#src/domain/accounting/use-statements.ts'
import { over90Days } from '#src/domain/reports/dashboard-figures.ts'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { QueryLastUpdated } from '#src/ui/query-state.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { type AgeBucket, AgingList, agingTable } from './aging-list.tsx'

const sides = [
  { value: 'customers', label: 'ذمم العملاء (مدينة)', icon: 'people' },
  { value: 'suppliers', label: 'ذمم الموردين (دائنة)', icon: 'truck' },
] as const
type Side = (typeof sides)[number]['value']

/**
 * Keyed by the values of sides, so the selected side picks its account code, its title and its
 * file name in one lookup.
 */
const sideOf = {
  customers: {
    code: defaultAccountCodes.receivables,
    title: 'أعمار ذمم العملاء',
    fileBaseName: 'aging_customers',
  },
  suppliers: {
    code: defaultAccountCodes.payables,
    title: 'أعمار ذمم الموردين',
    fileBaseName: 'aging_suppliers',
  },
} as const

type Basis = AgingQuery['basis']

const bases: readonly { value: Basis; label: string }[] = [
  { value: 'posting', label: 'حسب تاريخ الفاتورة' },
  { value: 'due', label: 'حسب تاريخ الاستحقاق' },
]

const explained: Readonly<Record<Basis, string>> = {
  posting: 'تُحتسب الشرائح من تاريخ ترحيل الفاتورة بصرف النظر عن مهلة السداد الممنوحة.',
  due: 'تُحتسب الشرائح من تاريخ استحقاق الفاتورة؛ الفواتير بلا تاريخ استحقاق تُحتسب من تاريخ الترحيل.',
}

/**
 * These names are read as fields of AgingRow and of the totals, so they have to match the keys
 * found there.
 */
type Figure = 'current_due' | 'd1_30' | 'd31_60' | 'd61_90' | 'd90_plus' | 'total'

const buckets: readonly AgeBucket<Figure>[] = [
  { key: 'current_due', caption: 'حالي' },
  { key: 'd1_30', caption: '1-30' },
  { key: 'd31_60', caption: '31-60' },
  { key: 'd61_90', caption: '61-90' },
  {
    key: 'd90_plus',
    // A getter, because the array is built once when the module loads while this text is asked for
    // at each read.
    get caption() {
      return over90Days()
    },
    isLate: true,
  },
]

/**
 * A missing party_id becomes null, the value by which AgingList tells a debt without an account.
 */
const party = ({ party_id: id, party_name: name }: AgingRow) => ({ id: id ?? null, name })

/** How old the debts of customers, or those to suppliers, were on a day. */
export default function AgedBalancesPage() {
  const money = useMoney()
  // Any setting other than 'due', an unset one included, counts as 'posting'.
  const usual: Basis = useSetting('acct.aging_basis') === 'due' ? 'due' : 'posting'
  const [side, setSide] = useState<Side>('customers')
  const [day, setDay] = useState(() => todayIso())
  // Null until the user picks a basis, so the setting keeps deciding up to then and a pick
  // outranks it afterwards.
  const [chosen, setBasis] = useState<Basis | null>(null)
  const basis = chosen ?? usual
  // An emptied field asks for today.
  const asOf = day || todayIso()
  const { code, title, fileBaseName } = sideOf[side]
  const query = useAgedBalances({ accountCode: code, asOf, basis })
  const rows = query.data
  const shared = {
    party,
    partyLabel: 'الطرف',
    buckets,
    totals: agingTotals(rows ?? []),
    total: 'total' as const,
  }
  return (
    <Page>
      <PageHeader
        title="أعمار الذمم"
        subtitle={<QueryLastUpdated q={query} />}
        actions={
          <ExportButton
            disabled={!rows?.length}
            payload={() => {
              // Read when the export is asked for, so the subtitle names the day and basis now
              // selected.
              const basisLabel = bases.find(({ value }) => value === basis)?.label
              const subtitle = `حتى: ${formatDate(asOf)} — ${basisLabel}`
              return rows && agingTable({ ...shared, title, fileBaseName, subtitle, rows }, money)
            }}
          />
        }
      />
      <FilterBar>
        <SegmentedControl label="الطرف" value={side} onChange={setSide} options={sides} />
        <DateField aria-label="الأرصدة حتى تاريخ" value={day} onChange={setDay} className="w-40" />
        <SegmentedControl label="أساس الأعمار" value={basis} onChange={setBasis} options={bases} />
      </FilterBar>
      <NoticeBox>{explained[basis]}</NoticeBox>
      <AgingList {...shared} query={query} rows={rows} empty="لا توجد أرصدة مستحقة" />
    </Page>
  )
}
