import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { Card } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { Name } from '#src/ui/name.tsx'
import type { BreakdownRow } from './statements.ts'

/** One line of a financial statement: the same list is drawn on the screen, printed and exported. */
export interface StatementLine {
  label: string
  /** A heading has none. */
  amount?: number
  /**
   * `part` belongs to the line above it, `less` is taken off, `sum` adds up what stands above it, and `result` is what
   * the statement comes to.
   */
  kind?: 'part' | 'less' | 'sum' | 'result' | 'heading'
  /** Of the account that the line is about; its label is then the account's name. */
  code?: string
}

/** The accounts behind a line. */
export const partLines = (rows: readonly BreakdownRow[]): StatementLine[] =>
  rows.map((row) => ({ ...row, kind: 'part' }))

/** `− 1,200.00 ⃁`: a sign that nobody overlooks in a column of figures. */
export const signedMoneyText = (amount: number, money: MoneyFormatter): string =>
  money.round(amount) < 0 ? `\u2212 ${money.format(-amount)}` : money.format(Math.abs(amount))

/** A statement, or one part of it, in a card of its own. */
export function StatementCard({
  title,
  lines,
  empty = 'لا توجد أرصدة',
}: {
  title?: ReactNode
  lines: readonly StatementLine[]
  empty?: ReactNode
}) {
  const money = useMoney()
  const isEmpty = title !== undefined && lines.every(({ kind }) => kind === 'sum' || kind === 'heading')
  return (
    <Card className="w-full min-w-0 max-w-3xl break-inside-avoid overflow-hidden">
      {title && (
        <h2 className="border-border border-b px-4 py-2.5 font-bold text-base text-primary-ink">{title}</h2>
      )}
      {isEmpty && <p className="px-4 py-5 text-center text-hint text-sm">{empty}</p>}
      <dl className="py-1.5">
        {lines.map((line, place) => (
          <Line key={keyAt(place)} line={line} money={money} />
        ))}
      </dl>
    </Card>
  )
}

/** Two accounts may have one name: a line has no other identity than its place. */
const keyAt = (place: number) => String(place)

function Line({
  line: { label, amount, kind, code },
  money,
}: {
  line: StatementLine
  money: MoneyFormatter
}) {
  const isNegative = amount !== undefined && money.round(amount) < 0
  return (
    <div
      className={classNames(
        'flex min-w-0 items-baseline justify-between gap-4 px-4 py-1.5 text-sm',
        kind === 'part' && 'ps-8 text-secondary',
        kind === 'heading' && 'pt-3 font-bold text-secondary text-xs',
        kind === 'sum' && 'mt-1 border-border border-t font-bold first:mt-0 first:border-t-0',
        kind === 'result' && 'mt-1.5 -mb-1.5 py-3 font-extrabold text-base',
        kind === 'result' && (isNegative ? 'bg-danger-light' : 'bg-success-light'),
      )}
    >
      <dt className="min-w-0">{code ? <Name shipped>{label}</Name> : label}</dt>
      {amount !== undefined && (
        <dd
          className={classNames(
            'num min-w-30 shrink-0 text-right',
            (isNegative || kind === 'less') && 'text-danger',
          )}
        >
          {signedMoneyText(amount, money)}
        </dd>
      )}
    </div>
  )
}

export interface StatementPaper {
  title: string
  fileBaseName: string
  /** The period, or the day. */
  subtitle: string
}

/** The same lines for `ExportButton`, which prints and saves them. */
export const statementTable = (
  paper: StatementPaper,
  lines: readonly StatementLine[],
  money: MoneyFormatter,
): ExportTable => ({
  ...paper,
  columns: ['البيان', 'المبلغ'],
  rows: lines.map(({ label, amount, kind }) => [
    kind === 'part' ? `  ${label}` : label,
    amount === undefined ? '' : signedMoneyText(amount, money),
  ]),
  strong: lines.flatMap(({ kind }, place) =>
    kind === 'sum' || kind === 'result' || kind === 'heading' ? place : [],
  ),
})
