import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { clearWindowSession, readStoredSession, type Session } from '#src/core/session.ts'

/** Windows hear of each other's changes to this key. */
export const devicePersonKey = 'vantu_pos_person'

/** Who signed in last on this device, in whichever window: empty after a sign-out, null where nobody ever has. */
export const readDevicePerson = (): string | null => readStoredText(devicePersonKey)

export const isStillHere = (userId: string): boolean => [null, userId].includes(readDevicePerson())

export function writeDevicePerson(userId: string): void {
  // A name that is out of date would sign everybody out.
  if (!writeStoredText(devicePersonKey, userId)) writeStoredText(devicePersonKey, null)
}

/**
 * The session that lies on the device, while its person is the one who is here. A window may hold one of somebody who
 * has left since. The copy that all windows share is never removed here: another one may just be writing it.
 */
export function readSavedSession(): Session | null {
  const ofWhoeverIsHere = () => {
    const saved = readStoredSession()
    return saved && isStillHere(saved.user.id) ? saved : null
  }
  const saved = ofWhoeverIsHere()
  if (saved) return saved
  clearWindowSession()
  return ofWhoeverIsHere()
}
