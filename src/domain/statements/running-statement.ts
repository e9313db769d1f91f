/*
 * Turns a party's debit and credit lines into a statement with a balance after each line, and that
 * statement into a table for export. `runningStatement` does all the arithmetic; `statementTable`
 * only formats its result, so the totals in the footer are the sums the rows were built from.
 */
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { round4 } from '#src/core/rounding.ts'
import type { ExportTable } from '#src/ui/csv.ts'

/**
 * A debit raises what is owed and a credit lowers it.
 */
export interface StatementLine {
  entry_date?: string | null | undefined
  description: string | null
  debit: number
  credit: number
}

export interface RunningStatement {
  /** Each line with what was owed after it. */
  rows: (StatementLine & { id: string; balance: number })[]
  /**
   * Totals over all lines; `balance` equals that of the last row, and all three are 0 without
   * lines.
   */
  debit: number
  credit: number
  balance: number
}

/** The lines in their order, from an account that began empty. */
export function runningStatement(lines: readonly StatementLine[]): RunningStatement {
  // Carried from line to line by the callback below, so the order of the input decides each row's
  // balance.
  const sums = { debit: 0, credit: 0, balance: 0 }
  const rows = lines.map((line, index) => {
    // Rounding at every step keeps binary fractions from piling up: 0.1 and then 0.2 give 0.3, not
    // 0.30000000000000004.
    sums.debit = round4(sums.debit + line.debit)
    sums.credit = round4(sums.credit + line.credit)
    sums.balance = round4(sums.balance + line.debit - line.credit)
    // The position serves as id, as two lines may be identical; it holds only within this
    // statement.
    return { ...line, id: String(index), balance: sums.balance }
  })
  return { rows, ...sums }
}

/**
 * Used for the line amounts; balances and totals show a zero as money.
 */
export const amountOrDash = (amount: number, money: MoneyFormatter): string =>
  amount === 0 ? '-' : money.format(amount)

export interface StatementPaper {
  fileBaseName: string
  /** What the two columns of amounts are called. */
  debit: string
  credit: string
}

export const statementTable = (
  partyName: string,
  { rows, debit, credit, balance }: RunningStatement,
  paper: StatementPaper,
  money: MoneyFormatter,
): ExportTable => ({
  title: `كشف حساب: ${partyName}`,
  fileBaseName: paper.fileBaseName,
  columns: ['التاريخ', 'البيان', paper.debit, paper.credit, 'الرصيد'],
  rows: rows.map((row) => [
    formatDate(row.entry_date),
    row.description ?? '',
    amountOrDash(row.debit, money),
    amountOrDash(row.credit, money),
    money.format(row.balance),
  ]),
  footerTotals: ['', 'الإجمالي', money.format(debit), money.format(credit), money.format(balance)],
})
