/*
 * Drives the sync engine through lost connections, failing copies and changes of store, on a clock
 * that moves only when a test moves it. The fake host keeps timers in an array and `pass` fires
 * them in order of time, so minutes of waiting take no real minutes. Clock, network flag, timers,
 * audit list, status store and in-memory database are shared by the tests and reset before each
 * one.
 */
import 'fake-indexeddb/auto'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ApiError } from '#src/core/api-error.ts'
import { getSyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { openOfflineDb } from './database.ts'
import type { Host } from './host.ts'
import { SyncEngine, type SyncEngineDeps, startSyncEngine } from './sync-engine.ts'

let now = 0
let network = true
let timers: { at: number; run: () => void }[] = []

/**
 * `random` is fixed, so delays come out exact and can be compared to the second. Events do nothing
 * here; a test that needs one replaces `on`.
 */
const host: Host = {
  now: () => now,
  random: () => 0,
  after(ms, run) {
    const timer = { at: now + ms, run }
    timers.push(timer)
    // Cancels by identity, so another timer due at the same moment stays.
    return () => {
      timers = timers.filter((other) => other !== timer)
    }
  },
  on: () => () => undefined,
  joinWindows: () => () => undefined,
  hasNetwork: () => network,
  locks: undefined,
}

/**
 * Moves the clock on by `ms`, stopping at each timer due on the way, including those that other
 * timers set meanwhile. One due exactly at the end still runs. `pass(0)` lets pending work settle
 * and fires what is due now.
 */
async function pass(ms: number) {
  const end = now + ms
  for (;;) {
    // The database in memory answers in a few turns.
    for (let turn = 0; turn < 60; turn++) await new Promise((resolve) => setImmediate(resolve))
    const [next] = timers.toSorted((a, b) => a.at - b.at)
    if (!next || next.at > end) break
    // Taken out before it runs, so it fires once and whatever it schedules is kept.
    timers = timers.filter((other) => other !== next)
    now = next.at
    next.run()
  }
  now = end
}

const audits: string[] = []
/**
 * By default every posting succeeds, no catalogue copy can be had, and the probe answers with the
 * current `network` flag.
 */
const deps: SyncEngineDeps = {
  tenantId: 'store-1',
  host,
  poster: async () => ({ invoiceNumber: 'INV-1', warnings: [] }),
  fetchSnapshot: () => Promise.reject(new Error('none')),
  recordAudit: async ({ entityId }) => audits.push(entityId),
  probe: async () => network,
}

async function runningEngine(more: Partial<SyncEngineDeps> = {}): Promise<SyncEngine> {
  const engine = new SyncEngine({ ...deps, ...more })
  await engine.start()
  await pass(0)
  return engine
}

// Emptying the timers also keeps an engine from an earlier test from waking up in this one.
beforeEach(async () => {
  now = Date.parse('2026-03-01T08:00:00Z')
  network = true
  timers = []
  audits.length = 0
  useSyncStatus.setState(useSyncStatus.getInitialState())
  const db = await openOfflineDb()
  await Promise.all(db.tables.map((table) => table.clear()))
})

describe('the status after a flush', () => {
  it('stays offline when the connection was lost meanwhile', async () => {
    const engine: SyncEngine = await runningEngine({
      poster: async () => {
        // The loss is reported while the flush is still under way, so the end of the flush must
        // not set the status back to online.
        engine.reportNetworkFailure()
        throw new ApiError('gone', null, 'network')
      },
    })
    await engine.queue.enqueue({ id: 'a' }, [], 'store-1')
    await engine.flush()
    expect(engine.state).toMatchObject({ status: 'offline', lastError: 'gone', counts: { pending: 1 } })
  })

  it('does not stay at "posting" when the local database fails', async () => {
    const engine = await runningEngine()
    await engine.queue.enqueue({ id: 'a' }, [], 'store-1')
    vi.spyOn(engine.queue, 'flush').mockRejectedValue(new Error('disk'))
    await expect(engine.flush()).rejects.toThrow('disk')
    expect(engine.state.status).toBe('online')
  })
})

it('looks for the server after 2, 4, 8, 16 and then every 30 seconds, from the start again after each loss', async () => {
  const probes: number[] = []
  const engine = await runningEngine({
    probe: async () => {
      probes.push((now - lost) / 1000)
      return network
    },
  })
  let lost = now
  network = false
  engine.reportNetworkFailure()
  expect(engine.state.nextProbeAt).toBe(now + 2_000)
  await pass(91_000)
  // The waits of 2, 4, 8, 16, 30 and 30 seconds add up to these times. The next probe, due at 120,
  // finds the network back.
  expect(probes).toEqual([2, 6, 14, 30, 60, 90])
  network = true
  await pass(60_000)
  expect(engine.state).toMatchObject({ status: 'online', nextProbeAt: null })
  lost = now
  engine.reportNetworkFailure()
  await pass(2_000)
  expect(probes.at(-1)).toBe(2)
})

it('is back soon when the network returns while a probe is failing', async () => {
  const events = new Map<string, () => void>()
  const on: Host['on'] = (event, run) => {
    events.set(event, run)
    return () => undefined
  }
  const engine = await runningEngine({ host: { ...host, on } })
  network = false
  engine.reportNetworkFailure()
  await pass(91_000)
  const failing = engine.checkNow()
  // Gives the probe a turn to read the flag as false before the network returns. The event then
  // arrives during a check that is bound to fail, and must still lead to a new attempt within two
  // seconds.
  await Promise.resolve()
  network = true
  events.get('online')?.()
  expect(await failing).toBe(false)
  await pass(2_000)
  expect(engine.state.status).toBe('online')
})

it('looks ever more seldom while the server answers the probe and fails at all else', async () => {
  const lost = now
  const returns: number[] = []
  const engine: SyncEngine = await runningEngine({
    probe: async () => {
      returns.push((now - lost) / 1000)
      // Each success is undone 100 ms later, and the wait must go on growing all the same. The
      // small delays add up: the sixth probe comes at 90.5 seconds, which rounds to 91.
      host.after(100, () => engine.reportNetworkFailure())
      return true
    },
  })
  engine.reportNetworkFailure()
  await pass(100_000)
  expect(returns.map(Math.round)).toEqual([2, 6, 14, 30, 60, 91])
})

it('does not take a catalogue copy that fails for a lost connection', async () => {
  const engine = await runningEngine({
    fetchSnapshot: () => Promise.reject(new ApiError('too slow', null, 'network')),
  })
  await engine.refreshSnapshot()
  expect(engine.state).toMatchObject({ status: 'online', lastError: 'تعذّر تحديث البيانات المحلية: too slow' })
  // The copy fails with the same error as before; only the probe now fails too, and that is what
  // makes the engine offline.
  network = false
  await engine.refreshSnapshot()
  expect(engine.isOffline).toBe(true)
})

it('tells the activity log of a discarded sale once the server can be reached', async () => {
  const engine = await runningEngine()
  // Only the engine believes it is offline; the network flag stays true, so the later check
  // succeeds and the audits held back go out in order.
  engine.setOffline()
  for (const id of ['a', 'b']) await engine.queue.enqueue({ id, total: 5 }, [{}], 'store-1')
  for (const id of ['a', 'b']) await engine.discard(id, ' تجربة ')
  expect(audits).toEqual([])
  await engine.checkNow()
  await pass(0)
  expect(audits).toEqual(['a', 'b'])
  expect((await (await openOfflineDb()).kv.get('store-1:pending_audits'))?.value).toBeNull()
})

it('runs one engine a page; the one of another store ends and touches nothing more', async () => {
  const [first, again] = await Promise.all([startSyncEngine(deps), startSyncEngine(deps)])
  expect(again).toBe(first)
  const other = await startSyncEngine({ ...deps, tenantId: 'store-2' })
  expect(getSyncEngine()).toBe(other)
  // The replaced engine still has its methods, but calling one must not change the status that the
  // new engine now owns.
  first?.setOffline()
  expect(useSyncStatus.getState().status).toBe('online')
})
