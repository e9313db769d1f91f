import { type QueryKey, useQuery, useQueryClient } from '@tanstack/react-query'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { noticeClosedShift } from './closed-elsewhere.ts'
import type { ListedShift } from './shift-list.ts'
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
  const queries = useQueryClient()
  const queryKey = queryKeys.list(shiftsQueryKey, { limit })
  return useQuery({
    queryKey,
    queryFn: async () => {
      const shifts = await shiftsApi.list(api, limit, 0, queries.getQueryData<ListedShift[]>(queryKey))
      noticeClosedShift(shifts)
      return shifts
    },
    networkMode: 'always',
    refetchInterval: 60_000,
  })
}
