/*
 * Checks which state of the one shared store survives a change of user or tenant.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { useAppStore } from './app-store.ts'
import type { Session } from './session.ts'
import type { TenantInfo } from './tenant.ts'

const storage = new MemoryStorage()
const store = useAppStore.getState
const sessionOf = (id: string) => ({ user: { id }, claims: {} }) as Session
const tenant = { id: 't1', currency: 'KWD' } as TenantInfo

beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', storage)
  store().reset()
  // `reset` keeps the tenant, so it is cleared apart; the currency outlives both calls.
  store().setTenant(null)
})

it('stays loaded for a refreshed session, not for another user', () => {
  store().setSession(sessionOf('u1'))
  store().setBootstrapped(true)
  // A new object with the same id: the store compares user ids, not sessions.
  store().setSession(sessionOf('u1'))
  expect(store().bootstrapped).toBe(true)
  store().setSession(sessionOf('u2'))
  expect(store().bootstrapped).toBe(false)
})

it('counts in the store’s currency, also while the store is forgotten', () => {
  store().setTenant(tenant)
  // Null brings no currency along, so the KWD formatter stays, with three decimals.
  store().setTenant(null)
  expect(store().money.number(1)).toBe('1.000')
})
