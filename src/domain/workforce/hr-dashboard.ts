import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const dashboardStats = z.object({
  /** The month, as `YYYY-MM`, that the figures of pay are of. */
  period: z.string(),
  sales: z
    .array(
      z.object({
        user_id: z.string(),
        cnt: numberOrZero,
        total: numberOrZero,
        last_at: z.string().nullish(),
      }),
    )
    .default([]),
  attendance_days: numberOrZero,
  /** At work now. */
  present: numberOrZero,
  shortage_shifts_count: numberOrZero,
  shortage_total: numberOrZero,
  shortage_unsettled_total: numberOrZero,
  /** What was paid out and granted, by kind. This and what is owed only for those who may open payroll. */
  ledger: z.record(z.string(), z.number()).optional(),
  net_due: z.number().optional(),
  net_remaining: z.number().optional(),
})
export type HrDashboardStats = z.output<typeof dashboardStats>

const readStats = rpcObject('hr_dashboard_stats', dashboardStats)

/** The staff's sales, attendance, shortages and pay of a period. */
export function useHrDashboard(range: DateRange) {
  const api = useApi()
  const params = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.rpc('hr_dashboard_stats', params),
    queryFn: () => readStats(api, params),
  })
}
