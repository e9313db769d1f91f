/*
 * Plays restarts and parallel windows against the staff vault. Each openPage loads the modules
 * afresh, so the vault key must come from the database again, while the stored entries and the key
 * outlive the page. The entries live in localStorage, which each test gets empty; the key lives in
 * the in-memory IndexedDB that the first import installs, and it carries over from test to test
 * unless one clears it.
 */
import 'fake-indexeddb/auto'
import { beforeEach, expect, it, vi } from 'vitest'
import { parseTokenResponse } from '#src/core/session.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { tokenAnswer } from '#tests/sign-in-stand-in.ts'

const sessionOf = (id: string) => parseTokenResponse(tokenAnswer({ id }))

/** A page of its own: its modules remember nothing of the last one, and the device keeps what it kept. */
const openPage = () => {
  // Without this the import would hand back the module already loaded, with its key still in
  // memory.
  vi.resetModules()
  return import('./staff-vault.ts')
}

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
})

it('knows a person after a restart, by user or e-mail, within their store, and nothing that the server takes', async () => {
  const first = await openPage()
  await first.sealStaffVault(sessionOf('sara'), ' Noor ')

  const next = await openPage()
  const opened = await next.openStaffVaultForEmail('noor', ' SARA@noor.test ')
  // An access token that ends in a dot has an empty signature part.
  expect(opened).toMatchObject({
    accessToken: expect.stringMatching(/\.$/),
    refreshToken: '',
    user: { id: 'sara' },
    claims: { sub: 'sara' },
  })
  // An empty slug searches all stores, while a wrong one finds nothing.
  expect(await next.openStaffVaultForUser('', 'sara')).toEqual(opened)
  expect(await next.openStaffVaultForUser('other', 'sara')).toBeNull()
  expect(await next.openStaffVaultForEmail('noor', '')).toBeNull()
})

it('has one key for two windows that start at the same moment', async () => {
  const one = await openPage()
  const two = await openPage()
  // Neither page holds a key yet. If each went on with its own, the next page could decrypt just
  // one of the two entries.
  await Promise.all([
    one.sealStaffVault(sessionOf('sara'), 'noor'),
    two.sealStaffVault(sessionOf('omar'), 'noor'),
  ])
  const next = await openPage()
  expect(await next.openStaffVaultForUser('noor', 'sara')).not.toBeNull()
  expect(await next.openStaffVaultForUser('noor', 'omar')).not.toBeNull()
})

it('keeps the newest thirty, one of each user in each store', async () => {
  const { readStaffVault, sealStaffVault } = await openPage()
  const users = Array.from({ length: 31 }, (_, index) => `u${index}`)
  // After u30 the vault holds u30 down to u1, as the 31st entry pushed u0 out. Sealing u5 again
  // takes out its old entry and puts the new one in front, so the count stays 30 and nobody else
  // drops out.
  for (const id of [...users, 'u5']) await sealStaffVault(sessionOf(id), 'noor')
  const kept = readStaffVault().map(({ userId }) => userId)
  expect(kept).toHaveLength(30)
  expect(kept.slice(0, 2)).toEqual(['u5', 'u30'])
  expect(kept).not.toContain('u0')
})

it('cannot be opened once the device has lost its key, and starts anew', async () => {
  const first = await openPage()
  await first.sealStaffVault(sessionOf('sara'), 'noor')
  const { openOfflineDb } = await import('#src/offline/database.ts')
  // Takes the key away but leaves the sealed entries in localStorage, so the entry is still found
  // and fails at decryption.
  await (await openOfflineDb()).kv.clear()

  const next = await openPage()
  expect(await next.openStaffVaultForUser('noor', 'sara')).toBeNull()
  await next.sealStaffVault(sessionOf('sara'), 'noor')
  expect(await (await openPage()).openStaffVaultForUser('noor', 'sara')).not.toBeNull()
})
