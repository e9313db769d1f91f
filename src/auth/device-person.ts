import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import {
  clearStoredSession,
  clearWindowSession,
  isRememberMeOn,
  readStoredSession,
  type Session,
  savedSessionArea,
} from '#src/core/session.ts'
import { isOfflineDbAvailable, isOfflineDbMade, openDurableDb, openOfflineDb } from '#src/offline/database.ts'
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { leaveListsTo } from '#src/offline/query-store.ts'
import { sortFormerCopies } from '#src/offline/till-lists.ts'
import { rememberSignOut, sessionIdOf } from './late-sign-outs.ts'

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
/** The last session that ended here, in case the list of those that the service has to hear of is lost. */
const endedSessionName = 'ended_session'

/** Milliseconds. A device whose disk does not answer must still let people in. */
const diskPatience = 1_500

/**
 * The browser's storage reaches the disk up to half a minute late. This is there before the till is the new person's, so
 * that a killed browser never comes back as the last one, and what the last one has read goes in the same step.
 */
export async function keepPerson(userId: string, ended: string | null = null): Promise<void> {
  if (!isOfflineDbAvailable()) return
  const writing = lookedBack.then(openDurableDb).then((db) =>
    db.transaction('rw', db.kv, async () => {
      await db.kv.put({ key: keptPersonName, value: userId })
      if (ended) await db.kv.put({ key: endedSessionName, value: ended })
      // A session that ends with its window takes its lists along.
      await leaveListsTo(db.kv, isRememberMeOn() ? userId : '')
    }),
  )
  await withinTime(browserHost, writing, diskPatience).catch((failure) =>
    console.warn('Who is at the till was not written down', failure),
  )
}

/** Whatever a sign-in writes comes after it. */
let lookedBack: Promise<string | null> = Promise.resolve(null)

/**
 * Before the page looks for a session: one that is not of whoever was here last asks for the password. The service may
 * still take it for open, and ends it. `onForgotten` is for a page that has opened with it, since the disk took too long.
 */
export async function forgetFormerPerson(onForgotten: () => void): Promise<void> {
  if (!(await isOfflineDbMade())) return
  lookedBack = lookBack().catch(() => null)
  const saved = readStoredSession()
  // The login screen need not wait.
  if (!saved) return
  const forgetting = lookedBack.then((former) => {
    const present = readStoredSession()
    if (!former || present?.user.id !== former || present.refreshToken !== saved.refreshToken) return
    rememberSignOut(sessionIdOf(saved))
    writeDevicePerson('')
    clearStoredSession()
    onForgotten()
  })
  await withinTime(browserHost, forgetting, diskPatience).catch(() => undefined)
}

/** Leaves the device its saved person's lists alone; answers whose session is saved here though they have gone. */
async function lookBack(): Promise<string | null> {
  const db = await openOfflineDb()
  const former = await db.transaction('rw', db.kv, async () => {
    const here = await db.kv.get(keptPersonName)
    const saved = readStoredSession()?.user.id ?? ''
    const hasGone = saved !== '' && here !== undefined && here.value !== saved
    await leaveListsTo(db.kv, hasGone || savedSessionArea() === 'session' ? '' : saved)
    const ended = (await db.kv.get(endedSessionName))?.value
    if (typeof ended === 'string') rememberSignOut(ended)
    await db.kv.delete(endedSessionName)
    return hasGone ? saved : null
  })
  await sortFormerCopies(db)
  return former
}
