/*
 * Drives the passkey and fingerprint-key routes of one running sign-in service, with software in
 * place of the sensors. `Authenticator` builds WebAuthn responses and `newFinger` signs a
 * challenge text; both hold P-256 keys in memory and answer challenges that the service has just
 * issued. The tests share the service, shop and till made in `beforeAll`, and keep apart by hiring
 * a new person each time. The last group also moves the service's clock, so time there adds up
 * from case to case.
 */
import { createHash, generateKeyPairSync, type KeyObject, randomBytes, sign } from 'node:crypto'
import { isoCBOR } from '@simplewebauthn/server/helpers'
import { beforeAll, describe, expect, it } from 'vitest'
import { biometricMessage } from '#src/core/biometric-message.ts'
import { database } from '#tests/harness/store.ts'
import {
  type Answer,
  newShop,
  password,
  type Shop,
  type SignInService,
  signInService,
  type Till,
} from '#tests/sign-in-service.ts'
import { resetPassword } from './accounts.ts'
import { singleSignOn } from './links.ts'

let service: SignInService
let shop: Shop
let till: Till

beforeAll(async () => {
  service = await signInService()
  shop = await newShop()
  till = service.till(shop)
})

/**
 * The default `till` is read at each call, not at definition, so this works although `beforeAll`
 * assigns it later.
 */
const tokenOf = async (email: string, at = till) => (await at.signIn(email)).body.access_token as string

it('a passkey signs in without a password, once for each challenge, at its own address', async () => {
  const person = await shop.hire('cashier')
  const token = await tokenOf(person.email)
  const device = new Authenticator(till.origin)
  const start = (await till.auth('/passkeys/register/options', {}, token)).body
  // WebAuthn binds a key to this id: `Authenticator` hashes its host name into what it signs, and
  // verification compares the two.
  expect(start.options.rp.id).toBe(`${shop.slug}.localhost`)
  const response = device.create(start.options.challenge)
  const added = await till.auth(
    '/passkeys/register/verify',
    { challenge_id: start.challenge_id, response },
    token,
  )
  expect(added.body).toMatchObject({ id: expect.any(String), credential_id: device.id })
  expect((await till.auth('/passkeys', {}, token, 'GET')).body).toHaveLength(1)

  const options = async (body = {}) => (await till.auth('/passkeys/login/options', body)).body
  const offered = await options({ email: person.email })
  expect(offered).toMatchObject({ scoped: true, credential_count: 1 })
  expect(offered.options.allowCredentials).toMatchObject([{ id: device.id }])
  // The same answer goes out twice below. The first use spends the challenge, so the identical
  // second one gets 401.
  const answer = { challenge_id: offered.challenge_id, response: device.get(offered.options.challenge) }
  expect((await till.auth('/passkeys/login/verify', answer)).body.user.id).toBe(person.id)
  expect((await till.auth('/passkeys/login/verify', answer)).status).toBe(401)

  // The copy has the id, keys and host of `device`, so its signature fits the stored public key,
  // but its client data names another origin.
  const phished = new Authenticator('https://evil.example', device)
  const next = await options()
  const stolen = { challenge_id: next.challenge_id, response: phished.get(next.options.challenge) }
  expect((await till.auth('/passkeys/login/verify', stolen)).status).toBe(401)

  const elsewhere = service.till(await newShop())
  const there = (await elsewhere.auth('/passkeys/login/options')).body
  expect(there.credential_count).toBe(0)

  // The owner tries while the key still exists, so the 404 means that even an owner can't reach a
  // cashier's key here. The 204 after it shows that the key was there.
  const owner = await tokenOf(shop.ownerEmail)
  expect((await till.auth(`/passkeys/${added.body.id}`, {}, owner, 'DELETE')).status).toBe(404)
  expect((await till.auth(`/passkeys/${added.body.id}`, {}, token, 'DELETE')).status).toBe(204)
})

// The two encodings of one ECDSA signature: DER wraps r and s in a sequence of varying length,
// while ieee-p1363 joins them as 32 + 32 = 64 bytes for P-256.
it.each(['der', 'ieee-p1363'] as const)(
  'a fingerprint key signs in with a %s signature',
  async (dsaEncoding) => {
    const person = await shop.hire('cashier')
    // Must come before `enrol`: the key is then made while the store counts as knowing the
    // password, which the scope checks below depend on.
    await database().platform(
      (db) => db.rows`update platform.accounts set password_given_by = ${shop.id} where id = ${person.id}`,
    )
    const finger = newFinger(dsaEncoding)
    const { credential_id } = finger
    const registered = await finger.enrol(await tokenOf(person.email))
    expect(registered.body).toMatchObject({ id: expect.any(String), credential_id, name: 'كاشير — صندوق 1' })

    expect((await finger.touch()).body.user.id).toBe(person.id)
    // Another private key signs under the first credential's id. The signed text names that id
    // too, so only the key is wrong.
    const other = newFinger(dsaEncoding)
    expect(await other.touch(till, { credential_id })).toMatchObject({
      status: 401,
      body: { code: 'biometric_invalid' },
    })

    // `hiring` gets a separate account with the same address, while passing `person.id` makes
    // `sharing` a second store of the same account. Hence the two different refusals below.
    const [hiring, sharing] = [await newShop(), await newShop()]
    await hiring.hire('manager', person.email)
    await sharing.hire('manager', person.email, person.id)
    const codeAt = async (at: Shop) => (await finger.touch(service.till(at))).body.code
    expect(await codeAt(hiring), 'another account of the same address').toBe('not_tenant_member')
    expect(await codeAt(sharing), 'made while a store knew the password').toBe('login_scope_denied')
    // She has chosen a password since, and the admin still has the finger.
    await database().platform(
      (db) => db.rows`update platform.accounts set password_given_by = null where id = ${person.id}`,
    )
    const [next, hers] = [newFinger(dsaEncoding), newFinger(dsaEncoding)]
    // Fetched before the key is deleted, because the finger can't open a session afterwards. The
    // session outlives its key and still enrols `next`, so the limit to one store has to pass on
    // through the session.
    const byFinger = (await finger.touch()).body.access_token
    // The first of them leaves no trace.
    await till.auth(`/passkeys/${registered.body.id}`, {}, byFinger, 'DELETE')
    await next.enrol(byFinger)
    const there = service.till(sharing)
    expect((await next.touch(there)).body.code, 'made with that key').toBe('login_scope_denied')
    // The contrast to `next`: this session was opened with a password that no store has given any
    // more, so its key opens the second store.
    await hers.enrol(await tokenOf(person.email, there), there)
    expect((await hers.touch(there)).body.user.id).toBe(person.id)
    expect((await finger.touch(till, { message: (challenge) => challenge })).status).toBe(401)
  },
)

describe('whoever knew the old password and added a finger', () => {
  const withFinger = async () => {
    const manager = await shop.hire('manager')
    const finger = newFinger()
    const token = await tokenOf(manager.email)
    await finger.enrol(token)
    return { manager, finger, token }
  }

  it('is out once somebody gives a new one, and the log says so', async () => {
    const { manager, finger } = await withFinger()
    const reset = { p_user_id: manager.id, p_password: 'from-the-owner' }
    await till.rpc('update_staff_member', reset, await tokenOf(shop.ownerEmail))
    expect((await finger.touch()).body.code).toBe('biometric_invalid')
    const log = await database().platform(
      (db) => db.rows`select details from activity_log
                       where entity_id = ${manager.id} and action = 'staff_password_reset'`,
    )
    expect(log).toEqual([{ details: 'manager — أُلغيت معها مفاتيح المرور والبصمات' }])

    // Who has the account now adds their own.
    const own = newFinger()
    await own.enrol((await till.signIn(manager.email, 'from-the-owner')).body.access_token)
    expect((await own.touch()).body.user.id).toBe(manager.id)
    // One key, not two: the owner's reset has already removed the first finger, and only `own` is
    // left to count.
    expect(await resetPassword(database(), manager.email, password)).toEqual({ apps: 0, keys: 1 })
    expect((await own.touch()).body.code).toBe('biometric_invalid')
  })

  it('an own new password leaves the own finger as it is', async () => {
    const { manager, finger, token } = await withFinger()
    // `choosePassword` calls `assertProven` before it stores the new hash, so the current password
    // is typed into this session first.
    await till.prove(manager.email, token)
    expect((await till.auth('/user', { password: 'chosen-by-myself' }, token, 'PUT')).status).toBe(200)
    expect((await finger.touch()).body.user.id).toBe(manager.id)
  })
})

describe('a new key wants proof of who adds it', () => {
  // One public key serves all cases. Registration asks for no signature, so the private half isn't
  // kept.
  const spki = generateKeyPairSync('ec', { namedCurve: 'P-256' }).publicKey.export({
    type: 'spki',
    format: 'der',
  })
  // For passkeys the first step is tried, so a refusal has to come before any challenge is handed
  // out.
  const additions: [string, (token: string) => Promise<Answer>][] = [
    ['passkey', (token) => till.auth('/passkeys/register/options', {}, token)],
    [
      'fingerprint key',
      (token) => {
        // New for each call, since cases that succeed leave their credential registered.
        const credential_id = `bio_${randomBytes(16).toString('hex')}`
        return till.auth(
          '/biometric/register',
          { credential_id, public_key_spki: spki.toString('base64') },
          token,
        )
      },
    ],
  ]
  interface Case {
    name: string
    /** Seconds since the session began, and since the password was typed into it again. */
    age: number
    /**
     * Left out means never typed again, while 0 means typed just before the attempt. The test
     * therefore compares with `undefined` instead of checking for truth.
     */
    proved?: number
    typed?: string
    byLink?: boolean
    hasPassword?: boolean
    /**
     * The code expected with a 403; without it both additions must answer 200.
     */
    refusal?: string
  }
  // The limit lies between 299 and 301 seconds, for the session's age as for the retyped password.
  // A link proves nothing even at age 0 where the account has a password; without one, only a
  // recent sign-in counts.
  const cases: Case[] = [
    { name: 'just signed in', age: 299 },
    { name: 'an open session that somebody found', age: 301, refusal: 'password_needed' },
    { name: 'the password typed again', age: 900, proved: 299 },
    { name: 'typed too long ago', age: 900, proved: 301, refusal: 'password_needed' },
    { name: 'a wrong password', age: 900, proved: 0, typed: 'wrong', refusal: 'password_needed' },
    { name: 'opened by a link', age: 0, byLink: true, refusal: 'password_needed' },
    { name: 'no password, just signed in', age: 299, hasPassword: false },
    { name: 'no password, long signed in', age: 301, hasPassword: false, refusal: 'sign_in_needed' },
  ]
  it.each(cases)('$name: $refusal', async ({ age, proved, typed, byLink, hasPassword = true, refusal }) => {
    const person = await shop.hire('cashier')
    // `singleSignOn` returns `#sso_ticket=` and the ticket, so the part after the equals sign is
    // wanted. It is dated by the service's clock, since the ticket lasts 60 seconds and the cases
    // before have passed 299 + 301 + 3 × 900 = 3300.
    const ticket = byLink && (await singleSignOn(database(), person.id, shop.id, service.now())).split('=')[1]
    const opened = await (ticket ? till.auth('/sso/pos-exchange', { ticket }) : till.signIn(person.email))
    const { access_token, refresh_token } = opened.body
    // Only after signing in, which itself needs the password.
    if (!hasPassword) {
      await database().platform(
        (db) => db.rows`update platform.accounts set password_hash = null where id = ${person.id}`,
      )
    }
    // Splits the age around the proof: for age 900 and `proved` 299, 601 seconds pass, the
    // password is typed, then 299 more pass.
    service.pass(age - (proved ?? 0))
    if (proved !== undefined) await till.prove(person.email, access_token, typed)
    service.pass(proved ?? 0)
    // A fresh access token keeps expiry out of the result, and shows that renewal doesn't make a
    // session young: at 301 seconds it is still refused.
    const renewed = (await till.refresh(refresh_token)).body.access_token
    for (const [kind, add] of additions) {
      const { status, body } = await add(renewed)
      expect([status, body.code], kind).toEqual(refusal ? [403, refusal] : [200, undefined])
    }
  })
})

/** A finger on the sensor of an application for Android or Windows. */
function newFinger(dsaEncoding: 'der' | 'ieee-p1363' = 'der') {
  const { privateKey: key, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const credential_id = `bio_${randomBytes(16).toString('hex')}`
  const public_key_spki = publicKey.export({ type: 'spki', format: 'der' }).toString('base64')
  return {
    credential_id,
    enrol: (token: string, at = till) =>
      at.auth('/biometric/register', { credential_id, public_key_spki, name: 'كاشير — صندوق 1' }, token),
    /** Signs in; `as` names another credential, or signs another text. */
    async touch(at = till, as: { credential_id?: string; message?: typeof biometricMessage } = {}) {
      // The id goes into the options request, the signed text and the answer alike, so overriding
      // it keeps all three consistent.
      const { message = biometricMessage, credential_id: id = credential_id } = as
      const asked = await at.auth('/biometric/login/options', { credential_id: id })
      const { challenge, challenge_id } = asked.body
      const signature = sign('sha256', Buffer.from(message(challenge, id)), { key, dsaEncoding })
      const answer = { challenge_id, credential_id: id, signature: signature.toString('base64') }
      return at.auth('/biometric/login/verify', answer)
    },
  }
}

/** What a phone or a security key does, with the person's finger always on it. */
class Authenticator {
  readonly id: string
  private readonly keys: { publicKey: KeyObject; privateKey: KeyObject }
  private readonly origin: string
  private readonly host: string
  /**
   * Counted per instance; a copy made with `sameAs` starts again from zero.
   */
  private count = 0

  constructor(origin: string, sameAs?: Authenticator) {
    this.origin = origin
    // Taken from the original and not from the new origin, so a copy still hashes the host that
    // the key was registered for.
    this.host = sameAs?.host ?? new URL(origin).hostname
    this.id = sameAs?.id ?? randomBytes(16).toString('base64url')
    this.keys = sameAs?.keys ?? generateKeyPairSync('ec', { namedCurve: 'P-256' })
  }

  create(challenge: string) {
    const { x = '', y = '' } = this.keys.publicKey.export({ format: 'jwk' })
    // A COSE key: type EC2, algorithm ES256, curve P-256, then x and y. It is a `Map` because CBOR
    // needs the labels as integers, which object keys would turn into strings.
    const key = new Map<number, number | Uint8Array>([
      [1, 2],
      [3, -7],
      [-1, 1],
      [-2, new Uint8Array(Buffer.from(x, 'base64url'))],
      [-3, new Uint8Array(Buffer.from(y, 'base64url'))],
    ])
    const id = Buffer.from(this.id, 'base64url')
    // An all-zero AAGUID, the id's length in two bytes, the id and the key. The high length byte
    // is fixed at 0, so an id must stay under 256 bytes; here it has 16.
    const attested = Buffer.concat([Buffer.alloc(16), Buffer.from([0, id.length]), id, isoCBOR.encode(key)])
    // 0x45 is 0x40 for attached key data, 0x04 for user verified and 0x01 for user present. `get`
    // attaches no key, hence its 0x05.
    const authData = new Uint8Array(Buffer.concat([this.state(0x45), attested]))
    const attestation = new Map<string, unknown>([
      ['fmt', 'none'],
      ['attStmt', new Map()],
      ['authData', authData],
    ])
    const attestationObject = Buffer.from(isoCBOR.encode(attestation as Parameters<typeof isoCBOR.encode>[0]))
    return this.answer({
      clientDataJSON: this.said('webauthn.create', challenge).toString('base64url'),
      attestationObject: attestationObject.toString('base64url'),
      transports: ['internal'],
    })
  }

  get(challenge: string) {
    const said = this.said('webauthn.get', challenge)
    // Called once and kept, because each call raises the counter: the bytes signed and the bytes
    // sent must be the same.
    const state = this.state(0x05)
    const hash = createHash('sha256').update(said).digest()
    return this.answer({
      clientDataJSON: said.toString('base64url'),
      authenticatorData: state.toString('base64url'),
      signature: sign('sha256', Buffer.concat([state, hash]), this.keys.privateKey).toString('base64url'),
    })
  }

  private answer(response: object) {
    return { id: this.id, rawId: this.id, type: 'public-key', clientExtensionResults: {}, response }
  }

  private said(type: string, challenge: string): Buffer {
    return Buffer.from(JSON.stringify({ type, challenge, origin: this.origin, crossOrigin: false }))
  }

  private state(flags: number): Buffer {
    const counter = Buffer.alloc(4)
    // Raised before writing, so registration states 1 and the first sign-in 2; verifiers expect a
    // counter in use to grow.
    counter.writeUInt32BE(++this.count)
    // 32 bytes of host hash, 1 of flags and 4 of counter: the fixed 37 bytes that open all
    // authenticator data.
    return Buffer.concat([createHash('sha256').update(this.host).digest(), Buffer.from([flags]), counter])
  }
}
