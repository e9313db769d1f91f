import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { createRuntime } from '#src/core/runtime.tsx'
import type { Session } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { enqueueOutboxOp, flushOutbox } from '#src/offline/outbox.ts'
import { listPendingOutboxOps } from '#src/offline/outbox-counts.ts'
import { configOf, newStore, type TestStore, testPassword } from '#tests/harness/store.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { signDocument } from './posting-key.ts'
import { createSessionManager } from './session-manager.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
})
afterEach(() => vi.unstubAllGlobals())

type Shift = { id: string; user_id: string; opening_balance: number }

/** A till on which a cashier has opened a shift without a connection and gone home, and another one has signed in. */
async function afterChangeOfCashier({ signedInOffline = false } = {}) {
  const store = await newStore()
  const { api, auth } = createRuntime(await configOf(store.slug), createSessionManager)
  useAppStore.setState({ tenant: { id: store.id, slug: store.slug } as TenantInfo, online: true })
  const asked = vi.spyOn(api, 'auth')
  const firstEmail = await emailOf(await store.as('cashier'))
  const first = await auth.signIn(firstEmail, testPassword)
  const published = () => asked.mock.calls.findIndex(([path]) => path === '/posting-keys')
  await vi.waitFor(() => expect(published()).toBeGreaterThan(0))
  await asked.mock.results[published()]?.value

  const { fetch } = globalThis
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  if (signedInOffline) {
    await auth.signOut()
    // What the device needs for it is written behind the first sign-in.
    await vi.waitFor(() => auth.signIn(firstEmail, testPassword), 5_000)
  }
  const payload = { opening_balance: 70 }
  const { signed } = await enqueueOutboxOp({ kind: 'shift_open', refPrefix: 'SHF', payload })
  await auth.signOut()
  vi.stubGlobal('fetch', fetch)

  const email = await emailOf(await store.as('cashier', {}))
  const second = await auth.signIn(email, testPassword)
  return { store, api, first, second, signed, signInAgain: () => auth.signIn(email, testPassword) }
}

const emailOf = async (person: ApiClient) =>
  ((await person.auth('/user', undefined, { method: 'GET' })) as { email: string }).email

const shiftsOf = ({ owner }: TestStore) => owner.rpc('shifts_list') as Promise<Shift[]>

it.each([false, true])(
  'posts the last cashier’s shift under their name; signed in offline: %s',
  async (signedInOffline) => {
    const { store, api, first } = await afterChangeOfCashier({ signedInOffline })
    expect(await flushOutbox(api, store.id)).toMatchObject({ synced: 1, lastError: null })
    expect(await shiftsOf(store)).toMatchObject([{ user_id: first.user.id, opening_balance: 70 }])
  },
)

it.each<[string, (till: Awaited<ReturnType<typeof afterChangeOfCashier>>) => Promise<unknown>]>([
  [
    'the cashier has been dismissed',
    ({ store, first }) => store.owner.rpc('set_staff_active', { p_user_id: first.user.id, p_active: false }),
  ],
  [
    'the device has been ended',
    async ({ store, second, signInAgain }) => {
      const p_device_id = (second.claims as { device_id: string }).device_id
      await store.owner.rpc('console_device_revoke', { p_device_id })
      await signInAgain()
    },
  ],
])('posts nothing in their name once %s', async (_rule, end) => {
  const till = await afterChangeOfCashier()
  await end(till)
  expect(await flushOutbox(till.api, till.store.id)).toMatchObject({ synced: 0 })
  expect(await shiftsOf(till.store)).toEqual([])
  const [left] = await listPendingOutboxOps(till.store.id)
  expect(left?.lastError).toContain('محفوظ بأمان باسم منشئه')
})

it('lets nobody write for somebody else', async () => {
  const { store, api, first, second, signed } = await afterChangeOfCashier()
  const shift = (user: Session) => ({
    p_opening: 5,
    p_user_id: user.user.id,
    p_shift_id: crypto.randomUUID(),
  })
  const text = (path: string, body: object) => JSON.stringify({ path, body })
  const forged = text('/rpc/open_shift', shift(first))
  expect(await signDocument(first.user.id, forged)).toBeNull()
  const own = (document: string) => signDocument(second.user.id, document)
  for (const [attempt, status] of [
    [{ ...signed, document: forged }, 403],
    [await own(forged), 403],
    [await own(text('/rpc/shifts_list', {})), 400],
  ] as const) {
    await expect(api.auth('/posting', attempt)).rejects.toMatchObject({ status })
  }
  // Nor does it serve anybody who is not signed in.
  await expect(api.auth('/posting', signed, { jwt: null })).rejects.toMatchObject({ status: 401 })
  expect(await shiftsOf(store)).toEqual([])
})
