/*
 * Runs the real wiring, engine and queue over an in-memory IndexedDB, with mocks in place of the
 * requests and the sale services. One engine, started once, serves all the tests, so whatever a
 * test leaves queued or mocked carries over to the next and their order counts.
 */
import 'fake-indexeddb/auto'
import { QueryClient } from '@tanstack/react-query'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { enqueueOutboxOp } from './outbox.ts'
import { type OfflineServices, registerOfflineServices } from './services.ts'
import { postNow, refreshLocalData } from './sync-actions.ts'
import type { SyncEngine } from './sync-engine.ts'
import { startOfflineSync } from './wiring.ts'

const store = 'store-1'
const queries = new QueryClient()
const rpc = vi.fn(async (_name: string): Promise<unknown> => ({ products: [] }))
const send = vi.fn(async (): Promise<unknown> => ({}))
const requests = { apiOrigin: '', cfg: { restUrl: '' }, rpc, send, select: rpc }
/**
 * The snapshot is fetched through `behind`, so it shares these mocks: a failure set on `rpc`
 * reaches it too.
 */
const api = { ...requests, behind: requests } as unknown as ApiClient
const services = {
  postSale: vi.fn<OfflineServices['postSale']>(),
  signSale: vi.fn<OfflineServices['signSale']>(),
  attachQueuedStock: vi.fn<OfflineServices['attachQueuedStock']>(),
  settleInterruptedSales: async () => undefined,
}

let engine: SyncEngine

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  registerOfflineServices(services as unknown as OfflineServices)
  const user = { id: 'noor', user_metadata: {} }
  const claims = { app_metadata: { tenant_id: store } }
  // Set before the engine starts, because its first exchange runs in the background and checks the
  // session.
  useAppStore.setState({
    session: { accessToken: '', refreshToken: '', expiresAt: 0, user, claims },
    online: true,
  })
  engine = (await startOfflineSync(api, store)) as SyncEngine
  expect(await startOfflineSync(api, store)).toBe(engine)
})

beforeEach(() => {
  // Only `postSale` starts afresh for each test; the calls of `signSale` add up across the file.
  services.postSale.mockReset().mockImplementation(async (_api, sale) => ({
    saleId: String(sale.id),
    invoiceNumber: 'INV-1',
    warnings: [],
    duplicate: false,
  }))
})

it('posts a queued sale under its provisional number and has it signed', async () => {
  const { offlineRef } = await engine.queue.enqueue({ id: 'a', total: 5 }, [{ id: 'line' }], store)
  await postNow(api, queries, engine)
  // The poster adds the two offline fields. The sale carries no signature, so the last argument is
  // null.
  expect(services.postSale).toHaveBeenCalledExactlyOnceWith(
    api,
    { id: 'a', total: 5, offline_ref: offlineRef, offline_synced: true },
    [{ id: 'line' }],
    null,
  )
  expect(services.signSale).toHaveBeenCalledExactlyOnceWith(api, 'a')
})

it('says what is wrong when "post now" leaves something behind', async () => {
  await engine.queue.enqueue({ id: 'b' }, [], store)
  // Refused once only: by the second `postNow` the mock would accept the sale, so that rejection
  // comes from the failure kept with it.
  services.postSale.mockRejectedValueOnce(new ApiError('الصنف محذوف', 400))
  await expect(postNow(api, queries, engine)).rejects.toThrow('الصنف محذوف')
  // It is still not in the books the next time.
  await expect(postNow(api, queries, engine)).rejects.toThrow('الصنف محذوف')
  // Puts the refused sale back and posts it, so that the next rejection can only come from the
  // outbox.
  await engine.retry('b')

  await enqueueOutboxOp({ kind: 'expense_create', refPrefix: 'EXP', tenantId: store, payload: {} })
  // Not once only: the outbox is also posted by itself after each return online.
  send.mockRejectedValue(new ApiError('الفترة مقفلة', 400))
  await expect(postNow(api, queries, engine)).rejects.toThrow('الفترة مقفلة')
  send.mockResolvedValue({})
  await postNow(api, queries, engine)
})

it('says so when the catalogue copy stayed the old one', async () => {
  await refreshLocalData(api, queries, engine)
  // `refreshSnapshot` itself does not reject but keeps the failure in `lastError` behind a prefix;
  // `toThrow` with a string needs only part of the message.
  rpc.mockRejectedValue(new ApiError('خطأ في الخادم', 500))
  await expect(refreshLocalData(api, queries, engine)).rejects.toThrow('خطأ في الخادم')
  rpc.mockRejectedValue(new ApiError('x', null, 'network'))
  await expect(refreshLocalData(api, queries, engine)).rejects.toThrow('لا يزال الاتصال مقطوعاً')
})
