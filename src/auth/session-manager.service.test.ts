/*
 * Takes the session manager through whole sign-ins at a store that is created in the test
 * database, so that its requests, the tokens and the server's records have to fit together. A test
 * opens a page on that store and acts through the page's `auth`; another page is a new manager
 * over the same browser storage. What the server holds to be true is found by asking it again,
 * with a renewal or a second use of a link.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { singleSignOn } from '#server/identity/links.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { biometricMessage } from '#src/core/biometric-message.ts'
import { createRuntime } from '#src/core/runtime.tsx'
import { configOf, database, newStore } from '#tests/harness/store.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideAndroidShell } from '#tests/native-shell.ts'
import { accessToken } from '#tests/sign-in-stand-in.ts'
import { bytesToBase64 } from './base64.ts'
import { visibleBiometricStaff } from './biometric-staff.ts'
import { registerPasskey } from './passkeys.ts'
import { createSessionManager } from './session-manager.ts'
import { verifyPassword } from './verify-password.ts'

const openPage = async (slug: string, hash = '') => {
  vi.stubGlobal('location', { pathname: '/', search: '', hash })
  vi.stubGlobal('history', { state: null, replaceState: () => undefined })
  return createRuntime(await configOf(slug), createSessionManager)
}

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})
afterEach(() => vi.unstubAllGlobals())

it('signs in by password, then by the fingerprint that was linked with it', async () => {
  const store = await newStore()
  const { email, password } = store.signIn
  const { api, auth } = await openPage(store.slug)
  const session = await auth.signIn(email, password)
  expect(auth.belongsTo(session, { id: store.id } as Parameters<typeof auth.belongsTo>[1])).toBe(true)
  expect(await auth.refresh()).toBe('refreshed')
  expect(await verifyPassword(api, email, password, store.slug)).toBe(true)
  expect(await verifyPassword(api, email, 'another', store.slug)).toBe(false)

  // One object serves both calls: making the key reads the curve, signing reads the hash.
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' }
  const pair = await crypto.subtle.generateKey(algorithm, true, ['sign', 'verify'])
  const leaveShell = insideAndroidShell({
    biometricStatus: async () => ({ available: true, enrolled: true }),
    biometricEnroll: async ({ credentialId }) => ({
      credentialId,
      publicKeySpki: bytesToBase64(await crypto.subtle.exportKey('spki', pair.publicKey)),
    }),
    biometricSign: async ({ challenge, credentialId }) => {
      const message = new TextEncoder().encode(biometricMessage(challenge, credentialId))
      return { signature: bytesToBase64(await crypto.subtle.sign(algorithm, pair.privateKey, message)) }
    },
  })
  try {
    // Makes the sign-in an hour old and unproved, so that linking the fingerprint has to ask for
    // the password, which is counted below.
    await database().platform(
      (db) => db.rows`
        update platform.sessions set created_at = created_at - interval '1 hour', proved_at = null
         where tenant_id = ${store.id}`,
    )
    const askPassword = vi.fn(() => verifyPassword(api, email, password, store.slug))
    await registerPasskey(api, session.accessToken, null, { session, tenantSlug: store.slug, askPassword })
    expect(askPassword).toHaveBeenCalledOnce()
    await auth.signOut()
    const [card] = visibleBiometricStaff(store.slug)
    if (!card) throw new Error('The card is missing')
    expect((await auth.signInWithBiometricStaff(card)).user.email).toBe(email)
    // Grace would mean that the device had let them in by itself; here the service has answered.
    expect(auth.offlineGrace).toBe(false)
    // Somebody else has told the service that this key is theirs.
    const taken = auth.signInWithBiometricStaff({ ...card, userId: 'a colleague' })
    // The key is good, so the service answers with its owner's session. The manager compares that
    // user with the card's and throws before it accepts anything.
    await expect(taken).rejects.toMatchObject({ code: 'biometric_invalid' })
  } finally {
    leaveShell()
  }
})

it('ends a session on the server once the line is back, when its person signed out without one', async () => {
  const store = await newStore()
  const { api, auth } = await openPage(store.slug)
  const { refreshToken } = await auth.signIn(store.signIn.email, store.signIn.password)
  const renew = () => api.auth('/token?grant_type=refresh_token', { refresh_token: refreshToken })
  // Put back by hand later, since `vi.unstubAllGlobals` would also take away the storage stubbed
  // for this test.
  const { fetch } = globalThis
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await auth.signOut()
  // `signOut` does not wait for its request. With the line restored before that has failed, the
  // sign-out could go through at once, and nothing would be left to send later.
  await vi.waitFor(() => expect(useAppStore.getState().online).toBe(false))
  vi.stubGlobal('fetch', fetch)

  await renew()
  // The late sign-out travels in the background, so renewals are repeated until one is refused.
  await vi.waitFor(() => expect(renew()).rejects.toMatchObject({ code: 'session_ended' }))
})

it('follows a link that the service knows, and no other', async () => {
  const store = await newStore()
  const first = await openPage(store.slug)
  const { user } = await first.auth.signIn(store.signIn.email, store.signIn.password)
  await first.auth.signOut()

  // User, store and the mark of a support token are all in order; only the service's word at
  // `/user` is lacking.
  const forged = accessToken({ sub: user.id, impersonated_by: 'me', app_metadata: { tenant_id: store.id } })
  const visitor = await openPage(store.slug, `#impersonate=${forged}`)
  expect(await visitor.auth.restore()).toBeNull()

  const link = await singleSignOn(database(), user.id, store.id)
  const owner = await openPage(store.slug, link)
  expect((await owner.auth.restore())?.user.id).toBe(user.id)
  await owner.auth.signOut()
  // A ticket works once. When it fails, `restore` gives null and leaves the reason in
  // `pendingError`, without turning to a saved session.
  const again = await openPage(store.slug, link)
  expect(await again.auth.restore()).toBeNull()
  expect(again.auth.pendingError?.kind).toBe('mfa_expired')
})
