import type { Db } from '../database/connection.ts'
import { type ComplianceStatus, isUnderWay, judgeDay, type Presence } from './working-day.ts'

/*
 * People's days held against their roster. `app.working_day(person, moment)` says to which day somebody's coming belongs and
 * `app.planned_days` what their roster says of it: a night shift is one day, whatever the calendar and the clocks do. A changed
 * weekly roster holds for shifts that haven't begun; a date's own entry changes any other day. Times of attendance are
 * corrected by `attendance-times.ts` alone, and an arrival without a departure counts no hours once `app.is_forgotten` says so.
 */

interface Period extends Presence {
  id: string
  source: string
  note: string | null
}

interface PlannedDay {
  user_id: string
  date: string
  day_of_week: number
  is_configured: boolean
  is_override: boolean
  is_working: boolean
  shift_label?: string
  start_time?: string
  end_time?: string
  grace_minutes?: number
  schedule_note: string | null
  open_shift_id: string | null
  shifts_count: number
}

/** One day of one person: what the roster said, when they came and left, and how that went together. */
export interface JudgedDay extends PlannedDay {
  attendance_id: string | null
  /** The day's first arrival and last departure; there may be breaks between them. */
  actual_in: string | null
  actual_out: string | null
  /** At work now. Whoever was never checked out is not, once that was forgotten. */
  is_present: boolean
  /** Over, or somebody has come or should have: a new weekly roster leaves the day as it is. */
  has_begun: boolean
  attendance_source: string | null
  attendance_note: string | null
  compliance_status: ComplianceStatus
  scheduled_minutes: number
  worked_minutes: number
  late_minutes: number
  early_leave_minutes: number
  overtime_minutes: number
}

/** The days on which somebody was to work or came, the newest first; of one person or of everybody. */
export async function judgedDays(
  db: Db,
  { from, to, userId = null }: { from: string; to: string; userId?: string | null },
): Promise<JudgedDay[]> {
  const rows = await db.rows<
    PlannedDay & {
      starts: number
      ends: number
      periods: Period[]
      is_employed: boolean
      is_today: boolean
      is_past: boolean
      now: number
    }
  >`
    with planned as materialized (select * from app.planned_days(${userId}, ${from}, ${to})),
    attended as materialized (
      select user_id, date as day,
             jsonb_agg(jsonb_build_object('id', id, 'from', extract(epoch from check_in) * 1000, 'to', extract(epoch from check_out) * 1000,
               'isForgotten', app.is_forgotten(check_in, check_out), 'source', source, 'note', note)
               order by coalesce(check_in, check_out)) as periods
        from employee_attendance
       where date between ${from} and ${to} and (${userId}::uuid is null or user_id = ${userId})
       group by user_id, date
    ),
    drawers as materialized (
      select user_id, day, count(*)::int as shifts_count, (array_agg(id) filter (where status = 'open'))[1] as open_shift_id
        from (
          -- A drawer belongs to the day for which its cashier had come.
          select s.id, s.user_id, s.status, coalesce((
                   select a.date from employee_attendance a
                    where a.user_id = s.user_id and a.date between app.local_date(s.opened_at) - 1 and app.local_date(s.opened_at) + 1
                      and a.check_in <= s.opened_at
                    order by a.check_in desc limit 1), app.local_date(s.opened_at)) as day
            from shifts s
           where s.opened_at >= app.day_start(${from}::date - 1) and s.opened_at < app.day_start(${to}::date + 2)
             and (${userId}::uuid is null or s.user_id = ${userId})) opened
       group by user_id, day
    )
    select user_id, day as date, extract(dow from day)::int as day_of_week, p.is_working is not null as is_configured,
           coalesce(is_override, false) as is_override, coalesce(is_working, false) as is_working, shift_label,
           to_char(start_time, 'HH24:MI') as start_time, to_char(end_time, 'HH24:MI') as end_time, grace_minutes,
           p.note as schedule_note, open_shift_id, coalesce(shifts_count, 0) as shifts_count,
           extract(epoch from starts_at)::float8 * 1000 as starts, extract(epoch from ends_at)::float8 * 1000 as ends,
           coalesce(periods, '[]') as periods, day = today as is_today, day < today as is_past, extract(epoch from app.now())::float8 * 1000 as now,
           coalesce((select t.is_active from staff_terms t where t.user_id = coalesce(p.user_id, a.user_id) and t.starts_on <= day
                      order by t.starts_on desc limit 1), false) as is_employed
      from planned p full join attended a using (user_id, day) left join drawers using (user_id, day)
     cross join (select app.today() as today offset 0) t
     order by day desc, starts_at, user_id`
  return rows.map(({ starts, ends, periods, is_employed, is_today, is_past, now, ...day }) => {
    // Nobody is missing before they were hired, or after they left.
    const counts = is_employed || periods.length > 0
    const plan =
      day.is_configured && counts
        ? {
            isWorking: day.is_working,
            start: starts,
            end: ends,
            graceMinutes: day.grace_minutes ?? 0,
          }
        : null
    const judged = judgeDay(plan, periods, now, is_today)
    const scheduled = plan?.isWorking ? Math.round((ends - starts) / 60_000) : 0
    const [first] = periods
    const last = periods.at(-1)
    return {
      ...day,
      attendance_id: first?.id ?? null,
      actual_in: iso(first?.from),
      actual_out: iso(last?.to),
      is_present: periods.some(isUnderWay),
      has_begun: is_past || periods.length > 0 || (day.is_working && starts <= now),
      attendance_source: first?.source ?? null,
      attendance_note: first?.note ?? null,
      compliance_status: judged.status,
      scheduled_minutes: scheduled,
      worked_minutes: judged.workedMinutes,
      late_minutes: judged.lateMinutes,
      early_leave_minutes: judged.earlyLeaveMinutes,
      overtime_minutes: plan ? Math.max(0, judged.workedMinutes - scheduled) : 0,
    }
  })
}

const iso = (moment: number | null | undefined) => (moment ? new Date(moment).toISOString() : null)

const onTime = new Set<ComplianceStatus>(['on_time', 'present_on_time'])
const late = new Set<ComplianceStatus>(['late', 'late_not_in', 'late_and_early'])
const early = new Set<ComplianceStatus>(['early_leave', 'late_and_early'])

/** What a number of days come to. Whoever has had no shift yet has missed none. */
export function totalsOf(days: readonly JudgedDay[]) {
  const count = (is: (day: JudgedDay) => boolean) => days.filter(is).length
  const sum = (figure: 'late_minutes' | 'early_leave_minutes' | 'scheduled_minutes' | 'worked_minutes') =>
    days.reduce((total, day) => total + day[figure], 0)
  const kept = count((day) => onTime.has(day.compliance_status))
  const absent = count((day) => day.compliance_status === 'absent')
  const begun = count(
    ({ compliance_status: status }) =>
      onTime.has(status) || late.has(status) || early.has(status) || status === 'absent',
  )
  return {
    /** Shifts that have begun: one still ahead can be neither kept nor missed. */
    begun,
    attended: count((day) => day.attendance_id !== null),
    onTime: kept,
    late: count((day) => late.has(day.compliance_status)),
    lateMinutes: sum('late_minutes'),
    early: count((day) => early.has(day.compliance_status)),
    earlyMinutes: sum('early_leave_minutes'),
    absent,
    overtimeDays: count((day) => day.compliance_status === 'overtime_day'),
    scheduledDays: count((day) => day.scheduled_minutes > 0),
    scheduledHours: hours(sum('scheduled_minutes')),
    workedHours: hours(sum('worked_minutes')),
    rate: begun > 0 ? Math.round((kept / begun) * 100) : 100,
  }
}

const hours = (minutes: number) => Math.round(minutes / 6) / 10
