import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, textOr } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const text = z.string().nullish()
const flag = z.boolean().default(false)
const rate = z.number().default(100)
const name = z.string().default('—')
const role = z.string().default('cashier')
const timeZone = z.string().default('Asia/Riyadh')

const judgedDay = {
  /** The working day: a night shift ends on the next date. */
  date: z.string(),
  /** 0 is Sunday. */
  day_of_week: numberOrZero,
  /** The roster says something of the day. */
  is_configured: flag,
  /** What it says holds for this date alone. */
  is_override: flag,
  /** A day off otherwise, where the roster says something. */
  is_working: flag,
  start_time: textOr('09:00'),
  end_time: textOr('17:00'),
  grace_minutes: z
    .number()
    .nullish()
    .transform((minutes) => minutes ?? 15),
  /** The day's first arrival and last departure. */
  actual_in: text,
  actual_out: text,
  /** At work now. With an arrival, no departure and not present, somebody forgot to check out. */
  is_present: flag,
  compliance_status: z.string().default('unconfigured'),
  scheduled_minutes: numberOrZero,
  worked_minutes: numberOrZero,
  late_minutes: numberOrZero,
  early_leave_minutes: numberOrZero,
}

const rosterDay = z.object({
  ...judgedDay,
  shift_label: textOr('غير محدد'),
  /** Over, or somebody has come or should have: a new weekly roster leaves the day as it is. */
  has_begun: flag,
  schedule_note: text,
  attendance_note: text,
})
export type RosterDay = z.output<typeof rosterDay>

const rosterDayTotals = z.object({
  /** The date. */
  d: z.string(),
  dow: numberOrZero,
  assigned_count: numberOrZero,
  present_count: numberOrZero,
  late_count: numberOrZero,
  absent_count: numberOrZero,
})
export type RosterDayTotals = z.output<typeof rosterDayTotals>

const rosterEmployee = z.object({
  user_id: z.string(),
  name,
  role,
  scheduled_days_count: numberOrZero,
  scheduled_hours: numberOrZero,
  compliance_rate: rate,
  days: z.array(rosterDay).default([]),
  /** The date that the person is in now, or would be with a new check-in: a night shift goes on after midnight. */
  working_day: text,
  /** What is known of that day. */
  current_day: rosterDay.nullish(),
})
export type RosterEmployee = z.output<typeof rosterEmployee>

const weekRoster = z.object({
  week_start: z.string(),
  week_end: z.string(),
  /** The store's own date. */
  today: z.string(),
  timezone: timeZone,
  can_manage: flag,
  has_any_schedule: flag,
  days: z.array(rosterDayTotals).default([]),
  employees: z.array(rosterEmployee).default([]),
})
export type WeekRoster = z.output<typeof weekRoster>

export const readWeekRoster = rpcObject('staff_week_roster', weekRoster)

/** Who is to work in a week, and who came; null for the current one. */
export function useWeekRoster(weekStart: string | null, enabled = true) {
  const api = useApi()
  return useQuery({
    queryKey: ['rpc', 'staff_week_roster', weekStart ?? 'current'],
    queryFn: () => readWeekRoster(api, { p_week_start: weekStart }),
    enabled,
    refetchInterval: 60_000,
  })
}

const complianceRecord = z.object({
  ...judgedDay,
  user_id: z.string(),
  display_name: name,
  shift_label: textOr('غير مجدول'),
  note: text,
})
export type ComplianceRecord = z.output<typeof complianceRecord>

const complianceEmployee = z.object({
  user_id: z.string(),
  display_name: name,
  role,
  scheduled_days: numberOrZero,
  late_days: numberOrZero,
  late_minutes: numberOrZero,
  absent_days: numberOrZero,
  scheduled_hours: numberOrZero,
  worked_hours: numberOrZero,
  compliance_rate: rate,
})
export type ComplianceEmployee = z.output<typeof complianceEmployee>

const complianceReport = z.object({
  from: z.string(),
  to: z.string(),
  today: z.string(),
  timezone: timeZone,
  summary: z.object({
    total_scheduled_shifts: numberOrZero,
    on_time_count: numberOrZero,
    late_count: numberOrZero,
    late_minutes_total: numberOrZero,
    early_leave_count: numberOrZero,
    early_leave_minutes_total: numberOrZero,
    absent_count: numberOrZero,
    overtime_days_count: numberOrZero,
    overall_compliance_rate: rate,
  }),
  by_employee: z.array(complianceEmployee).default([]),
  records: z.array(complianceRecord).default([]),
})
export type ComplianceReportResult = z.output<typeof complianceReport>

export const readCompliance = rpcObject('staff_compliance_report', complianceReport)

/** How the days of a period went against the rosters: everybody's, or one person's. */
export function useComplianceReport(range: DateRange, userId: string | null) {
  const api = useApi()
  const params = { ...dateRangeParams(range), p_user_id: userId }
  return useQuery({
    queryKey: queryKeys.rpc('staff_compliance_report', params),
    queryFn: () => readCompliance(api, params),
  })
}
