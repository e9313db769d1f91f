/*
 * Drives the reload after failed modules with a stubbed window, storage and navigator, and with
 * fake timers. `fail` sends the event that Vite sends, while `cartLines` and `dialogs` decide
 * whether somebody is at work on the page.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { keepPageWhile, reloadAfterFailedModules } from './module-reload.ts'

const page = { reload: vi.fn(), pathname: '/pos' }
let cartLines = 0
let dialogs: object | null = null
// Registered once for the whole run, since the module keeps its list of uses between tests;
// `afterEach` empties the cart instead.
keepPageWhile(() => cartLines > 0)

beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  vi.stubGlobal('navigator', { onLine: true, serviceWorker: { controller: {} } })
  vi.stubGlobal('document', { querySelector: () => dialogs })
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: page }))
  // Comes after the stubs, because the listener is added to the window of this test.
  reloadAfterFailedModules()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  page.reload.mockClear()
  cartLines = 0
  dialogs = null
})

/** True when the failure is dealt with and reaches nobody. */
const fail = () => !window.dispatchEvent(new Event('vite:preloadError', { cancelable: true }))

it('loads the page anew once for each path', () => {
  // The first failure notes `/pos` and reloads; the second finds that note and is left to others.
  expect([fail(), fail()]).toEqual([true, false])
  expect(page.reload).toHaveBeenCalledTimes(1)
})

it('leaves the page alone without a network, and where it could not remember the reload', () => {
  vi.stubGlobal('navigator', { onLine: false })
  expect(fail()).toBe(false)
  vi.stubGlobal('navigator', { onLine: true })
  vi.stubGlobal('sessionStorage', undefined)
  expect(fail()).toBe(false)
  expect(page.reload).not.toHaveBeenCalled()
})

it('waits for the end of the sale while the cart has lines', () => {
  cartLines = 2
  expect(fail()).toBe(false)
  vi.advanceTimersByTime(60_000)
  cartLines = 0
  dialogs = {}
  vi.advanceTimersByTime(60_000)
  expect(page.reload).not.toHaveBeenCalled()
  dialogs = null
  // Checks come every 5 seconds and three quiet ones in a row are needed, so the reload falls 15
  // seconds in.
  vi.advanceTimersByTime(20_000)
  expect(page.reload).toHaveBeenCalledTimes(1)
})

it('makes sure of the server first where no copy of the page is on the device', async () => {
  let reached = false
  vi.stubGlobal('navigator', { onLine: true })
  vi.stubGlobal('fetch', async () => Response.json(reached ? { anonKey: 'key' } : {}))
  fail()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(page.reload).not.toHaveBeenCalled()
  reached = true
  // The first wait ended without a reload and so left no note, which lets the same path try again.
  fail()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(page.reload).toHaveBeenCalledTimes(1)
})
