import { devicePersonKey } from '#src/auth/device-person.ts'
import type { Runtime } from '#src/core/runtime.tsx'
import { savedSessionKey } from '#src/core/session.ts'

/** A sign-out or a new person in one window holds for all of them. */
export function followOtherWindows({ auth }: Runtime, enterStore: () => Promise<void>): void {
  const follow = () => {
    if (auth.followDevice()) void enterStore()
  }
  window.addEventListener('storage', ({ key }) => {
    // Null: everything was removed at once.
    if (key === null || key === devicePersonKey || key === savedSessionKey) follow()
  })
  // A window that the browser has put to sleep may have missed it.
  for (const name of ['focus', 'pageshow']) window.addEventListener(name, follow)
}
