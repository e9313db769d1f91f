import { recordActivity } from '../activity.ts'
import type { Db } from '../database/connection.ts'
import { notFound, Refusal } from '../refusal.ts'

/** A moment, or its time of day `HH:MM` in the store's time zone, which the working day puts on the calendar. */
type Time = { moment: string } | { hm: string }

export interface AttendanceTimes {
  userId: string
  /** The working day: a night shift ends on the next date, and one from midnight may begin on the date before. */
  date: string
  /** Null empties a time; one that is left out keeps its moment. */
  checkIn?: Time | null | undefined
  checkOut?: Time | null | undefined
  note?: string | null | undefined
}

interface Period {
  id: string
  date: string
  check_in: string | null
  check_out: string | null
  in_hm: string | null
  out_hm: string | null
}

/** Adds a period of work to somebody's day, or corrects the one that is named. */
export async function recordPeriod(
  db: Db,
  times: AttendanceTimes,
  id: string | null | undefined,
): Promise<void> {
  const name = await lockTimes(db, times.userId)
  if (!id) return writeTimes(db, { ...times, date: await dayOfArrival(db, times) }, [], name)
  const periods = await periodsOf(db, times.userId, { id })
  const [period] = periods
  if (!period) throw notFound('سجل الدوام غير موجود')
  await writeTimes(db, { ...times, date: period.date }, periods, name)
}

/** Moves the day's first arrival and last departure; the breaks between them stay. */
export async function recordDay(db: Db, times: AttendanceTimes): Promise<void> {
  const name = await lockTimes(db, times.userId)
  await writeTimes(db, times, await periodsOf(db, times.userId, { date: times.date }), name)
}

/** Nobody checks in or out while their times are being changed. */
async function lockTimes(db: Db, userId: string): Promise<string> {
  await db.row`select pg_advisory_xact_lock(hashtextextended(${userId}, 2))`
  const name = await db.value<string>`select display_name from staff where user_id = ${userId}`
  if (name === undefined) throw notFound('الموظف غير موجود')
  return name
}

const periodsOf = (
  db: Db,
  userId: string,
  { id = null, date = null }: { id?: string | null; date?: string | null },
) =>
  db.rows<Period>`
    select id, date, check_in::text, check_out::text, to_char(check_in at time zone app.time_zone(), 'HH24:MI') as in_hm,
           to_char(check_out at time zone app.time_zone(), 'HH24:MI') as out_hm
      from employee_attendance
     where user_id = ${userId} and (${id}::uuid is null or id = ${id}) and (${date}::date is null or date = ${date})
     order by coalesce(check_in, check_out)`

async function writeTimes(
  db: Db,
  { userId, date, checkIn, checkOut, note }: AttendanceTimes,
  periods: readonly Period[],
  name: string,
): Promise<void> {
  const first = periods[0]
  const last = periods.at(-1)
  const isKept = (time: Time | null | undefined, hm: string | null | undefined) =>
    time === undefined || (time && 'hm' in time && time.hm === hm)
  const from = isKept(checkIn, first?.in_hm)
    ? (first?.check_in ?? null)
    : checkIn
      ? await past(db, 'hm' in checkIn ? await arrival(db, userId, date, checkIn.hm) : checkIn.moment)
      : null
  const to = isKept(checkOut, last?.out_hm)
    ? (last?.check_out ?? null)
    : checkOut
      ? await past(
          db,
          'hm' in checkOut ? await departure(db, userId, date, checkOut.hm, from) : checkOut.moment,
        )
      : null
  if (!from && !to) throw new Refusal('أدخل وقت الحضور أو وقت الانصراف على الأقل', { status: 422 })

  // With a break in between they are the ends of two periods.
  const changed =
    first && last && first !== last
      ? [
          { ...first, check_in: from },
          { ...last, check_out: to },
        ]
      : [{ id: first?.id ?? null, check_in: from, check_out: to }]
  for (const period of changed) await assertFits(db, userId, period, periods)

  for (const { id, check_in, check_out } of changed) {
    if (id) {
      await db.rows`
        update employee_attendance set check_in = ${check_in}, check_out = ${check_out}, source = 'manual'
         where id = ${id} and (check_in, check_out) is distinct from (${check_in}::timestamptz, ${check_out}::timestamptz)`
    } else {
      await db.rows`
        insert into employee_attendance (user_id, date, check_in, check_out, source, note)
        values (${userId}, ${date}, ${check_in}, ${check_out}, 'manual', ${note ?? null})`
    }
  }
  if (first && note !== undefined)
    await db.rows`update employee_attendance set note = ${note} where id = ${first.id}`

  const written = await db.value<string>`
    select concat_ws(' ', coalesce(to_char(${from}::timestamptz at time zone app.time_zone(), 'HH24:MI'), '…'), '–',
                     coalesce(to_char(${to}::timestamptz at time zone app.time_zone(), 'HH24:MI'), '…'))`
  await recordActivity(db, {
    action: 'attendance_corrected',
    entityType: 'attendance',
    entityId: first?.id ?? null,
    details: [name, date, written].join(' — '),
  })
}

/** After midnight, who came at 00:30 came for the shift that began yesterday, and not for the one of this evening. */
async function dayOfArrival(db: Db, { userId, date, checkIn }: AttendanceTimes): Promise<string> {
  if (!checkIn || !('hm' in checkIn)) return date
  const planned = await arrival(db, userId, date, checkIn.hm)
  const underWay = await db.value<string>`
    select app.working_day(${userId}, moment) from (select (${date}::date + ${checkIn.hm}::time) at time zone app.time_zone() as moment) m
     where ${planned}::timestamptz > app.now() and moment between app.now() - interval '18 hours' and app.now()`
  return underWay ?? date
}

/** Somebody's arrival for a working day: near its shift on whatever date that is, otherwise on the day's own. */
const arrival = (db: Db, userId: string, date: string, hm: string) =>
  db.value<string>`
    select coalesce((
      select moment from app.planned_days(${userId}, ${date}, ${date})
       cross join lateral (select (day + n + ${hm}::time) at time zone app.time_zone() as moment from generate_series(-1, 1) n) near
       where is_working and moment between starts_at - interval '4 hours' and ends_at + interval '4 hours'
       order by abs(extract(epoch from moment - starts_at)) limit 1),
      (${date}::date + ${hm}::time) at time zone app.time_zone())::text`

/** The first such time after the arrival; where that is not known, the one nearest to the end of the shift. */
const departure = (db: Db, userId: string, date: string, hm: string, from: string | null) =>
  db.value<string>`
    select greatest(moment, ${from}::timestamptz)::text
      from (select (${date}::date + n + ${hm}::time) at time zone app.time_zone() as moment, n from generate_series(-1, 2) n) days
     where case when ${from}::timestamptz is null then n between 0 and 1 else moment >= date_trunc('minute', ${from}::timestamptz) end
     order by case when ${from}::timestamptz is null
                   then abs(extract(epoch from moment - (select ends_at from app.planned_days(${userId}, ${date}, ${date}) where is_working)))
              end, moment
     limit 1`

/** A clock that is a few minutes ahead means now; whatever else lies ahead has not happened. */
async function past(db: Db, moment: string | undefined): Promise<string> {
  const found = await db.row<{ moment: string; is_ahead: boolean }>`
    select least(${moment}::timestamptz, app.now())::text as moment,
           ${moment}::timestamptz > app.now() + interval '10 minutes' as is_ahead`
  if (!found || found.is_ahead)
    throw new Refusal('لا يمكن تسجيل وقت لم يحن بعد', { status: 422, code: 'time_ahead' })
  return found.moment
}

/** Nobody is at work twice at a time. A forgotten check-out says nothing of how long somebody stayed, and is in nobody's way. */
async function assertFits(
  db: Db,
  userId: string,
  { id, check_in, check_out }: Pick<Period, 'check_in' | 'check_out'> & { id: string | null },
  periods: readonly Period[],
): Promise<void> {
  const fit = await db.row<{ is_reversed: boolean; overlaps: string | null }>`
    select coalesce(${check_out}::timestamptz < ${check_in}::timestamptz, false) as is_reversed,
           (select concat_ws(' ', date, to_char(check_in at time zone app.time_zone(), 'HH24:MI'), '–',
                             coalesce(to_char(check_out at time zone app.time_zone(), 'HH24:MI'), '…'))
              from employee_attendance a
             where user_id = ${userId} and a.id is distinct from ${id}::uuid and a.check_in is not null
               and not app.is_forgotten(a.check_in, a.check_out)
               and ${check_in}::timestamptz is not null and not app.is_forgotten(${check_in}, ${check_out})
               and a.check_in < coalesce(${check_out}::timestamptz, 'infinity') and coalesce(a.check_out, 'infinity') > ${check_in}::timestamptz
             order by a.check_in limit 1) as overlaps`
  if (fit?.is_reversed) {
    throw new Refusal(
      periods.length > 1
        ? 'الوقت يتجاوز استراحة اليوم — عدّل الفترات من سجل الحضور'
        : 'وقت الانصراف قبل وقت الحضور',
      { status: 422 },
    )
  }
  if (fit?.overlaps) {
    throw new Refusal(`الوقت يتداخل مع فترة أخرى مسجّلة للموظف (${fit.overlaps})`, {
      status: 409,
      code: 'attendance_overlaps',
    })
  }
}
