/*
 * Checks the button's text and tip for five kinds of day, all seen at 10:15: no record, a planned
 * shift, a late absence, a shift in progress and a finished one.
 */
import { expect, it } from 'vitest'
import type { TodayAttendance } from '#src/domain/workforce/attendance.ts'
import { attendanceView } from './attendance-view.ts'

/**
 * Without an offset these times are read as local, so differences between them do not depend on
 * the machine's zone.
 */
const at = (time: string) => `2026-03-31T${time}:00`
const planned = {
  has_schedule: true,
  is_working_today: true,
  scheduled_start: '08:00',
  scheduled_end: '16:00',
}

it.each([
  [{}, 'تسجيل حضور', 'تسجيل حضور بداية الدوام بضغطة واحدة'],
  [planned, 'تسجيل حضور (08:00)', 'موعد ورديتك اليوم 08:00–16:00 — اضغط لتسجيل حضور بداية الدوام'],
  [
    { ...planned, compliance_status: 'late_not_in', late_minutes: 25 },
    'حضور (متأخر 25 د)',
    'موعد ورديتك اليوم 08:00–16:00 — اضغط لتسجيل حضور بداية الدوام',
  ],
  [
    { ...planned, is_checked_in: true, check_in: at('08:10'), late_minutes: 10 },
    'حاضر 2 س 5 د · انصراف',
    'حاضر منذ 08:10 · الوردية المقررة 08:00–16:00 (تأخير 10 د) — اضغط لتسجيل الانصراف',
  ],
  [
    { has_checked_out: true, check_in: at('08:00'), check_out: at('09:00'), worked_minutes: 60 },
    'انصرف (1 س)',
    'تم تسجيل الانصراف (1 س) — اضغط لاستئناف الدوام عند وجود فترة ثانية',
  ],
])('the working day %j reads %s', (day, text, tip) => {
  // From 08:10 to 10:15 is 125 minutes, hence 2 hours 5. The finished day stays at its recorded 60
  // minutes whatever the time is now.
  expect(attendanceView(day as TodayAttendance, Date.parse(at('10:15')))).toMatchObject({ text, tip })
})
