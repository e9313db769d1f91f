import { useEffect } from 'react'
import { idleActivityEvents, useLockStore } from '#src/auth/lock-store.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'

/** Locks a till that nobody touches, and one whose cashier presses Ctrl+Shift+L. */
export function useIdleAutoLock(): void {
  const signedIn = useAppStore((state) => state.session !== null)
  const minutes = useDevicePrefs((prefs) => prefs.autoLockMinutes)
  const locked = useLockStore((state) => state.locked)
  const armed = signedIn && minutes > 0 && !locked

  useEffect(() => {
    if (!armed) return
    const period = minutes * 60_000
    const { lock } = useLockStore.getState()
    let lastActivity = Date.now()
    let timer = setTimeout(check, period)

    function check() {
      const left = lastActivity + period - Date.now()
      if (left > 0) timer = setTimeout(check, left)
      else lock('idle')
    }
    // Timers stand still while a computer sleeps: whoever wakes it must not find the till open.
    const onActivity = () => {
      const now = Date.now()
      if (now - lastActivity >= period) lock('idle')
      else lastActivity = now
    }
    const onKey = (event: KeyboardEvent) => {
      // An Arabic keyboard gives another letter for the same key.
      const isL = event.code === 'KeyL' || event.key.toLowerCase() === 'l'
      if (!event.ctrlKey || !event.shiftKey || !isL) return
      event.preventDefault()
      lock('manual')
    }
    for (const name of idleActivityEvents) window.addEventListener(name, onActivity, { passive: true })
    window.addEventListener('keydown', onKey)
    return () => {
      clearTimeout(timer)
      for (const name of idleActivityEvents) window.removeEventListener(name, onActivity)
      window.removeEventListener('keydown', onKey)
    }
  }, [armed, minutes])
}
