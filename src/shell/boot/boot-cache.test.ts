import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { Session } from '#src/core/session.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { loadThroughBootCache, readBootCache, writeBootCache } from './boot-cache.ts'

const signIn = (id: string, store = 's1') =>
  useAppStore
    .getState()
    .setSession({ user: { id }, claims: { app_metadata: { tenant_id: store } } } as unknown as Session)

beforeEach(() => vi.stubGlobal('localStorage', new MemoryStorage()))
afterEach(() => {
  vi.unstubAllGlobals()
  useAppStore.getState().setSession(null)
})

it('gives each user their own copy, a new user the store’s last one, and another store nothing', () => {
  signIn('sara')
  writeBootCache({ settings: { who: 'sara' } })
  signIn('omar')
  expect(readBootCache()?.settings).toEqual({ who: 'sara' })
  writeBootCache({ settings: { who: 'omar' } })
  signIn('sara')
  expect(readBootCache()?.settings).toEqual({ who: 'sara' })
  signIn('huda')
  expect(readBootCache()?.settings).toEqual({ who: 'omar' })
  signIn('sara', 's2')
  expect(readBootCache()).toBeNull()
})

it('goes back to the copy only when nobody answered', async () => {
  signIn('sara')
  const load = (answer: Record<string, string> | ApiError) =>
    loadThroughBootCache('settings', async () => {
      if (answer instanceof ApiError) throw answer
      return answer
    })
  const noAnswer = new ApiError('', null, 'network')
  await expect(load(noAnswer)).rejects.toBe(noAnswer)
  await load({ vat: '15' })
  expect(await load(noAnswer)).toEqual({ vat: '15' })
  await expect(load(new ApiError('', 403, 'forbidden'))).rejects.toMatchObject({ status: 403 })
})
