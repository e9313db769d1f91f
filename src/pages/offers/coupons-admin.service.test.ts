/*
 * Takes one coupon through its whole life in a store that the harness sets up: created, looked up,
 * validated, switched off and removed. The steps share that store and their order matters, because
 * each reads what the earlier ones wrote. The table of cases after it needs no store; it gives the
 * label function a fixed clock.
 */
import { expect, it } from 'vitest'
import { couponsApi } from '#src/domain/sales/coupons.ts'
import { newStore } from '#tests/harness/store.ts'
import { type CouponFields, couponStatusLabel, couponsAdminApi } from './coupons-admin.ts'

/**
 * The value has three decimals so that the lookup further down shows it comes back unrounded. Zero
 * in max_uses stands for no limit.
 */
const coupon: CouponFields = {
  code: 'WELCOME10',
  discount_type: 'percentage',
  discount_value: 12.345,
  min_amount: 0,
  max_uses: 0,
  expires_at: '2027-03-20T23:59:59',
  is_active: true,
}

it('a coupon counts for its last day whole, and its code is its own', async () => {
  const { owner } = await newStore()
  const created = await couponsAdminApi.create(owner, coupon)
  const { id } = created
  expect(await couponsAdminApi.codeExists(owner, 'WELCOME10')).toBe(true)
  // With its own id left out, no other row holds the code, so an edited coupon can keep it.
  expect(await couponsAdminApi.codeExists(owner, 'WELCOME10', id)).toBe(false)
  await expect(couponsAdminApi.create(owner, coupon)).rejects.toThrow()

  const found = await couponsApi.byCode(owner, ' welcome10 ')
  // Compares just the start of the stamp, so a fraction or zone after the seconds is accepted.
  expect(found).toMatchObject({ ...coupon, expires_at: expect.stringMatching(/^2027-03-20T23:59:59/) })
  expect(await couponsApi.validate(owner, 'WELCOME10', 100)).toMatchObject({ ok: true })
  await couponsAdminApi.save(owner, created, { is_active: false })
  expect(await couponsApi.validate(owner, 'WELCOME10', 100)).toMatchObject({ ok: false })
  await couponsAdminApi.remove(owner, id)
  expect(await couponsAdminApi.list(owner)).toEqual([])
})

it.each([
  ['usable on its last day', {}, '2027-03-20T22:00:00', 'صالح'],
  ['expired the day after', {}, '2027-03-21T00:00:00', 'منتهٍ'],
  ['switched off comes before expired', { is_active: false }, '2027-03-21T00:00:00', 'معطّل'],
  ['used up at its last use', { max_uses: 5, used_count: 5 }, '2027-01-01T00:00:00', 'مستنفد'],
  ['one use left', { max_uses: 5, used_count: 4 }, '2027-01-01T00:00:00', 'صالح'],
  ['without a limit', { max_uses: 0, used_count: 900 }, '2027-01-01T00:00:00', 'صالح'],
])('%s', (_rule, state, now, label) => {
  // The state is spread last and so overrides the zero used_count. Neither date names a zone, so
  // both are read as local time and the result is the same in any zone.
  expect(couponStatusLabel({ ...coupon, used_count: 0, ...state }, new Date(now))).toBe(label)
})
