/*
 * Shows the ledger lines of one cash or bank account for the chosen range, with summary figures
 * above the list. A single hook supplies the list state, the query, the ledger and the export, so
 * the figures and the lines describe the same account and period. The props type is shared with
 * the cash book view, which lets the page pass the same three values to both.
 */
import type { ReactNode } from 'react'
import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { LedgerFigures, LedgerList, useLedgerOf } from '#src/domain/accounting/account-ledger.tsx'
import type { CashBankAccount } from '#src/domain/accounting/cash-bank.ts'
import { ExportButton } from '#src/ui/export-button.tsx'

export interface AccountViewProps {
  account: CashBankAccount
  range: DateRange
  /** The switch between the views, with something at its end. */
  bar: (end: ReactNode) => ReactNode
}

/** The account's lines in the ledger. */
export function CashStatementView({ account, range, bar }: AccountViewProps) {
  // The list may hold only part of the lines, so the export goes through whole, which adds the
  // rows to the titles in named. It stays disabled while the ledger is missing or its total count
  // is 0.
  const { list, query, ledger, from, whole } = useLedgerOf(account, range)
  const named = {
    title: `كشف حساب ${account.name}`,
    fileBaseName: `cash_statement_${account.code}`,
    subtitle: `الفترة: ${dateRangeLabel(range)}`,
  }
  return (
    <>
      {bar(<ExportButton disabled={!ledger?.total_count} payload={() => whole(named)} />)}
      <LedgerFigures ledger={ledger} from={from} />
      <LedgerList list={list} query={query} ledger={ledger} empty="لا توجد حركة في هذه الفترة" />
    </>
  )
}
