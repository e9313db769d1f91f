/*
 * Exercises hiring, password changes, deactivation and sign-in of staff through a running service,
 * mostly where two stores have an address or an account in common. The suite keeps one service,
 * one shop, its till and its owner's token for the whole run, so members pile up in the same shop
 * and are told apart by address. Two set-ups recur: `create` at two stores gives one address two
 * separate accounts, whereas `hire` with an existing id puts one account in both. Some states,
 * such as which store gave a password, are written straight to the database.
 */
import { randomBytes } from 'node:crypto'
import { beforeAll, expect, it } from 'vitest'
import { giveTicket } from '#server/identity/tickets.ts'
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
/**
 * The access token of the shop's owner, not an id; it is what `create` acts with unless told
 * otherwise.
 */
let owner: string

beforeAll(async () => {
  service = await signInService()
  shop = await newShop()
  till = service.till(shop)
  owner = (await till.signIn(shop.ownerEmail)).body.access_token
})

/**
 * Holds no address and no password, so it can be spread into a hiring as well as into an update.
 * An update that spreads it without `p_password` leaves the password as it was.
 */
const terms = {
  p_display_name: 'سعاد',
  p_role: 'cashier',
  p_permissions: { refunds: true },
  p_phone: '0500000000',
  p_salary: 4000,
  p_commission_rate: 2.5,
}
/**
 * To hire at another store, pass both its owner's token and its till; the defaults belong to the
 * shared shop.
 */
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
  })
  const session = (await till.signIn(email, 'first-password')).body
  const change = { p_user_id: body.user_id, ...terms, p_role: 'manager' }
  // A member can't change her own terms: the same change succeeds below with the owner's token.
  expect((await till.rpc('update_staff_member', change, session.access_token)).status).toBe(403)
  await till.rpc('update_staff_member', { ...change, p_password: null }, owner)
  // A new role with a null password leaves the session renewable; the next update, which does set
  // a password, ends it.
  expect((await till.refresh(session.refresh_token)).status).toBe(200)
  await till.rpc('update_staff_member', { ...change, p_password: 'second-password' }, owner)
  expect((await till.refresh(session.refresh_token)).status).toBe(401)
  expect((await till.signIn(email, 'second-password')).status).toBe(200)
})

/** Where no address names a store. */
const atPortal = (email: string, typed: string) =>
  till.send(
    'POST',
    '/auth/v1/token?grant_type=password',
    { email, password: typed },
    { origin: 'http://localhost:3000' },
  )

it.each(['before', 'after'])(
  'a store that has hired somebody %s this one does not get in as them, and keeps nobody out',
  async (order) => {
    const email = `mona-${order}@${shop.slug}.test`
    const other = await newShop()
    const elsewhere = service.till(other)
    const otherOwner = (await elsewhere.signIn(other.ownerEmail)).body.access_token
    const hire = () => create(email, 'given-by-this-store')
    // With 'after', this store hires first and the other follows; with 'before', `member` stays
    // null and the hiring happens further down, once the other account has its password and app.
    // The expectations are the same either way.
    const member = order === 'after' ? await hire() : null

    // Whoever runs the other store chooses "her own" password, and an authenticator app that she doesn't have.
    const made = (await create(email, 'given-by-the-other', otherOwner, elsewhere)).body
    const posing = (await elsewhere.signIn(email, 'given-by-the-other')).body.access_token
    await elsewhere.prove(email, posing, 'given-by-the-other')
    expect((await elsewhere.auth('/user', { password: 'as-if-her-own' }, posing, 'PUT')).status).toBe(200)
    await giveApp(made.user_id)

    const { user_id } = (member ?? (await hire())).body
    // The same address at two stores makes two accounts, which is why a password or an app set on
    // one can't act on the other.
    expect(user_id).not.toBe(made.user_id)
    expect(await till.signIn(email, 'as-if-her-own')).toMatchObject({
      status: 400,
      body: { code: 'invalid_credentials' },
    })
    const session = (await till.signIn(email, 'given-by-this-store')).body
    expect(session.user.id).toBe(user_id)
    // At the portal no store narrows the search, so the password decides which account is meant:
    // this store's opens hers, the other's leads to the account with the app and stops at the
    // second step.
    expect((await atPortal(email, 'given-by-this-store')).body.user.id).toBe(user_id)
    expect((await atPortal(email, 'as-if-her-own')).body.mfa_required).toBe(true)
    // Unlocking is tied to the account of the bearer token. A password that fits another account
    // with the same address must not lift her lock.
    const unlock = { email, password: 'as-if-her-own', verify_only: true, tenant_slug: null }
    const page = { origin: 'http://localhost:3000', authorization: `Bearer ${session.access_token}` }
    expect((await till.send('POST', '/auth/v1/token', unlock, page)).status, 'at her locked screen').toBe(400)

    // Neither letting her go there nor another password there touches her here.
    const change = { p_user_id: made.user_id, ...terms, p_password: 'given-once-more' }
    expect((await elsewhere.rpc('update_staff_member', change, otherOwner)).status).toBe(200)
    await elsewhere.rpc('set_staff_active', { p_user_id: made.user_id, p_active: false }, otherOwner)
    // This session began before the other store reset its password and deactivated its member, so
    // renewing it shows that neither reached her.
    expect((await till.refresh(session.refresh_token)).status).toBe(200)
    const renewal = { p_user_id: user_id, p_password: 'given-again-here' }
    expect((await till.rpc('update_staff_member', renewal, owner)).status).toBe(200)
    expect((await till.signIn(email, 'given-again-here')).status).toBe(200)
  },
)

it('guesses are counted for each store, whatever opens the others', async () => {
  const email = `guessed@${shop.slug}.test`
  const other = await newShop()
  const there = service.till(other, '203.0.113.8')
  const otherOwner = (await there.signIn(other.ownerEmail)).body.access_token
  const { user_id: p_user_id } = (await create(email, 'known-to-the-thief', otherOwner, there)).body
  await create(email, 'right-password')
  // Comes from the same address as the other store's till, so the successful sign-ins there could
  // wrongly clear the count here if it weren't kept by store.
  const thief = service.till(shop, '203.0.113.8')
  for (const attempt of [1, 2, 3]) {
    expect((await thief.signIn(email, `guess ${attempt}`)).status).toBe(400)
    expect((await there.signIn(email, 'known-to-the-thief')).status).toBe(200)
    // Counts here as a guess, once.
    expect((await atPortal(email, 'known-to-the-thief')).status).toBe(200)
  }
  const change = { p_user_id, p_password: 'known-to-the-thief' }
  expect((await there.rpc('update_staff_member', change, otherOwner)).status).toBe(200)
  // The count runs: three wrong guesses in the loop, the portal password once although it was
  // typed three times, and once more now that it has been given anew, 3 + 1 + 1 = 5. The next
  // attempt at this store finds the account locked, while the other store still lets its member
  // in.
  expect((await atPortal(email, 'known-to-the-thief')).status, 'the fifth').toBe(200)
  expect((await thief.signIn(email)).body.code).toBe('account_locked')
  expect((await there.signIn(email, 'known-to-the-thief')).status).toBe(200)
})

it('an address is hired once in each store, also by two at once', async () => {
  const email = `once@${shop.slug}.test`
  const answers = await Promise.all([create(email, 'first-password'), create(email, 'other-password')])
  // Either request may win the race, so the statuses are sorted before comparing: one hiring
  // succeeds and the other meets a conflict, as does a later third.
  expect(answers.map(({ status }) => status).toSorted()).toEqual([200, 409])
  expect((await create(email, 'third-password')).status).toBe(409)
})

it('an account that two stores share is renewed by its person alone', async () => {
  const other = await newShop()
  const elsewhere = service.till(other)
  const { id, email } = await other.hire('manager')
  // Passing the id puts the existing account into this shop too, instead of making a second one
  // for the address.
  await shop.hire('cashier', email, id)
  const reset = { p_user_id: id, ...terms, p_password: 'taken-over-now' }
  const otherOwner = (await elsewhere.signIn(other.ownerEmail)).body.access_token
  // Neither owner may set the password, since it would open the other store as well. The sign-in
  // that follows shows that the old one still holds.
  expect((await till.rpc('update_staff_member', reset, owner)).status).toBe(403)
  expect((await elsewhere.rpc('update_staff_member', reset, otherOwner)).status).toBe(403)
  expect((await till.signIn(email)).status).toBe(200)

  // Deactivation belongs to the membership, not the account: she is banned here and still gets in
  // at the other store.
  await till.rpc('set_staff_active', { p_user_id: id, p_active: false }, owner)
  expect((await till.signIn(email)).body.code).toBe('user_banned')
  expect((await elsewhere.signIn(email)).status).toBe(200)

  // What one of them gave opens the other no more.
  await till.rpc('set_staff_active', { p_user_id: id, p_active: true }, owner)
  await database().platform(
    (db) => db.rows`update platform.accounts set password_given_by = ${other.id} where id = ${id}`,
  )
  expect((await till.signIn(email)).body.code).toBe('login_scope_denied')
  expect((await elsewhere.signIn(email)).status).toBe(200)
})

it('what one of two stores has given opens no other, whoever chooses the next password there', async () => {
  const other = await newShop()
  const there = service.till(other)
  const { id, email } = await shop.hire('cashier')
  await other.hire('cashier', email, id)
  await database().platform(
    (db) => db.rows`update platform.accounts set password_given_by = ${shop.id} where id = ${id}`,
  )
  // Signs in, proves the password again and then chooses a new one. The token is handed back so
  // that the test can later check whether that session has outlived another change.
  const choose = async (at: Till, typed: string, chosen: string) => {
    const token = (await at.signIn(email, typed)).body.access_token
    await at.prove(email, token, typed)
    return { token, status: (await at.auth('/user', { password: chosen }, token, 'PUT')).status }
  }
  // The owner of the one, who knows what they gave.
  expect((await choose(till, password, 'chosen-by-the-owner')).status).toBe(200)
  expect((await till.signIn(email, 'chosen-by-the-owner')).status).toBe(200)
  // A password chosen in a session that the first store's password opened inherits its limit, and
  // choosing once more, as below, doesn't shed it.
  expect((await there.signIn(email, 'chosen-by-the-owner')).body.code).toBe('login_scope_denied')
  const again = await choose(till, 'chosen-by-the-owner', 'chosen-once-more')
  expect((await there.signIn(email, 'chosen-once-more')).body.code).toBe('login_scope_denied')

  // She comes to the other with her account at Google, and for that store has no password yet.
  const byGoogle = async () => {
    // The ticket's lifetime is reckoned by the service's own clock, which this test moves forward.
    const ticket = await database().platform((db) =>
      giveTicket(db, 'oauth', { accountId: id, storeId: other.id }, { seconds: 60, now: service.now() }),
    )
    return (await there.auth('/oauth/exchange', { ticket })).body
  }
  const late = await byGoogle()
  // The account does have a password, but one bound to the first store, so here it counts as none.
  expect(late.user.has_password).toBe(false)
  // Makes the first Google session too old to set a password. Proving the password at the first
  // store doesn't refresh it; a new Google sign-in does.
  service.pass(301)
  const own = { password: 'known-to-her-alone' }
  // Whoever finds her session here, and knows what the first store gave, types that there.
  await till.prove(email, late.access_token, 'chosen-once-more')
  expect((await there.auth('/user', own, late.access_token, 'PUT')).body.code).toBe('sign_in_needed')
  expect((await there.auth('/user', own, (await byGoogle()).access_token, 'PUT')).body.has_password).toBe(
    true,
  )
  for (const at of [till, there]) expect((await at.signIn(email, own.password)).status).toBe(200)
  expect((await till.signIn(email, 'chosen-once-more')).status).toBe(400)
  // Her own password opens both stores and also ends the session begun with the earlier one.
  expect((await till.auth('/user', {}, again.token, 'GET')).status, 'the owner of the first').toBe(401)
})

/**
 * Setting `verified_at` makes the app count at sign-in. The constant may stand below tests that
 * use it, because their bodies run after the module has loaded.
 */
const giveApp = (accountId: string) =>
  database().platform(
    (db) => db.rows`
      insert into platform.totp_factors (account_id, secret, verified_at) values (${accountId}, 'of a phone', now())`,
  )

it('who has lost the phone gets in with the password that the owner gives, and the log says so', async () => {
  const { id: p_user_id, email } = await shop.hire('cashier')
  await giveApp(p_user_id)
  expect((await till.signIn(email)).body.mfa_required).toBe(true)
  await till.rpc('update_staff_member', { p_user_id, p_password: 'given-password' }, owner)
  expect((await till.signIn(email, 'given-password')).body.user.id).toBe(p_user_id)
  await till.rpc('update_staff_member', { p_user_id, p_password: 'given-again' }, owner)
  const log = await database().platform(
    (db) => db.rows<{ details: string }>`
      select details from activity_log
       where tenant_id = ${shop.id} and entity_id = ${p_user_id} and action = 'staff_password_reset' order by sequence`,
  )
  // The first reset also removed the app, which its entry mentions; the second found none to
  // remove and records the role alone.
  expect(log).toEqual([{ details: 'cashier — أُلغي معها تطبيق المصادقة' }, { details: 'cashier' }])
})

it('a new store shares only the account of an owner, and only when that is meant', async () => {
  const make = (email: string, link: boolean) =>
    createStore(database(), {
      slug: `l${randomBytes(6).toString('hex')}`,
      name: 'الفرع الثاني',
      owner: { email, name: 'المالك', link },
    })
  // Without `link`, an owner's address that is already taken is refused with an error naming the
  // existing store. With it, the account is reused and no password is issued.
  await expect(make(shop.ownerEmail, false)).rejects.toThrow(shop.slug)
  expect(await make(shop.ownerEmail, true)).toMatchObject({ ownerId: shop.ownerId, password: null })
  // A cashier's account is never taken over as owner, whatever `link` says: the new store gets a
  // separate account with a generated password.
  for (const link of [true, false]) {
    const cashier = await shop.hire('cashier')
    const made = await make(cashier.email, link)
    expect(made.password).toMatch(/^\w{4}-/)
    expect(made.ownerId).not.toBe(cashier.id)
  }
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
  // Without a password the admin's change goes through, yet the asked role is ignored: the claims
  // below show the new name beside the role 'owner'.
  expect((await till.rpc('update_staff_member', change, token)).status).toBe(200)
  const again = await till.signIn(shop.ownerEmail, password)
  // The middle part of the token is its payload; it is read here without checking the signature.
  const claims = JSON.parse(Buffer.from(again.body.access_token.split('.')[1], 'base64url').toString())
  expect(claims.app_metadata).toMatchObject({ role: 'owner', display_name: 'سعاد' })
})

it('a change names what it changes, and holds from the next request on', async () => {
  const email = `hala@${shop.slug}.test`
  // Hides the outer token with a new one, as the preceding test has rewritten this owner's terms.
  const owner = (await till.signIn(shop.ownerEmail)).body.access_token
  const { user_id: p_user_id } = (await create(email, 'first-password', owner)).body
  const { access_token } = (await till.signIn(email, 'first-password')).body
  const search = () => till.rpc('activity_recent', {}, access_token)
  expect((await search()).status).toBe(200)
  await till.rpc('update_staff_member', { p_user_id, p_salary: 4100.125 }, owner)
  expect((await search()).status, 'nothing of her rights has changed').toBe(200)
  // An empty object is a change that takes the permissions away, unlike leaving the field out. It
  // turns away the token already issued, which the salary change did not.
  await till.rpc('update_staff_member', { p_user_id, p_permissions: {} }, owner)
  expect((await search()).status).toBe(401)
  const [row] = (
    await till.send('GET', `/rest/v1/staff?user_id=eq.${p_user_id}`, undefined, {
      authorization: `Bearer ${owner}`,
    })
  ).body
  // Phone and role were never named in the updates and so stay. The salary is kept to two
  // decimals: 4100.125 becomes 4100.13.
  expect(row).toMatchObject({ phone: terms.p_phone, role: 'cashier', salary: 4100.13, permissions: {} })
})
