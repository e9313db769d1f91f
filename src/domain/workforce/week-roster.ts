import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const rosterDay = z.object({
  /** The date. */
  d: z.string(),
  /** 0 is Sunday. */
  dow: numberOrZero,
  assigned_count: numberOrZero,
  present_count: numberOrZero,
  late_count: numberOrZero,
  absent_count: numberOrZero,
})
export type RosterDayTotals = z.output<typeof rosterDay>

const weekRoster = z.object({
  /** The store's own date. */
  today: z.string(),
  days: z.array(rosterDay).default([]),
})
export type WeekRoster = z.output<typeof weekRoster>

const readWeekRoster = rpcObject('staff_week_roster', weekRoster)

/** Who is to work in a week; null for the current one. */
export function useWeekRoster(weekStart: string | null, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: ['rpc', 'staff_week_roster', weekStart ?? 'current'],
    queryFn: () => readWeekRoster(api, { p_week_start: weekStart }),
    enabled,
    refetchInterval: 60_000,
  })
}
