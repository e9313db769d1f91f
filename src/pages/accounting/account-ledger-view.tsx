import { type ReactNode, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { Account } from '#src/domain/accounting/accounts.ts'
import { EntryDescription, JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { amountColumn } from '#src/domain/accounting/journal-lines-table.tsx'
import { type AccountLedger, accountingReportsApi } from '#src/domain/accounting/statements.ts'
import type { useAccounts } from '#src/domain/accounting/use-accounts.ts'
import { useAccountLedger } from '#src/domain/accounting/use-statements.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { Figures, FilterBar, PageHeader, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { Balance, MovementFigures } from './movement-figures.tsx'

export interface AccountLedgerViewProps {
  accounts: ReturnType<typeof useAccounts>
  code: string
  onCode: (code: string) => void
  range: DateRange
  onRange: (range: DateRange) => void
  /** Switches to the other way of reading the ledger. */
  modes: ReactNode
}

/** One account's movements, newest first. On paper the oldest comes first, after the balance brought forward. */
export function AccountLedgerView(props: AccountLedgerViewProps) {
  const { accounts, code, onCode, range, onRange, modes } = props
  const api = useApi()
  const money = useMoney()
  const list = useListState({}, { pageSize: 100 })
  const account = accounts.data?.find((one) => one.code === code)
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const query = useAccountLedger(account ? code : null, {
    from,
    to,
    page: list.page,
    pageSize: list.pageSize,
  })
  const ledger = account && query.data
  const [entryId, setEntryId] = useState<string | null>(null)

  async function wholeLedger(): Promise<ExportTable | null> {
    if (!account) return null
    const sums = await accountingReportsApi.ledger(api, code, { from, to, limit: 1 })
    const rows = await allPages(async (page, limit) => {
      const read = await accountingReportsApi.ledger(api, code, { from, to, limit, offset: page * limit })
      return read.rows.map((row) => ({ ...row, id: row.line_id }))
    })
    return ledgerExport(account, { ...sums, rows: rows.reverse() }, range, money)
  }

  return (
    <>
      <PageHeader title="دفتر الأستاذ" actions={<ExportButton disabled={!ledger} payload={wholeLedger} />} />
      <FilterBar>
        {modes}
        <AccountPicker
          label=""
          aria-label="الحساب"
          className="min-w-56 flex-1 md:max-w-96"
          accounts={accounts.data ?? []}
          value={code}
          onChange={(next) => {
            if (next) onCode(next)
            list.setPage(0)
          }}
        />
        <DateRangePicker
          dense
          value={range}
          onChange={(next) => {
            onRange(next)
            list.setPage(0)
          }}
        />
      </FilterBar>
      {ledger && (
        <Figures>
          {from && (
            <StatCard
              icon="history"
              label="الرصيد السابق"
              value={money.format(ledger.opening)}
              tone="muted"
            />
          )}
          <StatCard icon="arrow_downward" label="إجمالي مدين" value={money.format(ledger.debit)} />
          <StatCard icon="arrow_upward" label="إجمالي دائن" value={money.format(ledger.credit)} />
          <StatCard
            icon="balance"
            label="الرصيد"
            value={money.format(ledger.closing)}
            tone={ledger.closing < 0 ? 'danger' : 'success'}
          />
        </Figures>
      )}
      <ListBody
        dense
        query={accounts.data ? query : accounts}
        rows={ledger ? ledger.rows : accounts.data && !account ? [] : undefined}
        rowKey={({ line_id }) => line_id}
        onRowClick={(row) => setEntryId(row.entry_id)}
        columns={[
          { key: 'date', header: 'التاريخ', ltr: true, cell: (row) => formatDate(row.entry_date) },
          { key: 'number', header: 'رقم القيد', ltr: true, cell: (row) => row.entry_number },
          {
            key: 'what',
            header: 'البيان',
            minWidth: '14rem',
            cell: (row) => <EntryDescription entry={row} />,
          },
          amountColumn('debit', money),
          amountColumn('credit', money),
          {
            key: 'balance',
            header: 'الرصيد',
            align: 'figure',
            cell: (row) => <Balance value={row.running_balance} money={money} />,
          },
        ]}
        card={(row) => (
          <RowCard
            title={<EntryDescription entry={row} />}
            notes={
              <>
                <span className="num">{row.entry_number}</span>
                <span className="num">{formatDate(row.entry_date)}</span>
              </>
            }
            end={<MovementFigures moved={row} balance={row.running_balance} money={money} />}
          />
        )}
        pager={{ ...list, total: ledger?.total_count }}
        empty={{ icon: 'book', title: 'لا توجد حركات على هذا الحساب' }}
      />
      {entryId && <JournalEntryDialog entryId={entryId} onClose={() => setEntryId(null)} />}
    </>
  )
}

/** `rows` are all of the period, the oldest first. */
function ledgerExport(
  account: Account,
  ledger: AccountLedger,
  range: DateRange,
  money: MoneyFormatter,
): ExportTable {
  const forward = range.start
    ? [['الرصيد السابق', '', formatDate(range.start), '', '', money.format(ledger.opening)]]
    : []
  return {
    title: `دفتر الأستاذ — ${account.code} ${account.name}`,
    isStatement: true,
    fileBaseName: `ledger_${account.code}`,
    subtitle: dateRangeLabel(range),
    columns: ['البيان', 'رقم القيد', 'التاريخ', 'مدين', 'دائن', 'الرصيد'],
    rows: [
      ...forward,
      ...ledger.rows.map((row) => [
        row.description,
        row.entry_number,
        formatDate(row.entry_date),
        money.format(row.debit),
        money.format(row.credit),
        money.format(row.running_balance),
      ]),
    ],
    footerTotals: [
      'الإجمالي',
      '',
      '',
      money.format(ledger.debit),
      money.format(ledger.credit),
      money.format(ledger.closing),
    ],
  }
}
