/*
 * Lists single ledger lines across accounts, narrowed by period, account types and search text,
 * with totals above and an export of the matching lines. The period belongs to the parent and
 * comes in with a callback to change it, while types, search and page are kept in the list state
 * here. One filter object serves both the visible page and the export. A click on a line keeps the
 * id of its entry, which opens the dialog for the whole entry.
 */
import { type ReactNode, useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type AccountType, accountTypeLabels } from '#src/domain/accounting/accounts.ts'
import { journalEntriesApi, type LedgerLine } from '#src/domain/accounting/journal.ts'
import { EntryDescription, JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { AccountName, amountColumn } from '#src/domain/accounting/journal-lines-table.tsx'
import { MovedSides } from '#src/domain/accounting/movement-figures.tsx'
import { useLedgerLines } from '#src/domain/accounting/use-journal.ts'
import { allPages } from '#src/domain/sales/all-pages.ts'
import { Figures, FilterBar, PageHeader, StatCard } from '#src/ui/card.tsx'
import { FilterChip, ScrollRow } from '#src/ui/chips.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'

export interface LedgerLinesViewProps {
  range: DateRange
  /**
   * The view never stores the range itself: it reports the new one here and shows it once the
   * parent passes it back.
   */
  onRange: (range: DateRange) => void
  /**
   * Rendered as given, at the start of the filter bar; the view knows nothing of what it switches.
   */
  modes: ReactNode
}

/**
 * Object.keys is typed as plain strings, hence the cast. The chips appear in the order in which
 * the labels are declared.
 */
const accountTypes = Object.keys(accountTypeLabels) as AccountType[]

/** The lines of all accounts, newest first. */
export function LedgerLinesView({ range, onRange, modes }: LedgerLinesViewProps) {
  const api = useApi()
  const money = useMoney()
  const list = useListState({ types: [] as AccountType[] }, { pageSize: 100 })
  const { types } = list.filters
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const filter = { from, to, types, search: list.search }
  const query = useLedgerLines({ ...filter, limit: list.pageSize, offset: list.page * list.pageSize })
  // The debit and credit totals come with the answer and are not added up from the rows of the
  // page.
  const { data } = query
  // A line carries just the id of its entry, so the dialog gets that id and not an entry object.
  // Two lines of the same entry open the same dialog.
  const [entryId, setEntryId] = useState<string | null>(null)

  // Kept apart from the other columns because it joins the table only when some line of the loaded
  // page names a party. It can therefore come and go from one page to the next, and a page without
  // parties leaves its width to the description.
  const party: DataTableColumn<LedgerLine> = {
    key: 'party',
    header: 'الطرف',
    cell: (line) => line.party_name && <Name>{line.party_name}</Name>,
  }

  return (
    <>
      <PageHeader
        title="دفتر الأستاذ"
        actions={
          <ExportButton
            disabled={!data}
            payload={async () => {
              // Reads the matching lines anew in pages, as the screen holds 100 at most. Each call
              // repeats the same filter and moves the offset by whole pages.
              const lines = await allPages(async (page, limit) => {
                const read = await journalEntriesApi.ledgerLines(api, {
                  ...filter,
                  limit,
                  offset: page * limit,
                })
                // Ledger lines are identified by line_id, so it is copied into id to give allPages
                // rows with the same identifying field that journal entries have.
                return read.rows.map((line) => ({ ...line, id: line.line_id }))
              })
              return linesExport(lines, range, money)
            }}
          />
        }
      />
      <FilterBar>
        {modes}
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          delay={350}
          placeholder="بحث برقم القيد أو البيان أو اسم الحساب"
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker
          dense
          value={range}
          onChange={(next) => {
            // The range is not among the filters of the list state, so changing it doesn't touch
            // the page there, and the page has to be reset by hand. Without that, someone on the
            // fifth page of a long period could land beyond the end of a short one.
            onRange(next)
            list.setPage(0)
          }}
        />
      </FilterBar>
      <ScrollRow>
        {accountTypes.map((type) => (
          <FilterChip
            key={type}
            label={accountTypeLabels[type]}
            active={types.includes(type)}
            onClick={() =>
              list.setFilter(
                'types',
                types.includes(type) ? types.filter((other) => other !== type) : [...types, type],
              )
            }
          />
        ))}
      </ScrollRow>
      {data && (
        <Figures>
          <StatCard icon="arrow_downward" label="إجمالي مدين" value={money.format(data.debit)} />
          <StatCard icon="arrow_upward" label="إجمالي دائن" value={money.format(data.credit)} />
          <StatCard
            icon="balance"
            label="الفرق"
            value={money.format(round4(data.debit - data.credit))}
            tone="muted"
          />
        </Figures>
      )}
      <ListBody
        dense
        query={query}
        rows={data?.rows}
        rowKey={({ line_id }) => line_id}
        onRowClick={(line) => setEntryId(line.entry_id)}
        columns={[
          { key: 'date', header: 'التاريخ', ltr: true, cell: (line) => formatDate(line.entry_date) },
          { key: 'number', header: 'رقم القيد', ltr: true, cell: (line) => line.entry_number },
          {
            key: 'account',
            header: 'الحساب',
            cell: (line) => <AccountName code={line.account_code} name={line.account_name} />,
          },
          {
            key: 'what',
            header: 'البيان',
            minWidth: '12rem',
            cell: (line) => <EntryDescription entry={line} />,
          },
          ...(data?.rows.some((line) => line.party_name) ? [party] : []),
          amountColumn('debit', money),
          amountColumn('credit', money),
        ]}
        card={(line) => (
          <RowCard
            title={<AccountName code={line.account_code} name={line.account_name} />}
            notes={
              <>
                <EntryDescription entry={line} />
                <span className="num">{formatDate(line.entry_date)}</span>
              </>
            }
            end={<MovedSides moved={line} money={money} />}
          />
        )}
        pager={{ ...list, total: data?.total_count }}
        empty={{ icon: 'search', title: 'لا توجد أسطر مطابقة' }}
      />
      {entryId && <JournalEntryDialog entryId={entryId} onClose={() => setEntryId(null)} />}
    </>
  )
}

function linesExport(lines: readonly LedgerLine[], range: DateRange, money: MoneyFormatter): ExportTable {
  // Sums the unrounded amounts and rounds once at the end, so that no floating-point trace reaches
  // the footer.
  const sum = (key: 'debit' | 'credit') =>
    money.format(round4(lines.reduce((total, line) => total + line[key], 0)))
  // Leaves a side without an amount blank instead of printing zero. A line with debit 50 and
  // credit 0 shows 50 and an empty cell, which makes the side of each line plain. The footer
  // always prints a figure, even for zero.
  const shown = (amount: number) => (amount > 0 ? money.format(amount) : '')
  return {
    title: 'دفتر الأستاذ — كل الأسطر',
    fileBaseName: 'ledger_all_lines',
    subtitle: dateRangeLabel(range),
    columns: ['التاريخ', 'رقم القيد', 'الحساب', 'البيان', 'مدين', 'دائن', 'الطرف', 'ملاحظات'],
    rows: lines.map((line) => [
      formatDate(line.entry_date),
      line.entry_number,
      `${line.account_code} ${line.account_name}`.trim(),
      line.description,
      shown(line.debit),
      shown(line.credit),
      line.party_name ?? '',
      line.notes ?? '',
    ]),
    footerTotals: ['الإجمالي', '', '', '', sum('debit'), sum('credit'), '', ''],
  }
}
