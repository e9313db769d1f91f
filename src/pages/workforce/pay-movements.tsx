/*
 * Shows the pay movements handed in as a query, lets each be deleted, and turns the same entries
 * into a table for export. Type, amount, note and delete button are drawn by small functions that
 * the table columns and the cards share, so both layouts say the same. One delete action serves
 * all rows and refreshes the pay queries. The export is a plain function without hooks, which
 * takes its money formatter as an argument and can be called outside rendering.
 */
import type { UseQueryResult } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  deleteLedgerEntry,
  type EmployeeLedgerEntry,
  ledgerTypeLabel,
  shownLedgerType,
} from '#src/domain/workforce/employee-ledger.ts'
import { monthLabel } from '#src/domain/workforce/hr-period.ts'
import { payQueries } from '#src/domain/workforce/pay.ts'
import { IconButton } from '#src/ui/button.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge, type BadgeProps } from '#src/ui/notice.tsx'
import { RowCard } from '#src/ui/row-card.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { type Tone, toneInk } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'

/**
 * The tones must be valid for the badge and for the ink of the amount alike, hence the
 * intersection of both types. Keys are plain strings, so a type that isn't listed is allowed and
 * falls back to `neutral` in `toneOf`.
 */
const tones: Readonly<Record<string, BadgeProps['tone'] & Tone>> = {
  salary: 'success',
  bonus: 'success',
  deduction: 'danger',
  advance: 'warning',
}
const toneOf = ({ type }: EmployeeLedgerEntry) => tones[type] ?? 'neutral'

/** A salary names its month, which the screen's own language knows; all other notes are as they were written. */
const noteOf = ({ type, period, note }: EmployeeLedgerEntry) =>
  type === 'salary' && period ? (
    <span>{`راتب ${monthLabel(period)}`}</span>
  ) : (
    note && <Name written>{note}</Name>
  )

/** What deleting a movement takes back beside it. */
const booked: Readonly<Record<string, string>> = {
  advance: 'يُرحَّل قيد عكسي يعيد المبلغ إلى الصندوق/البنك.',
  salary: 'يُحذف مصروفه، ويُرحَّل قيد عكسي يعيد المبلغ إلى الصندوق/البنك.',
}

/** Every movement on the pay of the months that the period touches. */
export function PayMovements({ query }: { query: UseQueryResult<EmployeeLedgerEntry[]> }) {
  const api = useApi()
  const money = useMoney()
  // Shared by all rows, so while one deletion is running every bin is disabled.
  const remove = useAction({
    call: ({ id }: EmployeeLedgerEntry) => deleteLedgerEntry(api, id),
    // The second line of the question depends on the type. An advance or a salary adds what is
    // booked back; a bonus or a deduction has no entry in `booked`, and the filter drops the gap,
    // so no empty line is left at the end.
    confirm: ({ type, amount, display_name }) => ({
      title: 'حذف الحركة',
      body: [
        `حذف «${shownLedgerType(type)}» بمبلغ ${money.format(amount)} للموظف ${display_name ?? '؟'}؟`,
        booked[type],
      ]
        .filter(Boolean)
        .join('\n'),
      confirmLabel: 'حذف',
      danger: true,
    }),
    failure: 'تعذّر الحذف',
    refresh: payQueries,
  })

  // The second badge marks a movement that has a `shift_id`, naming it a shift shortage. The
  // export writes the same in brackets after the type.
  const kind = (entry: EmployeeLedgerEntry) => (
    <span className="inline-flex flex-wrap gap-1">
      <Badge tone={toneOf(entry)}>{shownLedgerType(entry.type)}</Badge>
      {entry.shift_id && <Badge>عجز وردية</Badge>}
    </span>
  )
  const amount = (entry: EmployeeLedgerEntry) => (
    <span className={`num font-bold ${toneInk[toneOf(entry) ?? 'neutral']}`}>
      {money.format(entry.amount)}
    </span>
  )
  const bin = (entry: EmployeeLedgerEntry) => (
    <IconButton
      icon="trash"
      tone="danger"
      title="حذف الحركة"
      disabled={remove.busy}
      onClick={() => void remove.run(entry)}
    />
  )
  // For the table layout; the cards below are put together from the same functions. A change to
  // what a movement shows belongs in those functions, or the two layouts drift apart.
  const columns: DataTableColumn<EmployeeLedgerEntry>[] = [
    { key: 'date', header: 'التاريخ', ltr: true, cell: (entry) => formatDate(entry.created_at) },
    { key: 'name', header: 'الموظف', cell: ({ display_name }) => <Name>{display_name ?? '؟'}</Name> },
    { key: 'type', header: 'النوع', cell: kind },
    { key: 'month', header: 'راتب شهر', cell: ({ period }) => period && monthLabel(period) },
    { key: 'note', header: 'البيان', minWidth: 160, cell: noteOf },
    { key: 'amount', header: 'المبلغ', align: 'figure', cell: amount },
    { key: 'delete', align: 'end', width: 48, cell: bin },
  ]

  // A month without movements needs no list that says so.
  if (query.data?.length === 0) return null
  // The early return above stands after all hooks, since React needs the same hooks on each
  // render. It applies to an empty answer only: while data is undefined the list is still drawn
  // and can show the state of the query.
  return (
    <div className="flex flex-col gap-2">
      <SectionTitle>حركات الفترة</SectionTitle>
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        columns={columns}
        card={(entry) => (
          <RowCard
            title={<Name>{entry.display_name ?? '؟'}</Name>}
            notes={
              <>
                {kind(entry)}
                <span className="num">{formatDate(entry.created_at)}</span>
                {noteOf(entry)}
              </>
            }
            end={amount(entry)}
            actions={bin(entry)}
          />
        )}
      />
    </div>
  )
}

/**
 * Takes type labels from `ledgerTypeLabel` and notes as they are stored, whereas the screen uses
 * `shownLedgerType` and rewrites a salary's note from its month. A missing note becomes `-`.
 */
export function movementsTable(
  entries: readonly EmployeeLedgerEntry[],
  subtitle: string,
  money: MoneyFormatter,
): ExportTable {
  // Deductions count against the sum and every other type adds to it. A salary of 3000, a bonus of
  // 200 and a deduction of 50 give 3000 + 200 - 50 = 3150. The rows themselves show a deduction's
  // amount without turning its sign. No entries give 0.
  const net = entries.reduce((sum, { type, amount }) => sum + (type === 'deduction' ? -amount : amount), 0)
  // Headings, rows and footer have five cells each, matched by position. The net stands fourth to
  // fall under the amounts, so a new column has to be added in all three.
  return {
    title: 'حركات الرواتب والمستحقات',
    fileBaseName: 'employee_ledger',
    subtitle,
    columns: ['التاريخ', 'الموظف', 'النوع', 'المبلغ', 'البيان'],
    rows: entries.map((entry) => [
      formatDate(entry.created_at),
      entry.display_name ?? '؟',
      entry.shift_id ? `${ledgerTypeLabel(entry.type)} (عجز وردية)` : ledgerTypeLabel(entry.type),
      money.format(entry.amount),
      entry.note ?? '-',
    ]),
    footerTotals: ['', '', 'الصافي', money.format(net), ''],
  }
}
