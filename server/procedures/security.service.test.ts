/*
 * Runs the procedures for supervisor PINs, devices and the closing of a store through a real
 * sign-in, so that rights, sessions and stored rows are tested together. One shop, its till and
 * the owner's token serve all tests, and each test hires the staff it needs. A second shop shows
 * that nothing reaches across stores. The first test must find no PIN in the shop, and its steps
 * build on each other, since failed tries add up until a correct PIN clears them.
 */
import { beforeAll, expect, it, vi } from 'vitest'
import { openDeletionRequests } from '#server/identity/accounts.ts'
import { database } from '#tests/harness/store.ts'
import { newShop, type Shop, type SignInService, signInService, type Till } from '#tests/sign-in-service.ts'

let service: SignInService
let shop: Shop
let till: Till
let owner: string

beforeAll(async () => {
  service = await signInService()
  shop = await newShop()
  till = service.till(shop)
  owner = await tokenOf(shop.ownerEmail)
})

/**
 * `till` is read at the call, so the default works once `beforeAll` has set it.
 */
const tokenOf = async (email: string, at = till) => (await at.signIn(email)).body.access_token as string

it('a supervisor approves with a PIN that is theirs alone in the store', async () => {
  const manager = await shop.hire('manager')
  const cashier = await shop.hire('cashier')
  const token = await tokenOf(cashier.email)
  const verify = async (p_pin: string) =>
    (await till.rpc('verify_supervisor_pin', { p_pin, p_action: 'pos_refund', p_details: 'مرتجع 20' }, token))
      .body
  const setPin = (p_user_id: string, p_pin: string, by = owner) =>
    till.rpc('set_supervisor_pin', { p_user_id, p_pin }, by)

  expect((await till.rpc('has_supervisor_pin', {}, token)).body).toBe(false)
  expect((await setPin(manager.id, '2468')).status).toBe(200)
  expect((await till.rpc('has_supervisor_pin', {}, token)).body).toBe(true)
  // A PIN is looked up without a name, so two supervisors of one store can't share it.
  expect((await setPin(shop.ownerId, '2468')).status).toBe(409)
  expect((await setPin(cashier.id, '1357')).status, 'a cashier approves nothing').toBe(404)
  expect((await setPin(manager.id, '1111', token)).status, 'a cashier sets nothing').toBe(403)
  // Sorted by role, the owner first, and without the cashier, whose role can hold no PIN.
  const list = (await till.rpc('list_supervisor_pins', {}, owner)).body
  expect(list.map((row: { user_id: string; has_pin: boolean }) => [row.user_id, row.has_pin])).toEqual([
    [shop.ownerId, false],
    [manager.id, true],
  ])
  expect(JSON.stringify(list)).not.toContain('pin_hash')

  expect(await verify('9999')).toEqual({ ok: false, error: 'رمز المشرف غير صحيح' })
  // A correct PIN also clears the failure just before it, so the count below starts from zero.
  expect(await verify('2468')).toEqual({ ok: true, supervisor_name: 'manager' })
  const approval = await database().platform(
    (db) =>
      db.row`select action, supervisor_id, details, used_at from approvals where cashier_id = ${cashier.id}`,
  )
  // `used_at` is empty because the approval is only granted here; no refund has spent it yet.
  expect(approval).toEqual({
    action: 'pos_refund',
    supervisor_id: manager.id,
    details: 'مرتجع 20',
    used_at: null,
  })

  // The same digits mean nothing elsewhere: the store's id goes into both the hash and the lookup.
  const otherShop = await newShop()
  const otherTill = service.till(otherShop)
  const stranger = await tokenOf(otherShop.ownerEmail, otherTill)
  const elsewhere = { p_pin: '2468', p_action: 'pos_refund' }
  expect((await otherTill.rpc('verify_supervisor_pin', elsewhere, stranger)).body.ok).toBe(false)

  // The PIN's row stays; the role is checked anew at each try. This refusal is the first counted
  // failure.
  await database().platform((db) => db.rows`update staff set role = 'cashier' where user_id = ${manager.id}`)
  expect((await verify('2468')).ok, 'no longer a supervisor').toBe(false)
  await database().platform((db) => db.rows`update staff set role = 'manager' where user_id = ${manager.id}`)
  // A note that the log can't take makes no try free.
  const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const unwritable = { p_action: 'pos_refund', p_details: 'a\0b' }
  // PostgreSQL can't store the NUL in the note, so the transaction that logs the failure is rolled
  // back. The count was committed in one of its own and stands: 1 + 4 makes the five free tries.
  for (let n = 0; n < 4; n++) {
    await till.rpc('verify_supervisor_pin', { p_pin: `000${n}`, ...unwritable }, token)
  }
  log.mockRestore()
  // The sixth try is refused although its PIN is right, since the lock is checked first.
  expect((await verify('2468')).error).toContain('محاولات كثيرة')
})

it('a device is seen by its store alone, renamed, ended and forgotten', async () => {
  const cashier = await shop.hire('cashier')
  // A till of its own gives the cashier another device than the owner's, which has to stay signed
  // in to end this one.
  const from = service.till(shop)
  const token = await tokenOf(cashier.email, from)
  const mine = (await from.rpc('my_device', {}, token)).body
  expect(mine).toMatchObject({ label: 'صندوق 1', status: 'active', is_current: true, email: cashier.email })
  expect((await from.rpc('my_device_rename', { p_name: ' المدخل ' }, token)).body.display_name).toBe('المدخل')
  expect((await from.rpc('console_devices', {}, token)).status).toBe(403)

  const otherShop = await newShop()
  const otherTill = service.till(otherShop)
  const stranger = await tokenOf(otherShop.ownerEmail, otherTill)
  const asked = { p_device_id: mine.id, p_name: 'لي' }
  // The stranger is an owner and passes the check of rights, so the 404 comes from looking for the
  // device among their own store's.
  for (const name of ['console_device_rename', 'console_device_revoke', 'console_device_forget']) {
    expect((await otherTill.rpc(name, asked, stranger)).status, name).toBe(404)
  }

  const forget = () => till.rpc('console_device_forget', { p_device_id: mine.id }, owner)
  // The cashier's session still lives on it; only revoking ends that and lets the device be
  // forgotten.
  expect((await forget()).status, 'still active').toBe(409)
  expect((await till.rpc('console_device_revoke', { p_device_id: mine.id }, owner)).status).toBe(200)
  const left = (await forget()).body.devices.map((device: { id: string }) => device.id)
  expect(left).not.toContain(mine.id)
  // Ending the device one is using is refused: signing out is the way to do that.
  const own = (await till.rpc('my_device', {}, owner)).body
  expect((await till.rpc('console_device_revoke', { p_device_id: own.id }, owner)).status).toBe(400)
})

it('only the owner asks for the end of the store, and once', async () => {
  const admin = await tokenOf((await shop.hire('admin')).email)
  const ask = (token: string) => till.rpc('request_account_deletion', { p_reason: 'انتقال' }, token)
  expect((await ask(admin)).status).toBe(403)
  // The second request meets the open one, adds nothing and still succeeds.
  expect([(await ask(owner)).status, (await ask(owner)).status]).toEqual([200, 200])
  // The list isn't limited to this shop, hence the filter; matching against an array of one also
  // proves there is no second request.
  const requests = (await openDeletionRequests(database())).filter(({ slug }) => slug === shop.slug)
  expect(requests).toMatchObject([{ email: shop.ownerEmail, reason: 'انتقال' }])
})
