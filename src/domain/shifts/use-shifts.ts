import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { noticeClosedShift } from './closed-elsewhere.ts'
import { closeShift, openShift, type ShiftClosing } from './shift-actions.ts'
import type { ListedShift } from './shift-list.ts'
import { shiftsApi } from './shifts.ts'

export const shiftsQueryKey = 'shifts'

/** Reports that shifts feed. */
const shiftReports = [
  'staff_week_roster',
  'staff_compliance_report',
  'my_today_attendance',
  'hr_attendance',
  'hr_ledger',
  'hr_dashboard_stats',
  'hr_comprehensive_audit',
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

export function useInvalidateShifts(): () => Promise<void> {
  const queries = useQueryClient()
  return useCallback(async () => {
    const keys = [[shiftsQueryKey], ...shiftReports.map((name) => ['rpc', name])]
    await Promise.all(keys.map((queryKey) => queries.invalidateQueries({ queryKey })))
  }, [queries])
}

export function useOpenShift() {
  const api = useApi()
  const invalidate = useInvalidateShifts()
  return useMutation({
    mutationFn: (opening: number) => openShift(api, opening),
    onSettled: () => void invalidate(),
  })
}

export function useCloseShift() {
  const api = useApi()
  const invalidate = useInvalidateShifts()
  return useMutation({
    mutationFn: (closing: ShiftClosing) => closeShift(api, closing),
    onSettled: () => void invalidate(),
  })
}
