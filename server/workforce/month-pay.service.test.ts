/*
 * Checks `monthPay` on a real test database: staff rows are changed and sales and ledger lines
 * written on chosen days of 2027, and each month is then asked for as seen on 1 June. The changes
 * go to `staff` while the figures are read from `staff_terms`, so these tests also hold how the
 * one becomes dated rows of the other. The last test uses the store and person set up beforehand;
 * the other two make stores of their own.
 */
import { beforeAll, expect, it } from 'vitest'
import { storeItself } from '#server/caller.ts'
import type { Db } from '#server/database/connection.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import { monthPay } from './month-pay.ts'

let shop: TestStore
let person: string

/** As the server, on a day of the store's own calendar. */
const on = <Answer>(day: string, work: (db: Db) => Promise<Answer>) =>
  database().as({ ...storeItself(shop.id), at: `${day}T12:00:00+03:00` }, 'procedures', work)

/**
 * `columns` goes into the statement as it is written, and further values would start at $2 because
 * $1 is the person.
 */
const change = (day: string, columns: string, ...values: unknown[]) =>
  on(day, (db) => db.query(`update staff set ${columns} where user_id = $1`, [person, ...values]))

const sold = (day: string, net: number) =>
  on(
    day,
    (db) => db.rows`
      insert into seller_days (day, user_id, payment_method, invoices, total, discount, tax, net)
      values (${day}, ${person}, 'cash', 1, ${net}, 0, 0, ${net})`,
  )

const moved = (day: string, type: string, amount: number, period = day.slice(0, 7)) =>
  on(
    day,
    (db) =>
      db.rows`insert into employee_ledger (user_id, type, amount, period) values (${person}, ${type}, ${amount}, ${period})`,
  )

beforeAll(async () => {
  shop = await newStore()
  person = await on('2027-01-20', async (db) => {
    const owner = await db.value<string>`select user_id from staff`
    // Hired later than the account was made.
    await db.rows`delete from staff_terms`
    // January is thereby the first month there is, and it begins without a salary, so the first
    // one given in February has a month to reach back to.
    await db.rows`
      insert into staff_terms (user_id, starts_on, salary, commission_rate, is_active) values (${owner}, '2027-01-20', 0, 0, true)`
    return owner as string
  })
})

it('a first salary of who had a commission holds from its month, and the months before stay paid', async () => {
  const other = await newStore()
  const owed = (period: string) =>
    database().as({ ...storeItself(other.id), at: '2027-06-01T12:00:00+03:00' }, 'procedures', async (db) =>
      (await monthPay(db, period)).map(({ base_salary, commission }) => [base_salary, commission]),
    )
  const change = (day: string, columns: string) =>
    database().as({ ...storeItself(other.id), at: `${day}T12:00:00+03:00` }, 'procedures', (db) =>
      db.query(`update staff set ${columns}`),
    )
  await database().as(storeItself(other.id), 'procedures', async (db) => {
    await db.rows`update staff_terms set starts_on = '2027-01-01'`
    await db.rows`
      insert into seller_days (day, user_id, payment_method, invoices, total, discount, tax, net)
      select day, user_id, 'cash', 1, 1000, 0, 0, 1000 from staff cross join unnest('{2027-01-09,2027-02-09,2027-03-09}'::date[]) day`
  })
  await change('2027-01-20', 'commission_rate = 2')
  await change('2027-02-20', 'salary = 3000')
  await change('2027-03-20', 'commission_rate = 5')
  // January keeps its salary of 0 because a commission of 2% held then: 1000 × 2% = 20. A salary
  // set on 20 February counts for all of February, and the 5% of 20 March also for the sale of 9
  // March, which gives 50.
  expect([await owed('2027-01'), await owed('2027-02'), await owed('2027-03')]).toEqual([
    [[0, 20]],
    [[3000, 20]],
    [[3000, 50]],
  ])
})

it('a first salary that is corrected on the same day is corrected for the months before, a later raise is not', async () => {
  const other = await newStore()
  const as = (day: string, hour = 12) => ({ ...storeItself(other.id), at: `${day}T${hour}:00:00+03:00` })
  const change = (day: string, columns: string) =>
    database().as(as(day), 'procedures', (db) => db.query(`update staff set ${columns}`))
  const owed = (period: string) =>
    database().as(as('2027-06-01'), 'procedures', async (db) => (await monthPay(db, period))[0]?.base_salary)
  await database().as(
    as('2027-01-01'),
    'procedures',
    (db) => db.rows`update staff_terms set starts_on = '2027-01-01'`,
  )
  await change('2027-03-10', 'salary = 30000')
  await change('2027-03-10', 'salary = 3000')
  // No commission was set before this first salary, so it reaches back to January; the second
  // change replaces the 30000 in both months instead of counting as a raise.
  expect([await owed('2027-01'), await owed('2027-03')]).toEqual([3000, 3000])
  // Who comes back and gets a raise on one day was paid by the old salary until then.
  await change('2027-04-10', 'is_active = false')
  await change('2027-05-01', 'is_active = true')
  await change('2027-05-01', 'salary = 5000')
  expect([await owed('2027-01'), await owed('2027-03'), await owed('2027-05')]).toEqual([3000, 3000, 5000])
})

it('pay goes by what held in its month, and what is below zero moves on', async () => {
  await change('2027-02-03', 'salary = 3000, commission_rate = 2')
  await sold('2027-01-25', 1000)
  await sold('2027-02-10', 5000)
  await change('2027-03-02', 'salary = 3100')
  await moved('2027-02-05', 'advance', 3500)
  // Paid in March but for January, so it lowers what January has left and leaves March alone.
  await moved('2027-03-04', 'salary', 3000, '2027-01')
  await moved('2027-03-04', 'bonus', 100.5)
  await change('2027-04-10', 'is_active = false')

  const asked = (period: string) =>
    on('2027-06-01', async (db) =>
      (await monthPay(db, period)).map(({ base_salary, commission, carried, due, remaining }) => [
        base_salary,
        commission,
        carried,
        due,
        remaining,
      ]),
    )
  expect(await asked('2026-12'), 'not here yet').toEqual([])
  expect(await asked('2027-01'), 'the first salary holds since the person joined').toEqual([
    [3000, 20, 0, 3020, 20],
  ])
  // 3000 + 100 - 3500 = -400. The 20 left of January is not added, since only a remainder below
  // zero is carried.
  expect(await asked('2027-02')).toEqual([[3000, 100, 0, -400, -400]])
  expect(await asked('2027-03')).toEqual([[3100, 0, -400, 2800.5, 2800.5]])
  // The day of leaving, 10 April, still counts: 3100 × 10 / 30.
  expect(await asked('2027-04'), 'ten days of thirty').toEqual([[1033.33, 0, 0, 1033.33, 1033.33]])
  expect(await asked('2027-05')).toEqual([])
})
