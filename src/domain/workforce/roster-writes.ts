import { z } from 'zod'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { rpcObject } from '#src/core/rpc.ts'

/** What somebody does on a day: a shift, or a day off. */
export interface PlannedShift {
  isWorking: boolean
  label: string
  /** `HH:MM` by the store's clocks; an end before the start is on the next day. */
  start: string
  end: string
  graceMinutes: number
  note?: string | null
}

export interface ShiftPreset {
  id: string
  label: string
  start: string
  end: string
  grace: number
}

export const shiftPresets: readonly ShiftPreset[] = [
  { id: 'full', label: 'دوام كامل', start: '09:00', end: '17:00', grace: 15 },
  { id: 'morning', label: 'وردية صباحية', start: '08:00', end: '16:00', grace: 15 },
  { id: 'evening', label: 'وردية مسائية', start: '16:00', end: '00:00', grace: 15 },
  { id: 'night', label: 'وردية ليلية', start: '22:00', end: '06:00', grace: 15 },
]

export const restDayLabel = 'إجازة أسبوعية'

export type WeeklyScheduleEntry = ProcedureArgs['upsert_staff_weekly_schedule']['p_entries'][number]

/** A weekday of somebody's roster, for shifts that haven't begun. */
export const weeklyEntry = (userId: string, dayOfWeek: number, shift: PlannedShift): WeeklyScheduleEntry => ({
  user_id: userId,
  day_of_week: dayOfWeek,
  is_working: shift.isWorking,
  shift_label: shift.label,
  start_time: shift.start,
  end_time: shift.end,
  grace_minutes: shift.graceMinutes,
  note: shift.note ?? null,
})

/** The same shift on every day of the week but the one off. */
export const wholeWeek = (
  userId: string,
  dayOff: number | null,
  shift: PlannedShift,
): WeeklyScheduleEntry[] =>
  [0, 1, 2, 3, 4, 5, 6].map((day) =>
    weeklyEntry(userId, day, day === dayOff ? { ...shift, isWorking: false, label: restDayLabel } : shift),
  )

/** Minutes as typed, within what the roster takes. */
export function graceMinutes(typed: string, whenEmpty: number): number {
  const minutes = parseNumber(typed)
  return minutes === null ? whenEmpty : Math.min(180, Math.max(0, Math.trunc(minutes)))
}

const writeSchedule = rpcObject('upsert_staff_weekly_schedule', z.object({ first_day: z.string() }))

/** Answers the first day on which it holds. */
export const upsertWeeklySchedule = async (api: ApiClient, entries: WeeklyScheduleEntry[]): Promise<string> =>
  (await writeSchedule(api, { p_entries: entries })).first_day

export const upsertDateOverride = (
  api: ApiClient,
  userId: string,
  date: string,
  shift: PlannedShift,
): Promise<unknown> =>
  api.rpc('upsert_staff_date_override', {
    p_user_id: userId,
    p_date: date,
    p_is_working: shift.isWorking,
    p_shift_label: shift.label,
    p_start_time: shift.start,
    p_end_time: shift.end,
    p_grace_minutes: shift.graceMinutes,
    p_note: shift.note ?? null,
  })

export const clearDateOverride = (api: ApiClient, userId: string, date: string): Promise<unknown> =>
  api.rpc('clear_staff_date_override', { p_user_id: userId, p_date: date })
