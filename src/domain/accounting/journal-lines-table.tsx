/*
 * Lays out the lines of a journal entry as a table with debit and credit totals, and exports the
 * pieces that other accounting tables can share: the account cell, the amount column and the total
 * cell. Names of cost centres and parties are looked up from the ids in the lines. The optional
 * columns are worked out once and used for both body and footer, which keeps the two aligned.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { DataTable, type DataTableColumn } from '#src/ui/data-table.tsx'
import { Name } from '#src/ui/name.tsx'
import type { JournalLine } from './journal.ts'
import { useCostCenters, usePartyNames } from './use-accounts.ts'

/** An account as ledgers and entries write it. */
export const AccountName = ({ code, name }: { code: string; name: string }) => (
  <span className="flex min-w-0 items-baseline gap-2">
    <span className="num shrink-0 font-mono text-secondary text-xs">{code}</span>
    <Name shipped>{name}</Name>
  </span>
)

/** A column of debits or credits; the side without an amount stays empty. */
export const amountColumn = <Row extends Record<'debit' | 'credit', number>>(
  side: 'debit' | 'credit',
  money: MoneyFormatter,
): DataTableColumn<Row> => ({
  key: side,
  header: side === 'debit' ? 'مدين' : 'دائن',
  align: 'figure',
  // A zero or negative amount yields false, which React renders as nothing.
  cell: (row) => row[side] > 0 && <span className="num">{money.number(row[side])}</span>,
})

/** The lines of one entry with their sums. */
export function JournalLinesTable({ lines }: { lines: readonly JournalLine[] }) {
  const money = useMoney()
  const centers = useCostCenters().data
  // Lines without a party pass their empty id along too.
  const parties = usePartyNames(lines.map((line) => line.party_id)).data
  // Adds the raw figures and formats once at the end, so rounding for display cannot build up from
  // line to line.
  const sum = (key: 'debit' | 'credit') => money.number(lines.reduce((total, line) => total + line[key], 0))
  // Builds an optional column. The dash stands for a null, undefined or empty name.
  const nameColumn = (
    key: string,
    header: string,
    name: (line: JournalLine) => string | null | undefined,
  ) => ({
    key,
    header,
    hideOnMobile: true,
    cell: (line: JournalLine) => <Name>{name(line) || '—'}</Name>,
  })
  // Few entries name a cost centre or somebody: for the others the columns would be empty.
  const details = [
    lines.some((line) => line.cost_center_id) &&
      nameColumn('center', 'مركز التكلفة', ({ cost_center_id: id }) => {
        // While the centres load, or when the id matches none, the cell shows the dash. The party
        // column differs: it shows an ellipsis until its names have arrived.
        const center = id && centers?.find((one) => one.id === id)
        return center && `${center.code} ${center.name}`
      }),
    lines.some((line) => line.party_id) &&
      nameColumn('party', 'الطرف', ({ party_id: id }) => id && (parties ? parties[id] : '…')),
  ].filter((column) => column !== false)
  // The footer must have one cell for each column in the same order: account, details, debit,
  // credit. Its detail cells are hidden on small screens just as hideOnMobile hides their columns;
  // changing one without the other would shift the sums.
  return (
    <DataTable
      dense
      rows={lines}
      rowKey={({ id }) => id}
      columns={[
        {
          key: 'account',
          header: 'الحساب',
          // A note on the line goes under the account and takes no column of its own.
          cell: (line) => (
            <>
              <AccountName code={line.account_code} name={line.account_name} />
              {line.notes && <Name className="block text-hint text-xs">{line.notes}</Name>}
            </>
          ),
        },
        ...details,
        amountColumn('debit', money),
        amountColumn('credit', money),
      ]}
      footer={
        <tr>
          <TotalCell>الإجمالي</TotalCell>
          {details.map(({ key }) => (
            <td key={key} className="th bg-accent-light max-md:hidden" />
          ))}
          <TotalCell figure>{sum('debit')}</TotalCell>
          <TotalCell figure>{sum('credit')}</TotalCell>
        </tr>
      }
    />
  )
}

/** A cell of the sums under a table; it stays in view while the rows scroll. */
export const TotalCell = ({
  figure = false,
  span,
  children,
}: {
  figure?: boolean
  /**
   * How many columns the cell covers; without it the cell covers one.
   */
  span?: number
  children?: ReactNode
}) => (
  <td
    colSpan={span}
    className={`th sticky bottom-0 bg-accent-light text-primary-ink ${figure ? 'text-right' : ''}`}
  >
    {figure ? <span className="num">{children}</span> : children}
  </td>
)
