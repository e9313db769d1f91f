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

it('gives everybody the store’s last copy, whoever read it, and another store nothing', () => {
  signIn('sara')
  writeBootCache({ settings: { tax_rate: '15' } })
  signIn('omar')
  expect(readBootCache()?.settings).toEqual({ tax_rate: '15' })
  writeBootCache({ settings: { tax_rate: '5' } })
  for (const id of ['sara', 'huda']) {
    signIn(id)
    expect(readBootCache()?.settings).toEqual({ tax_rate: '5' })
  }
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
