/*
 * Runs the real app store and query client against the watcher from user-change.ts, with a mock
 * standing in for a registered reset. The watcher is started once for the whole module and stays
 * subscribed, so the tests share its state and rely on the clean-up after each one.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import { queryClient } from '#src/core/query-client.ts'
import type { Session } from '#src/core/session.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { onUserChange, watchUserChange } from './user-change.ts'

const forgetCart = vi.fn()
onUserChange(forgetCart)
watchUserChange()

const store = useAppStore.getState()
const sessionOf = (id: string, accessToken = 'a') => ({ accessToken, user: { id }, claims: {} }) as Session

// The order matters: setting the session to null is itself a user change when somebody is signed
// in, and calls forgetCart once more. Clearing the mock afterwards lets the next test count from
// zero.
afterEach(() => {
  store.setSession(null)
  forgetCart.mockClear()
})

it.each([
  ['a sign-in', null, sessionOf('sara'), false],
  ['a renewed session', sessionOf('sara'), sessionOf('sara', 'b'), false],
  ['another user', sessionOf('sara'), sessionOf('omar'), true],
  ['a sign-out', sessionOf('sara'), null, true],
])('%s forgets what the user left: %4$s', (_change, before, after, forgets) => {
  store.setSession(before)
  queryClient.setQueryData(['sales'], [1])
  store.setSession(after)
  expect(forgetCart).toHaveBeenCalledTimes(forgets ? 1 : 0)
  expect(queryClient.getQueryData(['sales'])).toEqual(forgets ? undefined : [1])
})

it('leaves the login screen its store, in the store’s own currency', () => {
  const tenant = { id: 's1', slug: 'noor', currency: 'KWD' } as TenantInfo
  store.setTenant(tenant)
  store.setSession(sessionOf('sara'))
  // The settings and currency differ from the tenant's on purpose, so that KWD at the end proves
  // the sign-out replaced USD.
  store.setSettings({ currency: 'USD' })
  store.setCurrency('USD')
  store.setSession(null)
  expect(useAppStore.getState()).toMatchObject({ tenant, settings: {}, currency: { code: 'KWD' } })
})
