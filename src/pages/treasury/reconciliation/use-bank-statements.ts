import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { journalQueries } from '#src/domain/accounting/use-journal.ts'
import {
  type BankStatement,
  type BankStatementLine,
  bankReconciliationService as bank,
} from './bank-statements.ts'

/** What is read again after any change of a statement. */
export const bankQueries = [[bank.statements], [bank.lines], ...journalQueries]

export function useBankStatements(accountCode: string | undefined) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list(bank.statements, accountCode),
    queryFn: () => bank.listStatements(api, accountCode ?? ''),
    enabled: accountCode !== undefined,
  })
}

/** How many lines each statement has. */
export function useStatementCounts(ids: readonly string[]) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list(bank.lines, { counts: ids }),
    queryFn: async () => Object.fromEntries(await bank.lineCounts(api, ids)),
    enabled: ids.length > 0,
    placeholderData: keepPreviousData,
  })
}

export function useBookBalanceBefore(accountCode: string, from: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('account_balance_as_of', { accountCode, from }),
    queryFn: () => bank.bookBalanceBefore(api, accountCode, from),
    enabled: from !== '',
  })
}

export function useStatementLines(statementId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list(bank.lines, statementId),
    queryFn: () => bank.statementLines(api, statementId),
  })
}

/** An old account holds a line for every sale that was paid by card. */
export const ledgerPageSize = 200

/**
 * A page of what no statement has confirmed up to the end of this one. For a line of the statement only what may be its
 * pair, also when it was booked later.
 */
export function useUnreconciledLedger(
  { account_code: code, to_date: end }: BankStatement,
  line: BankStatementLine | null,
  page: number,
) {
  const api = useApi()
  const today = todayIso()
  const to = line && today > end ? today : end
  const like = line && { amount: line.amount, date: line.line_date }
  return useQuery({
    queryKey: queryKeys.rpc('bank_unreconciled_lines', { code, to, like, page }),
    queryFn: () =>
      bank.unreconciledLedger(api, code, to, { like, limit: ledgerPageSize, offset: page * ledgerPageSize }),
    placeholderData: keepPreviousData,
  })
}

export function useReconciliationSummary(statementId: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('bank_reconciliation_summary', statementId),
    queryFn: () => bank.summary(api, statementId),
  })
}
