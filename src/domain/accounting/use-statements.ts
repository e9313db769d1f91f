/*
 * Reads the accounting statements and ledger reports through the query cache. Each hook puts what
 * its answer depends on into the key, so another period or party gets a cache entry of its own.
 * Where a hook has an `enabled` condition, the query does not run by itself until it holds.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type AgingQuery,
  accountingReportsApi,
  ledgerReportsService,
  type PartyStatementQuery,
  type ReportPeriod,
  type VatDetailQuery,
} from './statements.ts'

export function useTrialBalance(args: ReportPeriod & { rollUp?: boolean } = {}, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('trial_balance', args),
    queryFn: () => accountingReportsApi.trialBalance(api, args),
    enabled,
  })
}

export function useIncomeStatement(period: ReportPeriod, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('income_statement', period),
    queryFn: () => accountingReportsApi.incomeStatement(api, period),
    enabled,
  })
}

/**
 * A null `asOf` is passed on as it is and is part of the key, so that sheet is cached apart from
 * the one of a given day.
 */
export function useBalanceSheet(asOf: string | null, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('balance_sheet', asOf),
    queryFn: () => accountingReportsApi.balanceSheet(api, asOf),
    enabled,
  })
}

/** A page of one account's movements; nothing is read without an account. */
export function useAccountLedger(
  code: string | null,
  { page, pageSize, ...period }: ReportPeriod & { page: number; pageSize: number },
) {
  const api = useApi()
  // `page` counts from zero: page 2 of 50 rows starts at offset 100. `code` must stay a field of
  // this object, because `placeholderData` reads it back from the key of the previous query.
  const asked = { code, ...period, page, pageSize }
  // Turning a page or changing the period keeps the earlier rows until the new ones arrive;
  // another account starts without any.
  return useQuery({
    queryKey: queryKeys.rpc('general_ledger_by_code', asked),
    // The empty code only satisfies the type: `enabled` keeps the query from running by itself
    // without one.
    queryFn: () =>
      accountingReportsApi.ledger(api, code ?? '', { ...period, limit: pageSize, offset: page * pageSize }),
    enabled: Boolean(code),
    // The balance of one account must not stand under the name of another.
    placeholderData: (before, query) =>
      (query?.queryKey[2] as typeof asked | undefined)?.code === code ? before : undefined,
  })
}

export function useAgedBalances(args: AgingQuery) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_aging_buckets', args),
    queryFn: () => ledgerReportsService.agedBalance(api, args),
  })
}

/**
 * Nothing is read while `partyId` is empty.
 */
export function usePartyStatement(args: PartyStatementQuery) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('party_statement', args),
    queryFn: () => ledgerReportsService.partyStatement(api, args),
    enabled: args.partyId !== '',
  })
}

export function useVatReport(period: ReportPeriod) {
  const api = useApi()
  return useQuery({
    // The reports page keeps its own summary of the same procedure.
    queryKey: queryKeys.rpc('report_tax_ledger', period),
    queryFn: () => ledgerReportsService.vatReport(api, period),
  })
}

export function useVatDetail(args: VatDetailQuery, enabled = true) {
  const api = useApi()
  // Here the earlier rows stay on any change of `args`, also for another period;
  // `isPlaceholderData` tells them from the answer.
  return useQuery({
    queryKey: queryKeys.rpc('report_vat_detail', args),
    queryFn: () => ledgerReportsService.vatDetail(api, args),
    placeholderData: keepPreviousData,
    enabled,
  })
}

export function useCashFlow(period: ReportPeriod) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('cash_flow_statement', period),
    queryFn: () => ledgerReportsService.cashFlow(api, period),
  })
}
