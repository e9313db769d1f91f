import { randomBytes } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { createStore } from '#server/seed/stores.ts'
import { database } from '#tests/harness/store.ts'
import {
  newShop,
  password,
  type Shop,
  type SignInService,
  signInService,
  type Till,
} from '#tests/sign-in-service.ts'

let service: SignInService
let shop: Shop
let till: Till
let owner: string

beforeAll(async () => {
  service = await signInService()
  shop = await newShop()
  till = service.till(shop)
  owner = (await till.signIn(shop.ownerEmail)).body.access_token
})

const terms = {
  p_display_name: 'سعاد',
  p_role: 'cashier',
  p_permissions: { refunds: true },
  p_phone: '0500000000',
  p_salary: 4000,
  p_commission_rate: 2.5,
}
const create = (p_email: string, p_password: string, by = owner, at = till) =>
  at.rpc('create_staff_member', { p_email, p_password, ...terms }, by)

it('a new member signs in with what the owner chose, and again after a change', async () => {
  const email = `suad@${shop.slug}.test`
  const { body } = await create(email, 'first-password')
  expect(body).toMatchObject({
    email,
    role: 'cashier',
    permissions: { refunds: true },
    salary: 4000,
    commission_rate: 2.5,
    linked_existing_account: false,
  })
  const session = (await till.signIn(email, 'first-password')).body
  const change = { p_user_id: body.user_id, ...terms, p_role: 'manager' }
  expect((await till.rpc('update_staff_member', change, session.access_token)).status).toBe(403)
  await till.rpc('update_staff_member', { ...change, p_password: null }, owner)
  expect((await till.refresh(session.refresh_token)).status).toBe(200)
  await till.rpc('update_staff_member', { ...change, p_password: 'second-password' }, owner)
  expect((await till.refresh(session.refresh_token)).status).toBe(401)
  expect((await till.signIn(email, 'second-password')).status).toBe(200)
})

it('an account of another store is linked and stays its own person’s', async () => {
  const other = await newShop()
  const person = await other.hire('manager')
  await service.till(other).signIn(person.email)
  expect(await create(person.email, 'taken-over-now')).toMatchObject({
    status: 409,
    body: { code: 'account_exists' },
  })
  const linked = (await create(person.email, '')).body
  expect(linked).toMatchObject({ user_id: person.id, linked_existing_account: true, is_shared_account: true })
  expect(linked).toMatchObject({ needs_own_password: false })
  const reset = { p_user_id: person.id, ...terms, p_password: 'taken-over-now' }
  expect((await till.rpc('update_staff_member', reset, owner)).status).toBe(403)
  expect((await till.signIn(person.email)).status).toBe(200)

  await till.rpc('set_staff_active', { p_user_id: person.id, p_active: false }, owner)
  expect((await till.signIn(person.email)).body.code).toBe('user_banned')
  expect((await service.till(other).signIn(person.email)).status).toBe(200)
  expect((await create(`unknown@${shop.slug}.test`, '')).status).toBe(404)
})

it('a password that a store gave opens that store alone, until its person has chosen one', async () => {
  const email = `given@${shop.slug}.test`
  const other = await newShop()
  const elsewhere = service.till(other)
  const otherOwner = (await elsewhere.signIn(other.ownerEmail)).body.access_token
  const { user_id } = (await create(email, 'given-password')).body
  expect((await create(email, '', otherOwner, elsewhere)).body).toMatchObject({ needs_own_password: true })

  // The other store's link has never been used: it takes nothing from this one, also where no address names a store.
  const typed = { email, password: 'given-password' }
  const portal = { origin: 'http://localhost:3000' }
  expect((await till.send('POST', '/auth/v1/token?grant_type=password', typed, portal)).status).toBe(200)
  const reset = { p_user_id: user_id, ...terms, p_password: 'given-again' }
  expect((await till.rpc('update_staff_member', reset, owner)).status).toBe(200)
  expect((await elsewhere.rpc('update_staff_member', reset, otherOwner)).status).toBe(403)

  expect((await elsewhere.signIn(email, 'given-again')).body.code).toBe('login_scope_denied')
  const { access_token } = (await till.signIn(email, 'given-again')).body
  await till.prove(email, access_token, 'given-again')
  await till.auth('/user', { password: 'chosen-myself' }, access_token, 'PUT')
  expect((await elsewhere.signIn(email, 'chosen-myself')).status).toBe(200)
  expect((await till.rpc('update_staff_member', reset, owner)).status, 'shared from now on').toBe(403)
})

it('an address that has an account owns a new store only when that is meant', async () => {
  const make = (link: boolean) =>
    createStore(database(), {
      slug: `l${randomBytes(6).toString('hex')}`,
      name: 'الفرع الثاني',
      owner: { email: shop.ownerEmail, name: 'المالك', link },
    })
  await expect(make(false)).rejects.toThrow(shop.slug)
  expect(await make(true)).toMatchObject({ ownerId: shop.ownerId, password: null })
})

it('the owner stays the owner, whoever else is an admin', async () => {
  const admin = await shop.hire('admin')
  const token = (await till.signIn(admin.email)).body.access_token
  const change = { p_user_id: shop.ownerId, ...terms, p_role: 'admin' }
  expect(
    (await till.rpc('update_staff_member', { ...change, p_password: 'taken-over-now' }, token)).status,
  ).toBe(403)
  expect(
    (await till.rpc('set_staff_active', { p_user_id: shop.ownerId, p_active: false }, token)).status,
  ).toBe(409)
  expect((await till.rpc('update_staff_member', change, token)).status).toBe(200)
  const again = await till.signIn(shop.ownerEmail, password)
  const claims = JSON.parse(Buffer.from(again.body.access_token.split('.')[1], 'base64url').toString())
  expect(claims.app_metadata).toMatchObject({ role: 'owner', display_name: 'سعاد' })
})

it('a change names what it changes, and holds from the next request on', async () => {
  const email = `hala@${shop.slug}.test`
  const owner = (await till.signIn(shop.ownerEmail)).body.access_token
  const { user_id: p_user_id } = (await create(email, 'first-password', owner)).body
  const { access_token } = (await till.signIn(email, 'first-password')).body
  const search = () => till.rpc('activity_recent', {}, access_token)
  expect((await search()).status).toBe(200)
  await till.rpc('update_staff_member', { p_user_id, p_salary: 4100.125 }, owner)
  expect((await search()).status, 'nothing of her rights has changed').toBe(200)
  await till.rpc('update_staff_member', { p_user_id, p_permissions: {} }, owner)
  expect((await search()).status).toBe(401)
  const [row] = (
    await till.send('GET', `/rest/v1/staff?user_id=eq.${p_user_id}`, undefined, {
      authorization: `Bearer ${owner}`,
    })
  ).body
  expect(row).toMatchObject({ phone: terms.p_phone, role: 'cashier', salary: 4100.13, permissions: {} })
})
