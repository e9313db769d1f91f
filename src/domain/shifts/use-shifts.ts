import { type QueryKey, useQuery } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { noticeClosedShift } from './closed-elsewhere.ts'
import { shiftsApi } from './shifts.ts'

export const shiftsQueryKey = 'shifts'

/** The shifts and what they feed: for the `refresh` of an action that changes them. */
export const shiftReports: readonly QueryKey[] = [
  [shiftsQueryKey],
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

export function useShifts(limit = 200) {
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
