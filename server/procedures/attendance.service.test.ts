/*
 * Each test starts with a fresh shop and cashier, so every state follows from the calls before it.
 * One walks through a day of coming and going, the other shifts a stored check-in back in time to
 * see when an open period still counts as presence.
 */
import { expect, it } from 'vitest'
import { database, newStore } from '#tests/harness/store.ts'

it('somebody comes, leaves and comes back on one day, and checks nobody else in without the right', async () => {
  const shop = await newStore()
  const cashier = await shop.as('cashier')
  const today = () => cashier.rpc('my_today_attendance', {})
  expect(await today()).toMatchObject({
    is_checked_in: false,
    compliance_status: 'unconfigured',
    grace_minutes: 15,
  })
  await cashier.rpc('attendance_check_in', {})
  // Checking in twice does no harm: the insert selects no row while a presence is under way.
  await cashier.rpc('attendance_check_in', {})
  expect(await today()).toMatchObject({ is_checked_in: true, compliance_status: 'unscheduled_present' })
  await cashier.rpc('attendance_check_out', {})
  expect(await today()).toMatchObject({ is_checked_in: false, has_checked_out: true })
  await expect(cashier.rpc('attendance_check_out', {})).rejects.toMatchObject({ status: 409 })
  await cashier.rpc('attendance_check_in', {})
  expect(await today()).toMatchObject({ is_checked_in: true })
  // Only another person's id asks for the attendance right; without one the cashier would check in
  // themselves.
  const [owner] = (await shop.owner.select('staff', { filters: { role: 'eq.owner' } })) as {
    user_id: string
  }[]
  await expect(cashier.rpc('attendance_check_in', { p_user_id: owner?.user_id })).rejects.toMatchObject({
    status: 403,
  })
})

it.each([
  ['a night shift goes on after midnight', 3, true],
  ['a check-out that was forgotten yesterday keeps nobody from starting today', 20, false],
])('%s', async (_case, hours, isAtWork) => {
  const shop = await newStore()
  const cashier = await shop.as('cashier')
  await cashier.rpc('attendance_check_in', {})
  // Both cases date the row yesterday, so only the hours since check-in, 3 or 20, decide whether
  // it is still under way.
  await database().platform((db) =>
    db.query(
      `update store.employee_attendance set date = date - 1, check_in = now() - make_interval(hours => $2)
        where tenant_id = $1`,
      [shop.id, hours],
    ),
  )
  const today = () => cashier.rpc('my_today_attendance', {})
  expect(await today()).toMatchObject({ is_checked_in: isAtWork })
  await cashier.rpc(isAtWork ? 'attendance_check_out' : 'attendance_check_in', {})
  expect(await today()).toMatchObject({ is_checked_in: !isAtWork })
})
