/*
 * Plays several browser windows in one process. Each openWindow call loads a new copy of the lock
 * store with its own user and state, while the copies share the two stubbed storages. No storage
 * event fires by itself, so a window learns of another's change only when hear is called on it.
 * The session must be saved before that, because an unlock is followed only while the same user is
 * still signed in.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { clearStoredSession, parseTokenResponse, saveSession, setRememberMe } from '#src/core/session.ts'
import { MemoryStorage } from '#tests/memory-storage.ts'
import { tokenAnswer } from '#tests/sign-in-stand-in.ts'

type Listener = (event: { key: string }) => void

/**
 * Must match the key that the lock store builds from the user's id, or the events sent here are
 * ignored.
 */
const key = 'vantu_pos_lock:sara'

/** A window of the same browser, with the user signed in. Windows hear of each other's changes, never of their own. */
async function openWindow() {
  let hear: Listener = () => undefined
  // Has to stand before the import, since the store adds its storage listener while the module
  // loads.
  vi.stubGlobal('window', { addEventListener: (_type: string, listener: Listener) => (hear = listener) })
  // Without this the import would return the cached module, and two windows would share one state.
  vi.resetModules()
  const { adoptLockOf, useLockStore } = await import('./lock-store.ts')
  adoptLockOf('sara')
  // The event carries just the key; the handler reads the reason from storage again.
  return { get: useLockStore.getState, hear: () => hear({ key }) }
}

beforeEach(() => {
  vi.stubGlobal('localStorage', new MemoryStorage())
  vi.stubGlobal('sessionStorage', new MemoryStorage())
  saveSession(parseTokenResponse(tokenAnswer({ id: 'sara' })))
})

it('locks and opens every window of the till', async () => {
  const [one, two] = [await openWindow(), await openWindow()]
  one.get().lock('manual')
  two.hear()
  expect(two.get()).toMatchObject({ locked: true, reason: 'manual' })
  expect((await openWindow()).get().locked).toBe(true)

  two.get().unlock()
  one.hear()
  expect(one.get()).toMatchObject({ locked: false, reason: null })
  expect((await openWindow()).get().locked).toBe(false)
})

it('does not lock the window in use when another one has been idle', async () => {
  const [forgotten, used] = [await openWindow(), await openWindow()]
  // With no argument the reason is idle, which a running window does not follow. A window opened
  // afterwards does adopt it from storage.
  forgotten.get().lock()
  used.hear()
  expect(used.get().locked).toBe(false)
  expect((await openWindow()).get()).toMatchObject({ locked: true, reason: 'idle' })
})

it('opens no window when the user signs out in another one', async () => {
  const [one, two] = [await openWindow(), await openWindow()]
  one.get().lock('manual')
  two.hear()
  // The session goes first, so the missing lock that follows does not count as an unlock, and the
  // second window stays locked.
  clearStoredSession()
  one.get().unlock()
  two.hear()
  expect(two.get().locked).toBe(true)
})

it('lies where the session lies, and outlives its move', async () => {
  setRememberMe(false)
  saveSession(parseTokenResponse(tokenAnswer({ id: 'sara' })))
  const one = await openWindow()
  one.get().lock()
  expect([sessionStorage.getItem(key), localStorage.getItem(key)]).toEqual(['idle', null])

  // The lock stays behind in sessionStorage when the session moves. A new window still finds it,
  // because both areas are read, and an unlock clears both.
  setRememberMe(true)
  saveSession(parseTokenResponse(tokenAnswer({ id: 'sara' })))
  expect((await openWindow()).get().locked).toBe(true)
  one.get().unlock()
  expect([sessionStorage.getItem(key), localStorage.getItem(key)]).toEqual([null, null])
})
