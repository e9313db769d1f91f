import { type QueryKey, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const text = z.string().nullish()
const flag = z.boolean().default(false)

const todayAttendance = z.object({
  id: text,
  user_id: text,
  date: text,
  check_in: text,
  check_out: text,
  source: text,
  note: text,
  /** At work now. */
  is_checked_in: flag,
  has_checked_out: flag,
  worked_minutes: numberOrZero,
  timezone: text,
  server_now: text,
  has_schedule: flag,
  is_working_today: flag,
  shift_label: text,
  scheduled_start: text,
  scheduled_end: text,
  /** How late somebody may come without being late. */
  grace_minutes: z.number().default(15),
  compliance_status: text,
  late_minutes: numberOrZero,
})
export type TodayAttendance = z.output<typeof todayAttendance>

const readToday = rpcObject(
  'my_today_attendance',
  z.preprocess((reply) => reply ?? {}, todayAttendance),
)

/** Whether and since when the signed-in user is at work today. */
export function useMyTodayAttendance(enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: ['rpc', 'my_today_attendance'],
    queryFn: () => readToday(api),
    enabled,
    refetchInterval: 60_000,
  })
}

/** Whatever shows who was at work, and when: for the `refresh` of an action that changes it. */
export const attendanceReports: readonly QueryKey[] = [
  ...[
    'my_today_attendance',
    'hr_attendance',
    'hr_ledger',
    'hr_dashboard_stats',
    'hr_comprehensive_audit',
    'staff_week_roster',
    'staff_compliance_report',
    'report_employee_performance',
    'employee_profile',
    'hr_sales_perf',
  ].map((name) => ['rpc', name]),
  ['expenses'],
  ['shifts'],
]

/** Begins the working day of a member of staff, or a second period of it; without an id, the signed-in user's own. */
export const checkIn = (api: ApiClient, userId?: string | null): Promise<unknown> =>
  api.rpc('attendance_check_in', userId ? { p_user_id: userId } : {})

/** Ends the working day of a member of staff; without an id, the signed-in user's own. */
export const checkOut = (api: ApiClient, userId?: string | null): Promise<unknown> =>
  api.rpc('attendance_check_out', userId ? { p_user_id: userId } : {})
