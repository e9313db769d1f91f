/*
 * Shows the ledger of one account, on screen and as a table for export. `useLedgerOf` holds the
 * paging state and the query, and hands its parts to `LedgerFigures` for the sums and `LedgerList`
 * for the movements. The screen reads one page at a time; `whole` reads the entire period anew
 * when called. Both take the running balances as the server sent them, so none is added up here.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import { Figures, StatCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { ListBody, type ListBodyProps, useListState } from '#src/ui/list-body.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { allPages } from '../sales/all-pages.ts'
import type { Account } from './accounts.ts'
import { EntryDescription, JournalEntryDialog } from './journal-entry-dialog.tsx'
import { amountColumn } from './journal-lines-table.tsx'
import { Balance, MovementFigures } from './movement-figures.tsx'
import { type AccountLedger, accountingReportsApi } from './statements.ts'
import { useAccountLedger as useLedgerPage } from './use-statements.ts'

type LedgerAccount = Pick<Account, 'code' | 'name'>

/** One account's movements in a period: a page of them, the sums of all, and the whole of it for paper. */
export function useLedgerOf(account: LedgerAccount | undefined, range: DateRange) {
  const api = useApi()
  const money = useMoney()
  const list = useListState({}, { pageSize: 100 })
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const { page, pageSize } = list
  // Hooks must run in the same order on every draw, so a missing account goes in as null instead
  // of skipping the call.
  const query = useLedgerPage(account?.code ?? null, { from, to, page, pageSize })
  // Tied to the account as well, so that no figures are given out while none is chosen.
  const ledger = account && query.data

  /** On paper the oldest comes first, after the balance brought forward. */
  async function whole(named?: Pick<ExportTable, 'title' | 'fileBaseName'>): Promise<ExportTable | null> {
    if (!account) return null
    const { code } = account
    // One row is enough here: this read is for the opening, the sums and the closing, and its rows
    // are replaced below.
    const sums = await accountingReportsApi.ledger(api, code, { from, to, limit: 1 })
    const rows = await allPages(async (next, limit) => {
      // The offset counts rows, not pages: with a limit of 100, `next` at 2 starts at row 200.
      const read = await accountingReportsApi.ledger(api, code, { from, to, limit, offset: next * limit })
      // A movement is known by its `line_id`; the entry's own id would not do, since one entry can
      // have several lines.
      return read.rows.map((row) => ({ ...row, id: row.line_id }))
    })
    // The rows arrive newest first, so they are turned round only once all pages are joined;
    // turning each page by itself would leave the pages in the wrong order. `named` is spread last
    // so that its title and file name win over the ledger's own.
    return { ...ledgerExport(account, { ...sums, rows: rows.reverse() }, range, money), ...named }
  }
  return { list, query, ledger, from, whole }
}

/**
 * Taken from what the hook returns, so the props below follow when it changes.
 */
type Ledger = ReturnType<typeof useLedgerOf>

export function LedgerFigures({ ledger, from }: Pick<Ledger, 'ledger' | 'from'>) {
  const money = useMoney()
  // Draws nothing until there is a ledger, rather than zeros that could be taken for real
  // balances.
  if (!ledger) return null
  return (
    <Figures>
      {from && (
        <StatCard icon="history" label="الرصيد السابق" value={money.format(ledger.opening)} tone="muted" />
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
  )
}

/**
 * The query is asked for separately from the ledger, because the caller may still be waiting for
 * the accounts and have no ledger query to show.
 */
interface LedgerListProps extends Pick<Ledger, 'list' | 'ledger'> {
  /** Of the ledger, or of the accounts while they are still being read. */
  query: ListBodyProps<unknown>['query']
  empty?: string | undefined
}

/** Newest first; a press opens the entry. */
export function LedgerList({ list, query, ledger, empty = 'لا توجد حركات على هذا الحساب' }: LedgerListProps) {
  const money = useMoney()
  // The entry whose dialog is open; null when none is. Several rows may lead to the same one.
  const [entryId, setEntryId] = useState<string | null>(null)
  return (
    <>
      <ListBody
        dense
        query={query}
        rows={ledger?.rows}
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
            // The balance after this movement, as the server counted it. It cannot be summed from
            // the rows on screen, which are only one page of the period.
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
        empty={{ icon: 'book', title: empty }}
      />
      {entryId && <JournalEntryDialog entryId={entryId} onClose={() => setEntryId(null)} />}
    </>
  )
}

/** `rows` are all of the period, the oldest first. */
function ledgerExport(
  account: LedgerAccount,
  ledger: AccountLedger,
  range: DateRange,
  money: MoneyFormatter,
): ExportTable {
  // A period without a start has nothing before it, so no balance is brought forward. Otherwise
  // the row fills all six columns: the label, an empty number, the start date, empty debit and
  // credit, and the opening balance.
  const forward = range.start
    ? [['الرصيد السابق', '', formatDate(range.start), '', '', money.format(ledger.opening)]]
    : []
  // Columns, rows and totals go by position, six cells each: a column added or moved in one must
  // be changed in the others and in `forward`. The total ends with the closing balance, which
  // already includes the opening one, so it need not equal the debits less the credits above it.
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
