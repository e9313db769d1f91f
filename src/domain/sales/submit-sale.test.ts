/*
 * Sells carts through `submitSale` with a mocked `rpc`, while the queue, journal and outbox write
 * to a simulated IndexedDB. A test sets the scene with the engine's `isOffline`, the signed-in
 * user and the answer of `rpc`, then reads the outcome from the result, the queue or
 * `interruptedStore`. The engine, stores and database are shared by the whole file, so the hooks
 * below put them back between tests. The later groups leave a sale unanswered and let
 * `tellInterrupted` find it, as the next page would.
 */
import 'fake-indexeddb/auto'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { Session } from '#src/core/session.ts'
import { type SyncEngine, setSyncEngine } from '#src/core/sync-status.ts'
import { openDurableDb, openOfflineDb } from '#src/offline/database.ts'
import { enqueueOutboxOp } from '#src/offline/outbox.ts'
import { postedSale } from '#src/offline/queued-sale.ts'
import { SaleQueue, saleQueueStore } from '#src/offline/sale-queue.ts'
import { cartStore } from '../cart/cart-store.ts'
import { newCartLine } from '../cart/line.ts'
import { posProduct } from '../catalogue/records.ts'
import { tellInterrupted } from '../interrupted/interrupted.ts'
import { interruptedStore, readInterrupted } from '../interrupted/interrupted-store.ts'
import { handoffStore } from './cart-handoff.ts'
import { type CartSale, submitSale } from './submit-sale.ts'

const rice = posProduct.parse({ id: 'p1', name: 'أرز' })
/**
 * Has neither `heldId` nor `exchangeRefundId`: `submitSale` therefore skips the search for an
 * earlier sale, and writes the cart to the journal before posting. Tests that need another path
 * spread their own fields over it.
 */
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
/**
 * `submitSale` fetches the engine at each call, so a test calls this first. Without an engine the
 * sale is posted directly, with no journal and no queue behind it.
 */
const run = (isOffline: boolean) =>
  setSyncEngine({
    tenantId: 'store',
    isOffline,
    queue,
    reportNetworkFailure,
    retry: async () => undefined,
  } as unknown as SyncEngine)
const signInAs = (id: string, claims = {}) =>
  useAppStore.setState({ session: { user: { id, user_metadata: {} }, claims } as unknown as Session })
const posted = { id: 'sale-1', invoice_number: 'INV-7' }

// The database outlives a single test, so a leftover sale would show up in the next one's queue or
// be told as interrupted. `mockReset` also drops one-time answers that were not used up; after it,
// `rpc` posts successfully unless a test says otherwise.
beforeEach(async () => {
  const db = await openOfflineDb()
  await Promise.all([db.sale_queue.clear(), db.kv.clear()])
  rpc.mockReset().mockResolvedValue(posted)
  reportNetworkFailure.mockClear()
  signInAs('noor')
  interruptedStore.setState({ told: [] })
})
// The case "without an engine" below relies on this: it calls no `run` and must not inherit an
// engine.
afterEach(() => {
  setSyncEngine(null)
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

/**
 * Counts as a network failure, so `isUndecided` holds: with an engine the sale is queued, without
 * one the error is thrown.
 */
const noAnswer = new ApiError('لا اتصال', null, 'network')

it('a sale whose answer got lost waits under the id that the server may know already', async () => {
  run(false)
  rpc.mockRejectedValue(noAnswer)
  const sold = await submitSale(api, sale)
  // The payload as `rpc` received it. The queued copy must equal it, id included, because the
  // server may have booked the first attempt although its answer was lost.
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
  // The id of the waiting outbox entry doubles as the customer id. `waitsForOthers` finds it
  // there, and the sale is queued before any posting is tried.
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
  // The second row passes null and leaves the engine unset. The same `noAnswer` that led to the
  // queue above then reaches the caller, as the identical error object.
  if (isOffline !== null) run(isOffline)
  rpc.mockRejectedValue(failure)
  await expect(submitSale(api, sale)).rejects.toBe(failure)
  expect(await queue.list()).toEqual([])
})

it('is sold on, queued, while the session waits for its password', async () => {
  run(false)
  // A 401 is undecided but no network failure: the sale is queued, and the engine must not be told
  // that the connection is gone.
  rpc.mockRejectedValue(new ApiError('انتهت الجلسة', 401))
  expect(await submitSale(api, sale)).toMatchObject({ pending: true })
  expect(reportNetworkFailure).not.toHaveBeenCalled()
})

it('an answer that is nobody’s of the server’s is none', async () => {
  run(false)
  // The call succeeds, but what it brings is no posted sale. It has to be handled like a missing
  // answer, or the cashier would see a sale without a number.
  rpc.mockResolvedValue({ status: 'login required' })
  expect(await submitSale(api, sale)).toMatchObject({ pending: true })
})

it('is sold online by a device that cannot write', async () => {
  run(false)
  vi.spyOn(console, 'warn').mockReturnValue()
  // `submitSale` awaits the journal without catching, so a failed write must not come out of it as
  // an error: that would stop the sale before it is posted.
  vi.spyOn((await openDurableDb()).kv, 'put').mockRejectedValue(new Error('QuotaExceededError'))
  expect(await submitSale(api, sale)).toMatchObject({ pending: false, invoiceNumber: 'INV-7' })
})

it('a support preview keeps nothing for later', async () => {
  run(true)
  signInAs('support', { impersonated_by: 'نورة' })
  await expect(submitSale(api, sale)).rejects.toMatchObject({ status: 403 })
  await expect(enqueueOutboxOp({ kind: 'expense_create', refPrefix: 'EXP', payload: {} })).rejects.toThrow(
    'للقراءة فقط',
  )
  expect(await queue.list()).toEqual([])
})

it.each([
  ['at once', false],
  ['from the queue, later', true],
])('of a sale that was posted %s nothing stays here of whom it was for', async (_when, isOffline) => {
  // Online, `keepOutcome` overwrites the journal entry with the total and the number. Offline, the
  // queue needs the full sale, name included, until it has been posted.
  run(isOffline)
  // Without locks the page that made it counts as gone.
  vi.stubGlobal('navigator', {})
  await submitSale(api, { ...sale, meta: { patient_name: 'سالم' } })
  if (isOffline) {
    const waiting = await queue.byId(sale.saleId)
    expect(JSON.stringify(waiting)).toContain('سالم')
    await tellInterrupted(api)
    // As the flush writes it.
    if (waiting) await saleQueueStore('store').put(postedSale({ ...waiting, invoiceNumber: 'INV-7' }))
    await tellInterrupted(api)
    expect(interruptedStore.getState().told).toMatchObject([{ sold: { invoiceNumber: 'INV-7' } }])
  }
  const kept = async () => JSON.stringify(await (await openOfflineDb()).kv.toArray())
  // `submitSale` does not wait for `keepOutcome`, so the number may arrive in the table a little
  // later. Only once it is there does the missing name prove anything.
  await vi.waitFor(async () => expect(await kept()).toContain('INV-7'))
  expect(await kept()).not.toContain('سالم')
})

describe('a page that dies with a sale on its way', () => {
  async function dieOnTheWay() {
    run(false)
    // The platform's locks would fall free with a page; this one cannot really die.
    vi.stubGlobal('navigator', {})
    // With no answer, `submitSale` hangs after its journal entry was written, since that write is
    // awaited before posting. Seeing the `rpc` call is thus proof that the entry exists. Just this
    // one call stays silent; the next gets the usual answer.
    rpc.mockReturnValueOnce(new Promise(() => undefined))
    void submitSale(api, sale)
    await vi.waitFor(() => expect(rpc).toHaveBeenCalledOnce())
    cartStore.getState().clear()
  }

  /** What the next one reads. */
  async function told() {
    // Looking fills `told`, and reading settles it: a second call is expected to come back empty.
    await tellInterrupted(api)
    const { told } = interruptedStore.getState()
    await readInterrupted(told)
    return told
  }

  it('sends it again as the online sale that it was, and tells until it was read', async () => {
    await dieOnTheWay()
    await tellInterrupted(api)
    // Empties the list on screen without reading it, like another reload. The outcome must then
    // come back from the database.
    interruptedStore.setState({ told: [] })
    expect(await told()).toMatchObject([{ sold: { invoiceNumber: 'INV-7' } }])
    const [first, second] = rpc.mock.calls
    expect(second).toEqual(first)
    expect(await told()).toEqual([])
    expect(await queue.list()).toEqual([])
  })

  it('brings a refused one back to the cart, with its id, its order and its customer', async () => {
    // The order and the customer are picked up by `presentCart` when the sale is submitted. Both
    // stores are cleared afterwards, so what is found at the end must come from the journal.
    cartStore.getState().patchFoodOrder({ tableName: '7' })
    handoffStore.getState().set({ customerId: 'sara' })
    await dieOnTheWay()
    handoffStore.getState().clear()
    rpc.mockRejectedValueOnce(new ApiError('الكمية لا تكفي', 400))
    await tellInterrupted(api)
    // The next reload finds it refused still, and sends nothing.
    interruptedStore.setState({ told: [] })
    expect(await told()).toMatchObject([{ message: expect.stringContaining('الكمية لا تكفي') }])
    // One call from the page that died and one from the first look; the second look adds none.
    expect(rpc).toHaveBeenCalledTimes(2)
    expect(cartStore.getState()).toMatchObject({ saleId: 'sale-1', foodOrder: { tableName: '7' } })
    expect(handoffStore.getState()).toMatchObject({ customerId: 'sara' })
    expect(await told()).toEqual([])
  })

  it('never calls it refused while the server is in trouble, and asks again', async () => {
    await dieOnTheWay()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    // A 500 does not say whether the sale was booked. The cart stays empty meanwhile, and the
    // faked timeout holds the next attempt back until the test releases it.
    rpc.mockRejectedValueOnce(new ApiError('خطأ في الخادم', 500))
    await tellInterrupted(api)
    expect(interruptedStore.getState().told).toMatchObject([{ state: 'unknown' }])
    expect(cartStore.getState().items).toEqual([])
    vi.runOnlyPendingTimers()
    vi.useRealTimers()
    await vi.waitFor(() =>
      expect(interruptedStore.getState().told).toMatchObject([{ sold: { invoiceNumber: 'INV-7' } }]),
    )
  })

  it('sends the sale of somebody else as one that has happened, in their name', async () => {
    await dieOnTheWay()
    // The journal entry carries `noor` as its user. It goes to the queue under that id with a
    // provisional number, and `rpc` keeps its single call from before.
    signInAs('huda')
    expect(await told()).toMatchObject([{ sold: { invoiceNumber: expect.stringMatching(/^OFF-/) } }])
    expect(await queue.list()).toMatchObject([{ id: 'sale-1', userId: 'noor', status: 'pending' }])
    expect(rpc).toHaveBeenCalledOnce()
  })

  it('says at once that it is not known, however long the line is silent', async () => {
    await dieOnTheWay()
    rpc.mockReturnValue(new Promise(() => undefined))
    // Not awaited, because the answer it asks for does not come; the state has to be shown before
    // that.
    void tellInterrupted(api)
    await vi.waitFor(() => expect(interruptedStore.getState().told).toMatchObject([{ state: 'unknown' }]))
  })
})

it('an empty cart is no sale', async () => {
  await expect(submitSale(api, { ...sale, items: [] })).rejects.toMatchObject({ code: 'empty_cart' })
})

describe('a parked cart that has come back twice', () => {
  // Each is another cart: this page knows those that it has sent.
  const parked = (saleId: string) => ({ ...sale, saleId, heldId: 'held-1' })

  it('is sold in one window: the other reads under which number, and nothing is told as sold', async () => {
    run(true)
    const payload = { id: 'cart-1', total: 10 }
    // Queued directly, past `submitSale`, so this page does not count `cart-1` as tried and
    // `assertUnsold` looks it up. The extra line must not slip into the sale that is already
    // waiting.
    const { offlineRef } = await queue.enqueue(payload, [{ id: 'line' }], 'store')
    const tea = newCartLine(rice, { price: 2, qty: 1, base: 2, manual: false, special: null })
    const withTea = { ...parked('cart-1'), items: [...sale.items, tea] }
    await expect(submitSale(api, withTea)).rejects.toMatchObject({
      code: 'sale_changed',
      message: expect.stringContaining(offlineRef),
    })
    expect(await queue.list()).toMatchObject([{ id: 'cart-1', sale: payload }])
  })

  it('is sold at one till: what the other one takes is not told as booked', async () => {
    run(false)
    // `duplicate` means that the server had the sale already. For `cart-2`, not tried here before,
    // that is somebody else's doing and is thrown. `cart-3` fails first with a 500, which marks it
    // as tried, so the same duplicate answer is then accepted as its own success.
    rpc.mockResolvedValue({ ...posted, id: 'cart-2', duplicate: true })
    await expect(submitSale(api, parked('cart-2'))).rejects.toMatchObject({
      message: expect.stringContaining('INV-7'),
    })
    // After a lost answer the same words are its own sale.
    rpc.mockRejectedValueOnce(new ApiError('خطأ في الخادم', 500))
    await expect(submitSale(api, parked('cart-3'))).rejects.toMatchObject({ status: 500 })
    expect(await submitSale(api, parked('cart-3'))).toMatchObject({ invoiceNumber: 'INV-7' })
  })
})
