/*
 * Sends real `select` calls through a runtime from `createRuntime`, with a stubbed `fetch` and a
 * fake session manager, and reads what became of them in the app store. Before each test a session
 * and the online state go into that shared store and each request is made to answer 401; a test
 * that needs another reply stubs `fetch` again. The sync engine is shared too, so it is taken out
 * after each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from './app-store.ts'
import type { PlatformConfig } from './config.ts'
import { createRuntime } from './runtime.tsx'
import type { Session } from './session.ts'
import type { RefreshOutcome, SessionManager } from './session-manager.ts'
import { type SyncEngine, setSyncEngine } from './sync-status.ts'

const session = { accessToken: 'token', user: { id: 'u1' }, claims: {} } as Session

function startWith(outcome: RefreshOutcome) {
  // Without a `session` here `beforeRequest` has nothing to prepare, so `refresh` runs only after
  // the 401.
  const manager = {
    accessToken: 'token',
    subscribe: () => () => undefined,
    refresh: async () => outcome,
    signOut: async () => useAppStore.getState().setSession(null),
  } as unknown as SessionManager
  return createRuntime({ restUrl: '/rest/v1', anonKey: 'anon' } as PlatformConfig, () => manager).api
}

beforeEach(() => {
  useAppStore.getState().setSession(session)
  useAppStore.getState().setOnline(true)
  vi.stubGlobal('fetch', async () => new Response('{}', { status: 401 }))
})
afterEach(() => {
  setSyncEngine(null)
  vi.unstubAllGlobals()
})

it.each<[RefreshOutcome, Session | null]>([
  ['refreshed', session],
  // The cart hangs on the session: a lost connection must not empty it.
  ['unreachable', session],
  ['refused', null],
])('after a 401 whose refresh was %s the session is kept or gone', async (outcome, kept) => {
  await expect(startWith(outcome).select('sales')).rejects.toMatchObject({ status: 401 })
  // `onUnauthorized` starts the renewal and nobody awaits it: the sign-out may come after the
  // request has already failed.
  await vi.waitFor(() => expect(useAppStore.getState().session).toBe(kept))
})

it('stops requests only while an engine watches for the connection, at its own pace', async () => {
  const api = startWith('refused')
  useAppStore.getState().setOnline(false)
  await expect(api.select('sales')).rejects.toMatchObject({ status: 401 })
  // A 401 is an answer too. Without an engine the gate stayed open, and the reply itself set the
  // store online again.
  expect(useAppStore.getState().online).toBe(true)

  const checkNow = vi.fn(async () => false)
  setSyncEngine({ checkNow } as unknown as SyncEngine)
  useAppStore.getState().setOnline(false)
  await expect(api.select('sales')).rejects.toMatchObject({ code: 'offline' })
  expect(checkNow).not.toHaveBeenCalled()
})

it('renews an expired token before a request, and sends the new one', async () => {
  const manager = {
    session: { expiresAt: 0 },
    accessToken: 'old',
    subscribe: () => () => undefined,
    // Changes the manager in place, since the client asks it for the token anew: the header must
    // be filled only after `beforeRequest` is done.
    refresh: async () => {
      manager.session = { expiresAt: Number.POSITIVE_INFINITY }
      manager.accessToken = 'new'
    },
  }
  const sent: unknown[] = []
  vi.stubGlobal('fetch', async (_: string, { headers }: { headers: Record<string, string> }) => {
    sent.push(headers.Authorization)
    return new Response('[]')
  })
  const config = { restUrl: '/rest/v1', anonKey: 'anon' } as PlatformConfig
  const { api } = createRuntime(config, () => manager as unknown as SessionManager)
  await api.select('sales')
  expect(sent).toEqual(['Bearer new'])
})
