import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { text } from '../arguments.ts'
import { type Caller, can, isManager } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { procedure } from '../procedure.ts'
import { notFound } from '../refusal.ts'
import { type AttendanceTimes, recordDay, recordPeriod } from '../workforce/attendance-times.ts'
import { type JudgedDay, judgedDays, totalsOf } from '../workforce/judged-days.ts'

const timeOfDay = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/)
const day = z.iso.date()
const note = text.pipe(z.string().max(500).nullable())
const shift = {
  is_working: z.boolean(),
  shift_label: z.string().trim().max(80),
  start_time: timeOfDay,
  end_time: timeOfDay,
  grace_minutes: z.number().int().min(0).max(180),
}

export const staff_week_roster = procedure({
  // The page of the cash shifts shows everybody who works today.
  may: ['shifts', 'attendance'],
  reads: true,
  args: z.object({ p_week_start: day.nullish() }),
  run: async (db, { p_week_start }, caller) => {
    const week = await db.row<{
      week_start: string
      week_end: string
      day_before: string
      day_after: string
      today: string
      timezone: string
      has_any_schedule: boolean
      days: { d: string; dow: number }[]
      people: { user_id: string; name: string; role: string; working_day: string | null }[]
    }>`
      with week as (select app.week_start(coalesce(${p_week_start ?? null}::date, app.today())) as first, app.today() as today)
      select first as week_start, first + 6 as week_end, first - 1 as day_before, first + 7 as day_after, today, app.time_zone() as timezone,
             exists (select from staff_weekly_schedules) or exists (select from staff_date_overrides) as has_any_schedule,
             (select jsonb_agg(jsonb_build_object('d', first + n, 'dow', n) order by n) from generate_series(0, 6) n) as days,
             (select coalesce(jsonb_agg(jsonb_build_object('user_id', p.user_id, 'name', display_name, 'role', role, 'working_day',
                       -- A night shift goes on after midnight, and who comes early for one from midnight is tomorrow's.
                       case when today between first and first + 6 then coalesce(
                         (select date from employee_attendance where id = (select app.presence_under_way(p.user_id))),
                         app.working_day(p.user_id, app.now())) end) order by p.created_at, p.user_id), '[]')
                from staff p where p.is_active) as people
        from week`
    if (!week) return null
    const { people, day_before, day_after, ...shown } = week
    const judged = await judgedDays(db, { from: day_before, to: day_after })
    const manages = can(caller, 'attendance')
    const known = new Map(
      judged.map((found) => [`${found.user_id} ${found.date}`, manages ? found : withoutNotes(found)]),
    )
    const employees = people.map(({ working_day, ...person }) => {
      const dayOf = (date: string) => known.get(`${person.user_id} ${date}`)
      const days = week.days.flatMap(({ d }) => dayOf(d) ?? [])
      const total = totalsOf(days)
      return {
        ...person,
        scheduled_days_count: total.scheduledDays,
        scheduled_hours: total.scheduledHours,
        worked_hours: total.workedHours,
        on_time_count: total.onTime,
        late_count: total.late,
        late_minutes_total: total.lateMinutes,
        early_leave_count: total.early,
        absent_count: total.absent,
        compliance_rate: total.rate,
        days: week.days.map(({ d, dow }) => dayOf(d) ?? { date: d, day_of_week: dow }),
        working_day,
        current_day: (working_day && dayOf(working_day)) || null,
      }
    })
    return {
      ...shown,
      can_manage: manages,
      days: week.days.map(({ d, dow }) => {
        const planned = employees
          .flatMap(({ days }) => days)
          .filter((one): one is JudgedDay => one.date === d && 'is_working' in one && one.is_working)
        const { late, absent } = totalsOf(planned)
        return {
          d,
          dow,
          assigned_count: planned.length,
          present_count: planned.filter(({ actual_in }) => actual_in).length,
          late_count: late,
          absent_count: absent,
        }
      }),
      employees,
    }
  },
})

/** Why somebody came late is between them and who manages. */
const withoutNotes = (found: JudgedDay): JudgedDay => ({
  ...found,
  schedule_note: null,
  attendance_note: null,
})

export const staff_compliance_report = procedure({
  may: (caller: Caller) => isManager(caller) || can(caller, 'attendance'),
  reads: true,
  args: z.object({ p_from: day.nullish(), p_to: day.nullish(), p_user_id: z.guid().nullish() }),
  run: async (db, { p_from, p_to, p_user_id }) => {
    const userId = p_user_id ?? null
    // Before the first roster or attendance there is nothing to be found, however long the period.
    const period = await db.row<{ from: string; to: string; today: string; timezone: string }>`
      select greatest(${p_from ?? null}::date, least(
               today, (select min(date) from employee_attendance), (select min(date) from staff_date_overrides),
               (select min(holds_from) from staff_weekly_schedules))) as "from",
             least(coalesce(${p_to ?? null}::date, today), today) as "to", today, app.time_zone() as timezone
        from (select app.today() as today offset 0) t`
    if (!period) return null
    const people = await db.rows<{ user_id: string; display_name: string; role: string; is_active: boolean }>`
      select user_id, display_name, role, is_active from staff
       where ${userId}::uuid is null or user_id = ${userId} order by created_at, user_id`
    // Days off are no attendance to be looked at unless somebody worked on them.
    const days =
      period.from > period.to
        ? []
        : (await judgedDays(db, { from: period.from, to: period.to, userId })).filter(
            ({ scheduled_minutes, attendance_id }) => scheduled_minutes > 0 || attendance_id !== null,
          )
    const ofPerson = Map.groupBy(days, ({ user_id }) => user_id)
    const byId = new Map(people.map((person) => [person.user_id, person]))
    const total = totalsOf(days)
    return {
      ...period,
      summary: {
        total_scheduled_shifts: total.begun,
        attended_count: total.attended,
        on_time_count: total.onTime,
        late_count: total.late,
        late_minutes_total: total.lateMinutes,
        early_leave_count: total.early,
        early_leave_minutes_total: total.earlyMinutes,
        absent_count: total.absent,
        overtime_days_count: total.overtimeDays,
        overall_compliance_rate: total.rate,
      },
      by_employee: people
        .filter(({ user_id, is_active }) => is_active || ofPerson.has(user_id))
        .map(({ is_active: _, ...person }) => {
          const own = totalsOf(ofPerson.get(person.user_id) ?? [])
          return {
            ...person,
            scheduled_days: own.scheduledDays,
            attended_days: own.attended,
            on_time_days: own.onTime,
            late_days: own.late,
            late_minutes: own.lateMinutes,
            early_leave_days: own.early,
            early_leave_minutes: own.earlyMinutes,
            absent_days: own.absent,
            overtime_days: own.overtimeDays,
            scheduled_hours: own.scheduledHours,
            worked_hours: own.workedHours,
            compliance_rate: own.rate,
          }
        }),
      records: days.map(({ schedule_note: _, open_shift_id: __, attendance_note, ...found }) => ({
        ...found,
        display_name: byId.get(found.user_id)?.display_name,
        role: byId.get(found.user_id)?.role,
        note: attendance_note,
      })),
    }
  },
})

export const upsert_staff_weekly_schedule = procedure({
  may: 'attendance',
  args: z.object({
    p_entries: z
      .array(z.object({ user_id: z.guid(), day_of_week: z.number().int().min(0).max(6), note, ...shift }))
      .min(1)
      .max(7000),
  }),
  run: async (db, { p_entries }) => {
    const people = await namesOf(
      db,
      p_entries.map(({ user_id }) => user_id),
    )
    // Whoever has come, or should have by the old roster or the new one, is judged by what held when the shift began.
    const firstDay = await db.value<string>`
      with calendar as materialized (select app.today() as today, app.time_zone() as zone),
      entries as (
        select distinct on (e.user_id, e.day_of_week) e.*, today + (e.day_of_week - extract(dow from today)::int + 7) % 7 as next
          from rows from (jsonb_to_recordset(${JSON.stringify(p_entries)}::jsonb) as (
                 user_id uuid, day_of_week int, is_working boolean, shift_label text, start_time time, end_time time, grace_minutes int, note text))
               with ordinality e (user_id, day_of_week, is_working, shift_label, start_time, end_time, grace_minutes, note, place)
         cross join calendar
         order by e.user_id, e.day_of_week, e.place desc
      ), begun as materialized (
        select user_id, day from calendar cross join app.planned_days(null, today, today + 1) where is_working and starts_at <= app.now()
         union
        select user_id, date from calendar join employee_attendance on date >= today
      ), written as (
        select e.*, next + case when exists (select from begun b where b.user_id = e.user_id and b.day = next)
                                  or e.is_working and (next + e.start_time) at time zone zone <= app.now() then 7 else 0 end as holds_from
          from entries e cross join calendar
      ), replaced as (
        delete from staff_weekly_schedules s using written w
         where s.user_id = w.user_id and s.day_of_week = w.day_of_week and s.holds_from > w.holds_from
      ), saved as (
        insert into staff_weekly_schedules (user_id, day_of_week, holds_from, is_working, shift_label, start_time, end_time, grace_minutes, note)
        select user_id, day_of_week, holds_from, is_working, shift_label, start_time, end_time, grace_minutes, note from written
        on conflict (tenant_id, user_id, day_of_week, holds_from) do update
          set is_working = excluded.is_working, shift_label = excluded.shift_label, start_time = excluded.start_time,
              end_time = excluded.end_time, grace_minutes = excluded.grace_minutes, note = excluded.note
        returning holds_from
      )
      select min(holds_from) from saved`
    await recordRoster(
      db,
      people.slice(0, 10).join('، ') + (people.length > 10 ? ` (+${people.length - 10})` : ''),
    )
    return { first_day: firstDay }
  },
})

export const upsert_staff_date_override = procedure({
  may: 'attendance',
  args: z.object({
    p_user_id: z.guid(),
    p_date: day,
    p_is_working: shift.is_working,
    p_shift_label: shift.shift_label,
    p_start_time: shift.start_time,
    p_end_time: shift.end_time,
    p_grace_minutes: shift.grace_minutes,
    p_note: note,
  }),
  run: async (db, args) => {
    const [name] = await namesOf(db, [args.p_user_id])
    await db.rows`
      insert into staff_date_overrides (user_id, date, is_working, shift_label, start_time, end_time, grace_minutes, note)
      values (${args.p_user_id}, ${args.p_date}, ${args.p_is_working}, ${args.p_shift_label}, ${args.p_start_time},
              ${args.p_end_time}, ${args.p_grace_minutes}, ${args.p_note})
      on conflict (tenant_id, user_id, date) do update
        set is_working = excluded.is_working, shift_label = excluded.shift_label, start_time = excluded.start_time,
            end_time = excluded.end_time, grace_minutes = excluded.grace_minutes, note = excluded.note`
    await recordRoster(db, `${name} — ${args.p_date}`)
    return null
  },
})

export const clear_staff_date_override = procedure({
  may: 'attendance',
  args: z.object({ p_user_id: z.guid(), p_date: day }),
  run: async (db, { p_user_id, p_date }) => {
    const [name] = await namesOf(db, [p_user_id])
    const cleared = await db.rows`
      delete from staff_date_overrides where user_id = ${p_user_id} and date = ${p_date} returning id`
    if (cleared.length > 0) await recordRoster(db, `${name} — ${p_date}`)
    return null
  },
})

/** The names of those whose roster is written; none of them may be a stranger. */
async function namesOf(db: Db, ids: readonly string[]): Promise<string[]> {
  const wanted = [...new Set(ids)]
  const people = await db.rows<{ display_name: string }>`
    select display_name from staff where user_id = any(${wanted}::uuid[]) order by created_at, user_id`
  if (people.length < wanted.length) throw notFound('الموظف غير موجود')
  return people.map(({ display_name }) => display_name)
}

const recordRoster = (db: Db, details: string) =>
  recordActivity(db, { action: 'roster_updated', entityType: 'roster', details })

export const hr_attendance = procedure({
  may: 'attendance',
  reads: true,
  args: z.object({ p_from: day.nullish(), p_to: day.nullish() }),
  run: (db, { p_from, p_to }) => db.rows`
    select a.id, a.user_id, s.display_name, a.date, a.check_in, a.check_out, a.source, a.note,
           app.is_forgotten(a.check_in, a.check_out) as is_forgotten
      from employee_attendance a join staff s on s.user_id = a.user_id
     where a.date between coalesce(${p_from ?? null}::date, '-infinity') and coalesce(${p_to ?? null}::date, 'infinity')
     order by a.date desc, coalesce(a.check_in, a.check_out) desc, a.id`,
})

const correction = {
  p_user_id: z.guid(),
  p_date: day,
  p_note: note.optional(),
}
/** Null empties the time; left out, it keeps its moment. */
const hmTimes = { p_in_hm: timeOfDay.nullish(), p_out_hm: timeOfDay.nullish() }
/** The record that is corrected; without one a period is added. */
const record = { p_id: z.guid().nullish() }

const hm = (time: string | null | undefined) => (time ? { hm: time } : time === undefined ? undefined : null)
const moment = (time: string | null | undefined) =>
  time ? { moment: time } : time === undefined ? undefined : null

export const upsert_attendance_hm = procedure({
  may: 'attendance',
  args: z.object({ ...record, ...correction, ...hmTimes }),
  run: async (db, args) => {
    await recordPeriod(
      db,
      { ...timesOf(args), checkIn: hm(args.p_in_hm), checkOut: hm(args.p_out_hm) },
      args.p_id,
    )
    return null
  },
})

export const upsert_attendance = procedure({
  may: 'attendance',
  args: z.object({
    ...record,
    ...correction,
    p_check_in: z.iso.datetime({ offset: true }).nullish(),
    p_check_out: z.iso.datetime({ offset: true }).nullish(),
  }),
  run: async (db, args) => {
    const times = { checkIn: moment(args.p_check_in), checkOut: moment(args.p_check_out) }
    await recordPeriod(db, { ...timesOf(args), ...times }, args.p_id)
    return null
  },
})

export const shift_record_attendance_hm = procedure({
  may: 'attendance',
  args: z.object({ ...correction, ...hmTimes }),
  run: async (db, args) => {
    await recordDay(db, { ...timesOf(args), checkIn: hm(args.p_in_hm), checkOut: hm(args.p_out_hm) })
    return null
  },
})

const timesOf = (args: { p_user_id: string; p_date: string; p_note?: string | null }): AttendanceTimes => ({
  userId: args.p_user_id,
  date: args.p_date,
  note: args.p_note,
})

declare module './contract.ts' {
  interface Areas {
    rosters: typeof import('./rosters.ts')
  }
}
