/*
 * Asks the database's app.working_day to which date a moment belongs, above all around midnight
 * and on nights when the clocks change. Each case gets its own store, time zone and, unless nobody
 * planned it, the same shift on all seven days.
 */
import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'

/**
 * Ends on the morning after it began, so 00:30 on the 5th still belongs to the 4th.
 */
const night = { start: '22:00', end: '06:00' }
/**
 * Begins with the date itself: somebody ten minutes early, at 23:50 on the 4th, is already working
 * the 5th.
 */
const midnight = { start: '00:00', end: '08:00' }
const evening = { start: '16:00', end: '00:00' }
const day = { start: '09:00', end: '17:00' }

// The offset written in each moment settles which instant is meant; 23:30 in Cairo on 2027-10-28
// happens twice, and +02:00 picks the second.
it.each([
  ['half past midnight in a night shift', 'Asia/Riyadh', night, '2027-01-05T00:30:00+03:00', '2027-01-04'],
  ['early for a shift from midnight', 'Asia/Riyadh', midnight, '2027-01-04T23:50:00+03:00', '2027-01-05'],
  ['late for it', 'Asia/Riyadh', midnight, '2027-01-05T01:30:00+03:00', '2027-01-05'],
  ['the last minute of an evening shift', 'Asia/Riyadh', evening, '2027-01-04T23:59:00+03:00', '2027-01-04'],
  [
    'after an evening shift that was missed',
    'Asia/Riyadh',
    evening,
    '2027-01-05T00:20:00+03:00',
    '2027-01-05',
  ],
  ['hours away from any shift', 'Asia/Riyadh', day, '2027-01-05T00:30:00+03:00', '2027-01-05'],
  ['nobody planned it', 'Asia/Riyadh', null, '2027-01-05T00:30:00+03:00', '2027-01-05'],
  // Cairo: 2027-04-30 has no hour from 00:00, 2027-10-28 has the one from 23:00 twice.
  ['the clocks go forward at midnight', 'Africa/Cairo', night, '2027-04-30T01:10:00+03:00', '2027-04-29'],
  [
    'a shift from the hour that is skipped',
    'Africa/Cairo',
    midnight,
    '2027-04-29T23:50:00+02:00',
    '2027-04-30',
  ],
  ['the second 23:30 of the night', 'Africa/Cairo', midnight, '2027-10-28T23:30:00+02:00', '2027-10-29'],
  [
    'the end of a night that is an hour longer',
    'Africa/Cairo',
    night,
    '2027-10-29T05:30:00+02:00',
    '2027-10-28',
  ],
  ['Beirut loses its first hour of the day', 'Asia/Beirut', night, '2027-03-28T01:30:00+03:00', '2027-03-27'],
  ['the second 23:50 there', 'Asia/Beirut', midnight, '2027-10-30T23:50:00+02:00', '2027-10-31'],
])('a moment’s working day: %s', async (_case, zone, shift, moment, expected) => {
  const shop = await newStore()
  const found = await database().platform(async (db) => {
    // The last argument keeps the setting to the current transaction, so it has to be made in the
    // same callback as the queries that rely on it.
    await db.value`select set_config('vantu.store', ${shop.id}, true)`
    await db.rows`update stores set time_zone = ${zone} where id = ${shop.id}`
    const person = await db.value<string>`select user_id from staff where tenant_id = ${shop.id}`
    if (shift) {
      // The plan holds from a date before all the moments above, so the evening before is planned
      // as well.
      await db.rows`
        insert into staff_weekly_schedules (user_id, day_of_week, holds_from, start_time, end_time)
        select ${person}, n, '2027-01-03', ${shift.start}, ${shift.end} from generate_series(0, 6) n`
    }
    return db.value`select app.working_day(${person}, ${moment})`
  })
  expect(found).toBe(expected)
})
