/*
 * Lists incoming or outgoing cheques with search, status filter, paging, export and the actions
 * each cheque allows. Three queries run side by side: the visible page, the sum over everything
 * that matches the filter, and the live cheques behind the figures at the top, which ignore the
 * filter. All their keys belong to the same 'cheques' list family, so a change made in a row or a
 * dialog can refresh them together. Table columns, cards and the export are built by the helpers
 * below the page, which share the small status and bank pieces.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useViewport } from '#src/core/use-viewport.ts'
import {
  type ChequeDirection,
  type ChequeStatus,
  chequeOverdueDays,
  chequeSummary,
} from '#src/domain/accounting/cheque-rules.ts'
import {
  chequeStatusLabel,
  chequeStatusOptions,
  shownChequeStatus,
} from '#src/domain/accounting/cheque-status.ts'
import { TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Button } from '#src/ui/button.tsx'
import { Figures, FilterBar, Page, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { ToneBadge } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { ChequeActions } from './cheque-actions.tsx'
import { ChequeNotesDialog } from './cheque-notes-dialog.tsx'
import { type Cheque, chequesService } from './cheques.ts'
import { DepositChequeDialog } from './deposit-cheque-dialog.tsx'
import { NewChequeDialog } from './new-cheque-dialog.tsx'

/**
 * The values are the ChequeDirection stored in the filter, so they go to the service unchanged.
 */
const directions = [
  { value: 'in', label: 'شيكات مقبوضة' },
  { value: 'out', label: 'شيكات صادرة' },
] as const

/**
 * Deposit and notes concern one particular cheque, so the type makes them carry it; a new cheque
 * needs only the direction currently shown.
 */
type OpenDialog = { kind: 'new' } | { kind: 'deposit' | 'notes'; cheque: Cheque } | null

/** Cheques of customers and to suppliers, from hand to hand until the bank has paid them. */
export default function ChequesPage() {
  const api = useApi()
  const money = useMoney()
  const mayWrite = useHasPermission('cheques')
  const { w } = useViewport()
  // Direction and status live in the list state together with search and page, so list.params
  // covers everything the page query depends on.
  const list = useListState<{ direction: ChequeDirection; status: ChequeStatus | '' }>(
    { direction: 'in', status: '' },
    { pageSize: 50 },
  )
  const { direction, status } = list.filters
  // The select uses an empty string for "all statuses", which becomes null for the service. The
  // list, the sum and the export use this same object, so they cover the same cheques.
  const filter = { direction, status: status || null, search: list.search }
  // The previous rows stay visible while another page or filter loads, which avoids an empty table
  // between two results.
  const query = useQuery({
    queryKey: queryKeys.list('cheques', list.params),
    queryFn: () => chequesService.list(api, filter, list),
    placeholderData: keepPreviousData,
  })
  // The loaded rows are one page of at most 50, so they cannot give the total; it is asked for
  // separately. The key holds the filter but not the page, so turning pages reuses the sum, and
  // "sum: true" keeps it apart from the keys of the lists.
  const sum = useQuery({
    queryKey: queryKeys.list('cheques', { ...filter, sum: true }),
    queryFn: () => chequesService.sum(api, filter),
    placeholderData: keepPreviousData,
  })
  // The key has no filter in it, so the figures stay put while the user searches or switches
  // direction.
  const live = useQuery({
    queryKey: queryKeys.list('cheques', 'live'),
    queryFn: () => chequesService.live(api),
  })
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  const isIncoming = direction === 'in'

  // Yields false without write permission, which React renders as nothing and which ChequeCard
  // uses to leave out its row of buttons.
  const actions = (cheque: Cheque) =>
    mayWrite && (
      <ChequeActions
        cheque={cheque}
        onDeposit={() => setDialog({ kind: 'deposit', cheque })}
        onNotes={() => setDialog({ kind: 'notes', cheque })}
      />
    )

  // Gathers every cheque that matches the filter, not just the visible page. allPages supplies its
  // own page and page size, which replace those of the list, so the export does not depend on
  // where the user has paged to.
  async function everything(): Promise<ExportTable> {
    const rows = await allPages(
      async (page, pageSize) => (await chequesService.list(api, filter, { page, pageSize })).rows,
    )
    // Uses the direction of the render in which the export was started, the same one the rows were
    // requested with.
    return chequesExport(rows, direction, money)
  }

  // The footer has to match the columns: five before the amount, the amount itself, then notes and
  // actions when the width is at least 1200, or actions alone below it. At 1199 that makes 5 + 1 +
  // 1 cells, at 1200 it makes 5 + 1 + 2. The same threshold is tested for the columns and the
  // footer, so change both together. If the live query fails, its data is withheld and the figures
  // show dashes, even when older data exists.
  return (
    <Page>
      <PageHeader
        title="الشيكات"
        actions={
          <>
            <RefreshButton
              query={{
                isRefetching: query.isRefetching,
                // All three queries are refreshed together; otherwise the figures or the footer
                // sum could lag behind the rows.
                refetch: () => Promise.all([query.refetch(), sum.refetch(), live.refetch()]),
              }}
            />
            <ExportButton disabled={!query.data?.rows.length} payload={everything} />
            {mayWrite && (
              <Button size="sm" variant="primary" icon="add" onClick={() => setDialog({ kind: 'new' })}>
                {isIncoming ? 'شيك مقبوض جديد' : 'شيك صادر جديد'}
              </Button>
            )}
          </>
        }
      />
      <LiveFigures cheques={live.error ? undefined : live.data} />
      <FilterBar>
        <SegmentedControl
          label="اتجاه الشيكات"
          value={direction}
          onChange={(next) => {
            // The available statuses depend on the direction, so the status is cleared with it; a
            // status that only the other direction knows would otherwise keep filtering without
            // appearing in the select.
            list.setFilter('direction', next)
            list.setFilter('status', '')
          }}
          options={directions}
        />
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث برقم الشيك أو الطرف أو البنك"
          className="min-w-44 flex-1 md:max-w-80"
        />
        <SelectField
          aria-label="الحالة"
          value={status}
          onChange={(event) => list.setFilter('status', event.target.value as ChequeStatus | '')}
          placeholder="كل الحالات"
          options={chequeStatusOptions(direction)}
        />
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data?.rows}
        rowKey={({ id }) => id}
        columns={[...chequeColumns(money, w >= 1200), { key: 'actions', align: 'end', cell: actions }]}
        card={(cheque) => (
          <ChequeCard cheque={cheque} money={money}>
            {actions(cheque)}
          </ChequeCard>
        )}
        footer={
          <tr>
            <TotalCell span={5}>الإجمالي</TotalCell>
            <TotalCell figure>{sum.data === undefined ? '…' : money.format(sum.data)}</TotalCell>
            <TotalCell span={w >= 1200 ? 2 : 1} />
          </tr>
        }
        pager={{ ...list, total: query.data?.total }}
        empty={{ icon: 'cheque', title: 'لا توجد شيكات' }}
      />
      {dialog?.kind === 'new' && <NewChequeDialog direction={direction} onClose={close} />}
      {dialog?.kind === 'deposit' && <DepositChequeDialog cheque={dialog.cheque} onClose={close} />}
      {dialog?.kind === 'notes' && <ChequeNotesDialog cheque={dialog.cheque} onClose={close} />}
    </Page>
  )
}

/**
 * Summarizes the live cheques into cards, some with a count and an amount, the due and overdue
 * ones with a count alone. Undefined stands for "not known", either still loading or failed, and
 * is shown differently from a count of zero.
 */
function LiveFigures({ cheques }: { cheques: readonly Cheque[] | undefined }) {
  const money = useMoney()
  // Stays undefined when the cheques are; an empty list still gives a summary. Today's date is
  // passed in because being due or overdue depends on it.
  const open = cheques && chequeSummary(cheques, todayIso())
  const both = (count: number, amount: number) => `${count} · ${money.format(amount)}`
  // Only a missing value becomes a dash; a count of 0 is a real answer and is shown as 0. The
  // comma after the type parameter keeps the arrow function from being read as a JSX tag.
  const shown = <Value,>(value: Value | undefined) => value ?? '—'
  // Cards stay grey until there are figures, so a warning color is not shown for numbers that are
  // not known.
  const tone = (wanted: 'primary' | 'warning' | 'danger') => (open ? wanted : 'muted')
  return (
    <Figures>
      <StatCard
        icon="clock"
        tone={tone('primary')}
        label="تحت التحصيل"
        value={shown(open && both(open.pendingInCount, open.pendingInAmount))}
      />
      <StatCard
        icon="bank"
        tone={tone('primary')}
        label="مودعة"
        value={shown(open && both(open.depositedCount, open.depositedAmount))}
      />
      <StatCard icon="event" tone={tone('warning')} label="مستحقة اليوم" value={shown(open?.dueTodayCount)} />
      <StatCard icon="error" tone={tone('danger')} label="متأخرة" value={shown(open?.overdueCount)} />
      <StatCard
        icon="arrow_upward"
        tone={tone('primary')}
        label="صادرة لم تُصرف"
        value={shown(open && both(open.pendingOutCount, open.pendingOutAmount))}
      />
    </Figures>
  )
}

/** Where there is no room for notes, the colour of their button says that there are some. */
const chequeColumns = (money: MoneyFormatter, withNotes: boolean): DataTableColumn<Cheque>[] => [
  { key: 'number', header: 'رقم الشيك', ltr: true, cell: ({ cheque_number: number }) => <b>{number}</b> },
  { key: 'party', header: 'الطرف', cell: (cheque) => <Name>{cheque.party_name ?? '—'}</Name> },
  { key: 'status', header: 'الحالة', cell: (cheque) => <Status cheque={cheque} /> },
  { key: 'due', header: 'الاستحقاق', ltr: true, cell: (cheque) => formatDate(cheque.cheque_date) },
  { key: 'bank', header: 'البنك', cell: (cheque) => <Bank cheque={cheque} /> },
  {
    key: 'amount',
    header: 'المبلغ',
    align: 'figure',
    cell: (cheque) => <b className="num">{money.format(cheque.amount)}</b>,
  },
  ...(withNotes
    ? [{ key: 'notes', header: 'ملاحظات', cell: ({ notes }: Cheque) => notes && <Name>{notes}</Name> }]
    : []),
]

type ChequeProps = { cheque: Cheque }

/**
 * Shows the status as a badge, and a second badge with the number of days when the cheque is
 * overdue. Bounced and cancelled are red, cleared is grey, and each remaining status takes the
 * primary color.
 */
function Status({ cheque }: ChequeProps) {
  const { direction, status } = cheque
  // A result of 0 or less means not overdue and adds no badge; 3 would read as three days late.
  const late = chequeOverdueDays(cheque, todayIso())
  const isLost = status === 'bounced' || status === 'cancelled'
  return (
    <span className="inline-flex items-center gap-1.5">
      <ToneBadge tone={isLost ? 'danger' : status === 'cleared' ? 'muted' : 'primary'}>
        {shownChequeStatus(direction, status)}
      </ToneBadge>
      {late > 0 && <ToneBadge tone="danger">{`متأخر ${late} يوم`}</ToneBadge>}
    </span>
  )
}

/**
 * Either part may be missing and is then left out, so a cheque with neither leaves the cell empty.
 */
const Bank = ({ cheque: { bank_name: name, bank_account_code: account } }: ChequeProps) => (
  <span className="flex min-w-0 items-baseline gap-1.5">
    {name && <Name>{name}</Name>}
    {account && <span className="shrink-0 text-secondary text-xs">{`حساب ${account}`}</span>}
  </span>
)

/**
 * Stacks the action buttons under the row card instead of inside it. Falsy children, as for a
 * reader without write permission, leave no empty strip below the card.
 */
const ChequeCard = ({
  cheque,
  money,
  children,
}: ChequeProps & { money: MoneyFormatter; children: ReactNode }) => (
  <div className="flex flex-col gap-1">
    <RowCard
      title={<Name>{cheque.party_name ?? '—'}</Name>}
      notes={
        <>
          <span className="num">{cheque.cheque_number}</span>
          <span>{`الاستحقاق ${formatDate(cheque.cheque_date)}`}</span>
          <Bank cheque={cheque} />
          {cheque.notes && <Name>{cheque.notes}</Name>}
        </>
      }
      end={
        <span className="flex flex-col items-end gap-1">
          <b className="num">{money.format(cheque.amount)}</b>
          <Status cheque={cheque} />
        </span>
      }
    />
    {children && <div className="flex justify-end">{children}</div>}
  </div>
)

/**
 * Builds the export from rows that are already complete, so it adds up the footer total itself and
 * does not wait for the sum query. The total sits fourth, under the amount column, with blanks
 * keeping the other cells in place. Missing names become empty text here, where the screen shows a
 * dash for a missing party.
 */
const chequesExport = (
  cheques: readonly Cheque[],
  direction: ChequeDirection,
  money: MoneyFormatter,
): ExportTable => ({
  title: direction === 'in' ? 'شيكات مقبوضة' : 'شيكات صادرة',
  fileBaseName: `cheques_${direction}`,
  columns: ['رقم الشيك', 'الطرف', 'البنك', 'المبلغ', 'تاريخ الاستحقاق', 'الحالة'],
  rows: cheques.map((cheque) => [
    cheque.cheque_number,
    cheque.party_name ?? '',
    cheque.bank_name ?? '',
    money.format(cheque.amount),
    formatDate(cheque.cheque_date),
    chequeStatusLabel(cheque.direction, cheque.status),
  ]),
  footerTotals: [
    'الإجمالي',
    '',
    '',
    money.format(cheques.reduce((sum, { amount }) => sum + amount, 0)),
    '',
    '',
  ],
})
