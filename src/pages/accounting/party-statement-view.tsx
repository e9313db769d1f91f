/*
 * Shows a party's account as key figures, a table with the opening balance on top and a footer of
 * totals, and also builds the table for export. Both take their sums from totalsOf, so screen and
 * export agree. The balance after each line is used as it arrives and isn't recalculated. The
 * caller owns the query; the only state kept here is which journal entry is open, set by clicking
 * a line that has an entry id.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import type { PartyListRow } from '#src/domain/accounting/accounts.ts'
import { EntryDescription, JournalEntryDialog } from '#src/domain/accounting/journal-entry-dialog.tsx'
import { amountColumn, TotalCell } from '#src/domain/accounting/journal-lines-table.tsx'
import { Balance, MovementFigures } from '#src/domain/accounting/movement-figures.tsx'
import type { PartyStatement, PartyStatementLine } from '#src/domain/accounting/statements.ts'
import { Figures, KpiCard } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { RowCard } from '#src/ui/row-card.tsx'

/**
 * Closing is the last line's balance, not opening plus sums, so the lines have to arrive oldest
 * first; without lines the opening balance still stands. With opening 100, a debit of 50 (balance
 * 150) and a credit of 30 (balance 120), it gives debit 50, credit 30 and closing 120.
 */
function totalsOf({ opening, lines }: PartyStatement) {
  // Rounded once, after adding, which removes the residue of binary fractions: 0.1 + 0.2 gives
  // 0.30000000000000004 before it.
  const sum = (side: 'debit' | 'credit') => round4(lines.reduce((total, line) => total + line[side], 0))
  return { debit: sum('debit'), credit: sum('credit'), closing: lines.at(-1)?.balance ?? opening }
}

/** A balance above zero is what the party owes; the sign alone tells few people who has to pay. */
function whoOwes(balance: number, money: MoneyFormatter): string | undefined {
  // Rounded before the sign is read, so a remainder too small to show counts as settled and gets
  // no hint. A balance of 120 reads as due to us, one of -40 as due to the party.
  const rounded = money.round(balance)
  if (rounded === 0) return undefined
  return rounded > 0 ? 'مستحق لنا' : 'مستحق للطرف'
}

/**
 * A statement line with what the list needs besides, so that the opening balance can stand among
 * the real lines.
 */
interface Row extends PartyStatementLine {
  key: string
  /** What was brought forward is no entry. */
  isOpening?: boolean
}

export interface PartyStatementViewProps {
  party: PartyListRow
  query: UseQueryResult<PartyStatement>
}

/** One party's account in the chosen period, the oldest line first. */
export function PartyStatementView({ party, query }: PartyStatementViewProps) {
  const money = useMoney()
  const { phone } = useViewport()
  // The entry shown in the dialog; null means that it is closed.
  const [entryId, setEntryId] = useState<string | null>(null)
  const statement = query.data
  const totals = statement && totalsOf(statement)
  // Undefined until the statement has loaded, which keeps the cards away. Totals exist whenever
  // the statement does; testing them as well narrows the type.
  const figures = statement &&
    totals && [
      { label: 'افتتاحي', amount: statement.opening },
      { label: 'مدين', amount: totals.debit },
      { label: 'دائن', amount: totals.credit },
      { label: 'ختامي', amount: totals.closing, hint: whoOwes(totals.closing, money) },
    ]
  // False while loading too, because the length is then undefined and not 0. Where the difference
  // matters, the statement has to be tested as well.
  const isEmpty = statement?.lines.length === 0
  // Made up to look like a line so that the same columns can draw it. Its null entry_id keeps a
  // click from opening a dialog, and its balance carries the amount brought forward. The footer
  // sums the statement's own lines, so this row never enters the totals.
  const opening: Row = {
    key: 'opening',
    isOpening: true,
    date: '',
    entry_id: null,
    entry_number: '',
    description: 'رصيد افتتاحي',
    is_manual: false,
    debit: 0,
    credit: 0,
    balance: statement?.opening ?? 0,
  }
  // A period without movements gives no rows at all, not a lone opening row, so that the empty
  // message can appear; the cards above still show opening and closing. Keys are positions, since
  // one entry may stand behind several lines, and '0' or '1' can't clash with 'opening'.
  const rows: Row[] =
    statement && !isEmpty
      ? [opening, ...statement.lines.map((line, place) => ({ ...line, key: `${place}` }))]
      : []

  return (
    <section
      aria-label="كشف الحساب"
      className="flex min-h-0 min-w-0 flex-col gap-2.5 [&>.fills]:min-h-0 [&>.fills]:shrink"
    >
      <h2 className="shrink-0 font-bold text-base text-primary-ink">
        <Name>{party.name}</Name>
      </h2>
      {figures && (
        <Figures>
          {/* A phone shows the first two or three: what is owed must be among them. */}
          {(phone ? figures.toReversed() : figures).map(({ label, amount, hint }) => (
            <KpiCard
              key={label}
              label={label}
              value={money.format(amount)}
              tone={amount < 0 ? 'danger' : 'primary'}
              hint={hint}
            />
          ))}
        </Figures>
      )}
      <ListBody
        dense
        query={query}
        rows={statement && rows}
        rowKey={({ key }) => key}
        onRowClick={({ entry_id: id }) => id && setEntryId(id)}
        columns={[
          { key: 'date', header: 'التاريخ', ltr: true, cell: ({ date }) => date && formatDate(date) },
          {
            key: 'what',
            header: 'البيان',
            minWidth: '13rem',
            cell: (row) => <What row={row} />,
          },
          amountColumn('debit', money),
          amountColumn('credit', money),
          {
            key: 'balance',
            header: 'الرصيد',
            align: 'figure',
            cell: ({ balance }) => <Balance value={balance} money={money} />,
          },
        ]}
        footer={
          totals && (
            <tr>
              <TotalCell span={2}>رصيد ختامي</TotalCell>
              <TotalCell figure>{money.number(totals.debit)}</TotalCell>
              <TotalCell figure>{money.number(totals.credit)}</TotalCell>
              <TotalCell figure>{money.number(totals.closing)}</TotalCell>
            </tr>
          )
        }
        card={(row) => (
          <RowCard
            title={row.isOpening ? <i>{row.description}</i> : <EntryDescription entry={row} />}
            notes={
              row.isOpening || (
                <>
                  <span className="num">{formatDate(row.date)}</span>
                  <span className="num">{row.entry_number}</span>
                </>
              )
            }
            end={
              <MovementFigures balance={row.balance} money={money} {...(!row.isOpening && { moved: row })} />
            }
          />
        )}
        empty={{ icon: 'statement', title: 'لا توجد حركات ضمن الفترة' }}
      />
      {entryId && <JournalEntryDialog entryId={entryId} onClose={() => setEntryId(null)} />}
    </section>
  )
}

/**
 * The opening row has no entry number, so it shows its description alone, in italics to set it
 * apart from real entries.
 */
const What = ({ row }: { row: Row }) =>
  row.isOpening ? (
    <i>{row.description}</i>
  ) : (
    <span className="flex items-baseline gap-2">
      <span className="num shrink-0 font-mono text-secondary text-xs">{row.entry_number}</span>
      <EntryDescription entry={row} />
    </span>
  )

interface StatementExport {
  side: 'customer' | 'supplier'
  party: PartyListRow
  statement: PartyStatement
  range: DateRange
  money: MoneyFormatter
}

/**
 * Writes the opening balance, the lines and the closing balance as rows of formatted text, with
 * the period's totals as the footer. It takes all it needs as arguments and uses no hook, so it
 * can run inside a click handler.
 */
export function partyStatementTable({ side, party, statement, range, money }: StatementExport): ExportTable {
  const { debit, credit, closing } = totalsOf(statement)
  // Index of the closing row: the opening row is 0 and the lines take 1 to n. With three lines it
  // is 4, without any it is 1. A row added before or after the lines would shift it, and the wrong
  // row would be emphasised.
  const last = statement.lines.length + 1
  // Each row has five cells in the order of the column headings, and so has the footer; the blanks
  // keep the amounts under their own headings.
  return {
    title: `كشف حساب ${side === 'customer' ? 'العميل' : 'المورد'} ${party.name}`,
    isStatement: true,
    fileBaseName: `statement_${side}_${party.id.slice(0, 8)}`,
    subtitle: `الفترة: ${dateRangeLabel(range)}`,
    columns: ['التاريخ', 'البيان', 'مدين', 'دائن', 'الرصيد'],
    rows: [
      ['', 'رصيد افتتاحي', '', '', money.format(statement.opening)],
      ...statement.lines.map((line) => [
        formatDate(line.date),
        `${line.entry_number} — ${line.description}`,
        money.format(line.debit),
        money.format(line.credit),
        money.format(line.balance),
      ]),
      ['', 'رصيد ختامي', '', '', money.format(closing)],
    ],
    strong: [0, last],
    footerTotals: ['', 'الإجمالي', money.format(debit), money.format(credit), money.format(closing)],
  }
}
