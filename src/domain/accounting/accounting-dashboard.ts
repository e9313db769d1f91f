import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { type JournalEntry, journalEntriesApi } from './journal.ts'
import { accountingReportsApi, incomeStatementTotals, trialBalanceCheck } from './statements.ts'

export interface AccountingDashboardData {
  /** By account, each with all below it; above zero on the account's own side. */
  balances: Readonly<Record<string, number>>
  balanced: boolean
  income: ReturnType<typeof incomeStatementTotals>
  /** The newest entries of the whole ledger, whatever the period, and how many it has. */
  recent: JournalEntry[]
  count: number
}

/** All of it or nothing: half of the figures would look like the whole truth. */
export async function readAccountingDashboard(
  api: ApiClient,
  range: DateRange,
): Promise<AccountingDashboardData> {
  const { p_from: from, p_to: to } = dateRangeParams(range)
  const [rolledUp, flat, income, journal] = await Promise.all([
    accountingReportsApi.trialBalance(api, { from, to, rollUp: true }),
    accountingReportsApi.trialBalance(api, { from, to }),
    accountingReportsApi.incomeStatement(api, { from, to }),
    journalEntriesApi.list(api, { limit: 8 }),
  ])
  return {
    balances: Object.fromEntries(rolledUp.map(({ code, balance }) => [code, balance])),
    balanced: trialBalanceCheck(flat).balanced,
    income: incomeStatementTotals(income),
    recent: journal.rows,
    count: journal.total,
  }
}
