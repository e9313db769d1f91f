/*
 * Pins down how an outside sign-in returns to the application and how a signed-in session is
 * handed to the portal. The middle group runs startOAuthSignIn as in the Android shell, under fake
 * timers: a row supplies the service's answers and one action, and the promise must settle with
 * that row's outcome and leave no listener or poll behind. The last group sets the session in the
 * app store, where withPortalSso reads it, and decodes the fragment that comes back.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { parseTokenResponse } from '#src/core/session.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideAndroidShell } from '#tests/native-shell.ts'
import { tokenAnswer } from '#tests/sign-in-stand-in.ts'
import { parseOAuthDeepLink, startOAuthSignIn, withPortalSso } from './external-sign-in.ts'

// Scheme case does not matter, and the query wins over the fragment: the third row is read as the
// path /oauth/ with t1 in the query and t2 behind the hash, so t1 is the ticket. An address with
// the right scheme but another first path segment, or with neither ticket nor error, gives null,
// so that an unrelated link cannot end a waiting sign-in.
it.each([
  ['VANTUPOS://oauth?oauth_ticket=t1', { ticket: 't1', error: null }],
  ['vantupos://oauth#oauth_error=cancelled', { ticket: null, error: 'cancelled' }],
  ['com.vantu.pos://oauth/?oauth_ticket=t1#oauth_ticket=t2', { ticket: 't1', error: null }],
  ['vantupos://other?oauth_ticket=t1', null],
  ['vantupos://oauth', null],
  ['https://oauth?oauth_ticket=t1', null],
  ['', null],
])('reads the deep link "%s"', (address, result) => {
  expect(parseOAuthDeepLink(address)).toEqual(result)
})

describe('an application waits for the outcome', () => {
  let openLink: (event: { url: string }) => void = () => undefined
  const listener = { remove: vi.fn() }
  const browser = { open: vi.fn(async () => undefined), close: vi.fn(async () => undefined) }
  let leaveShell: () => void

  beforeEach(() => {
    // Two minutes of waiting and the 1.5 second polls then pass without real time.
    vi.useFakeTimers()
    vi.stubGlobal('window', globalThis)
    vi.stubGlobal('localStorage', new MemoryStorage())
    browser.open.mockReset().mockResolvedValue(undefined)
    // The listener object is shared by the rows, so its calls are cleared for the count of exactly
    // one removal below to hold per row.
    listener.remove.mockClear()
    const addListener = async (_event: string, hear: typeof openLink) => {
      // Keeps the handler that waitForOutcome registers, so that a row can deliver a deep link
      // itself.
      openLink = hear
      return listener
    }
    leaveShell = insideAndroidShell({}, { App: { addListener } as never, Browser: browser })
  })
  afterEach(() => {
    leaveShell()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it.each<[string, unknown[], (cancel: () => void) => void, object]>([
    [
      'the service has a ticket',
      [{}, { status: 'ready' }, { status: 'ready', ticket: 't1' }],
      () => undefined,
      { ticket: 't1', error: null },
    ],
    [
      'the service has an error',
      [{ status: 'error' }],
      () => undefined,
      { ticket: null, error: 'cancelled' },
    ],
    [
      'a deep link arrives',
      [],
      () => openLink({ url: 'vantupos://oauth?oauth_ticket=t2' }),
      { ticket: 't2', error: null },
    ],
    ['the user gives up', [], (cancel) => cancel(), { ticket: null, error: 'cancelled' }],
    ['nothing happens for two minutes', [], () => undefined, { ticket: null, error: 'state_expired' }],
    ['the provider cannot be opened', [], () => undefined, { ticket: null, error: 'cancelled' }],
  ])('until %s', async (rule, answers, act, outcome) => {
    if (rule.includes('cannot be opened')) browser.open.mockRejectedValue(new Error('no browser'))
    // Hands out the answers in order, then rejects, which askHandoff turns into null and the
    // waiting goes on. In the first row the polls at 1.5 and 3 seconds bring no ticket, and the
    // one at 4.5 seconds ends the wait with t1.
    const auth = vi.fn(async () => answers.shift() ?? Promise.reject(new Error('no line')))
    const cancel = new AbortController()
    const waiting = startOAuthSignIn({
      provider: 'google',
      tenantSlug: 'noor',
      portalOrigin: '',
      api: { auth } as unknown as ApiClient,
      signal: cancel.signal,
    })
    // Lets the pending promises settle first, so the listener is registered, or the refused
    // browser has already ended the wait, before the row acts. No poll has run yet.
    await vi.advanceTimersByTimeAsync(10)
    act(() => cancel.abort())
    // Together with the 10 ms before, this passes the limit of 120,000 ms, so the row without any
    // event ends as state_expired.
    await vi.advanceTimersByTimeAsync(120_000)
    expect(await waiting).toEqual(outcome)
    const asked = auth.mock.calls.length
    // Ten seconds would hold six more polls; an unchanged count shows that the interval was
    // cleared.
    await vi.advanceTimersByTimeAsync(10_000)
    expect(auth).toHaveBeenCalledTimes(asked)
    expect(listener.remove).toHaveBeenCalledOnce()
    expect(browser.close).toHaveBeenCalled()
  })
})

describe('the way into the portal', () => {
  const signIn = (role: string) =>
    useAppStore.setState({ session: parseTokenResponse(tokenAnswer({ id: 'sara', role })) })

  // The first row also shows that an old fragment is replaced while the query stays. The others
  // fail on one condition apiece: no https, a host on this device even with https, and a role that
  // is neither owner nor admin.
  it.each([
    ['owner', 'https://portal.test/account?store=noor#old', true],
    ['owner', 'http://portal.test/account', false],
    ['owner', 'https://noor.localhost/account', false],
    ['cashier', 'https://portal.test/account', false],
  ])('%s to %s carries the session: %s', (role, address, carries) => {
    signIn(role)
    // Without the marker the split yields the whole address and the fragment falls back to empty,
    // so one comparison serves both outcomes.
    const [page, fragment = ''] = withPortalSso(address).split('#portal_sso=')
    expect(page).toBe(carries ? address.split('#')[0] : address)
    if (!carries) return
    expect(JSON.parse(Buffer.from(fragment, 'base64url').toString())).toMatchObject({
      uid: 'sara',
      rt: 'refresh-sara',
    })
  })
})
