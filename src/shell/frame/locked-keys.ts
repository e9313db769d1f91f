import { useLockStore } from '#src/auth/lock-store.ts'
import { useAppStore } from '#src/core/app-store.ts'

/** The till's shortcuts and barcode reader must not hear what is typed on a locked screen. */
export const isScreenLocked = (): boolean =>
  useLockStore.getState().locked && useAppStore.getState().session !== null

function keepFromPage(event: Event): void {
  if (!isScreenLocked()) return
  // Typing, Tab and Enter go on working in the lock screen: they need no listener.
  event.stopImmediatePropagation()
  // A dialog of the browser would close.
  if ((event as KeyboardEvent).key === 'Escape') event.preventDefault()
}

// Registered as this module loads, and so before the listeners of any page.
for (const name of ['keydown', 'keypress', 'keyup']) window.addEventListener(name, keepFromPage, true)
