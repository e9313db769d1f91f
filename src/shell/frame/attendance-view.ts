/*
 * Turns the day's attendance record and a given time into the form, texts and lateness that the
 * button displays. It reads no clock and keeps no state, so the same input gives the same view. A
 * missing record counts as an absence with zero minutes worked.
 */
import { formatTime } from '#src/core/dates.ts'
import type { TodayAttendance } from '#src/domain/workforce/attendance.ts'
import { minutesText } from '#src/domain/workforce/minutes-text.ts'

export type AttendanceView = {
  form: 'present' | 'done' | 'absent'
  isLate: boolean
  /** In crowded bars. */
  short: string
  text: string
  tip: string
  worked: string
  schedule: string | null
}

/** What the attendance button says of the person's day so far. */
export function attendanceView(today: TodayAttendance | undefined, now: number): AttendanceView {
  const worked = minutesText(workedMinutes(today, now))
  const start = today?.scheduled_start
  const end = today?.scheduled_end
  // A schedule counts only on a working day with both ends known; with just a start of 08:00 it is
  // null and the texts leave it out.
  const schedule = today?.has_schedule && today.is_working_today && start && end ? `${start}–${end}` : null
  const late = today?.late_minutes ?? 0
  const shared = { worked, schedule }
  // Tested before has_checked_out, so a record carrying both flags reads as present.
  if (today?.is_checked_in) {
    const planned = schedule ? ` · الوردية المقررة ${schedule}` : ''
    const delay = late > 0 ? ` (تأخير ${late} د)` : ''
    return {
      ...shared,
      form: 'present',
      isLate: false,
      short: 'انصراف',
      text: `حاضر ${worked} · انصراف`,
      tip: `حاضر منذ ${formatTime(today.check_in)}${planned}${delay} — اضغط لتسجيل الانصراف`,
    }
  }
  if (today?.has_checked_out) {
    return {
      ...shared,
      form: 'done',
      isLate: false,
      short: 'انصرف',
      text: `انصرف (${worked})`,
      tip: `تم تسجيل الانصراف (${worked}) — اضغط لاستئناف الدوام عند وجود فترة ثانية`,
    }
  }
  // Lateness colours the button only before arrival: 'late_not_in' with 25 minutes is late, with 0
  // it is not. After check-in the delay appears in the tip alone.
  const isLate = today?.compliance_status === 'late_not_in' && late > 0
  return {
    ...shared,
    form: 'absent',
    isLate,
    short: 'حضور',
    text: isLate ? `حضور (متأخر ${late} د)` : schedule ? `تسجيل حضور (${start})` : 'تسجيل حضور',
    tip: schedule
      ? `موعد ورديتك اليوم ${schedule} — اضغط لتسجيل حضور بداية الدوام`
      : 'تسجيل حضور بداية الدوام بضغطة واحدة',
  }
}

function workedMinutes(today: TodayAttendance | undefined, now: number): number {
  if (!today?.check_in) return 0
  if (today.check_out) return today.worked_minutes
  // Part minutes are dropped, and a check-in later than this device's clock gives 0 instead of a
  // negative time.
  return Math.max(0, Math.floor((now - Date.parse(today.check_in)) / 60_000))
}
