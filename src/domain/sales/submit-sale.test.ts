import 'fake-indexeddb/auto'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { type SyncEngine, setSyncEngine } from '#src/core/sync-status.ts'
import { openOfflineDb } from '#src/offline/database.ts'
import { enqueueOutboxOp } from '#src/offline/outbox.ts'
import { SaleQueue, saleQueueStore } from '#src/offline/sale-queue.ts'
import { newCartLine } from '../cart/line.ts'
import { posProduct } from '../catalogue/records.ts'
import { type CartSale, submitSale } from './submit-sale.ts'

const rice = posProduct.parse({ id: 'p1', name: 'أرز' })
const sale: CartSale = {
  saleId: 'sale-1',
  items: [newCartLine(rice, { price: 5, qty: 2, base: 5, manual: false, special: null })],
  discount: 0,
  tax: 0,
  extraFee: 0,
  paymentMethod: 'cash',
  saleChannel: 'retail',
  loyaltyEarn: 0,
  loyaltyRedeem: 0,
}
const rpc = vi.fn()
const api = { rpc } as unknown as ApiClient
const queue = new SaleQueue(saleQueueStore('store'), async () => ({ invoiceNumber: '', warnings: [] }))
const reportNetworkFailure = vi.fn()
const run = (isOffline: boolean) =>
  setSyncEngine({ tenantId: 'store', isOffline, queue, reportNetworkFailure } as unknown as SyncEngine)

beforeEach(async () => {
  const db = await openOfflineDb()
  await db.sale_queue.clear()
  rpc.mockReset()
  reportNetworkFailure.mockClear()
})
afterEach(() => setSyncEngine(null))

const noAnswer = new ApiError('لا اتصال', null, 'network')

it('a sale whose answer got lost waits under the id that the server may know already', async () => {
  run(false)
  rpc.mockRejectedValue(noAnswer)
  const sold = await submitSale(api, sale)
  const sent = rpc.mock.calls[0]?.[1].p_sale
  expect(sold).toMatchObject({
    saleId: sent.id,
    pending: true,
    invoiceNumber: expect.stringMatching(/^OFF-/),
  })
  expect(await queue.byId(sent.id)).toMatchObject({
    sale: sent,
    tenantId: 'store',
    integrityHash: expect.stringMatching(/^[0-9a-f]{64}$/),
  })
  expect(reportNetworkFailure).toHaveBeenCalledOnce()
})

it('offline, the server is not asked', async () => {
  run(true)
  expect(await submitSale(api, sale)).toMatchObject({ pending: true })
  expect(rpc).not.toHaveBeenCalled()
})

it('a sale to a customer who is still only on this device waits behind them, also online', async () => {
  run(false)
  const { id } = await enqueueOutboxOp({
    kind: 'customer_create',
    refPrefix: 'CUS',
    tenantId: 'store',
    payload: {},
  })
  expect(await submitSale(api, { ...sale, customerId: id })).toMatchObject({ pending: true })
  expect(rpc).not.toHaveBeenCalled()
})

it.each([
  ['a refusal', false, new ApiError('تجاوز سقف الدين', 400)],
  ['a failure without an engine', null, noAnswer],
])('%s reaches the cashier, and nothing is queued', async (_case, isOffline, failure) => {
  if (isOffline !== null) run(isOffline)
  rpc.mockRejectedValue(failure)
  await expect(submitSale(api, sale)).rejects.toBe(failure)
  expect(await queue.list()).toEqual([])
})

it('an empty cart is no sale', async () => {
  await expect(submitSale(api, { ...sale, items: [] })).rejects.toMatchObject({ code: 'empty_cart' })
})
