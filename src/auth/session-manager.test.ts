import 'fake-indexeddb/auto'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { createRuntime } from '#src/core/runtime.tsx'
import { readStoredSession, rememberedEmail, type Session, setRememberMe } from '#src/core/session.ts'
import type { SessionManager } from '#src/core/session-manager.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { openOfflineDb } from '#src/offline/database.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { type Answer, accessToken, signInService, tokenAnswer } from '#tests/sign-in-stand-in.ts'
import { useLockStore } from './lock-store.ts'
import { createSessionManager } from './session-manager.ts'
import { loginErrorInfo, MfaRequiredError } from './sign-in-errors.ts'
import { readStaffVault, sealStaffVault } from './staff-vault.ts'

/**
 * Answers and logged requests go by the path with its query, which keeps the two grants of
 * `/token` apart.
 */
const refreshPath = '/token?grant_type=refresh_token'
const passwordPath = '/token?grant_type=password'

let service: ReturnType<typeof signInService>

/** A page of the till on this device; opening another one is a restart of the browser. */
function openPage(fragment = '') {
  // Path and query are there to show that taking a link out of the address leaves them alone.
  const address = { pathname: '/pos', search: '?a=1', hash: fragment }
  vi.stubGlobal('location', address)
  vi.stubGlobal('history', { state: null, replaceState: vi.fn() })
  // A real reload would empty these stores. After this reset a lock can come back only from what
  // was kept on the device.
  useLockStore.setState({ locked: false, reason: null })
  useAppStore.setState({ session: null, online: true })
  const cfg = {
    authUrl: '/auth/v1',
    restUrl: '/rest/v1',
    anonKey: 'anon',
    tenantSlug: 'noor',
  } as PlatformConfig
  const { auth } = createRuntime(cfg, createSessionManager)
  return auth
}

const sara = { id: 'sara', email: 'sara@noor.test' }
const signedIn = async () => {
  service.answers[passwordPath] = { body: tokenAnswer(sara) }
  const auth = openPage()
  await auth.signIn(sara.email, 'right')
  // `accept` starts saving the password verifier and does not wait for it. A test that pulled the
  // plug sooner might find nothing to check the password against.
  await vi.waitFor(() => expect(localStorage.getItem('vantu_pos_unlock:sara')).not.toBeNull())
  // The manager seals the vault in the background too; doing it once more here gives the test
  // something to await.
  await sealStaffVault(auth.session as Session, 'noor')
  return auth
}

/** Makes the saved token old, as it is the next morning. */
const letExpire = () => {
  const saved = JSON.parse(localStorage.getItem('korvan_pos_session') ?? '{}')
  // Changes the storage only, so a manager that is already open does not notice: call it before
  // `openPage`. The refresh token stays, and with it the chance of a renewal.
  localStorage.setItem('korvan_pos_session', JSON.stringify({ ...saved, expires_at: Date.now() - 1000 }))
}

beforeEach(() => {
  // Must come first: it clears what the last test stubbed, such as an empty `crypto`, and further
  // down it would remove the new storage too.
  vi.unstubAllGlobals()
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  service = signInService({})
  vi.stubGlobal('fetch', service.fetch)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})

it('whoever has signed in has left the key of their sales on the device, also for a page that is loaded anew at once', async () => {
  service.answers[passwordPath] = { body: tokenAnswer(sara) }
  await openPage().signIn(sara.email, 'right')
  // Read without waiting, on purpose: `begin` holds the sign-in back until the key is stored, or
  // until its time limit of three seconds has passed.
  const kept = await (await openOfflineDb()).kv.get('posting_key')
  expect(kept?.value).toMatchObject({ userId: 'sara' })
})

it('without a line the device promises a sign-in by password only where it can check one', async () => {
  // Worked out anew at each call, because the same failure gets other advice as the device
  // changes.
  const advice = () => loginErrorInfo(new ApiError('', null, 'offline')).hint
  const needsLine = 'الدخول على هذا الجهاز يحتاج اتصالاً.'
  openPage()
  expect(advice()).toBe(needsLine)
  await signedIn()
  expect(advice()).toContain('بكلمة مروره')
  // A page that came over plain HTTP.
  vi.stubGlobal('crypto', {})
  // Vault and verifier still lie on the device, but without `crypto.subtle` no password can be
  // checked against them.
  expect(advice()).toBe(needsLine)
})

describe('refresh', () => {
  // A success without a token makes `parseTokenResponse` fail, and that is no refusal by the
  // service.
  const broken = { status: 200, body: { not: 'a token' } }
  // Only 400, 401 and 403 end the keys. A 429, for example, is not among them, so `refresh`
  // returns 'unreachable' before it touches the session, and both tokens stay in use.
  it.each<[string, Answer, 'refreshed' | 'unreachable' | 'refused']>([
    ['a new token', { body: tokenAnswer(sara) }, 'refreshed'],
    ['400', { status: 400, body: { error_code: 'invalid_grant' } }, 'refused'],
    ['401', { status: 401 }, 'refused'],
    ['403', { status: 403 }, 'refused'],
    ['408', { status: 408 }, 'unreachable'],
    ['429', { status: 429 }, 'unreachable'],
    ['500', { status: 500 }, 'unreachable'],
    ['503', { status: 503 }, 'unreachable'],
    ['something else', broken, 'unreachable'],
    ['nothing', 'unreachable', 'unreachable'],
  ])('answered with %s', async (_answer, answer, outcome) => {
    const auth = await signedIn()
    service.answers[refreshPath] = answer
    expect(await auth.refresh()).toBe(outcome)
    // The cart hangs on the session: she stays, and is asked for her password.
    expect(auth.session?.user.id).toBe('sara')
    // After a refusal the session keeps its user but loses its keys, and the getter gives no token
    // for such a session.
    expect(auth.accessToken === null).toBe(outcome === 'refused')
    expect(useLockStore.getState().renewalDue).toBe(outcome === 'refused')
    expect(readStoredSession()?.refreshToken).toBe(outcome === 'refused' ? '' : 'refresh-sara')
  })

  it('is one request for all who ask at the same time', async () => {
    const auth = await signedIn()
    service.answers[refreshPath] = { body: tokenAnswer(sara) }
    // All three ask before the first answer is there, so `singleFlight` gives them the same
    // promise.
    await Promise.all([auth.refresh(), auth.refresh(), auth.refresh()])
    expect(service.requests.filter(({ path }) => path === refreshPath)).toHaveLength(1)
  })

  it.each<[string, Answer]>([
    ['renewed', { body: tokenAnswer(sara) }],
    ['refused', { status: 401 }],
  ])('that is %s only after the next user has signed in leaves them alone', async (_end, answer) => {
    const auth = await signedIn()
    service.answers[refreshPath] = answer
    service.answers[passwordPath] = { body: tokenAnswer({ id: 'omar' }) }
    let letAnswer: (() => void) | undefined
    // Holds back the answer to the renewal alone; the sign-in of the next user passes straight
    // through.
    vi.stubGlobal('fetch', async (input: string, init: RequestInit) => {
      if (input.includes(refreshPath)) {
        await new Promise<void>((resolve) => {
          letAnswer = resolve
        })
      }
      return service.fetch(input, init)
    })
    const late = auth.refresh()
    // Until the renewal has reached `fetch` there is nothing to release: `letAnswer?.()` would do
    // nothing, and `late` would never settle.
    await vi.waitFor(() => expect(letAnswer).toBeDefined())
    await auth.signOut(false)
    await auth.signIn('omar@noor.test', 'other')
    letAnswer?.()
    await late
    // The late answer belongs to a session object that is no longer the current one, so neither
    // the new token nor the refusal is applied.
    expect(auth.session?.user.id).toBe('omar')
    expect(readStoredSession()?.user.id).toBe('omar')
  })
})

describe('a restart', () => {
  it('resumes the saved session without asking while its token is good', async () => {
    await signedIn()
    service.requests.length = 0
    expect((await openPage().restore())?.user.id).toBe('sara')
    expect(service.requests).toEqual([])
  })

  // The last column is `offlineGrace`. In the refused case `refresh` has already taken the keys,
  // so `restore` finds an unconfirmed session and does not sign her out.
  it.each<[string, Answer, string, boolean]>([
    ['without a line keeps the expired session, in grace', 'unreachable', 'sara', true],
    ['with a broken service too', { status: 502 }, 'sara', true],
    ['renews it where the service answers', { body: tokenAnswer(sara) }, 'sara', false],
    ['asks for the password where the service refuses it', { status: 400 }, 'sara', true],
  ])('%s', async (_rule, answer, user, grace) => {
    await signedIn()
    letExpire()
    service.answers[refreshPath] = answer
    const auth = openPage()
    expect((await auth.restore())?.user.id).toBe(user)
    expect(auth.offlineGrace).toBe(grace)
    expect(useAppStore.getState().session?.user.id).toBe(user)
  })

  it('finds a locked till locked, before any screen learns who is signed in', async () => {
    await signedIn()
    useLockStore.getState().lock('manual')
    const auth = openPage()
    const seen: boolean[] = []
    // Notes the state of the lock at each notice. `set` adopts the user's lock before it calls the
    // listeners; the other way round, the first entry would be false.
    auth.subscribe(() => seen.push(useLockStore.getState().locked))
    await auth.restore()
    expect(seen).toEqual([true])

    // "Switch user": the lock stays up until nobody is signed in.
    await auth.signOut(false)
    // The second notice is that of the sign-out: listeners hear that nobody is signed in while the
    // till is still locked, and the lock is lifted after them.
    expect(seen).toEqual([true, true])
    expect(useLockStore.getState().locked).toBe(false)
    await auth.signIn(sara.email, 'right')
    expect(useLockStore.getState().locked).toBe(false)
  })
})

describe('the plug pulled', () => {
  const typed = ` ${sara.email.toUpperCase()} `
  // A wrong password is refused by the device itself, with the code and status of a service's
  // refusal. For an e-mail that it does not know it can't judge, and passes on the network
  // failure.
  it.each<[string, string, string, object]>([
    ['the right password of somebody known here', typed, 'right', { user: { id: 'sara' } }],
    ['a wrong one', typed, 'wrong', { code: 'invalid_credentials', status: 400 }],
    ['somebody who never signed in here', 'omar@noor.test', 'right', { code: 'network', status: null }],
  ])('%s', async (_rule, email, password, outcome) => {
    const before = await signedIn()
    // Signing out leaves vault and verifier in place, or the first case could not succeed.
    await before.signOut(false)
    service.answers[passwordPath] = 'unreachable'
    const auth = openPage()
    // The failure is turned into a value, so one matcher serves sessions and errors alike.
    expect(await auth.signIn(email, password).catch((failure) => failure)).toMatchObject(outcome)
    expect(auth.offlineGrace).toBe('user' in outcome)
  })
})

it('sends what a sign-in must say of store and device, and remembers the e-mail', async () => {
  await signedIn()
  expect(service.requests.find(({ path }) => path === passwordPath)).toMatchObject({
    body: {
      email: sara.email,
      password: 'right',
      surface: 'pos',
      tenant_slug: 'noor',
      device_key: expect.any(String),
    },
  })
  expect(rememberedEmail()).toBe(sara.email)
})

it('asks for the second step, and sends its digits plainly', async () => {
  const auth = openPage()
  service.answers[passwordPath] = { body: { mfa_required: true, mfa_token: 'm1', methods: null } }
  const failure: MfaRequiredError = await auth.signIn(sara.email, 'right').catch((error) => error)
  expect(failure).toBeInstanceOf(MfaRequiredError)
  // The answer named neither a method, an address nor a duration; these are the values that the
  // manager fills in.
  expect(failure.challenge).toEqual({ mfaToken: 'm1', methods: ['totp'], maskedEmail: null, expiresIn: 300 })

  service.answers['/mfa/verify'] = { body: tokenAnswer(sara) }
  // Arabic digits with a space between them have to arrive as '123456'.
  await auth.verifyMfa(failure.challenge, '١٢٣ ٤٥٦', sara.email)
  expect(service.requests.find(({ path }) => path === '/mfa/verify')?.body).toMatchObject({
    mfa_token: 'm1',
    code: '123456',
  })
  expect(auth.session?.user.id).toBe('sara')
})

describe('a link in the address', () => {
  // `impersonated_by` is what sets this token apart from the next one, which is refused although
  // the service would confirm it.
  const preview = accessToken({ sub: 'owner', impersonated_by: 'support', app_metadata: { tenant_id: 's1' } })
  const strangers = accessToken({ sub: 'attacker', app_metadata: { tenant_id: 's1' } })

  it.each<[string, string, Answer, string]>([
    ['a support token that the service confirms', preview, {}, 'owner'],
    ['one that it refuses', preview, { status: 401 }, 'sara'],
    ['one that it cannot be asked about', preview, 'unreachable', 'sara'],
    ['a good token that is not a support token', strangers, {}, 'sara'],
    ['too short a value', 'x'.repeat(20), {}, 'sara'],
  ])('%s', async (_rule, token, answer, user) => {
    // Sara is signed in beforehand, so an ignored link shows as her own session being restored.
    await signedIn()
    service.answers['/user'] = answer
    const auth = openPage(`#impersonate=${token}`)
    expect((await auth.restore())?.user.id).toBe(user)
    // The fragment goes in every case, also when the token in it was refused.
    expect(history.replaceState).toHaveBeenCalledWith(null, '', '/pos?a=1')
    // The preview is gone with the page: the device's own user is still saved.
    expect(readStoredSession()?.user.id).toBe('sara')
    // Sealing the preview must add nobody to the vault; for Sara's own session it must not add a
    // second entry.
    await sealStaffVault(auth.session as Session, 'noor')
    expect(readStaffVault().map(({ userId }) => userId)).toEqual(['sara'])
  })

  // Twenty characters are just enough for a ticket, while a support token needs more than twenty.
  const ticket = 't'.repeat(20)
  it.each<[string, Answer, object]>([
    ['#sso_ticket=', { body: tokenAnswer(sara) }, { session: { user: { id: 'sara' } }, pendingError: null }],
    [
      '#sso_ticket=',
      { status: 400, body: { error_code: 'sso_ticket_expired' } },
      { session: null, pendingError: { kind: 'mfa_expired' } },
    ],
    [
      '#oauth_ticket=',
      { body: { mfa_required: true, mfa_token: 'm1' } },
      { session: null, pendingMfa: { mfaToken: 'm1' } },
    ],
    ['#oauth_error=', {}, { session: null, pendingError: { kind: 'unknown' } }],
  ])('%s', async (prefix, answer, outcome) => {
    // Both paths get the answer, and the prefix decides which one is asked. With an error in the
    // link neither is.
    service.answers['/sso/pos-exchange'] = answer
    service.answers['/oauth/exchange'] = answer
    const auth = openPage(prefix + ticket)
    await auth.restore()
    expect(auth).toMatchObject(outcome)
  })
})

it('signs out at once, and tells the service when the line is back', async () => {
  const auth = await signedIn()
  service.answers['/logout?scope=local'] = 'unreachable'
  await auth.signOut()
  expect(auth.session ?? readStoredSession()).toBeNull()
  // The failed request has to put the page offline first, because the manager sends again only on
  // a change from offline to online.
  await vi.waitFor(() => expect(useAppStore.getState().online).toBe(false))
  expect(JSON.stringify({ ...localStorage })).not.toContain('refresh-sara')

  service.answers['/logout?scope=local'] = {}
  // The failed attempt is in the log as well, and would satisfy the expectation below by itself.
  service.requests.length = 0
  useAppStore.getState().setOnline(true)
  // What waited on the device is the id of the session, sent with the public key, since her own
  // token is gone by then.
  await vi.waitFor(() =>
    expect(service.requests).toContainEqual({
      path: '/logout?scope=local',
      body: { session_ids: ['session-sara'] },
      bearer: 'anon',
    }),
  )
})

it.each<[string, string, (auth: SessionManager) => Promise<unknown>]>([
  ['at the renewal of the session', refreshPath, (auth) => auth.refresh()],
  [
    'at the next sign-in',
    passwordPath,
    (auth) => auth.signOut(false).then(() => auth.signIn(sara.email, 'right').catch(() => null)),
  ],
])('whom the service refuses %s does not get in by pulling the plug', async (_moment, path, ask) => {
  const auth = await signedIn()
  // The code makes the difference: a bare 403 at the renewal keeps her session, as the table above
  // shows, while this one also removes her from the vault.
  service.answers[path] = { status: 403, body: { error_code: 'user_banned' } }
  await ask(auth)
  expect(auth.session ?? readStoredSession()).toBeNull()
  service.answers[passwordPath] = 'unreachable'
  // 'network' and not 'invalid_credentials': the password is right, but the device no longer knows
  // her.
  await expect(openPage().signIn(sara.email, 'right')).rejects.toMatchObject({ code: 'network' })
})

describe('a second window', () => {
  const tenant = { id: 's1', slug: 'noor' } as TenantInfo
  // Gives back the first window's manager after `change` has acted in the second. They share
  // `localStorage`, as two windows do, but each holds its own current session.
  const inSecondWindow = async (change: (auth: SessionManager) => Promise<unknown>) => {
    const first = await signedIn()
    // `followDevice` takes over a session only if it belongs to the store that is open here.
    useAppStore.setState({ tenant })
    service.answers[passwordPath] = { body: tokenAnswer({ id: 'omar' }) }
    await change(openPage())
    return first
  }

  it.each<[string, boolean, string | undefined]>([
    ['takes the first one along to its new person', true, 'omar'],
    ['that does not stay signed in leaves the first one at the login screen', false, undefined],
  ])('%s', async (_rule, remember, person) => {
    const first = await inSecondWindow(async (second) => {
      // Has to be set before the sign-in, which is when the session is saved.
      setRememberMe(remember)
      await second.signIn('omar@noor.test', 'other')
      // The first window has a storage of its own for what ends with it.
      vi.stubGlobal('sessionStorage', new MemoryStorage())
    })
    // Without a saved session to take, the first window still sees that Sara is no longer the
    // device's person: it lets her go and returns false.
    expect(first.followDevice()).toBe(person !== undefined)
    expect(first.session?.user.id).toBe(person)
  })

  it('keeps its person’s session when the first one renews the last', async () => {
    service.answers[refreshPath] = { body: tokenAnswer(sara) }
    const first = await inSecondWindow((second) => second.signIn('omar@noor.test', 'other'))
    // The service does renew Sara's token, but the device's person is Omar by now, so the answer
    // is dropped and not saved over his session.
    await first.refresh()
    expect(readStoredSession()?.user.id).toBe('omar')
  })

  it('signs out of both', async () => {
    const first = await inSecondWindow(async (second) => {
      // A page that has just opened holds no session until `restore`, and so would have none to
      // end at the service.
      await second.restore()
      await second.signOut()
    })
    expect(first.followDevice()).toBe(false)
    expect(first.session).toBeNull()
  })
})

it('belongs to a store only by the store in its token', () => {
  // `belongsTo` looks at nothing but its arguments, so the manager can do without a service here.
  const auth = createSessionManager({} as ApiClient, null)
  const session = { claims: { app_metadata: { tenant_id: '' } } } as unknown as Session
  // Being equal is not enough: the store must have an id before it is compared with the token's.
  expect(auth.belongsTo(session, { id: '' } as Parameters<typeof auth.belongsTo>[1])).toBe(false)
})
