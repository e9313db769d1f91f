/*
 * Wraps report and dashboard requests in React Query hooks. Each hook takes the client from
 * `useApi` and puts what varies its answer into the key, so a changed range or day is fetched and
 * cached as its own entry. The dashboard summary and hourly sales also refetch each minute and
 * show the previous answer while a new key loads.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { dashboardApi } from './dashboard.ts'
import { reportsApi } from './reports.ts'

export function useReportOverview(range: DateRange) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_overview', range),
    queryFn: () => reportsApi.overview(api, range),
  })
}

export function useReportTax(range: DateRange, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_tax', range),
    queryFn: () => reportsApi.taxSummary(api, range),
    enabled,
  })
}

/**
 * The code in the key repeats the account that `reportsApi.customerAging` sends; change the two
 * together, or cached rows would stand under the wrong account.
 */
export function useCustomerAging(asOf: string, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_aging', { asOf, code: '1103' }),
    queryFn: () => reportsApi.customerAging(api, asOf),
    enabled,
  })
}

/** A dashboard that stays open through the day keeps itself fresh. */
const renewed = { refetchInterval: 60_000, placeholderData: keepPreviousData }

export function useDashboardSummary(range: DateRange) {
  const api = useApi()
  const period = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.rpc('dashboard_summary', period),
    queryFn: () => dashboardApi.summary(api, period),
    ...renewed,
  })
}

/**
 * p_group in the key sets these rows apart from other report_sales answers for the same period.
 */
export function useHourlySales(range: DateRange) {
  const api = useApi()
  const period = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.rpc('report_sales', { ...period, p_group: 'hour' }),
    queryFn: () => dashboardApi.hourly(api, period),
    ...renewed,
  })
}

export function useDueAging() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_aging_buckets', { p_basis: 'due' }),
    queryFn: () => dashboardApi.agingBuckets(api),
    staleTime: 60_000,
  })
}

/**
 * An answer counts as fresh for five minutes, and each value of `days` has its own entry.
 */
export function useInactiveCustomers(days = 60) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('customers_inactive', { p_days: days }),
    queryFn: () => dashboardApi.inactiveCustomers(api, days),
    staleTime: 300_000,
  })
}
