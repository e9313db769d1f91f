import { type QueryKey, useQuery } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type DateRange, dateFilterBounds, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { noticeClosedShift } from './closed-elsewhere.ts'
import type { Shift } from './shift.ts'
import type { ListedShift } from './shift-list.ts'
import { shiftsApi } from './shifts.ts'

export const shiftsQueryKey = 'shifts'
/** Not under the name above: what that holds stays on the device, and is read again each minute. */
const olderShiftsKey = 'older_shifts'

/** The shifts and what they feed: for the `refresh` of an action that changes them. */
export const shiftReports: readonly QueryKey[] = [
  [shiftsQueryKey],
  [olderShiftsKey],
  ...[
    'staff_week_roster',
    'staff_compliance_report',
    'my_today_attendance',
    'hr_attendance',
    'hr_ledger',
    'hr_dashboard_stats',
    'hr_comprehensive_audit',
  ].map((name) => ['rpc', name]),
]

const newestShifts = 200

export function useShifts(limit = newestShifts) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list(shiftsQueryKey, { limit }),
    queryFn: async () => {
      const shifts = await shiftsApi.list(api, limit)
      noticeClosedShift(shifts)
      return shifts
    },
    networkMode: 'always',
    refetchInterval: 60_000,
  })
}

/** Every shift of a period: the newest as `useShifts` keeps them, and once those before them have been read, these too. */
export function useShiftsOf(range: DateRange) {
  const api = useApi()
  const newest = useShifts()
  const hasAll = newest.data !== undefined && reachesBack(newest.data, range)
  const older = useQuery({
    queryKey: queryKeys.list(olderShiftsKey, dateRangeParams(range)),
    queryFn: () => shiftsApi.ofPeriod(api, range),
    enabled: newest.data !== undefined && !hasAll,
    networkMode: 'always',
    refetchOnReconnect: true,
  })
  const shifts = useMemo(
    () => newest.data && withOlder(newest.data, hasAll ? [] : older.data),
    [newest.data, hasAll, older.data],
  )
  return {
    newest,
    /** Null where the newest are all there are. */
    older: hasAll ? null : older,
    shifts,
    isComplete: hasAll || older.data !== undefined,
    /** For an export, which waits for them. */
    async readAll(): Promise<ListedShift[]> {
      if (hasAll || older.data) return shifts ?? []
      const { data } = await older.refetch({ cancelRefetch: false, throwOnError: true })
      return withOlder(newest.data ?? [], data)
    },
  }
}

/** Whether nothing of the period lies before the newest shifts. */
function reachesBack(newest: readonly Shift[], range: DateRange): boolean {
  if (newest.length < newestShifts) return true
  const { from } = dateFilterBounds(range)
  const oldest = newest.at(-1)
  return from !== null && oldest !== undefined && Date.parse(oldest.opened_at) < Date.parse(from)
}

function withOlder(newest: readonly ListedShift[], older: readonly Shift[] = []): ListedShift[] {
  const known = new Set(newest.map(({ id }) => id))
  return [...newest, ...older.filter(({ id }) => !known.has(id))]
}
