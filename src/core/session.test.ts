/*
 * Checks how a session is built from a token answer, saved, read back, and asked for its name,
 * role and permissions. Two in-memory storages take the place of localStorage and sessionStorage
 * and are emptied before each test, so nothing saved by one test reaches the next. The tokens are
 * made by hand with a dummy signature, which is enough because the claims are decoded without
 * being verified.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import {
  isSessionExpiring,
  parseTokenResponse,
  readStoredSession,
  rememberedEmail,
  type Session,
  saveLastEmail,
  saveSession,
  sessionDisplayName,
  sessionPermissions,
  sessionRole,
  setRememberMe,
} from './session.ts'

const device = new MemoryStorage()
const window = new MemoryStorage()

beforeEach(() => {
  device.clear()
  window.clear()
  vi.stubGlobal('localStorage', device)
  vi.stubGlobal('sessionStorage', window)
})

const tokenOf = (claims: object) =>
  `header.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`

const sessionOf = (claims: object, user: object = {}): Session =>
  parseTokenResponse({ access_token: tokenOf(claims), user })

describe('the expiry', () => {
  const now = Date.now()
  // Fixes Date while the tests are still being collected, so that the table's expected times and
  // the Date.now() inside parseTokenResponse agree to the millisecond.
  vi.setSystemTime(now)
  it.each([
    ['what the answer says', { exp: 5000 }, 60, now + 60_000],
    ['else what the token says', { exp: 5000 }, undefined, 5_000_000],
    ['else one hour', { sub: 'u' }, undefined, now + 3_600_000],
  ])('is %s', (_rule, claims, expires_in, expiresAt) => {
    expect(parseTokenResponse({ access_token: tokenOf(claims), expires_in }).expiresAt).toBe(expiresAt)
  })

  it('counts from 30 seconds before', () => {
    const session = { ...sessionOf({}), expiresAt: now + 30_000 }
    // At `now` the check is now > now + 30000 - 30000, which is false; one millisecond later it is
    // true.
    expect([isSessionExpiring(session, 30_000, now), isSessionExpiring(session, 30_000, now + 1)]).toEqual([
      false,
      true,
    ])
  })
})

it('refuses an answer without a usable token', () => {
  expect(() => parseTokenResponse({ access_token: 'short' })).toThrow()
})

describe('the saved session', () => {
  const session = sessionOf({ sub: 'u1', name: 'أمل' }, { id: 'u1', email: 'a@b.sa', has_password: true })

  it('lies on the device or in the window, never in both', () => {
    saveSession(session)
    expect([device.length, window.length]).toEqual([1, 0])
    expect(readStoredSession()).toEqual(session)
    setRememberMe(false)
    saveSession(session)
    // The device now holds the remember flag as well, so its session is looked up by key instead
    // of by length.
    expect([device.getItem('korvan_pos_session'), window.length]).toEqual([null, 1])
    expect(readStoredSession()).toEqual(session)
  })

  it('is thrown away when it cannot be read, and is expired when it says nothing', () => {
    window.setItem('korvan_pos_session', '{broken')
    // This is readable JSON, yet it goes too: the window's copy is read first, and when that
    // cannot be parsed both places are cleared.
    device.setItem('korvan_pos_session', '{"access_token":"x"}')
    expect(readStoredSession()).toBeNull()
    expect([device.length, window.length]).toEqual([0, 0])
    // With neither expires_at nor an exp claim the expiry becomes 0, and the id is taken from
    // `sub` as no user was saved.
    device.setItem('korvan_pos_session', JSON.stringify({ access_token: tokenOf({ sub: 'u9' }) }))
    expect(readStoredSession()).toMatchObject({ expiresAt: 0, user: { id: 'u9' } })
  })

  it('is lost, and nothing else, when the device refuses to store', () => {
    device.refuse = true
    expect(() => saveSession(session)).not.toThrow()
    expect(readStoredSession()).toBeNull()
    // The tests share this one device, so the refusal must not outlast this test.
    device.refuse = false
  })
})

it('offers the last e-mail only to who wants to be remembered', () => {
  saveLastEmail(' a@b.sa ')
  expect(rememberedEmail()).toBe('a@b.sa')
  setRememberMe(false)
  expect(rememberedEmail()).toBe('')
})

it.each([
  ['the claimed name', { app_metadata: { display_name: ' أمل ' } }, {}, 'أمل'],
  [
    'a name that is not blank',
    { app_metadata: { display_name: '  ' } },
    { user_metadata: { full_name: 'Amal' } },
    'Amal',
  ],
  ['the front of the e-mail', {}, { email: 'amal@b.sa' }, 'amal'],
  ['a word for anybody', {}, {}, 'مستخدم'],
])('calls the user by %s', (_rule, claims, user, name) => {
  expect(sessionDisplayName(sessionOf(claims, user))).toBe(name)
})

it('reads role and permissions, and only true permits', () => {
  const permissionsOf = (permissions: unknown) =>
    sessionPermissions(sessionOf({ app_metadata: { permissions } }))
  // Entries of a list become text keys that permit; in a map the key stays, but anything other
  // than true turns into false.
  expect(permissionsOf(['void_sale', 5])).toEqual({ void_sale: true, '5': true })
  expect(permissionsOf({ refunds: true, reports: 'yes' })).toEqual({ refunds: true, reports: false })
  expect(permissionsOf(undefined)).toEqual({})
  expect(sessionRole(sessionOf({}))).toBe('cashier')
})
