import 'fake-indexeddb/auto'
import { AsyncLocalStorage } from 'node:async_hooks'
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { createStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { type SyncStatus, setSyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { newCartLine } from '#src/domain/cart/line.ts'
import { posProduct } from '#src/domain/catalogue/records.ts'
import { tellInterrupted } from '#src/domain/interrupted/interrupted.ts'
import {
  interruptedStore,
  outcomeIsShown,
  readInterrupted,
} from '#src/domain/interrupted/interrupted-store.ts'
import { type CartSale, submitSale } from '#src/domain/sales/submit-sale.ts'
import { openDurableDb, openOfflineDb } from './database.ts'
import type { Host, HostEvent } from './host.ts'
import { enqueueOutboxOp, flushOutbox } from './outbox.ts'
import { applyRecoveryVault, buildRecoveryVault } from './recovery-vault.ts'
import { type OnlineFlag, SyncEngine } from './sync-engine.ts'

// The digest is made in another thread, for which the clock of these tests cannot wait.
vi.mock('./integrity-hash.ts', () => ({ computeIntegrityHash: async () => '' }))

/** The window in which the code runs: what it takes from the browser is that window's own. */
const surroundings = new AsyncLocalStorage<Host>()
vi.mock('./host.ts', async (load) => {
  const real = await load<typeof import('./host.ts')>()
  const get = (_: object, name: keyof Host) => (surroundings.getStore() ?? real.browserHost)[name]
  return { ...real, browserHost: new Proxy({}, { get }) }
})

/**
 * A cashier sells while everything goes wrong: the line, the server, the browser. However it went, in the end the
 * server has each sale once, and those of the queue in the order in which they were made.
 */
describe('whatever happens, each sale arrives once and in order', () => {
  beforeAll(async () => {
    const user = { id: 'noor', user_metadata: {} }
    const claims = { app_metadata: { tenant_id: store } }
    useAppStore.setState({ session: { accessToken: '', refreshToken: '', expiresAt: 0, user, claims } })
    await openDurableDb()
    await openOfflineDb()
  })

  it.each([0, 20, 40, 60, 80])(
    'in twenty schedules from number %i on',
    async (first) => {
      for (let seed = first; seed < first + 20; seed++) await runSchedule(seed)
    },
    120_000,
  )
})

async function runSchedule(seed: number): Promise<void> {
  const world = await newWorld(seed)
  const { random, pick } = world
  for (let step = 0; step < 40; step++) {
    const page = pick(world.pages)
    const dice = random()
    if (dice < 0.4) await world.sell(page)
    else if (dice < 0.43) await world.dieSelling(page)
    else if (dice < 0.45) world.clockError = (random() - 0.5) * 200 * 3_600_000
    else if (dice < 0.6) await world.advance(random() * 4_000)
    else if (dice < 0.65) await world.advance(random() * 900_000)
    else if (dice < 0.73) await world.setLine(!world.line)
    else if (dice < 0.8) world.faults = Array.from({ length: 1 + random() * 4 }, () => pick(faults))
    else if (dice < 0.83) world.restartServer()
    else if (dice < 0.9) await world.reload(page)
    else if (dice < 0.93) await world.openPage()
    else if (dice < 0.95) world.backup = JSON.stringify(await buildRecoveryVault())
    else if (dice < 0.97) await applyRecoveryVault(world.backup)
    else void page.engine.syncNow()
  }

  world.faults = []
  await world.setLine(true)
  await world.advance(1_200_000)
  // Somebody looks at what the server refused, and sends it again.
  const last = world.pages[0] as Page
  for (const { id } of await last.engine.queue.list('failed')) await world.until(last.engine.retry(id))
  await world.advance(1_200_000)

  const { queue } = last.engine
  const name = `schedule ${seed}`
  do await world.askAfterInterrupted(last)
  while (world.unknown.size > 0)
  expect(await queue.counts(), name).toMatchObject({ pending: 0, failed: 0 })
  const posted = world.server.sales
  expect(posted.map(({ id }) => id).sort(), name).toEqual([...world.made, ...world.toldLater].sort())
  const inTurn = posted
    .filter(({ id, queued }) => queued && !world.server.refused.has(id))
    .map(({ id }) => id)
  expect(inTurn, name).toEqual(world.made.filter((id) => inTurn.includes(id)))
  expect(world.server.orphans, name).toEqual([])
  const numbers = (await queue.list()).map((sale) => sale.offlineRef)
  expect(new Set(numbers).size, name).toBe(numbers.length)
  for (const page of world.pages) world.close(page)
}

const store = 'store-1'
/** The server answers so, or the sale is posted and the answer is lost. */
const faults = [401, 408, 429, 500, 503, 400, 'lost'] as const
const rice = posProduct.parse({ id: 'p1', name: 'أرز' })
const never = new Promise<never>(() => undefined)

type Page = {
  engine: SyncEngine
  host: Host
  api: ApiClient
  alive: boolean
  online: OnlineFlag
  fire(event: HostEvent): void
}

async function newWorld(seed: number) {
  const random = randomNumbers(seed)
  const pick = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)] as T
  const db = await openOfflineDb()
  await Promise.all(db.tables.map((table) => table.clear()))

  let time = Date.parse('2026-03-01T08:00:00Z')
  const timers = new Map<object, { at: number; run: () => void }>()
  const after = (ms: number, run: () => void) => {
    const timer = {}
    timers.set(timer, { at: time + ms, run })
    return () => void timers.delete(timer)
  }
  const sleep = (ms: number) => new Promise<void>((resolve) => after(ms, resolve))

  /** Knows a sale by its id, as the real one does, and refuses one whose customer it does not know. */
  const server = {
    sales: [] as { id: string; queued: boolean }[],
    customers: new Set<string>(),
    refused: new Set<string>(),
    orphans: [] as string[],
    postSale(sale: Record<string, unknown>, queued: boolean) {
      const id = String(sale.id)
      if (sale.customer_id && !server.customers.has(String(sale.customer_id))) {
        if (queued) server.orphans.push(id)
        throw new ApiError('unknown customer', 409)
      }
      const known = server.sales.findIndex((posted) => posted.id === id)
      if (known < 0) server.sales.push({ id, queued })
      return `INV-${known < 0 ? server.sales.length : known + 1}`
    },
  }

  let carts = 0
  const windows: { name: string; heard: () => void }[] = []
  const locks = deviceLocks()
  const withLocks = random() < 0.8

  const world = {
    random,
    pick,
    server,
    pages: [] as Page[],
    line: true,
    faults: [] as (typeof faults)[number][],
    epoch: 0,
    backup: '{}',
    /** By how much the device's clock is wrong. */
    clockError: 0,
    /** In the order in which the cashier made them. */
    made: [] as string[],
    /** The page was killed before the cashier saw an outcome; the next one said that they are sold. */
    toldLater: [] as string[],
    /** The next one could not say it yet. */
    unknown: new Set<string>(),

    /** Windows that are sending a sale of the queue. There is never more than one. */
    posting: new Set<Page>(),

    async postQueued(page: Page, sale: Record<string, unknown>) {
      world.posting.add(page)
      expect([...world.posting].filter((window) => window.alive)).toHaveLength(1)
      try {
        const invoiceNumber = await world.ask(page, String(sale.id), () => server.postSale(sale, true))
        return { invoiceNumber, warnings: [] }
      } finally {
        world.posting.delete(page)
      }
    },

    /** A request takes a moment there and a moment back, and may be lost on either way. */
    async ask<T>(page: Page, saleId: string | null, work: () => T): Promise<T> {
      const noAnswer = (): Promise<never> => {
        if (!page.alive) return never
        page.online.set(false)
        return Promise.reject(new ApiError('no answer', null, 'network'))
      }
      if (!page.alive) return never
      if (!page.online.get()) throw new ApiError('offline', null, 'offline')
      const { epoch } = world
      await sleep(20 + random() * 400)
      if (!world.line || epoch !== world.epoch) return noAnswer()
      const fault = world.faults.shift()
      if (fault === 503) return noAnswer()
      let outcome: { value: T } | { error: unknown }
      try {
        if (fault === 400 && saleId) server.refused.add(saleId)
        if (typeof fault === 'number' && (fault !== 400 || saleId)) throw new ApiError('fault', fault)
        outcome = { value: work() }
      } catch (error) {
        outcome = { error }
      }
      await sleep(20 + random() * 400)
      if (!page.alive) return never
      if (!world.line || epoch !== world.epoch || fault === 'lost') return noAnswer()
      if (random() < 0.01) {
        world.posting.delete(page)
        return never
      }
      page.online.set(true)
      if ('error' in outcome) throw outcome.error
      return outcome.value
    },

    async openPage() {
      const listeners = new Map<HostEvent, () => void>()
      const flagListeners = new Set<(online: boolean) => void>()
      let flag = world.line
      const host: Host = {
        now: () => time + world.clockError,
        random,
        after: (ms, run) => after(ms, () => page.alive && run()),
        on: (event, run) => {
          listeners.set(event, run)
          return () => void listeners.delete(event)
        },
        joinWindows(name, heard) {
          const window = { name, heard }
          windows.push(window)
          return () => {
            for (const other of windows) if (other !== window && other.name === name) other.heard()
          }
        },
        hasNetwork: () => world.line,
        locks: withLocks
          ? ({
              request: (name: string, options: () => Promise<unknown>, run?: () => Promise<unknown>) =>
                locks.ask(page, name, options, run),
            } as unknown as LockManager)
          : undefined,
      }
      const status = createStore<SyncStatus & { patch(changes: Partial<SyncStatus>): void }>()((set) => ({
        ...useSyncStatus.getInitialState(),
        patch: (changes) => set(changes),
      }))
      const page = {
        alive: true,
        host,
        online: {
          get: () => flag,
          set(online: boolean) {
            if (online === flag) return
            flag = online
            for (const listener of flagListeners) listener(online)
          },
          subscribe(listener: (online: boolean) => void) {
            flagListeners.add(listener)
            return () => void flagListeners.delete(listener)
          },
        },
        fire: (event: HostEvent) => listeners.get(event)?.(),
        api: {
          cfg: { restUrl: '' },
          send: (_method: string, _path: string, body: { id: string }) =>
            world.ask(page, null, () => void server.customers.add(body.id)),
          rpc: (_name: string, { p_sale }: { p_sale: { id: string } }) =>
            world.ask(page, p_sale.id, () => ({
              id: p_sale.id,
              invoice_number: server.postSale(p_sale, false),
            })),
        } as unknown as ApiClient,
      } as Page
      page.engine = new SyncEngine({
        tenantId: store,
        host,
        status,
        onlineFlag: page.online,
        probe: async () => {
          await sleep(50)
          return world.line
        },
        poster: ({ sale }) => world.postQueued(page, sale),
        postNeeds: () => flushOutbox(page.api, store, 'pre_sales', host),
        fetchSnapshot: () =>
          world.ask(page, null, () => ({
            products: [],
            categories: [],
            customers: [],
            taxRates: [],
            settings: {},
            fetchedAt: new Date(time).toISOString(),
            source: 'rpc' as const,
          })),
      })
      world.pages.push(page)
      await world.until(page.engine.start())
      await world.askAfterInterrupted(page)
    },

    close(page: Page) {
      page.alive = false
      locks.drop(page)
      world.pages = world.pages.filter((other) => other !== page)
    },

    async reload(page: Page) {
      world.close(page)
      if (world.pages.length === 0) await world.openPage()
    },

    newCart: (customerId: string | null = null): CartSale => {
      time += 1
      carts += 1
      return {
        saleId: `sale-${String(carts).padStart(3, '0')}`,
        items: [newCartLine(rice, { price: 10, qty: 1, base: 10, manual: false, special: null })],
        customerId,
        now: new Date(time + world.clockError),
        discount: 0,
        tax: 0,
        extraFee: 0,
        paymentMethod: 'cash',
        saleChannel: 'retail',
        loyaltyEarn: 0,
        loyaltyRedeem: 0,
      }
    },

    submit(page: Page, cart: CartSale) {
      setSyncEngine(page.engine)
      return surroundings.run(page.host, () => submitSale(page.api, cart))
    },

    async sell(page: Page) {
      const customerId = page.engine.isOffline && random() < 0.3 ? `customer-${carts}` : null
      if (customerId) {
        const customer = {
          kind: 'customer_create',
          refPrefix: 'CUS',
          tenantId: store,
          id: customerId,
        } as const
        await enqueueOutboxOp({ ...customer, payload: { name: 'Noor' } })
      }
      const cart = world.newCart(customerId)
      for (;;) {
        // Refused: the cashier reads why, and the cart is still there.
        const sold = await world.until(world.submit(page, cart).catch(() => null))
        expect(sold).toBeDefined()
        if (sold) {
          expect(sold.invoiceNumber).toMatch(sold.pending ? /^OFF-[A-Z2-9]{3}-\d{6}-\d{3,}$/ : /^INV-/)
          world.made.push(cart.saleId)
          surroundings.run(page.host, () => outcomeIsShown(cart.saleId))
        }
        if (sold || random() < 0.5) break
      }
    },

    /** The browser is killed while the cashier waits, and started again. */
    async dieSelling(page: Page) {
      const cart = world.newCart()
      let seen = false
      world.submit(page, cart).then(
        () => {
          seen = page.alive
          if (seen) world.made.push(cart.saleId)
        },
        () => undefined,
      )
      await world.advance(random() * 800)
      await world.reload(page)
    },

    async askAfterInterrupted(page: Page) {
      setSyncEngine(page.engine)
      interruptedStore.setState({ told: [] })
      await world.until(surroundings.run(page.host, () => tellInterrupted(page.api)))
      const { told } = interruptedStore.getState()
      world.unknown = new Set()
      for (const { id, state } of told) {
        if (state === 'done' && !world.made.includes(id)) world.toldLater.push(id)
        if (state === 'unknown') world.unknown.add(id)
      }
      await world.until(surroundings.run(page.host, () => readInterrupted(told)))
    },

    async setLine(line: boolean) {
      world.line = line
      // Not every platform tells.
      if (line || random() < 0.5) for (const page of world.pages) page.fire(line ? 'online' : 'offline')
      await settle()
    },

    restartServer() {
      world.epoch += 1
    },

    async advance(ms: number) {
      const end = time + ms
      while (await runNextTimer(end));
      time = end
    },

    /** Lets time pass until the work is done; undefined when it never is, since its page was killed. */
    async until<T>(work: Promise<T>): Promise<T | undefined> {
      let outcome: { value: T } | undefined
      work.then(
        (value) => {
          outcome = { value }
        },
        (error) => expect.fail(String(error)),
      )
      const end = time + 300_000
      while (!outcome && (await runNextTimer(end)));
      return outcome?.value
    },
  }

  /** Answers false when everything is at rest until then. */
  async function runNextTimer(end: number): Promise<boolean> {
    await settle()
    let next: object | undefined
    let earliest = end
    for (const [timer, { at }] of timers) {
      if (at > earliest || (at === earliest && next)) continue
      next = timer
      earliest = at
    }
    if (!next) return false
    const timer = timers.get(next)
    timers.delete(next)
    time = Math.max(time, earliest)
    timer?.run()
    return true
  }

  await world.openPage()
  return world
}

/** The locks that the windows of one browser share; those of a killed window fall free. */
function deviceLocks() {
  type Request = { page: Page; start: () => void }
  const queues = new Map<string, Request[]>()
  const keep = (name: string, stays: (request: Request) => boolean) => {
    const before = queues.get(name) ?? []
    const after = before.filter(stays)
    queues.set(name, after)
    if (after[0] !== before[0]) after[0]?.start()
  }
  return {
    /** As the platform's own, with its options or without. */
    ask<T>(
      page: Page,
      name: string,
      options: LockOptions | (() => Promise<T>),
      run?: (lock: object | null) => T,
    ): T | Promise<T> {
      if (typeof options === 'function') return this.request(page, name, options)
      if ((queues.get(name) ?? []).length > 0) return run?.(null) as T
      return this.request(page, name, async () => run?.({}) as T)
    },
    request<T>(page: Page, name: string, run: () => Promise<T>): Promise<T> {
      if (!page.alive) return never
      return new Promise((resolve, reject) => {
        const request: Request = {
          page,
          start: () => {
            run()
              .then(resolve, reject)
              .finally(() => keep(name, (other) => other !== request))
          },
        }
        const queue = queues.get(name) ?? []
        queues.set(name, [...queue, request])
        if (queue.length === 0) request.start()
      })
    },
    drop(page: Page) {
      for (const name of queues.keys()) keep(name, (request) => request.page !== page)
    },
  }
}

// The database in memory works in tasks of this kind: the page is at rest when no new ones appear.
let tasks = 0
const { setImmediate } = globalThis
globalThis.setImmediate = ((run: () => void) => {
  tasks += 1
  return setImmediate(run)
}) as typeof setImmediate

async function settle(): Promise<void> {
  for (let before = -1; before !== tasks; ) {
    before = tasks
    for (let turn = 0; turn < 3; turn++) await new Promise<void>((resolve) => setImmediate(resolve))
  }
}

function randomNumbers(seed: number): () => number {
  let state = seed + 1
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
