import { z } from 'zod'
import type { Db } from '../database/connection.ts'
import { procedure } from '../procedure.ts'
import { forbidden, Refusal } from '../refusal.ts'
import { assertCan } from '../rights.ts'
import { isUnderWay, judgeDay } from '../workforce/working-day.ts'

const forWhom = z.object({ p_user_id: z.guid().nullish() })

/** Whoever looks after attendance may check others in and out; everybody else only themselves. */
async function person(db: Db, caller: Parameters<typeof assertCan>[0], userId: string | null | undefined) {
  if (!userId || userId === caller.userId) return caller.userId
  assertCan(caller, 'attendance')
  if (!(await db.value<boolean>`select exists (select from staff where user_id = ${userId})`))
    throw forbidden()
  return userId
}

export const attendance_check_in = procedure({
  may: 'staff',
  args: forWhom,
  run: async (db, { p_user_id }, caller) => {
    const userId = await person(db, caller, p_user_id)
    await db.row`select pg_advisory_xact_lock(hashtextextended(${userId}, 2))`
    // Coming back after a check-out opens a second period of the day.
    await db.rows`
      insert into employee_attendance (user_id, date, check_in, source)
      select ${userId}, app.working_day(${userId}, app.now()), app.now(), 'other'
       where app.presence_under_way(${userId}) is null`
    return null
  },
})

export const attendance_check_out = procedure({
  may: 'staff',
  args: forWhom,
  run: async (db, { p_user_id }, caller) => {
    const userId = await person(db, caller, p_user_id)
    const left = await db.row`
      update employee_attendance set check_out = app.now()
       where id = (select app.presence_under_way(${userId}))
      returning id`
    if (!left)
      throw new Refusal('لا يوجد حضور مفتوح لتسجيل الانصراف', { status: 409, code: 'not_checked_in' })
    return null
  },
})

export const my_today_attendance = procedure({
  may: 'staff',
  args: z.object({}),
  run: async (db, _args, caller) => {
    const today = await db.row<{
      date: string
      timezone: string
      now: number
      periods: {
        id: string
        from: number
        to: number | null
        isForgotten: boolean
        source: string
        note: string | null
      }[]
      plan: {
        is_working: boolean
        label: string
        start_time: string
        end_time: string
        start: number
        end: number
        grace: number
      } | null
      has_schedule: boolean
    }>`
      with day as materialized (
        -- A night shift is still the day on which it began.
        select coalesce((select date from employee_attendance where id = (select app.presence_under_way(${caller.userId}))),
                        app.working_day(${caller.userId}, app.now())) as today, app.time_zone() as zone
      )
      select today as date, zone as timezone, extract(epoch from app.now()) * 1000 as now,
             (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'from', extract(epoch from check_in) * 1000,
                       'to', extract(epoch from check_out) * 1000, 'isForgotten', app.is_forgotten(check_in, check_out), 'source', source, 'note', note) order by check_in), '[]')
                from employee_attendance where user_id = ${caller.userId} and date = today and check_in is not null) as periods,
             (select jsonb_build_object('is_working', is_working, 'label', shift_label,
                       'start_time', to_char(start_time, 'HH24:MI'), 'end_time', to_char(end_time, 'HH24:MI'), 'grace', grace_minutes,
                       'start', extract(epoch from starts_at) * 1000, 'end', extract(epoch from ends_at) * 1000)
                from app.planned_days(${caller.userId}, today, today)) as plan,
             exists (select from staff_weekly_schedules where user_id = ${caller.userId}) as has_schedule
        from day`
    if (!today) return null
    const { plan, periods, now } = today
    const judged = judgeDay(
      plan && { isWorking: plan.is_working, start: plan.start, end: plan.end, graceMinutes: plan.grace },
      periods,
      now,
      true,
    )
    const last = periods.at(-1)
    const iso = (moment: number | null | undefined) => (moment ? new Date(moment).toISOString() : null)
    return {
      id: last?.id ?? null,
      user_id: caller.userId,
      date: today.date,
      check_in: iso(periods[0]?.from),
      check_out: iso(last?.to),
      source: last?.source ?? null,
      note: last?.note ?? null,
      is_checked_in: Boolean(last && isUnderWay(last)),
      has_checked_out: Boolean(last?.to),
      worked_minutes: judged.workedMinutes,
      timezone: today.timezone,
      server_now: iso(now),
      has_schedule: today.has_schedule || plan !== null,
      is_working_today: plan?.is_working ?? false,
      shift_label: plan?.label ?? null,
      scheduled_start: plan?.start_time ?? null,
      scheduled_end: plan?.end_time ?? null,
      grace_minutes: plan?.grace ?? 15,
      compliance_status: judged.status,
      late_minutes: judged.lateMinutes,
    }
  },
})

declare module './contract.ts' {
  interface Areas {
    attendance: typeof import('./attendance.ts')
  }
}
