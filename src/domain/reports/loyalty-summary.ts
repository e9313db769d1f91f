/*
 * Reads the loyalty points earned, redeemed and adjusted in a date range through one server
 * procedure, and hands them to a screen as a query that repeats every minute while it is enabled.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

/**
 * These figures have no defaults: a missing number fails the check instead of showing as 0.
 * `top_customer` may be null, but it must be there.
 */
const loyaltySummary = z.object({
  earned: z.number(),
  redeemed: z.number(),
  /** Corrections by hand and expired points, with their sign. */
  adjusted: z.number(),
  count: z.number(),
  /** Who earned most. */
  top_customer: z.object({ customer_id: z.string(), name: z.string(), points: z.number() }).nullable(),
})
export type LoyaltySummary = z.output<typeof loyaltySummary>

const readSummary = rpcObject('loyalty_summary', loyaltySummary)

/** The points of a period. */
export function useLoyaltySummary(range: DateRange, enabled = true) {
  const api = useApi()
  // The same parameters go into the key and the request, so each period has its own cached answer.
  const period = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.list('loyalty_point_entries', { dashboard: true, ...period }),
    queryFn: () => readSummary(api, period),
    refetchInterval: 60_000,
    enabled,
  })
}
