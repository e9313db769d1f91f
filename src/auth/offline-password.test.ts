/*
 * Checks the offline password verifier against in-memory storage: matching, refusing, not knowing
 * the user, and reading a record without its iteration count.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { saveOfflineVerifier, verifyOfflinePassword } from './offline-password.ts'

beforeEach(() => {
  // Fresh storage for each test keeps one test's records out of the next.
  vi.stubGlobal('localStorage', new MemoryStorage())
})

it('knows the password however the keyboard writes its characters, and no other', async () => {
  await saveOfflineVerifier('sara', 'Sécret-123')
  // NFKC joins "e" and U+0301 into "é" and turns the full-width digits into "123", so both
  // spellings hash alike.
  expect(await verifyOfflinePassword('sara', 'Se\u0301cret-１２３')).toBe(true)
  expect(await verifyOfflinePassword('sara', 'Sécret-124')).toBe(false)
  // Not "wrong": this device cannot tell.
  expect(await verifyOfflinePassword('omar', 'Sécret-123')).toBeNull()
})

it('reads records of earlier versions, which name no iterations', async () => {
  await saveOfflineVerifier('sara', 'secret')
  const { iterations, ...record } = JSON.parse(localStorage.getItem('vantu_pos_unlock:sara') ?? '')
  expect(iterations).toBe(150_000)
  localStorage.setItem('vantu_pos_unlock:sara', JSON.stringify(record))
  expect(await verifyOfflinePassword('sara', 'secret')).toBe(true)
})
