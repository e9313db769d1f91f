/*
 * Runs saving and restoring of the recovery copy against an in-memory IndexedDB and a simulated
 * Android shell that keeps its payload in `kept`. The tests queue sales, take away local storage,
 * the database or both, and look at what comes back. Saving has to precede the wiping, since
 * `kept` alone outlives `reinstall`. Backup files skip the shell and go straight through
 * `applyRecoveryVault`.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useAppStore } from '#src/core/app-store.ts'
import type { TenantInfo } from '#src/core/tenant.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { insideAndroidShell } from '#tests/native-shell.ts'
import { openDurableDb, openOfflineDb } from './database.ts'
import {
  applyRecoveryVault,
  buildRecoveryVault,
  persistRecoveryVault,
  restoreRecoveryVault,
} from './recovery-vault.ts'
import { SaleQueue, saleQueueStore } from './sale-queue.ts'

let kept = ''
let leaveShell: () => void

const sell = (tenantId: string, id: string) =>
  new SaleQueue(saleQueueStore(tenantId), () => Promise.reject(new Error('unused'))).enqueue(
    { id },
    [],
    tenantId,
  )

/** The web view's data is gone; the shell has its copy still. */
async function reinstall() {
  vi.stubGlobal('localStorage', new MemoryStorage())
  await emptyDatabase()
}

async function emptyDatabase() {
  const db = await openOfflineDb()
  // Clearing every table also removes the `recovery_copy_restored` mark from `kv`, so the database
  // looks newly made.
  await Promise.all(db.tables.map((table) => table.clear()))
}

beforeEach(async () => {
  await reinstall()
  kept = ''
  vi.stubGlobal('window', globalThis)
  vi.spyOn(console, 'warn').mockReturnValue()
  leaveShell = insideAndroidShell({
    saveRecoveryVault: async ({ payload }) => {
      kept = payload
    },
    loadRecoveryVault: async () => ({ payload: kept }),
  })
})

afterEach(() => {
  leaveShell()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('brings a reinstalled till back to its store, with every sale that waits', async () => {
  localStorage.setItem('vantu_pos_tenant', 'noor')
  const sale = await sell('store-1', 'a')
  expect(await persistRecoveryVault()).toBe(true)
  await reinstall()
  expect(await restoreRecoveryVault()).toBe(true)
  expect(localStorage.getItem('vantu_pos_tenant')).toBe('noor')
  expect(await (await openOfflineDb()).sale_queue.toArray()).toEqual([sale])
  // The store is known and the mark is set, so the copy is not even read again.
  expect(await restoreRecoveryVault()).toBe(false)
})

it('takes the copy back before it saves anew when the web view has lost its database alone', async () => {
  localStorage.setItem('vantu_pos_tenant', 'noor')
  const sale = await sell('store-1', 'a')
  await persistRecoveryVault()
  await emptyDatabase()
  // The store's name survived, so a vault without sales would still count as worth saving and
  // would replace the only copy of the sale. The missing mark makes the restore run first.
  expect(await persistRecoveryVault()).toBe(true)
  expect(JSON.parse(kept).pendingSales).toEqual([sale])
  // The restored sale has place 1, which lifts the emptied counter to max(0, 1) = 1; the next sale
  // gets 2.
  expect((await sell('store-1', 'b')).place).toBe(2)
})

it('does not overwrite the copy while the local database cannot be read', async () => {
  localStorage.setItem('vantu_pos_tenant', 'noor')
  await sell('store-1', 'a')
  expect(await persistRecoveryVault()).toBe(true)
  const before = kept
  const db = await openOfflineDb()
  // The mark is already set, so the failure strikes while the vault is being built, before
  // anything reaches the shell.
  vi.spyOn(db.ops_queue, 'filter').mockImplementation(() => {
    throw new Error('disk')
  })
  expect(await persistRecoveryVault()).toBe(false)
  expect(kept).toBe(before)
})

it('tries a failed restore again, also after somebody has chosen the store by hand', async () => {
  localStorage.setItem('vantu_pos_tenant', 'noor')
  await sell('store-1', 'a')
  await persistRecoveryVault()
  await reinstall()
  const db = await openDurableDb()
  const write = vi.spyOn(db.sale_queue, 'bulkPut').mockRejectedValue(new Error('disk'))
  expect(await restoreRecoveryVault()).toBe(false)
  // Waiting work is written before the store's name. Were it the other way round, the next start
  // would find a store and take the restore for done.
  expect(localStorage.getItem('vantu_pos_tenant')).toBeNull()

  localStorage.setItem('vantu_pos_tenant', 'other')
  // A store chosen by hand does not set the mark, so saving tries the restore again and gives up
  // when that fails.
  expect(await persistRecoveryVault()).toBe(false)
  write.mockRestore()
  expect(await persistRecoveryVault()).toBe(true)
  // With a store already known the restore brings back the work but leaves the store's name alone.
  expect(localStorage.getItem('vantu_pos_tenant')).toBe('other')
  expect(JSON.parse(kept).pendingSales).toMatchObject([{ id: 'a' }])
})

it('gives a backup file the work of one store only', async () => {
  await sell('store-1', 'a')
  await sell('store-2', 'b')
  expect((await buildRecoveryVault('store-1')).pendingSales).toMatchObject([{ id: 'a' }])
  expect((await buildRecoveryVault()).pendingSales).toHaveLength(2)
})

it('names the store and its server also where a browser saves the file', async () => {
  leaveShell()
  vi.stubGlobal('location', { protocol: 'https:', origin: 'https://noor.shop.example' })
  useAppStore.setState({ tenant: { id: 'store-1', slug: 'noor' } as TenantInfo })
  expect(await buildRecoveryVault()).toMatchObject({
    tenantSlug: 'noor',
    cloudOrigin: 'https://noor.shop.example',
  })
  // The app store is shared between tests and `beforeEach` does not reset it.
  useAppStore.setState({ tenant: null })
})

it.each([
  ['no JSON', 'x', false],
  ['a list', '[]', false],
  ['neither store nor work', '{"deviceKey":"device-key-1"}', false],
  ['a store that cannot be', '{"tenantSlug":"Not A Slug","cloudOrigin":"javascript:alert(1)"}', true],
  ['a damaged sale', '{"tenantSlug":"noor","pendingSales":[{"id":5}]}', true],
])('reads a backup with %s', async (_, text, applied) => {
  // True means that the file held a store name or waiting work, not that all of it was taken over.
  // The malformed slug counts as a name but fails the pattern when it is to be written, and the
  // sale with a numeric id is left out while its store is kept.
  expect(await applyRecoveryVault(text)).toBe(applied)
  expect(localStorage.getItem('vantu_pos_tenant')).toBe(text.includes('noor') ? 'noor' : null)
  expect(localStorage.getItem('vantu_pos_cloud_origin')).toBeNull()
  expect(await (await openOfflineDb()).sale_queue.count()).toBe(0)
})
