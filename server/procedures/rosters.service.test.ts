/*
 * Checks how attendance is judged against planned shifts: over midnight, through changes of the
 * clock, after corrections and when the roster itself changes. Procedures are mostly called
 * directly with a made-up moment, so a test can plan, check in and look back without waiting. The
 * helpers share the store, owner and worker that are made anew before each test. Most tests first
 * set the store's time zone, then plan a week, record times and read the worker's day back from
 * the report or the board.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { callProcedure, type Procedure } from '#server/procedure.ts'
import { readCompliance, readWeekRoster } from '#src/domain/workforce/week-roster.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { attendance_check_in, attendance_check_out } from './attendance.ts'
import * as rosters from './rosters.ts'

/**
 * Filled again before each test. The helpers read these when they are called, so they can be
 * defined up here while the values are still missing.
 */
let shop: TestStore
let owner: string
let worker: string
/** What the owner, or the worker, does at a moment. */
const at = async <Answer>(moment: string, called: Procedure, args: object, userId = owner) =>
  (await callProcedure(database(), 'test', called, args, {
    storeId: shop.id,
    userId,
    role: userId === owner ? 'owner' : 'cashier',
    permissions: {},
    displayName: '',
    sessionId: null,
    deviceId: null,
    readOnly: false,
    address: null,
    at: moment,
  })) as Answer

/**
 * Sets the zone in which the store's days and times are read. The tests with fixed dates call it
 * before they plan or record anything.
 */
const inZone = async (zone: string) => {
  await database().platform((db) => db.rows`update stores set time_zone = ${zone} where id = ${shop.id}`)
  // Everybody works here since before the first of these days.
  await database().platform(
    (db) => db.rows`update store.staff_terms set starts_on = '2026-01-01' where tenant_id = ${shop.id}`,
  )
}

/**
 * The same shift on all seven days for the worker. An end that isn't after the start lies on the
 * next day: 22:00 to 06:00 is one night.
 */
const week = (start_time: string, end_time: string) =>
  Array.from({ length: 7 }, (_, day_of_week) => ({
    user_id: worker,
    day_of_week,
    is_working: true,
    shift_label: 'وردية',
    start_time,
    end_time,
    grace_minutes: 15,
  }))

interface Records {
  summary: Record<string, number>
  records: Record<string, unknown>[]
}
/**
 * The worker's record for a single date as seen at the given moment, or undefined if the report
 * has none for it. The roster test relies on that undefined for days without a shift.
 */
const judged = async (moment: string, date: string) => {
  const { records } = await at<Records>(moment, rosters.staff_compliance_report, {
    p_from: date,
    p_to: date,
    p_user_id: worker,
  })
  return records[0]
}
/**
 * The attendance periods with the latest first; tests that take the first element count on that.
 */
const log = (moment: string) =>
  at<{ id: string; date: string; check_in: Date | string; check_out: Date | string | null }[]>(
    moment,
    rosters.hr_attendance,
    {},
  )
/**
 * Brings dates and strings with different offsets to one form, so that equal moments compare as
 * equal text.
 */
const utc = (moment: string) => new Date(moment).toISOString()

// The cashier comes before the staff list is read, because the worker is looked up in that list.
// The casts would let a missing person through as undefined.
beforeEach(async () => {
  shop = await newStore()
  await shop.as('cashier')
  const people = (await shop.owner.select('staff', {})) as { user_id: string; role: string }[]
  owner = people.find(({ role }) => role === 'owner')?.user_id as string
  worker = people.find(({ role }) => role === 'cashier')?.user_id as string
})

describe('a night shift through a change of clocks is one shift, as long as it really was', () => {
  // The offsets are those before and after the night's change, and the last number is the shift's
  // true length in minutes. From 22:00 to 06:00 the clock shows 480; with an hour skipped it is
  // 420, with an hour repeated 540.
  it.each([
    ['Africa/Cairo', '2027-04-29', '+02:00', '+03:00', 420],
    ['Africa/Cairo', '2027-10-28', '+03:00', '+02:00', 540],
    ['Asia/Beirut', '2027-03-27', '+02:00', '+03:00', 420],
    ['Asia/Beirut', '2027-10-30', '+03:00', '+02:00', 540],
  ])('%s, the night of %s', async (zone, date, before, after, length) => {
    await inZone(zone)
    // A bare date is parsed as midnight UTC, so adding 24 hours lands exactly on the next date,
    // whatever clock the machine runs on.
    const next = new Date(Date.parse(date) + 86_400_000).toISOString().slice(0, 10)
    const evening = (time: string) => `${date}T${time}:00${before}`
    const morning = (time: string) => `${next}T${time}:00${after}`
    // Planned at noon, before the shift begins, so that it already holds for this night.
    await at(evening('12:00'), rosters.upsert_staff_weekly_schedule, { p_entries: week('22:00', '06:00') })

    for (const person of [worker, owner]) await at(evening('22:40'), attendance_check_in, {}, person)
    const roster = await at<{ employees: { user_id: string; current_day: object }[] }>(
      morning('01:30'),
      rosters.staff_week_roster,
      {},
    )
    // At 01:30 the calendar has moved on, but the shift under way is still that of the evening.
    // Being late counts from 22:00, and the 15 minutes of grace aren't taken off the 40.
    expect(roster.employees.find(({ user_id }) => user_id === worker)?.current_day).toMatchObject({
      date,
      is_present: true,
      compliance_status: 'late',
      late_minutes: 40,
    })
    await at(morning('05:00'), attendance_check_out, {}, worker)
    // 40 minutes are missing at the start and 60 at the end, hence the 100: a night of 420 leaves
    // 320 worked.
    expect(await judged(morning('09:00'), date)).toMatchObject({
      compliance_status: 'late_and_early',
      scheduled_minutes: length,
      worked_minutes: length - 100,
      early_leave_minutes: 60,
    })

    const correct = (times: object) =>
      at(morning('09:00'), rosters.shift_record_attendance_hm, { p_user_id: worker, p_date: date, ...times })
    // 22:10 is within the grace of 15 minutes, so the shift is on time, yet the 10 minutes are
    // still missing from the work. The 06:00 is read as the next morning.
    await correct({ p_in_hm: '22:10', p_out_hm: '06:00' })
    expect(await judged(morning('09:00'), date)).toMatchObject({
      compliance_status: 'on_time',
      worked_minutes: length - 10,
    })
    // A late arrival after midnight is still that night's.
    await correct({ p_in_hm: '02:00' })
    // Only the arrival was given, so the check-out at 06:00 stays: 02:00 to 06:00 is 240, and the
    // rest of the shift is lateness. In the night of 420 that makes 180, though the clock shows
    // four hours between 22:00 and 02:00.
    expect(await judged(morning('09:00'), date)).toMatchObject({
      worked_minutes: 240,
      late_minutes: length - 240,
    })
  })

  it('a time that was not touched keeps its moment, also in the hour that comes twice', async () => {
    await inZone('Africa/Cairo')
    // Cairo has 23:30 twice on this evening, and the offset says that this is the second. Hours
    // and minutes alone can tell neither that nor the 20 seconds.
    const second = '2027-10-28T23:30:20+02:00'
    await at(second, attendance_check_in, {}, worker)
    await at('2027-10-29T06:00:00+02:00', attendance_check_out, {}, worker)
    const [found] = await log('2027-10-29T09:00:00+02:00')
    // The arrival is once left out and once sent back unchanged, as a form would do. Both have to
    // keep the exact moment, while the check-out really moves from 06:00 to 05:00.
    for (const times of [{ p_out_hm: '05:00' }, { p_in_hm: '23:30', p_out_hm: '05:00' }]) {
      await at('2027-10-29T09:00:00+02:00', rosters.upsert_attendance_hm, {
        p_id: found?.id,
        p_user_id: worker,
        p_date: found?.date,
        ...times,
      })
      const [corrected] = await log('2027-10-29T09:00:00+02:00')
      expect(utc(String(corrected?.check_in))).toBe(utc(second))
      expect(utc(String(corrected?.check_out))).toBe(utc('2027-10-29T05:00:00+02:00'))
    }
  })
})

describe('corrections', () => {
  const day = '2027-01-05'
  // The moment at which corrections are made, 23:00 in Riyadh. Times of the day up to then are
  // past, and 23:30 is still ahead.
  const noon = `${day}T23:00:00+03:00`
  const add = (p_in_hm: string | null, p_out_hm: string | null, more = {}) =>
    at(noon, rosters.upsert_attendance_hm, { p_user_id: worker, p_date: day, p_in_hm, p_out_hm, ...more })
  // Periods as UTC times with the earliest first, so 08:00 in Riyadh reads 05:00. A missing
  // check-out leaves the right side empty.
  const times = async () =>
    (await log(noon))
      .map(({ check_in, check_out }) =>
        [check_in, check_out].map((moment) => moment && utc(String(moment)).slice(11, 16)).join('–'),
      )
      .reverse()

  // Runs after the outer hook, which it needs: the store has to exist before its zone can be set.
  beforeEach(() => inZone('Asia/Riyadh'))

  it('add a period where there is none, and change the one that they name', async () => {
    await add('08:00', '12:00')
    await add('13:00', '17:00')
    await expect(add('11:00', '14:00')).rejects.toMatchObject({ code: 'attendance_overlaps' })
    // Without a check-out the new period is open towards the end, and one minute before 17:00 is
    // enough to clash.
    await expect(add('16:59', null)).rejects.toMatchObject({ code: 'attendance_overlaps' })
    await expect(add('22:00', '23:30')).rejects.toMatchObject({ code: 'time_ahead' })
    await expect(add(null, null)).rejects.toMatchObject({ status: 422 })
    const [afternoon] = await log(noon)
    // With its id the afternoon is changed instead of added to, and its own old times from 13:00
    // to 17:00 don't count as an overlap.
    await add('13:30', '18:00', { p_id: afternoon?.id })
    expect(await times()).toEqual(['05:00–09:00', '10:30–15:00'])
    await shop.owner.delete('employee_attendance', { id: `eq.${afternoon?.id}` })
    expect(await times()).toEqual(['05:00–09:00'])
  })

  it('of a whole day move its ends, and breaks stay', async () => {
    await add('08:00', '12:00')
    await add('13:00', '17:00')
    const ends = (p_in_hm: string, p_out_hm: string | null) =>
      at(noon, rosters.shift_record_attendance_hm, { p_user_id: worker, p_date: day, p_in_hm, p_out_hm })
    // The arrival goes to the first period and the departure to the last; the break from 12:00 to
    // 13:00 stays as it was.
    await ends('07:30', '18:00')
    expect(await times()).toEqual(['04:30–09:00', '10:00–15:00'])
    // An arrival at 12:30 would lie behind the end of the first period at 12:00, so it is refused
    // rather than swallowing the period.
    await expect(ends('12:30', '18:00')).rejects.toMatchObject({ status: 422 })
    // A null departure, unlike one left out, takes the check-out away. The work then runs up to
    // the present: 270 minutes until 12:00 and 600 from 13:00 to 23:00.
    await ends('07:30', null)
    expect(await judged(noon, day)).toMatchObject({ is_present: true, worked_minutes: 270 + 600 })
  })

  it('find a forgotten check-out in nobody’s way', async () => {
    // Never checked out. The period added for the next day must not be refused as overlapping this
    // open one.
    await at('2027-01-04T09:00:00+03:00', attendance_check_in, {}, worker)
    await add('08:00', '16:00')
    // An open period of a past day gives neither presence nor minutes, as nobody knows when it
    // ended. Once the check-out is filled in below, 09:00 to 17:00 counts as 480.
    expect(await judged(noon, '2027-01-04')).toMatchObject({ is_present: false, worked_minutes: 0 })
    await at(noon, rosters.shift_record_attendance_hm, {
      p_user_id: worker,
      p_date: '2027-01-04',
      p_out_hm: '17:00',
    })
    expect(await judged(noon, '2027-01-04')).toMatchObject({ worked_minutes: 480 })
  })

  it('after midnight belong to the night that is under way', async () => {
    const night = '2027-01-06T02:00:00+03:00'
    await at(`${day}T12:00:00+03:00`, rosters.upsert_staff_weekly_schedule, {
      p_entries: week('22:00', '06:00'),
    })
    await at(night, rosters.upsert_attendance_hm, {
      p_user_id: worker,
      p_date: '2027-01-06',
      p_in_hm: '00:30',
      p_out_hm: null,
    })
    // The correction names the 6th, but the shift that began at 22:00 on the 5th is still running.
    // Late is 22:00 to 00:30, and worked is 00:30 to 02:00.
    expect(await judged(night, day)).toMatchObject({
      is_present: true,
      late_minutes: 150,
      worked_minutes: 90,
    })
  })

  it('put an early arrival for a shift from midnight on the evening before', async () => {
    await at('2027-01-04T12:00:00+03:00', rosters.upsert_staff_weekly_schedule, {
      p_entries: week('00:00', '08:00'),
    })
    // 23:50 on the 5th itself would still be ahead at this moment, so it can only mean the evening
    // of the 4th. From there to 08:00 it is 490 minutes, ten more than the shift.
    await add('23:50', '08:00')
    expect(await judged(noon, day)).toMatchObject({ compliance_status: 'on_time', worked_minutes: 490 })
  })
})

it('a changed roster holds for shifts that haven’t begun, and a date’s own entry over it', async () => {
  await inZone('Asia/Riyadh')
  // Plans the week from the given start until 17:00 and answers the first day on which the new
  // plan holds.
  const fill = async (moment: string, start: string) => {
    const entries = { p_entries: week(start, '17:00') }
    const { first_day } = await at<{ first_day: string }>(
      moment,
      rosters.upsert_staff_weekly_schedule,
      entries,
    )
    return first_day
  }
  // Late enough that the shifts asked about have ended, the one on the 20th included.
  const later = '2027-01-20T20:00:00+03:00'
  const starts = (...dates: string[]) =>
    Promise.all(dates.map(async (date) => (await judged(later, `2027-01-${date}`))?.start_time))
  // The first one makes nobody absent on the days before it, nor on one that it would have begun already.
  expect(await fill('2027-01-06T10:00:00+03:00', '09:00')).toBe('2027-01-07')
  // Nine o'clock had passed on the 6th when the plan was made, so the 7th is its first day.
  expect(await starts('05', '06', '07')).toEqual([undefined, undefined, '09:00'])
  // Whoever should have come at nine has the old one today.
  expect(await fill('2027-01-13T10:00:00+03:00', '12:00')).toBe('2027-01-14')
  expect(await starts('12', '13', '14', '20')).toEqual(['09:00', '09:00', '12:00', '12:00'])
  // Before anybody has to come it holds at once, and what was planned for later days is gone.
  expect(await fill('2027-01-14T08:00:00+03:00', '10:00')).toBe('2027-01-14')
  // The 14th had 12:00 from the plan before and now has 10:00, while the 13th, already past, keeps
  // its 09:00.
  expect(await starts('13', '14', '20')).toEqual(['09:00', '10:00', '10:00'])
  // Who has come early keeps the day as well.
  await at('2027-01-15T08:00:00+03:00', attendance_check_in, {}, worker)
  await at('2027-01-15T17:00:00+03:00', attendance_check_out, {}, worker)
  // The new start at 23:00 is still ahead at 18:00, but the worker has already been there that
  // day, so the change waits for the 16th.
  expect(await fill('2027-01-15T18:00:00+03:00', '23:00')).toBe('2027-01-16')
  expect(await judged(later, '2027-01-15')).toMatchObject({
    compliance_status: 'on_time',
    start_time: '10:00',
  })
  expect(await fill('2027-01-16T06:00:00+03:00', '10:00')).toBe('2027-01-16')
  const date = { p_user_id: worker, p_date: '2027-01-18' }
  // An override is for one person and date, so these two fields are dropped from the weekly entry
  // and the rest gets the p_ prefix its arguments carry.
  const [{ user_id: _, day_of_week: __, ...shift }] = week('12:00', '17:00') as [ReturnType<typeof week>[0]]
  await at(later, rosters.upsert_staff_date_override, {
    ...date,
    ...Object.fromEntries(Object.entries(shift).map(([key, value]) => [`p_${key}`, value])),
    p_note: null,
  })
  expect(await starts('18')).toEqual(['12:00'])
  await at(later, rosters.clear_staff_date_override, date)
  // Clearing the override brings the weekly shift back, so the override lay over the plan and
  // didn't replace it.
  expect(await starts('18')).toEqual(['10:00'])
  // Asking from the year 1 shows that days before the first plan add no absences, however far back
  // the period reaches.
  const { summary } = await at<Records>(later, rosters.staff_compliance_report, { p_from: '0001-01-01' })
  // Thursday the 7th to Wednesday the 20th, on one of which somebody came.
  expect(summary).toMatchObject({ total_scheduled_shifts: 14, absent_count: 13, on_time_count: 1 })
})

it('the board has everybody in the day to which a new check-in would belong', async () => {
  await inZone('Asia/Riyadh')
  const plan = (entries: object[]) =>
    at('2027-01-04T08:00:00+03:00', rosters.upsert_staff_weekly_schedule, { p_entries: entries })
  const now = async (moment: string) => {
    const roster = await at<{ employees: { user_id: string; working_day: string; current_day: object }[] }>(
      moment,
      rosters.staff_week_roster,
      {},
    )
    return roster.employees.find(({ user_id }) => user_id === worker)
  }
  await plan(week('22:00', '06:00'))
  await at('2027-01-04T22:00:00+03:00', attendance_check_in, {}, worker)
  await at('2027-01-05T06:05:00+03:00', attendance_check_out, {}, worker)
  // The night is over and checked out, but shortly after its end the board still shows it. By
  // noon, below, the day has turned to the evening to come.
  expect(await now('2027-01-05T06:30:00+03:00')).toMatchObject({
    working_day: '2027-01-04',
    current_day: { date: '2027-01-04', compliance_status: 'on_time' },
  })
  expect(await now('2027-01-05T12:00:00+03:00')).toMatchObject({ working_day: '2027-01-05' })
  // Missed, and over: what counts is the evening to come.
  await plan(week('16:00', '00:00'))
  // Half an hour before its end the shift nobody came to is still the current one. After midnight
  // it is over, and the board moves on to the 7th.
  expect(await now('2027-01-06T23:30:00+03:00')).toMatchObject({ current_day: { date: '2027-01-06' } })
  expect(await now('2027-01-07T00:30:00+03:00')).toMatchObject({
    working_day: '2027-01-07',
    current_day: { date: '2027-01-07', compliance_status: 'scheduled_today' },
  })
  // Checking in confirms what the board said a minute before: the arrival belongs to the 7th and
  // not to the missed shift.
  await at('2027-01-07T00:31:00+03:00', attendance_check_in, {}, worker)
  expect(await now('2027-01-07T00:32:00+03:00')).toMatchObject({ working_day: '2027-01-07' })
})

it('pages read a day on which somebody came without a roster', async () => {
  await shop.owner.rpc('attendance_check_in', {})
  const roster = await readWeekRoster(shop.owner, {})
  // People without a current day are dropped first, so the single expected entry also proves that
  // nobody else has one. The label and grace are what is filled in when no shift was planned.
  expect(roster.employees.flatMap(({ current_day: day }) => day ?? [])).toMatchObject([
    { is_present: true, shift_label: 'غير محدد', grace_minutes: 15 },
  ])
  const { records } = await readCompliance(shop.owner, {})
  expect(records).toMatchObject([{ compliance_status: 'unscheduled_present', start_time: '09:00' }])
})

it('cashiers see the week, and write nothing of it', async () => {
  const cashier = await shop.as('cashier')
  expect(await cashier.rpc('staff_week_roster', {})).toMatchObject({ can_manage: false })
  const who = { p_user_id: worker, p_date: '2027-01-05' }
  // Functions instead of promises, so that an attempt starts only when its refusal is awaited;
  // otherwise the later ones could be rejected before anything listens. The last two only read,
  // and are refused as well.
  for (const attempt of [
    () => cashier.rpc('upsert_staff_weekly_schedule', { p_entries: week('09:00', '17:00') }),
    () => cashier.rpc('clear_staff_date_override', who),
    () => cashier.rpc('shift_record_attendance_hm', { ...who, p_in_hm: '09:00' }),
    () => cashier.rpc('upsert_attendance_hm', { ...who, p_in_hm: '09:00' }),
    () => cashier.rpc('staff_compliance_report', {}),
    () => cashier.rpc('hr_attendance', {}),
  ]) {
    await expect(attempt()).rejects.toMatchObject({ status: 403 })
  }
})
