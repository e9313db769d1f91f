import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { clearStoredSession, clearWindowSession, readStoredSession, type Session } from '#src/core/session.ts'
import { isOfflineDbAvailable, openDurableDb, openOfflineDb } from '#src/offline/database.ts'
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'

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

const keptPersonName = 'device_person'

/** Milliseconds. A device whose disk does not answer must still let people in. */
const diskPatience = 1_500

/**
 * The browser's storage reaches the disk up to half a minute late. This is there before the till is the new person's, so
 * that a killed browser never comes back as the last one.
 */
export async function keepPerson(userId: string): Promise<void> {
  if (!isOfflineDbAvailable()) return
  const writing = openDurableDb().then((db) => db.kv.put({ key: keptPersonName, value: userId }))
  await withinTime(browserHost, writing, diskPatience).catch((failure) =>
    console.warn('Who is at the till was not written down', failure),
  )
}

/** Before the page looks for a session: one that is not of whoever was here last asks for the password. */
export async function forgetFormerPerson(): Promise<void> {
  const saved = readStoredSession()
  if (!saved || !isOfflineDbAvailable()) return
  const reading = openOfflineDb().then((db) => db.kv.get(keptPersonName))
  const kept = await withinTime(browserHost, reading, diskPatience).catch(() => undefined)
  if (!kept || kept.value === saved.user.id) return
  writeDevicePerson('')
  clearStoredSession()
}
