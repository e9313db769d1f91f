/*
 * Checks the status and minutes that judgeDay gives for a plan, the presences and the current
 * time, without a database.
 */
import { expect, it } from 'vitest'
import { judgeDay } from './working-day.ts'

/**
 * All times fall on one day in UTC, so the result does not hang on the machine's time zone.
 */
const at = (time: string) => Date.parse(`2027-01-03T${time}:00Z`)
/**
 * The grace decides whether somebody is late, not by how much: 09:15 is still in time, while 09:16
 * counts 16 minutes from the start, not 1.
 */
const plan = { isWorking: true, start: at('09:00'), end: at('17:00'), graceMinutes: 15 }
/**
 * Without a second time the presence stays open, as for somebody still at work.
 */
const was = (from: string, to?: string) => [{ from: at(from), to: to ? at(to) : null }]

it.each([
  ['nobody planned it and nobody came', null, [], '12:00', 'unconfigured', 0, 0],
  ['somebody came unplanned', null, was('09:00'), '12:00', 'unscheduled_present', 0, 0],
  [
    'a day off that was worked',
    { ...plan, isWorking: false },
    was('09:00', '11:00'),
    '12:00',
    'overtime_day',
    0,
    0,
  ],
  ['before the start', plan, [], '08:00', 'scheduled_today', 0, 0],
  ['within the grace nobody is late', plan, [], '09:15', 'scheduled_today', 0, 0],
  ['late and not in', plan, [], '09:16', 'late_not_in', 16, 0],
  ['never came', plan, [], '17:00', 'absent', 0, 0],
  ['at work on time', plan, was('09:10'), '12:00', 'present_on_time', 0, 0],
  ['came late, left early', plan, was('09:30', '16:00'), '18:00', 'late_and_early', 30, 60],
  [
    'a break in between is not leaving early',
    plan,
    [...was('09:00', '12:00'), ...was('13:00', '17:00')],
    '18:00',
    'on_time',
    0,
    0,
  ],
  [
    'a forgotten check-out',
    plan,
    [{ from: at('09:30'), to: null, isForgotten: true }],
    '23:00',
    'late',
    30,
    0,
  ],
  ['only the departure is known', plan, [{ from: null, to: at('16:00') }], '18:00', 'early_leave', 0, 60],
])('%s', (_case, day, presences, now, status, late, early) => {
  expect(judgeDay(day, presences, at(now), true)).toMatchObject({
    status,
    lateMinutes: late,
    earlyLeaveMinutes: early,
  })
})
