/*
 * Sends requests to the sign-in service as tills would, then checks the answers and, where an
 * answer isn't enough, the rows left in the database. One service, one shop and one till are made
 * once and shared, so time moved on with `service.pass` stays moved for the tests that follow. To
 * keep out of one another's way, tests mostly hire a person of their own, whose locks, factors and
 * passwords touch nobody else. The two races near the end use fresh stores and hold a transaction
 * open until the rival requests wait for it, which fixes the order in which they meet.
 */
import { generateKeyPairSync, randomBytes, randomUUID } from 'node:crypto'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { waitingFor } from '#tests/harness/meeting.ts'
import { database, newStore, type TestStore } from '#tests/harness/store.ts'
import {
  newShop,
  password,
  type Shop,
  type SignInService,
  signInService,
  type Till,
} from '#tests/sign-in-service.ts'
import { givePassword, resetPassword } from './accounts.ts'
import { singleSignOn, supportPreview } from './links.ts'
import { totpCode } from './totp.ts'

let service: SignInService
let shop: Shop
let till: Till

beforeAll(async () => {
  service = await signInService()
  shop = await newShop()
  till = service.till(shop)
})

/**
 * Reads the payload, the middle of the token's three parts, without checking the signature. Text
 * without a dot becomes the empty string, on which JSON.parse throws, so a missing token fails the
 * test here.
 */
const claimsOf = (token: string) => JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())

describe('password', () => {
  it('gives a token that says who may do what, and a refresh token that stays good', async () => {
    const cashier = await shop.hire('cashier')
    // Spaces around the address and capital letters must not matter; the answer below has the
    // address as it was hired.
    const first = await till.signIn(` ${cashier.email.toUpperCase()} `)
    expect(first.status).toBe(200)
    expect(first.body.user).toMatchObject({ id: cashier.id, email: cashier.email, has_password: true })
    expect(claimsOf(first.body.access_token)).toMatchObject({
      sub: cashier.id,
      email: cashier.email,
      app_metadata: { role: 'cashier', tenant_id: shop.id, tenant_slug: shop.slug, permissions: {} },
    })
    expect(first.body.expires_in).toBeLessThanOrEqual(3600)

    // The role changes behind the session's back. `refreshSession` reads the member anew through
    // `memberOf`, so the next access token must carry the new role and permissions without another
    // sign-in.
    await database().platform(
      (db) =>
        db.rows`update staff set role = 'manager', permissions = '{"settings": true}' where user_id = ${cashier.id}`,
    )
    // Twice, because a refresh token that were replaced or spent at its first use would still pass
    // a single round.
    for (const again of [1, 2]) {
      const refreshed = await till.refresh(first.body.refresh_token)
      expect(refreshed.body.refresh_token, `refresh ${again}`).toBe(first.body.refresh_token)
      const { app_metadata } = claimsOf(refreshed.body.access_token)
      expect(app_metadata).toMatchObject({ role: 'manager', permissions: { settings: true } })
    }
  })

  it('refuses a wrong password and an unknown account in the same words', async () => {
    const wrong = await till.signIn(shop.ownerEmail, 'wrong')
    const unknown = await till.signIn(`nobody@${shop.slug}.test`)
    expect(wrong).toMatchObject({ status: 400, body: { code: 'invalid_credentials' } })
    // The whole body is compared, not just the code: a difference in wording would tell a guesser
    // which addresses have an account.
    expect(unknown.body).toEqual(wrong.body)
  })

  it('refuses who does not work here, who was let go, and a store that is not there', async () => {
    // The owner of another store has a working account, so what is refused here is the missing
    // membership and not the password.
    const stranger = await newShop()
    expect(await till.signIn(stranger.ownerEmail)).toMatchObject({
      status: 403,
      body: { code: 'not_tenant_member' },
    })
    const gone = await shop.hire('cashier')
    await database().platform((db) => db.rows`update staff set is_active = false where user_id = ${gone.id}`)
    expect(await till.signIn(gone.email)).toMatchObject({ status: 403, body: { code: 'user_banned' } })
    expect(await service.till({ slug: 'no-such-store' }).signIn(gone.email)).toMatchObject({
      status: 404,
      body: { code: 'tenant_not_found' },
    })
  })

  it('only checks the password when asked to, without a session', async () => {
    const person = await shop.hire('cashier')
    const check = (typed: string) =>
      till.auth('/token?grant_type=password', { email: person.email, password: typed, verify_only: true })
    const right = await check(password)
    expect(right.status).toBe(200)
    expect(right.body.access_token).toBeUndefined()
    expect((await check('wrong')).status).toBe(400)
    // Counts rows because a missing token in the answer wouldn't show whether a session had been
    // written anyway.
    const sessions = await database().platform(
      (db) => db.value<number>`select count(*) from platform.sessions where account_id = ${person.id}`,
    )
    expect(sessions).toBe(0)
  })
})

describe('tries', () => {
  it('locks an account for longer each time, but not for the till that its owner uses', async () => {
    const person = await shop.hire('cashier')
    // This sign-in makes the till one that the person is known to use. Without it the till would
    // be as shut as the thief's address further down.
    await till.signIn(person.email)
    const thief = service.till(shop, '203.0.113.5')
    // All at once, so that none can slip in before another is counted.
    const guesses = await Promise.all(Array.from({ length: 12 }, () => thief.signIn(person.email, 'guess')))
    // Twelve guesses at once, yet just five are told that the password is wrong. If the count were
    // read before the others had written theirs, more than five would get that answer.
    expect(guesses.filter(({ status }) => status === 400)).toHaveLength(5)
    // Even the right password is turned away while the lock holds; otherwise a locked guesser
    // would learn that it had found it.
    expect(await thief.signIn(person.email)).toMatchObject({ status: 429, body: { code: 'account_locked' } })
    expect((await till.signIn(person.email)).status).toBe(200)

    // The first lock is over after 31 seconds. The sign-in at the known till has not cleared the
    // thief's count, so one more wrong guess locks again, and for longer: still shut 31 seconds
    // later, open after 61.
    service.pass(31)
    expect((await thief.signIn(person.email, 'guess')).status).toBe(400)
    service.pass(31)
    expect((await thief.signIn(person.email)).status).toBe(429)
    service.pass(30)
    expect((await thief.signIn(person.email)).status).toBe(200)
    expect((await thief.signIn(person.email, 'guess')).status).toBe(400)
  })

  it('locks an address that tries one account after the other for that hour, and none of its own tills', async () => {
    // Four groups are the first 64 bits of an IPv6 address. The three tills below differ only in
    // the other half, so they count as one network. The random group keeps counts from an earlier
    // run out of this one.
    const network = `2001:db8:${randomBytes(2).toString('hex')}:7`
    const known = service.till(shop, `${network}::8`)
    expect((await known.signIn(shop.ownerEmail)).status).toBe(200)
    // Not so near the next hour that it comes during the test.
    service.pass(3600 - ((service.now().getTime() / 1000) % 3600))
    // Adds up the failures over the subjects that begin with this network. The colon at the end of
    // the prefix keeps out a network whose last group merely starts with 7.
    const counted = () =>
      database().platform(
        (db) => db.value<number>`
          select sum(failures)::int from platform.attempts where starts_with(subject, ${`address:${network}:`})`,
      )
    const thief = service.till(shop, `${network}:3:4:5:6`)
    expect((await thief.signIn('one@example.test')).status).toBe(400)
    // Stands in for 98 more wrong tries. `failures > 0` leaves rows without a failure as they are,
    // so that the sum is 99 and not a multiple of it.
    await database().platform(
      (db) => db.rows`
        update platform.attempts set failures = 99 where starts_with(subject, ${`address:${network}:`}) and failures > 0`,
    )
    // A slip at the known till is answered as a wrong password but leaves the network's sum at 99;
    // counted, it would use up the last try.
    expect((await known.signIn(shop.ownerEmail, 'mistyped')).status).toBe(400)
    expect(await counted()).toBe(99)
    // The hundredth failure is still answered as an ordinary wrong password. From the next request
    // on the network is shut, even to the neighbour with the right password, while the known till
    // gets in.
    expect((await thief.signIn('one-more@example.test')).status).toBe(400)
    const neighbour = service.till(shop, `${network}::9`)
    expect(await neighbour.signIn(shop.ownerEmail)).toMatchObject({
      status: 429,
      body: { code: 'over_request_rate_limit' },
    })
    expect((await known.signIn(shop.ownerEmail)).status).toBe(200)
    // A full hour from its very start leads into the next one, where the count begins again.
    service.pass(3600)
    expect((await neighbour.signIn(shop.ownerEmail)).status).toBe(200)
  })

  it('tells the owner about failed tries', async () => {
    const { email } = await shop.hire('cashier')
    // Five wrong tries give six entries: one for each try and then the lock. Sorting by `sequence`
    // makes their order certain, where entries of the same moment could otherwise change places.
    for (let n = 0; n < 5; n++) await till.signIn(email, 'wrong')
    const log = await database().platform(
      (db) => db.rows<{ action: string; ip: string }>`
        select action, ip from activity_log where tenant_id = ${shop.id} and details = ${email} order by sequence`,
    )
    expect(log.map(({ action }) => action)).toEqual([...Array(5).fill('login_failed'), 'user_locked'])
    expect(log[0]?.ip).toBe('10.0.0.1')
  })

  it('keeps nothing of a password that was typed into the wrong field', async () => {
    // Random, so that a match in the tables can come from this test alone.
    const typed = `typed-${randomBytes(6).toString('hex')}`
    expect((await till.signIn(typed)).status).toBe(400)
    // Casting the whole row to text searches all its columns at once, so a column added later is
    // covered too. The two counts are summed, and zero means that neither table has it.
    const kept = await database().platform(
      (db) => db.value<number>`
        select (select count(*) from platform.attempts a where a::text like ${`%${typed}%`})
             + (select count(*) from activity_log l where l::text like ${`%${typed}%`})`,
    )
    expect(kept).toBe(0)
  })
})

describe('the end of a session', () => {
  const endings: [
    string,
    (person: { id: string; email: string }, token: string, from: Till) => Promise<unknown>,
  ][] = [
    ['signing out', (_person, token, from) => from.auth('/logout?scope=local', {}, token)],
    ['a new password from support', (person) => resetPassword(database(), person.email, 'another-password')],
    [
      'the owner ending the device',
      async (_person, _token, from) => {
        // The owner sits at the shared till while the person uses `from`, which is why that device
        // is listed with `is_current: false`.
        const owner = (await till.signIn(shop.ownerEmail)).body.access_token
        const { body } = await till.rpc('console_devices', {}, owner)
        // The console knows devices by id and the till only by its key, so the id is looked up.
        const device = await database().platform(
          (db) => db.value<string>`select id from platform.devices where device_key = ${from.deviceKey}`,
        )
        expect(body.devices).toContainEqual(
          expect.objectContaining({ id: device, status: 'active', is_current: false }),
        )
        const after = await till.rpc('console_device_revoke', { p_device_id: device }, owner)
        expect(after.body.devices).toContainEqual(expect.objectContaining({ id: device, status: 'revoked' }))
      },
    ],
    [
      'the owner letting somebody go',
      async (person) => {
        const owner = (await till.signIn(shop.ownerEmail)).body.access_token
        await till.rpc('set_staff_active', { p_user_id: person.id, p_active: false }, owner)
      },
    ],
  ]
  it.each(endings)('%s', async (_name, end) => {
    const person = await shop.hire('cashier')
    const from = service.till(shop)
    const { access_token, refresh_token } = (await from.signIn(person.email)).body
    // Shows that the refresh token worked just before the ending, so that the refusal below can be
    // put down to the ending alone.
    expect((await from.refresh(refresh_token)).status).toBe(200)
    await end(person, access_token, from)
    // Either status will do: `refreshSession` looks up the member before it looks at the session,
    // so somebody let go can be refused as a person rather than with the 401 of an ended session.
    expect([401, 403]).toContain((await from.refresh(refresh_token)).status)
    // The access token still has some minutes, but no longer reaches the account.
    expect((await from.auth('/user', {}, access_token, 'GET')).status).toBe(401)
  })

  it.each([
    ['the device on which it began', (own: Till, _copy: Till) => own],
    ['another device that had a copy of it', (_own: Till, copy: Till) => copy],
  ])('ending %s ends it wherever it is used', async (_name, ended) => {
    const { email } = await shop.hire('cashier')
    const own = service.till(shop)
    const thief = service.till(shop)
    const { refresh_token } = (await own.signIn(email)).body
    // The order matters. The session began on `own`; the thief's refresh writes that till into
    // `moved_to`, and the owner's refresh after it leaves `moved_to` alone, as `device_id` is its
    // own device. The session then knows both devices, and each of the two access tokens names a
    // different one.
    const tokens = [(await thief.refresh(refresh_token)).body, (await own.refresh(refresh_token)).body]
    const device = await database().platform(
      (db) =>
        db.value<string>`select id from platform.devices where device_key = ${ended(own, thief).deviceKey}`,
    )
    const owner = (await till.signIn(shop.ownerEmail)).body.access_token
    expect((await till.rpc('console_device_revoke', { p_device_id: device }, owner)).status).toBe(200)
    // Both tokens are tried, whichever device was ended, and on two routes: a function call and a
    // direct read of a table. A check on just one route would leave the other open until the token
    // expires.
    for (const { access_token } of tokens) {
      expect((await own.rpc('tenant_business_profile', {}, access_token)).status).toBe(401)
      const read = await own.send('GET', '/rest/v1/branches', undefined, {
        authorization: `Bearer ${access_token}`,
      })
      expect(read).toMatchObject({ status: 401, body: { code: 'session_ended' } })
    }
    for (const from of [own, thief]) expect((await from.refresh(refresh_token)).status).toBe(401)
  })

  it('comes after ninety days without use, and not before', async () => {
    // A service of its own, because this test moves the clock by 269 days, which the shared one
    // would carry into the tests after it.
    const clock = await signInService()
    const here = clock.till(shop)
    const { refresh_token } = (await here.signIn(shop.ownerEmail)).body
    const day = 24 * 60 * 60
    // Each refresh sets the end to ninety days from then. Sign-in on day 0 lasts to day 90, the
    // refresh on day 89 to day 179, the one on day 178 to day 268. Day 269 is too late. Were the
    // end fixed at sign-in, the second refresh would already fail.
    clock.pass(89 * day)
    expect((await here.refresh(refresh_token)).status).toBe(200)
    clock.pass(89 * day)
    expect((await here.refresh(refresh_token)).status).toBe(200)
    clock.pass(91 * day)
    expect((await here.refresh(refresh_token)).status).toBe(401)
  })
})

it('a second factor: asked for after the password, each code once, and needed to switch it off', async () => {
  const person = await shop.hire('manager')
  const { access_token: token } = (await till.signIn(person.email)).body
  const enrol = () => till.auth('/mfa/totp/enroll', { name: 'هاتفي' }, token)
  // The session is seconds old, but a fresh sign-in doesn't count as proof here; the password has
  // to be typed again within it, which `till.prove` does.
  expect((await enrol()).body.code, 'whoever finds the till open').toBe('password_needed')
  await till.prove(person.email, token)
  const app = (await enrol()).body
  expect(app.otpauth_uri).toContain(`secret=${app.secret}`)
  const factor = await database().platform(
    (db) => db.row<{ secret: Buffer }>`select secret from platform.totp_factors where id = ${app.id}`,
  )
  // The stored bytes, read as text, must not contain the secret in the form that the client was
  // shown.
  expect(factor?.secret.toString()).not.toContain(app.secret)
  // The code belongs to a step of thirty seconds on the service's own clock: at 95 seconds, 95 000
  // / 30 000 rounds down to step 3. `service.pass(30)` therefore moves on by exactly one step and
  // gives a code that has not been used.
  const code = (secret = app.secret) =>
    totpCode(fromBase32(secret), Math.floor(service.now().getTime() / 30_000))

  // An app that is enrolled but not yet confirmed with a code asks for nothing; otherwise a set-up
  // broken off halfway would lock its person out.
  expect((await till.signIn(person.email)).body.access_token).toBeDefined()
  expect((await till.auth('/mfa/totp/verify', { id: app.id, code: code() }, token)).status).toBe(200)

  const challenge = (await till.signIn(person.email)).body
  expect(challenge).toMatchObject({ mfa_required: true, methods: ['totp'], email: `m***@${shop.slug}.test` })
  expect(challenge.access_token).toBeUndefined()
  const verify = (given: string) => till.auth('/mfa/verify', { mfa_token: challenge.mfa_token, code: given })
  // The clock hasn't moved since the set-up, so this is the very same code, and it is spent. The
  // failed try leaves the challenge usable: the next step's code succeeds with the same
  // `mfa_token`.
  expect(await verify(code()), 'the code that was used for the set-up').toMatchObject({
    status: 400,
    body: { code: 'mfa_code_invalid' },
  })
  service.pass(30)
  const used = code()
  expect((await verify(used)).body.access_token).toBeDefined()
  // With the first success the challenge itself is spent, which is why the answer names the token
  // and not the code.
  expect((await verify(used)).body.code).toBe('mfa_token_invalid')

  const remove = (given?: string) => till.auth(`/mfa/factors/${app.id}`, { code: given }, token, 'DELETE')
  expect((await remove()).body.code).toBe('mfa_code_invalid')
  service.pass(30)
  // Sixty seconds have passed since the password was typed, well within the five minutes of
  // `assertProven`, so no second proof is needed.
  const newer = (await enrol()).body
  await till.auth('/mfa/totp/verify', { id: newer.id, code: code(newer.secret) }, token)
  // Makes the codes of both apps fresh again. The newer app's code is then refused for belonging
  // to another app, not for having been used.
  service.pass(30)
  expect((await remove(code(newer.secret))).body.code, 'a newer app').toBe('mfa_code_invalid')
  expect((await remove(code())).status).toBe(204)
  expect((await till.signIn(person.email)).body.mfa_required, 'the newer app is left').toBe(true)

  // One app is reported because the first was removed above and only the newer one is left. After
  // the reset the password alone opens the till.
  expect(await resetPassword(database(), person.email, password)).toEqual({ apps: 1, keys: 0 })
  expect((await till.signIn(person.email)).body.access_token, 'the phone was lost').toBeDefined()
})

it('a new password from support opens every store that knows the address', async () => {
  const other = await newShop()
  const here = await shop.hire('cashier')
  const there = await other.hire('manager', here.email)
  await resetPassword(database(), here.email, 'from-support')
  expect((await till.signIn(here.email, 'from-support')).body.user.id).toBe(here.id)
  expect((await service.till(other).signIn(here.email, 'from-support')).body.user.id).toBe(there.id)
  // The same correct password, but sent with the portal's origin and without a store in the body,
  // must be refused for its scope.
  const portal = { origin: 'http://localhost:3000' }
  const typed = { email: here.email, password: 'from-support' }
  expect((await till.send('POST', '/auth/v1/token?grant_type=password', typed, portal)).body.code).toBe(
    'login_scope_mismatch',
  )
})

it('a ticket of the portal opens the till once', async () => {
  // The answer is a link; what follows its equals sign is the ticket.
  const ticket = (await singleSignOn(database(), shop.ownerId, shop.id, service.now())).split('=')[1]
  const opened = await till.auth('/sso/pos-exchange', { ticket })
  expect(opened.body.user.email).toBe(shop.ownerEmail)
  expect(await till.auth('/sso/pos-exchange', { ticket })).toMatchObject({
    status: 401,
    body: { code: 'sso_ticket_expired' },
  })
})

it('a support preview sees what the owner sees and changes nothing', async () => {
  const link = await supportPreview(database(), shop.slug, 'نورة من الدعم', service.now())
  const token = link.split('=')[1] ?? ''
  expect(claimsOf(token).impersonated_by).toBe('نورة من الدعم')
  expect((await till.auth('/user', {}, token, 'GET')).body.email).toBe(shop.ownerEmail)
  const read = await till.send('GET', '/rest/v1/branches?select=name', undefined, {
    authorization: `Bearer ${token}`,
  })
  expect(read.body).toHaveLength(1)
  // Five ways to write, through three kinds of route: account, function call and table. The
  // refusal has to hold in each of them, since one that forgot it would let a preview change the
  // store.
  const writes = [
    await till.auth('/user', { password: 'taken-over' }, token, 'PUT'),
    await till.auth('/passkeys/register/options', {}, token),
    await till.auth('/mfa/totp/enroll', {}, token),
    await till.rpc('set_supervisor_pin', { p_user_id: shop.ownerId, p_pin: '1234' }, token),
    await till.send('POST', '/rest/v1/categories', { name: 'جديد' }, { authorization: `Bearer ${token}` }),
  ]
  expect(writes.map(({ status }) => status)).toEqual([403, 403, 403, 403, 403])
  // Six is one more than the five wrong tries that lock an account. `signedIn` refuses whatever
  // isn't a GET before a code is looked at, so the owner's sign-in afterwards still succeeds.
  for (let n = 0; n < 6; n++) {
    // Counted, they would lock the owner's own code.
    const guess = await till.auth(`/mfa/factors/${shop.ownerId}`, { code: '123456' }, token, 'DELETE')
    expect(guess.status).toBe(403)
  }
  expect((await till.signIn(shop.ownerEmail)).status).toBe(200)
})

it('keeps what the client remembers of its user', async () => {
  const person = await shop.hire('cashier')
  const { access_token: token } = (await till.signIn(person.email)).body
  await till.auth('/user', { data: { pos_device_prefs: { theme: 'dark' } } }, token, 'PUT')
  // The second write names another key; the first must survive it, so the data is merged and not
  // replaced.
  await till.auth('/user', { data: { other: 1 } }, token, 'PUT')
  const { body } = await till.auth('/user', {}, token, 'GET')
  expect(body.user_metadata).toMatchObject({ pos_device_prefs: { theme: 'dark' }, other: 1 })
})

it('a new password asks for the old one and ends every other session', async () => {
  const person = await shop.hire('cashier')
  const elsewhere = (await service.till(shop).signIn(person.email)).body
  const here = (await till.signIn(person.email)).body
  const change = (typed: string) => till.auth('/user', { password: typed }, here.access_token, 'PUT')
  // Nothing has been proven yet, and still the answer is 400 and not 403: the length is checked
  // before the proof.
  expect((await change('short')).status).toBe(400)
  expect(await change('a-new-password')).toMatchObject({ status: 403, body: { code: 'password_needed' } })
  // Neither of these two counts for this session: the first has a wrong password, and the second
  // has the right one but the token of the other session. `proved_at` is kept per session.
  await till.prove(person.email, here.access_token, 'wrong')
  await till.prove(person.email, elsewhere.access_token)
  expect((await change('a-new-password')).status, 'proven to another session').toBe(403)
  await till.prove(person.email, here.access_token)
  // The proof holds for less than 5 × 60 = 300 seconds, so at 301 it has run out and must be given
  // again.
  service.pass(301)
  expect((await change('a-new-password')).status, 'too long ago').toBe(403)
  await till.prove(person.email, here.access_token)
  expect((await change('a-new-password')).status).toBe(200)

  // The session in which the password was chosen is the exception that `endOldAccess` makes; the
  // other one ends.
  expect((await till.refresh(elsewhere.refresh_token)).status).toBe(401)
  expect((await till.refresh(here.refresh_token)).status).toBe(200)
  expect((await till.signIn(person.email, 'a-new-password')).status).toBe(200)
  expect((await till.signIn(person.email)).status).toBe(400)
})

/**
 * A new P-256 public key as SPKI in DER. The private half is dropped, as these tests only hand
 * keys in and sign nothing. Posting keys are sent as base64url, biometric ones as base64.
 */
const newKey = (encoding: 'base64url' | 'base64' = 'base64url') =>
  generateKeyPairSync('ec', { namedCurve: 'P-256' })
    .publicKey.export({ type: 'spki', format: 'der' })
    .toString(encoding)

const withPassword = ({ signIn, slug }: TestStore) => ({ ...signIn, tenant_slug: slug })

// Each row has the words for the test's name, the method, the path and a function for the body.
// The body is built per store because the sign-in needs that store's slug and password.
it.each<[string, string, string, (store: TestStore) => object]>([
  ['signs in', 'POST', '/token?grant_type=password', withPassword],
  ['chooses another', 'PUT', '/user', () => ({ password: 'known-to-a-thief' })],
  [
    'tells of a key for postings',
    'POST',
    '/posting-keys',
    () => ({ id: randomUUID(), public_key: newKey() }),
  ],
  [
    'adds a finger',
    'POST',
    '/biometric/register',
    () => ({ credential_id: `bio_${randomBytes(16).toString('hex')}`, public_key_spki: newKey('base64') }),
  ],
])(
  'whoever %s while the old password gives way to a new one is too late',
  async (_what, method, path, body) => {
    const store = await newStore()
    // Proves the password beforehand, so that the steps that ask for a recent proof come as far as
    // the race and aren't refused merely for lacking one.
    await store.owner.auth('/token?grant_type=password', { ...withPassword(store), verify_only: true })
    const { outcome } = await database().platform(async (db) => {
      const owner = await db.value<string>`select user_id from staff where tenant_id = ${store.id}`
      await givePassword(db, owner ?? '', 'the new one', null)
      // Not awaited: the request can't finish before this transaction does. Turning both results
      // into words also means that a refusal is already handled when it comes.
      const outcome = store.owner.auth(path, body(store), { method }).then(
        () => 'in',
        () => 'out',
      )
      // Goes on only once the request really waits for this transaction. Committing earlier would
      // test a request that comes after the change, not one caught in the middle.
      await vi.waitUntil(async () => (await waitingFor(db)) > 0, { timeout: 30_000 })
      // The promise is wrapped in an object on purpose. Returned bare, an async function would
      // wait for it before the transaction could commit, while the request waits for that commit,
      // and neither would ever end.
      return { outcome }
    })
    expect(await outcome).toBe('out')
  },
)

it('a finger that is just being added goes with the old password', async () => {
  const store = await newStore()
  const manager = await store.as('manager')
  const { id: p_user_id } = (await manager.auth('/user', undefined, { method: 'GET' })) as { id: string }
  const credential_id = `bio_${randomBytes(16).toString('hex')}`
  // Declared out here because the transaction ends by throwing and so can't return anything.
  let both: Promise<unknown> | undefined
  const rolledBack = database().platform(async (db) => {
    // One of the same name holds it up halfway.
    await db.rows`
      insert into platform.passkeys (account_id, kind, credential_id, public_key) values (${p_user_id}, 'biometric', ${credential_id}, '')`
    // The row above has the same `credential_id` and isn't committed, so this insert must wait to
    // learn whether the name is taken. By then the request is past its checks.
    const adding = manager.auth('/biometric/register', { credential_id, public_key_spki: newKey('base64') })
    await vi.waitUntil(async () => (await waitingFor(db)) > 0, { timeout: 30_000 })
    const giving = store.owner.rpc('update_staff_member', { p_user_id, p_password: 'from-the-owner' })
    // More than one waiter means that the new password has arrived too and is held up while the
    // finger is still being added.
    await vi.waitUntil(async () => (await waitingFor(db)) > 1, { timeout: 30_000 })
    both = Promise.all([adding, giving])
    // Rolling back frees the name, so the waiting insert goes through. A commit would make it fail
    // as a duplicate, and there would be no finger for the new password to remove.
    throw new Error('rolled back')
  })
  await expect(rolledBack).rejects.toThrow('rolled back')
  // Both succeed, so the empty list below doesn't come from a refused finger: it was added, and
  // the new password took it away.
  expect(await both).toMatchObject([{ credential_id }, null])
  const left = await database().platform(
    (db) => db.rows`select name from platform.passkeys where account_id = ${p_user_id}`,
  )
  expect(left).toEqual([])
})

/**
 * Turns the secret's text back into the bytes that `totpCode` takes. Expects upper-case letters
 * and the digits 2 to 7, without padding.
 */
function fromBase32(text: string): Buffer {
  // Each letter's place in the alphabet becomes five bits: M is 12, 01100, and E is 4, 00100. The
  // padding keeps leading zeros, without which all later bits would shift.
  const bits = [...text].map((letter) =>
    'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567'.indexOf(letter).toString(2).padStart(5, '0'),
  )
  // Cuts the bits into bytes and drops a remainder of fewer than eight: "ME" gives 0110000100, so
  // one byte, 97, and two bits left over. With under eight bits `match` gives null, hence the
  // empty list.
  return Buffer.from((bits.join('').match(/.{8}/g) ?? []).map((byte) => Number.parseInt(byte, 2)))
}
