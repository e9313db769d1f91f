import { useAppStore } from '#src/core/app-store.ts'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { probeServer } from '#src/offline/probe.ts'

const reloadKey = 'vantu_pos_preload_reload'

const uses: (() => boolean)[] = []

/** Names something on the page that a reload would cost. */
export function keepPageWhile(inUse: () => boolean): void {
  uses.push(inUse)
}

export const isPageInUse = (): boolean => uses.some((inUse) => inUse())

/** The page's files are on the device: without them, a reload on a dead line leaves nothing on the screen. */
export const isReloadSafe = (): boolean => Boolean(navigator.serviceWorker?.controller)

let waiting: ReturnType<typeof setInterval> | undefined

/**
 * After an update an open page may miss files of its own build: loading it anew helps, once for each path. With a
 * cart on the page that waits until the cart is empty, and nobody is paying or printing any more; where only the
 * server has the files, it must be within reach.
 */
export function reloadAfterFailedModules(): void {
  window.addEventListener('vite:preloadError', (event) => {
    const { pathname } = window.location
    const isOnline = navigator.onLine && useAppStore.getState().online
    if (!isOnline || readStoredText(reloadKey, 'session') === pathname) return
    if (isPageInUse() || !isReloadSafe()) {
      clearInterval(waiting)
      waiting = reloadWhenQuiet(pathname)
    } else if (reloadOnce(pathname)) {
      event.preventDefault()
    }
  })
}

const isAtWork = () => isPageInUse() || document.querySelector('[role="dialog"]') !== null

/**
 * Loads the page anew where nobody is at work on it and the server can be reached: by itself once for each path, and as
 * often as a person asks for it.
 */
export async function reloadUnlessInUse(askedBy: 'line' | 'person'): Promise<void> {
  const { pathname } = window.location
  const mayReload = () => !isAtWork() && window.location.pathname === pathname
  if (askedBy === 'line' && readStoredText(reloadKey, 'session') === pathname) return
  if (mayReload() && (await probeServer()) && mayReload()) reloadOnce(pathname)
}

function reloadOnce(pathname: string): boolean {
  // Without the note the page would be loaded again and again.
  if (!writeStoredText(reloadKey, pathname, 'session')) return false
  window.location.reload()
  return true
}

function reloadWhenQuiet(pathname: string) {
  let quietChecks = 0
  const timer = setInterval(async () => {
    if (window.location.pathname !== pathname) {
      clearInterval(timer)
      return
    }
    quietChecks = isAtWork() ? 0 : quietChecks + 1
    if (quietChecks < 3) return
    clearInterval(timer)
    if (isReloadSafe() || (await probeServer())) reloadOnce(pathname)
  }, 5000)
  return timer
}
