import { beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { readPersistedShift, useAppStore } from './app-store.ts'
import type { Session } from './session.ts'
import type { TenantInfo } from './tenant.ts'

const storage = new MemoryStorage()
const store = useAppStore.getState
const sessionOf = (id: string) => ({ user: { id }, claims: {} }) as Session
const tenant = { id: 't1', currency: 'KWD' } as TenantInfo
const shift = { id: 's1', openedAt: '2026-01-01T08:00:00Z', openingCash: 50 }

beforeEach(() => {
  storage.clear()
  vi.stubGlobal('localStorage', storage)
  store().reset()
  store().setTenant(null)
})

it('stays loaded for a refreshed session, not for another user', () => {
  store().setSession(sessionOf('u1'))
  store().setBootstrapped(true)
  store().setSession(sessionOf('u1'))
  expect(store().bootstrapped).toBe(true)
  store().setSession(sessionOf('u2'))
  expect(store().bootstrapped).toBe(false)
})

it('counts in the store’s currency, also while the store is forgotten', () => {
  store().setTenant(tenant)
  store().setTenant(null)
  expect(store().money.number(1)).toBe('1.000')
})

it('gives each user of each store the open shift back', () => {
  store().setShift(shift)
  expect(storage.length).toBe(0)
  store().setTenant(tenant)
  store().setSession(sessionOf('u1'))
  store().setShift(shift)
  store().reset()
  expect(store().shift).toBeNull()
  expect(readPersistedShift(sessionOf('u1'), tenant)).toEqual(shift)
  expect(readPersistedShift(sessionOf('u2'), tenant)).toBeNull()

  const { openingCash: _, ...withoutCash } = shift
  storage.setItem('vantu_pos_open_shift:t1:u1', JSON.stringify(withoutCash))
  expect(readPersistedShift(sessionOf('u1'), tenant)?.openingCash).toBe(0)
})
