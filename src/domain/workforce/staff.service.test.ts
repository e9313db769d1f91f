/*
 * Plays two forms opened on the same person against a test store, to hold `staffApi.save` to
 * writing only what its own form changed. The steps build on one another: each save meets what
 * those before it left.
 */
import { expect, it } from 'vitest'
import { changedMeanwhile } from '#src/core/changed-fields.ts'
import { newStore } from '#tests/harness/store.ts'
import { type StaffMemberUpdate, staffApi } from './staff.ts'

it('of two administrators with one person open neither takes back what the other has changed', async () => {
  const { owner } = await newStore()
  // As the form shows them: with the rights that come with the role.
  const opened: StaffMemberUpdate = {
    displayName: 'سعاد',
    role: 'cashier',
    permissions: { pos: true, sales: true, refunds: true, coupons: false },
    phone: null,
    salary: 4000,
    commissionRate: 0,
    password: null,
  }
  const { id } = await staffApi.create(owner, {
    ...opened,
    email: 'suad@staff.test',
    password: 'first-password',
  })
  // Compares with the same `opened` each time, not with what an earlier save left, just as a form
  // that has stood open would.
  const save = (change: Partial<StaffMemberUpdate>) =>
    staffApi.save(owner, id, { ...opened, ...change }, opened)
  const tick = (change: Record<string, boolean>) => ({ permissions: { ...opened.permissions, ...change } })

  await save({ ...tick({ refunds: false }), salary: 4500 })
  // `refunds` is still ticked as when opened, so it is no change and the first save's refusal
  // stays.
  await save({ ...tick({ coupons: true }), phone: '0500000000' })
  const after = {
    permissions: { pos: true, sales: true, refunds: false, coupons: true },
    salary: 4500,
    phone: '0500000000',
  }
  expect(await staffApi.get(owner, id)).toMatchObject(after)

  // The salary was opened at 4000 and is 4500 by now, so 5000 is refused, and the untouched `pos`
  // isn't written either.
  await expect(save({ ...tick({ pos: false }), salary: 5000 })).rejects.toThrow(changedMeanwhile)
  expect(await staffApi.get(owner, id)).toMatchObject(after)

  // Another role brings its own rights, but for what was taken from this person meanwhile.
  await save({ role: 'manager', ...tick({ coupons: true, void_sale: true }) })
  expect(await staffApi.get(owner, id)).toMatchObject({
    role: 'manager',
    permissions: { pos: true, void_sale: true, refunds: false, settings: false },
  })
})
