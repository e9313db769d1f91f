/*
 * Checks that what a cashier made and signed on a till can be posted under their name by whoever
 * signs in next, and when that right ends. The shared setup signs a first cashier in, cuts the
 * line by replacing the global `fetch`, queues and signs work, signs them out, restores the line
 * and signs in a second cashier. A test then changes something, such as a password or a dismissal,
 * flushes the outbox and reads through the owner what the service has stored. Keys are published
 * behind the sign-in, so several steps have to wait for them.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { biometricMessage } from '#src/core/biometric-message.ts'
import { createRuntime } from '#src/core/runtime.tsx'
import { type Session, withoutKeys } from '#src/core/session.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { salePostingApi, signedSaleText } from '#src/domain/sales/sale-posting.ts'
import { enqueueOutboxOp, flushOutbox } from '#src/offline/outbox.ts'
import { listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import { configOf, newStore, type TestStore, testPassword } from '#tests/harness/store.ts'
import { newProduct, saleOf } from '#tests/harness/till.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideAndroidShell } from '#tests/native-shell.ts'
import { bytesToBase64 } from './base64.ts'
import { enrollBiometric } from './biometric-enrolment.ts'
import { biometricStaffOfUser } from './biometric-staff.ts'
import { updatePassword } from './own-password.ts'
import { signDocument } from './posting-key.ts'
import { createSessionManager } from './session-manager.ts'
import { verifyPassword } from './verify-password.ts'

// Each test starts with empty web storage, so no saved session, sealed key or finger of an earlier
// test is found.
beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})
/**
 * Set only when a test enrols a finger; the hook below then leaves the Android shell again.
 */
let leaveShell: (() => void) | undefined
afterEach(() => {
  vi.unstubAllGlobals()
  leaveShell?.()
  leaveShell = undefined
})

type Shift = { id: string; user_id: string; opening_balance: number }

/** A till on which a cashier has opened a shift without a connection and gone home, and another one has signed in. */
async function afterChangeOfCashier({
  signedInOffline = false,
  /** With a line, the last thing that the service still answers. */
  byTouch = false as boolean | '/biometric/login/options' | '/biometric/login/verify',
  lostLineBehindSignIn = false,
  sells = false,
  spends = false,
} = {}) {
  const store = await newStore()
  const { api, auth } = createRuntime(await configOf(store.slug), createSessionManager)
  useAppStore.setState({ tenant: { id: store.id, slug: store.slug } as TenantInfo, online: true })
  // The spy lets the calls through and records them, which is how the setup finds the moment when
  // the key was published.
  const asked = vi.spyOn(api, 'auth')
  const firstEmail = await emailOf(await store.as('cashier', { expenses: spends }))
  // The working `fetch` is kept here, because the line is cut and restored several times by
  // swapping the global one.
  const { fetch } = globalThis
  // Only the publication of the key fails here; the sign-in itself gets its answer. The key is
  // thus made and in use before the service has heard of it.
  if (lostLineBehindSignIn) {
    vi.stubGlobal('fetch', (input: string, init: RequestInit) =>
      input.includes('/posting-keys') ? Promise.reject(new TypeError('Failed to fetch')) : fetch(input, init),
    )
  }
  const first = await auth.signIn(firstEmail, testPassword)
  if (lostLineBehindSignIn) {
    await vi.waitFor(() => expect(useAppStore.getState().online).toBe(false))
    vi.stubGlobal('fetch', fetch)
    await api.auth('/user', undefined, { method: 'GET' })
  }
  // Gives -1 until the key has been offered to the service. The last call counts, since with a
  // lost line the first offer has failed.
  const published = () => asked.mock.calls.findLastIndex(([path]) => path === '/posting-keys')
  await vi.waitFor(() => expect(published()).toBeGreaterThan(0))
  // Waits for the service's answer to that offer, because the line is cut further down.
  await asked.mock.results[published()]?.value

  // On the device of the first: the finger is known from the next sign-in on.
  const card = byTouch ? await enrolFinger(api, first, store.slug) : null
  // The product is made while requests still get through.
  const sale = sells ? saleOf([{ product: await newProduct(store), quantity: 1 }]) : null
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  // Without the service, the password opens the sealed key of the first sign-in, so the work below
  // is signed with a key that is already known.
  if (signedInOffline) {
    await auth.signOut()
    // What the device needs for it is written behind the first sign-in.
    await vi.waitFor(() => auth.signIn(firstEmail, testPassword), 5_000)
  }
  if (card) {
    await auth.signOut()
    const lost = globalThis.fetch
    // With `true` there is no line from the start. With a path, the line holds up to and including
    // that request: after '/biometric/login/options' the challenge has arrived, but the request to
    // verify the touch fails.
    let hasLine = byTouch !== true
    vi.stubGlobal('fetch', (input: string, init: RequestInit) => {
      // The request is sent before the flag changes, so the named path itself is still answered
      // and the next one is not.
      const answer = (hasLine ? fetch : lost)(input, init)
      if (input.endsWith(`${byTouch}`)) hasLine = false
      return answer
    })
    await auth.signInWithBiometricStaff(card)
  }
  const payload = { opening_balance: 70 }
  // Signed with the key in use at this moment, the first cashier's. `signed` is handed out so that
  // tests can post it directly, past the outbox.
  const { signed } = await enqueueOutboxOp({ kind: 'shift_open', refPrefix: 'SHF', payload })
  if (spends) {
    const expense = { title: 'ثلج', amount: 5, category: 'أخرى', payment_method: 'cash' }
    await enqueueOutboxOp({ kind: 'expense_create', refPrefix: 'EXP', payload: expense })
  }
  // Has to come before the sign-out, which takes the key away: `signDocument` gives null for
  // anyone who is not signed in.
  const signedSale = sale && (await signDocument(first.user.id, signedSaleText(sale.p_sale, sale.p_items)))
  await auth.signOut()
  // The line returns only after the first cashier has left, so their own session cannot have
  // posted the queue.
  vi.stubGlobal('fetch', fetch)

  const email = await emailOf(await store.as('cashier', {}))
  const second = await auth.signIn(email, testPassword)
  return {
    store,
    api,
    auth,
    first,
    second,
    signed,
    sale,
    signedSale,
    signInAgain: () => auth.signIn(email, testPassword),
  }
}

/** In an application whose device has a sensor. */
async function enrolFinger(api: ApiClient, session: Session, tenantSlug: string) {
  // A key pair in software plays the sensor. Its signatures are real, so the service can check
  // them against the public key given at enrolment.
  const pair = await crypto.subtle.generateKey({ name: 'ECDSA', namedCurve: 'P-256' }, true, ['sign'])
  const publicKeySpki = bytesToBase64(await crypto.subtle.exportKey('spki', pair.publicKey))
  leaveShell = insideAndroidShell({
    biometricStatus: async () => ({ available: true, enrolled: true }),
    biometricEnroll: async ({ credentialId }) => ({ credentialId, publicKeySpki }),
    async biometricSign({ challenge, credentialId }) {
      // The signature covers the challenge together with the credential, in the same form that the
      // application builds.
      const message = new TextEncoder().encode(biometricMessage(challenge, credentialId))
      const signature = await crypto.subtle.sign({ name: 'ECDSA', hash: 'SHA-256' }, pair.privateKey, message)
      return { signature: bytesToBase64(signature) }
    },
  })
  await enrollBiometric({ api, session, tenantSlug })
  // Read back from the device's own record, which is what a sign-in by finger starts from.
  return biometricStaffOfUser(session.user.id) as BiometricStaffRecord
}

const emailOf = async (person: ApiClient) =>
  ((await person.auth('/user', undefined, { method: 'GET' })) as { email: string }).email

const shiftsOf = ({ owner }: TestStore) => owner.rpc('shifts_list') as Promise<Shift[]>

// However the first cashier came in, the result must be the same. The cases differ in what vouches
// for the key: the service knows it from the publication, or the finger's signature travels with
// the document as `touch` for as long as the key is not known.
it.each([
  {},
  { signedInOffline: true },
  { byTouch: true },
  { byTouch: '/biometric/login/options' as const },
  { byTouch: '/biometric/login/verify' as const },
  { lostLineBehindSignIn: true },
])('posts the last cashier’s shift under their name: %j', async (signIn) => {
  const { store, api, first } = await afterChangeOfCashier(signIn)
  // The second cashier's session does the flushing; one operation was queued, so one is synced.
  expect(await flushOutbox(api, store.id)).toMatchObject({ synced: 1, lastError: null })
  expect(await shiftsOf(store)).toMatchObject([{ user_id: first.user.id, opening_balance: 70 }])
})

it.each<[string, (till: Awaited<ReturnType<typeof afterChangeOfCashier>>) => Promise<unknown>]>([
  [
    'the cashier has been dismissed',
    ({ store, first }) => store.owner.rpc('set_staff_active', { p_user_id: first.user.id, p_active: false }),
  ],
  [
    'the device has been ended',
    async ({ store, second, signInAgain }) => {
      // Both cashiers worked on this till, so the device named in the second one's claims is also
      // the one on which the first signed.
      const p_device_id = (second.claims as { device_id: string }).device_id
      await store.owner.rpc('console_device_revoke', { p_device_id })
      // A fresh sign-in follows, so that the flush does not run on a session of the device that
      // was ended.
      await signInAgain()
    },
  ],
])('posts nothing in their name once %s', async (_rule, end) => {
  const till = await afterChangeOfCashier()
  await end(till)
  expect(await flushOutbox(till.api, till.store.id)).toMatchObject({ synced: 0 })
  expect(await shiftsOf(till.store)).toEqual([])
  // The refused operation must stay in the queue, with a message for the person at the till, and
  // not be dropped.
  const [left] = await listPendingOutboxOps(till.store.id)
  expect(left?.lastError).toContain('محفوظ بأمان باسم منشئه')
})

// The number is how many of the two queued operations, a shift and an expense, the service takes.
// Their own change of password leaves both, a password given by somebody else leaves only the
// shift, and a dismissal leaves none.
it.each<[string, number, (till: Awaited<ReturnType<typeof afterChangeOfCashier>>) => Promise<unknown>]>([
  [
    'all, after a new password of their own',
    2,
    async ({ store, first }) => {
      const signIn = { email: first.user.email, password: testPassword, tenant_slug: store.slug }
      const path = '/token?grant_type=password'
      const { access_token: jwt } = (await store.owner.auth(path, signIn)) as { access_token: string }
      // Proves the old password on this session first, as the service wants before it takes a new
      // one.
      await store.owner.auth(path, { ...signIn, verify_only: true }, { jwt })
      await store.owner.auth('/user', { password: 'a-password-of-today' }, { jwt, method: 'PUT' })
    },
  ],
  [
    'no expense any more, once somebody has given them one',
    1,
    ({ store, first }) =>
      store.owner.rpc('update_staff_member', { p_user_id: first.user.id, p_password: 'a-given-password' }),
  ],
  [
    'nothing, once they have been dismissed',
    0,
    ({ store, first }) => store.owner.rpc('set_staff_active', { p_user_id: first.user.id, p_active: false }),
  ],
])('a finger vouches for what was made without a line: %s', async (_rule, synced, change) => {
  // With `true` the touch happens wholly without a line, so the service first hears of the key
  // from the documents themselves.
  const till = await afterChangeOfCashier({ byTouch: true, spends: true })
  await change(till)
  expect(await flushOutbox(till.api, till.store.id)).toMatchObject({ synced })
})

it('a finger that went with an old password is no way in on the device either', async () => {
  const { store, auth, first } = await afterChangeOfCashier({ byTouch: true })
  const { id: p_user_id, email = '' } = first.user
  await auth.signIn(email, testPassword)
  // The key is made behind the sign-in; being able to sign shows that it is there.
  await vi.waitFor(async () => expect(await signDocument(p_user_id, 'text')).not.toBeNull())
  // Makes sure that the finger was still known, or the last expectation would prove nothing.
  expect(biometricStaffOfUser(p_user_id)).not.toBeNull()
  await store.owner.rpc('update_staff_member', { p_user_id, p_password: 'a-given-password' })
  await auth.signIn(email, 'a-given-password')
  // The finger is forgotten only when the service answers the new key's publication with
  // `finger_known: false`, which happens after the sign-in has returned.
  await vi.waitFor(() => expect(biometricStaffOfUser(p_user_id)).toBeNull())
})

// Unlike the shift of a dismissed cashier, a sale signed at the press is posted in both cases and
// stays with the one who made it.
it.each([
  ['theirs', 'first', true],
  ['still theirs once they have been dismissed', 'first', false],
] as const)('a sale that the last cashier signed at the press is %s', async (_rule, whose, isStillHere) => {
  const till = await afterChangeOfCashier({ sells: true })
  const { store, api, sale, signedSale } = till
  if (!isStillHere) {
    await store.owner.rpc('set_staff_active', { p_user_id: till.first.user.id, p_active: false })
  }
  // The two offline fields are added after the signing, as for a sale that has waited in the
  // queue; the signature must hold all the same.
  const queued = { ...sale?.p_sale, offline_ref: 'OFF-ABC-270101-001', offline_synced: true }
  const posted = await salePostingApi.postSale(api, queued, sale?.p_items ?? [], signedSale)
  expect(posted).toMatchObject({ invoiceNumber: expect.stringMatching(/^INV-/), total: 11.5 })
  const [row] = await store.owner.select('sales', { select: 'user_id,offline_ref' })
  expect(row).toEqual({ user_id: till[whose].user.id, offline_ref: 'OFF-ABC-270101-001' })
})

it('what waits does not wait for the password of the next cashier', async () => {
  const { store, api, first, second } = await afterChangeOfCashier()
  // The second cashier stays in the store's state with only what `withoutKeys` leaves of their
  // session, and the flush has to manage with that.
  useAppStore.setState({ session: withoutKeys(second) })
  expect(await flushOutbox(api, store.id)).toMatchObject({ synced: 1, lastError: null })
  expect(await shiftsOf(store)).toMatchObject([{ user_id: first.user.id, opening_balance: 70 }])
})

it('a new password leaves what was signed before to those who sign in, and expenses to their maker', async () => {
  const { store, api, auth, first, signed } = await afterChangeOfCashier({ spends: true })
  const p_password = 'a-password-of-today'
  await store.owner.rpc('update_staff_member', { p_user_id: first.user.id, p_password })
  // With `jwt: null` no session backs the request, so the signature stands alone, and the new
  // password has ended its key.
  await expect(api.auth('/posting', signed, { jwt: null })).rejects.toMatchObject({ status: 403 })

  const expenses = () => store.owner.select('expenses', { select: 'title,user_id' })
  await auth.signIn(store.signIn.email, testPassword)
  // Of the two operations, one goes through now: the shift is taken on the word of the person
  // signed in, still under its maker's name. The expense waits.
  expect(await flushOutbox(api, store.id)).toMatchObject({ synced: 1 })
  expect(await shiftsOf(store)).toMatchObject([{ user_id: first.user.id, opening_balance: 70 }])
  expect([await listPendingOutboxOps(store.id), await expenses()]).toMatchObject([
    [{ status: 'pending' }],
    [],
  ])

  // Only the maker's own sign-in releases the expense, so the second flush again syncs one and
  // empties the queue.
  await auth.signIn(first.user.email ?? '', p_password)
  expect(await flushOutbox(api, store.id)).toMatchObject({ synced: 1, lastError: null })
  expect(await expenses()).toEqual([{ title: 'ثلج', user_id: first.user.id }])
})

it('the till on which somebody changes their password takes the new one, also without a line', async () => {
  const store = await newStore()
  const { api, auth } = createRuntime(await configOf(store.slug), createSessionManager)
  useAppStore.setState({ tenant: { id: store.id, slug: store.slug } as TenantInfo, online: true })
  const email = await emailOf(await store.as('cashier'))
  const session = await auth.signIn(email, testPassword)
  const password = 'a-password-of-today'
  // The old password is proven first, so that the service accepts the change below.
  await verifyPassword(api, email, testPassword, store.slug)
  // Importing again after the reset gives a second copy of the modules, with its own key in use
  // but the same storage, which is how another window of the till behaves.
  vi.resetModules()
  const otherWindow = createRuntime(api.cfg, (await import('./session-manager.ts')).createSessionManager).auth
  const { signDocument: signElsewhere } = await import('./posting-key.ts')
  // The second window takes up the saved session and the key that the device keeps.
  await otherWindow.restore()
  await updatePassword(api, session.accessToken, password)
  await auth.keepNewPassword(password)

  // Whoever turns to it there signs with the new key, too.
  otherWindow.followDevice()
  // Signs a throwaway text just to learn which key is in use; undefined when there is none.
  const keyOf = async (sign: typeof signDocument) => (await sign(session.user.id, 'text'))?.key_id
  const key = await keyOf(signDocument)
  // The other window reads the kept key asynchronously, so its change of key has to be waited for.
  await vi.waitFor(async () => expect(await keyOf(signElsewhere)).toBe(key))

  const { fetch } = globalThis
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  await auth.signOut()
  // Without a line the device decides alone, and it must already refuse the old password.
  await expect(auth.signIn(email, testPassword)).rejects.toMatchObject({ code: 'invalid_credentials' })
  await auth.signIn(email, password)
  await enqueueOutboxOp({ kind: 'shift_open', refPrefix: 'SHF', payload: { opening_balance: 70 } })
  vi.stubGlobal('fetch', fetch)
  // On the word of a key that the service knows: nobody has signed in there yet.
  expect(await flushOutbox(api, store.id)).toMatchObject({ synced: 1, lastError: null })
  // The shift was signed after an offline sign-in with the new password, so it arrives only if
  // that password opened a key which the service had been told of.
  expect(await shiftsOf(store)).toMatchObject([{ user_id: session.user.id }])
})

it('takes no key of a sign-in that names no device', async () => {
  const { owner, slug: tenant_slug, signIn } = await newStore()
  // The request carries no device, which is the one thing that this sign-in lacks.
  const asked = { email: signIn.email, password: testPassword, surface: 'pos', tenant_slug }
  const { access_token: jwt } = (await owner.auth('/token?grant_type=password', asked)) as {
    access_token: string
  }
  const { publicKey } = await crypto.subtle.generateKey({ name: 'ECDSA', namedCurve: 'P-256' }, true, [
    'sign',
  ])
  const public_key = Buffer.from(await crypto.subtle.exportKey('spki', publicKey)).toString('base64url')
  const key = { id: crypto.randomUUID(), public_key }
  await expect(owner.auth('/posting-keys', key, { jwt })).rejects.toMatchObject({ status: 403 })
  // The same key is taken from the owner's regular session, so the refusal above was about the
  // sign-in and not about the key.
  expect(await owner.auth('/posting-keys', key)).toBeNull()
})

it('lets nobody write for somebody else', async () => {
  const { store, api, first, second, signed } = await afterChangeOfCashier()
  const shift = (user: Session) => ({
    p_opening: 5,
    p_user_id: user.user.id,
    p_shift_id: crypto.randomUUID(),
  })
  // A signed document is the JSON text of a path and a body, so the signature fixes both what is
  // called and with which values.
  const text = (path: string, body: object) => JSON.stringify({ path, body })
  const forged = text('/rpc/open_shift', shift(first))
  // The first cashier's key left with their sign-out, so the page cannot sign for them any more.
  expect(await signDocument(first.user.id, forged)).toBeNull()
  const own = (document: string) => signDocument(second.user.id, document)
  // Three ways to cheat: the first cashier's signature under another text, a valid signature of
  // the second on a shift that names the first, and a valid signature on a path that is not for
  // posting. The last is a bad request (400), the others are forbidden (403).
  for (const [attempt, status] of [
    [{ ...signed, document: forged }, 403],
    [await own(forged), 403],
    [await own(text('/rpc/shifts_list', {})), 400],
  ] as const) {
    await expect(api.auth('/posting', attempt)).rejects.toMatchObject({ status })
  }
  expect(await shiftsOf(store)).toEqual([])
  // The word itself is enough: the next one at the till may have given no password yet.
  await api.auth('/posting', signed, { jwt: null })
  // The untouched document is accepted, which shows that the refusals came from the changes and
  // not from the key.
  expect(await shiftsOf(store)).toMatchObject([{ user_id: first.user.id }])
})
