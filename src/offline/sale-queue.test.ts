/*
 * Runs the sale queue on an in-memory IndexedDB, with a clock moved by hand and a poster that is a
 * plain function. The first import must stay first, since it installs that database in the globals
 * before the modules below load. Database, clock and `told` are shared by the tests and reset
 * before each one. A second `newQueue()` on the same store plays a restarted page: what it knows
 * of earlier sales it has to read back from storage.
 */
import 'fake-indexeddb/auto'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { openOfflineDb } from './database.ts'
import { browserHost } from './host.ts'
import { computeIntegrityHash } from './integrity-hash.ts'
import { type SalePoster, SaleQueue, saleQueueStore } from './sale-queue.ts'

// Watched from the start: the database library takes the function when it opens.
const begin = vi.spyOn(IDBDatabase.prototype, 'transaction')

let now = 0
/**
 * `random` at 0 draws the first letter three times, so the device code is AAA in the numbers
 * expected below.
 */
const host = { ...browserHost, now: () => now, random: () => 0 }
const accepted: SalePoster = async ({ id }) => ({ invoiceNumber: `INV-${id}`, warnings: [] })
const told = vi.fn()
const newQueue = (post = accepted, store = 'store-1') =>
  new SaleQueue(saleQueueStore(store), post, { host, onLost: told })
/**
 * `store` must be the one the queue was made for: the queue treats records of another store as
 * absent.
 */
const sell = (queue: SaleQueue, id: string, more: object = {}, store = 'store-1') =>
  queue.enqueue({ id, ...more }, [], store)

async function emptyDatabase() {
  const db = await openOfflineDb()
  await Promise.all(db.tables.map((table) => table.clear()))
}

beforeEach(async () => {
  // Months count from 0, so this is 14 March: the 250314 in the numbers.
  now = new Date(2025, 2, 14, 9).getTime()
  told.mockClear()
  await emptyDatabase()
})

// The wait doubles from 5 s: 7 attempts give 5 × 2^6 = 320 s, and 8 would give 640 s, which the
// upper limit cuts to 600.
it.each([
  [0, 5],
  [1, 5],
  [2, 10],
  [7, 320],
  [8, 600],
  [30, 600],
])('after %i attempts a sale waits %i seconds', (attempts, seconds) => {
  expect(newQueue().backoffMs(attempts)).toBe(seconds * 1000)
})

describe('a queued sale', () => {
  it('keeps its number however often it comes, and numbers begin anew each day', async () => {
    const queue = newQueue()
    // 'yesterday' does not parse as a date, so the queue falls back to its own clock for
    // `createdAt`.
    const first = await sell(queue, 'a', { created_at: 'yesterday' })
    expect(first).toMatchObject({ offlineRef: 'OFF-AAA-250314-001', createdAt: new Date(now).toISOString() })
    // The repeat gets the stored record and uses up no number, which is why 'b' is 002.
    expect(await sell(newQueue(), 'a')).toEqual(first)
    expect((await sell(queue, 'b')).offlineRef).toBe('OFF-AAA-250314-002')
    now += 24 * 3_600_000
    expect((await sell(newQueue(), 'c')).offlineRef).toBe('OFF-AAA-250315-001')
  })

  it('is on the disk, with its number, before the cashier hears of it', async () => {
    const queue = newQueue()
    // Drawing the code opens transactions of its own; done beforehand, it leaves the one that adds
    // the sale as the first call recorded.
    await queue.deviceCode()
    begin.mockClear()
    await sell(queue, 'a')
    expect(begin.mock.calls[0]).toEqual([['sale_queue', 'kv'], 'readwrite', { durability: 'strict' }])
  })

  it('holds back later ones until its next attempt is due, unless the user asks', async () => {
    const post = vi.fn(accepted).mockRejectedValueOnce(new ApiError('busy', 503))
    const queue = newQueue(post)
    await sell(queue, 'a')
    now += 1
    await sell(queue, 'b')
    // Two are deferred: 'a' by its failed attempt, and 'b' untried because it stands behind 'a'.
    expect(await queue.flush()).toMatchObject({
      synced: 0,
      deferred: 2,
      stoppedByNetwork: true,
      lastError: 'busy',
    })
    expect(await queue.flush()).toMatchObject({ synced: 0, deferred: 2 })
    expect(await queue.flush(true)).toMatchObject({ synced: 2, deferred: 0 })
    expect(post.mock.calls.map(([sale]) => sale.id)).toEqual(['a', 'a', 'b'])
  })

  it('waits for no next attempt when there was no network to try', async () => {
    const post = vi.fn(accepted).mockRejectedValueOnce(new ApiError('no line', null, 'network'))
    // The failed attempt meets the single false, so no next attempt time is stored and the second
    // flush posts without the clock moving.
    const hasNetwork = vi.fn().mockReturnValue(true).mockReturnValueOnce(false)
    const queue = new SaleQueue(saleQueueStore('store-1'), post, { host: { ...host, hasNetwork } })
    await sell(queue, 'a')
    expect(await queue.flush()).toMatchObject({ synced: 0, deferred: 1, stoppedByNetwork: true })
    expect(await queue.flush()).toMatchObject({ synced: 1, deferred: 0 })
  })

  it('is posted in its turn, and soon, after the clock was set back', async () => {
    const post = vi.fn(accepted).mockRejectedValueOnce(new ApiError('busy', 503))
    const queue = newQueue(post)
    await sell(queue, 'a', { created_at: new Date(now).toISOString() })
    await queue.flush()
    // The next attempt was due at 09:00:05 and it is now 04:00. A wait of over five hours exceeds
    // the longest possible 600 s, so the sale counts as due. 'b' now has the earlier `createdAt`,
    // yet must still go second.
    now -= 5 * 3_600_000
    await sell(queue, 'b', { created_at: new Date(now).toISOString() })
    expect(await queue.flush()).toMatchObject({ synced: 2 })
    expect(post.mock.calls.map(([sale]) => sale.id)).toEqual(['a', 'a', 'b'])
  })

  it('never shares its number, also when the clock crosses midnight and comes back', async () => {
    const queue = newQueue()
    const numbers: string[] = []
    // Hours are relative to the previous step, so the days run 14, 15, 14, 15. Each day has to
    // resume its own count: starting anew on the return would give 001 twice.
    for (const [id, hours] of [
      ['a', 0],
      ['b', 24],
      ['c', -24],
      ['d', 24],
    ] as const) {
      now += hours * 3_600_000
      numbers.push((await sell(queue, id)).offlineRef)
    }
    expect(numbers).toEqual([
      'OFF-AAA-250314-001',
      'OFF-AAA-250315-001',
      'OFF-AAA-250314-002',
      'OFF-AAA-250315-002',
    ])
  })

  // The first column is also the store id, so each case has its own records and note.
  it.each([
    ['between two starts', false],
    ['under the page', true],
  ])('is missed when the browser loses its database %s, and the numbers go on', async (store, isSamePage) => {
    vi.stubGlobal('localStorage', new MemoryStorage())
    const queue = newQueue(accepted, store)
    await sell(queue, 'a', {}, store)
    // The note is written some time after the sale, by the throttled notification. Emptying the
    // database sooner would leave nothing to continue from.
    await vi.waitFor(() => expect(localStorage.getItem(`vantu_pos_sale_queue:${store}`)).not.toBeNull())
    await emptyDatabase()
    const { onclose } = (await openOfflineDb()).backendDB()
    // Emptying the tables keeps the connection, and the queue looks for its note again only when
    // it is handed a different one. The close event brings that about.
    onclose?.call(null as unknown as IDBDatabase, new Event('close'))
    const next = isSamePage ? queue : newQueue(accepted, store)
    expect((await sell(next, 'c', {}, store)).offlineRef).toBe('OFF-AAA-250314-002')
    expect(told).toHaveBeenCalledExactlyOnceWith({ count: 1, lastNumber: 'OFF-AAA-250314-001' })
    vi.unstubAllGlobals()
  })

  it('is listed as posted when it was discarded on its way to the server', async () => {
    // The discard deletes the record while the post is under way, so the outcome must be written
    // with a plain put; a change would find no record. The type is spelled out because the
    // initializer refers to `queue` itself.
    const queue: SaleQueue = newQueue(async (sale) => {
      await queue.discard(sale.id)
      return accepted(sale)
    })
    await sell(queue, 'a')
    await queue.flush()
    expect(await queue.byId('a')).toMatchObject({ status: 'synced', invoiceNumber: 'INV-a' })
  })

  it('names nobody any more once it is posted, also one that an earlier version has posted', async () => {
    const queue = newQueue()
    const items = ['a', 'b', '', 'c', 'd', 'e'].map((name) => ({
      product_name: name,
      meta: { dose: 'secret' },
    }))
    const meta = { patient_name: 'secret' }
    const sale = { id: 'a', total: 5, payment_method: 'cash', meta }
    const signed = { key_id: 'k', document: 'secret', signature: 's' }
    const waiting = await queue.enqueue(sale, items, 'store-1', 'sara', { actorName: 'secret', signed })
    expect(await queue.byId('a')).toEqual(waiting)
    // The empty objects expect no name for the nameless item and for 'e', but the list must still
    // have six entries.
    const left = [
      { product_name: 'a' },
      { product_name: 'b' },
      {},
      { product_name: 'c' },
      { product_name: 'd' },
      {},
    ]
    const shown = { status: 'synced', sale: { total: 5, payment_method: 'cash' }, items: left }

    await queue.flush()
    expect(await queue.byId('a')).toMatchObject({ ...shown, invoiceNumber: 'INV-a' })
    // Written straight to the table, the record skips the reduction that posting applies. `init`
    // recognises it by the `id` still inside `sale`.
    await (await openOfflineDb()).sale_queue.put({
      ...waiting,
      status: 'synced',
      syncedAt: new Date(now).toISOString(),
    })
    await queue.init()
    const posted = await queue.byId('a')
    expect(posted).toMatchObject(shown)
    expect(JSON.stringify(posted)).not.toContain('secret')
  })

  it('is forgotten a week after it was posted, and never before', async () => {
    const queue = newQueue()
    await sell(queue, 'a')
    await queue.flush()
    await sell(queue, 'b')
    now += 7 * 24 * 3_600_000
    // Exactly a week is not yet enough, as the comparison is strict; one millisecond more is. 'b'
    // is as old but stays, because it was not posted.
    expect(await queue.prune()).toBe(0)
    now += 1
    expect(await queue.prune()).toBe(1)
    expect(await queue.list()).toMatchObject([{ id: 'b' }])
  })
})

it('seals a text with 64 hexadecimal digits that any change alters', async () => {
  const seal = await computeIntegrityHash('{"id":"a","paid":10}')
  expect(seal).toMatch(/^[0-9a-f]{64}$/)
  expect(await computeIntegrityHash('{"id":"a","paid":10}')).toBe(seal)
  expect(await computeIntegrityHash('{"id":"a","paid":11}')).not.toBe(seal)
})
