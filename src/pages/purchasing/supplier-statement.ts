/*
 * Turns a supplier's statement lines into running balances with totals, and lays the result out as
 * an export table. `runningStatement` has to come first, as `statementTable` takes its result;
 * amounts stay numbers until that second step formats them.
 */
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import type { Supplier, SupplierStatementLine } from '#src/domain/purchasing/suppliers.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { sumOf } from './sums.ts'

export interface RunningStatement {
  rows: (SupplierStatementLine & { id: string; balance: number })[]
  purchases: number
  paid: number
  /** What the store owes at the end. */
  balance: number
}

/** The lines in their order, each with what was owed after it. */
export function runningStatement(lines: readonly SupplierStatementLine[]): RunningStatement {
  // Starts at zero, so anything owed from before has to be among the lines. A debit of 100 and
  // then a credit of 30.5 give 100 and 69.5; rounding at each step keeps float error from piling
  // up.
  let balance = 0
  // The callback carries `balance` from line to line, so the order of `lines` matters. The index
  // serves as id and is unique only within one result.
  const rows = lines.map((line, index) => {
    balance = round4(balance + line.debit - line.credit)
    return { ...line, id: String(index), balance }
  })
  return {
    rows,
    purchases: sumOf(lines, ({ debit }) => debit),
    paid: sumOf(lines, ({ credit }) => credit),
    balance,
  }
}

/**
 * Only an exact zero becomes a dash; a negative amount is still formatted.
 */
export const amountOrDash = (amount: number, money: MoneyFormatter): string =>
  amount === 0 ? '-' : money.format(amount)

/**
 * Cells and footer follow `columns` by position, and the footer's last cell is the closing
 * balance, not a sum of the column.
 */
export const statementTable = (
  { name }: Supplier,
  { rows, purchases, paid, balance }: RunningStatement,
  money: MoneyFormatter,
): ExportTable => ({
  title: `كشف حساب: ${name}`,
  fileBaseName: 'supplier_statement',
  columns: ['التاريخ', 'البيان', 'مشتريات', 'مدفوع', 'الرصيد'],
  rows: rows.map((row) => [
    row.entry_date ? formatDate(row.entry_date) : '—',
    row.description,
    amountOrDash(row.debit, money),
    amountOrDash(row.credit, money),
    money.format(row.balance),
  ]),
  footerTotals: ['', 'الإجمالي', money.format(purchases), money.format(paid), money.format(balance)],
})
