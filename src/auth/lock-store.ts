import { create } from 'zustand'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { readStoredSession, savedSessionArea } from '#src/core/session.ts'

/**
 * The idle timer ran out, somebody locked the screen, or the service wants the password again: the session has ended, or
 * this device alone had recognised the person.
 */
export type LockReason = 'idle' | 'manual' | 'renewal'

type LockState = {
  locked: boolean
  reason: LockReason | null
  /** The server answers, and has not confirmed the person at the till. */
  renewalDue: boolean
  lock(reason?: LockReason): void
  unlock(): void
}

/** Minutes without activity; 0 never locks. */
export const autoLockChoices: readonly { minutes: number; label: string }[] = [
  { minutes: 0, label: 'معطّل' },
  { minutes: 1, label: 'بعد دقيقة' },
  { minutes: 2, label: 'بعد دقيقتَين' },
  { minutes: 5, label: 'بعد 5 دقائق' },
  { minutes: 10, label: 'بعد 10 دقائق' },
  { minutes: 15, label: 'بعد 15 دقيقة' },
  { minutes: 30, label: 'بعد 30 دقيقة' },
]

/** What counts as activity, on the window. */
export const idleActivityEvents = ['pointerdown', 'keydown', 'touchstart', 'wheel', 'mousemove'] as const

/**
 * Whether the lock screen covers the till. The lock lies beside the saved session and for its user, so that neither
 * a reload nor a new tab opens the till; it goes with an unlock or a sign-out.
 */
export const useLockStore = create<LockState>()((set) => ({
  locked: false,
  reason: null,
  renewalDue: false,
  lock: (reason = 'idle') => {
    keepLock(reason)
    set({ locked: true, reason })
  },
  unlock: () => {
    keepLock(null)
    set({ locked: false, reason: null })
  },
}))

let signedInUser: string | null = null

/** The session manager calls this before anybody else learns of a new user, so that a locked till never shows. */
export function adoptLockOf(userId: string | null): void {
  signedInUser = userId
  const reason = readLock()
  useLockStore.setState({ locked: reason !== null, reason })
}

const lockKey = (userId: string) => `vantu_pos_lock:${userId}`

function readLock(): LockReason | null {
  if (signedInUser === null) return null
  const key = lockKey(signedInUser)
  const kept = readStoredText(key, 'session') ?? readStoredText(key)
  return kept === null || kept === 'manual' || kept === 'renewal' ? kept : 'idle'
}

function keepLock(reason: LockReason | null): void {
  if (signedInUser === null) return
  const key = lockKey(signedInUser)
  if (reason) {
    writeStoredText(key, reason, savedSessionArea())
    return
  }
  writeStoredText(key, null, 'session')
  writeStoredText(key, null)
}

/**
 * Another window has changed the lock. One that is locked by hand locks this one too; each window has its own idle
 * timer, and one that lies forgotten must not lock the one in use.
 */
function followOtherWindow({ key }: StorageEvent): void {
  if (signedInUser === null || key !== lockKey(signedInUser)) return
  const reason = readLock()
  if (reason === 'manual') useLockStore.setState({ locked: true, reason })
  // A sign-out takes the lock away as well, and then nobody has proved who they are.
  const stillSignedIn = readStoredSession()?.user.id === signedInUser
  if (reason === null && stillSignedIn) useLockStore.setState({ locked: false, reason: null })
}

globalThis.window?.addEventListener?.('storage', followOtherWindow)
