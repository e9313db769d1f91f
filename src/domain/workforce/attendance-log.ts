import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const text = z.string().nullish()

const attendanceRecord = z.object({
  id: z.string(),
  user_id: z.string(),
  display_name: text,
  /** The working day: a night shift ends on the next date. */
  date: z.string(),
  check_in: text,
  check_out: text,
  source: text,
  note: text,
  /** So long without a check-out that nobody knows when the person left. */
  is_forgotten: z.boolean().default(false),
})
/** A period of somebody's work; with breaks a day has several. */
export type AttendanceRecord = z.output<typeof attendanceRecord>

const readAttendance = rpcRows('hr_attendance', attendanceRecord)

/** Who was at work in a period, the newest first. */
export function useHrAttendance(range: DateRange, refetchInterval?: number) {
  const api = useApi()
  const params = dateRangeParams(range)
  return useQuery({
    queryKey: queryKeys.rpc('hr_attendance', params),
    queryFn: () => readAttendance(api, params),
    refetchInterval,
  })
}

/** At work now. */
export const isOpenAttendance = ({ check_in, check_out, is_forgotten }: AttendanceRecord): boolean =>
  Boolean(check_in) && !check_out && !is_forgotten

/** Whole minutes, up to now while somebody is at work; none where their end is not known. */
export function attendanceMinutes(record: AttendanceRecord, now: number): number {
  const { check_in: from, check_out: to } = record
  if (!from || !(to || isOpenAttendance(record))) return 0
  return Math.max(0, Math.floor(((to ? Date.parse(to) : now) - Date.parse(from)) / 60_000))
}

export const attendanceSourceLabel = (source: string | null | undefined): string =>
  source === 'manual' ? 'يدوي (الإدارة)' : source === 'shift' ? 'تلقائي (مع الوردية)' : 'بصمة الحضور'

export interface AttendanceHmInput {
  userId: string
  /** The day on which the shift began. */
  date: string
  /** `HH:MM` by the store's clocks, null to empty it; left out, the time keeps its moment. */
  inHm?: string | null | undefined
  outHm?: string | null | undefined
  note?: string | null | undefined
}

const hmArguments = ({ userId, date, inHm, outHm, note }: AttendanceHmInput) => ({
  p_user_id: userId,
  p_date: date,
  p_in_hm: inHm,
  p_out_hm: outHm,
  p_note: note,
})

/** Corrects the record that it names; without one it adds a period to the day. */
export const upsertAttendanceHm = (
  api: ApiClient,
  id: string | null,
  input: AttendanceHmInput,
  idempotencyKey: string,
): Promise<unknown> =>
  api.rpc('upsert_attendance_hm', { p_id: id, ...hmArguments(input) }, undefined, idempotencyKey)

/** Moves the day's first arrival and last departure; breaks between them stay. */
export const recordAttendanceHm = (
  api: ApiClient,
  input: AttendanceHmInput,
  idempotencyKey: string,
): Promise<unknown> => api.rpc('shift_record_attendance_hm', hmArguments(input), undefined, idempotencyKey)

export const deleteAttendance = (api: ApiClient, id: string): Promise<unknown> =>
  api.delete('employee_attendance', { id: `eq.${id}` })
