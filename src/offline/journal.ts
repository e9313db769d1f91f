import type { SignedDocument } from '#src/auth/posting-key.ts'
import { type KvEntry, openDurableDb, openOfflineDb } from './database.ts'
import { withinTime } from './failures.ts'
import { browserHost } from './host.ts'

/**
 * Something that moves money, as it was handed over. It is written before its request leaves, and stays until somebody has
 * read what became of it: whoever opens the device after a cut finds it here.
 */
export type UnreadPosting<Kind extends string = string, Work = unknown> = {
  /** The document's own identifier, under which the server keeps it. */
  id: string
  tenantId: string
  kind: Kind
  userId: string | null
  work: Work
  /** The document as its maker signed it at the press, for whoever comes next. */
  signed?: SignedDocument | null
  /** Why the server did not take it, found out after the page that sent it was gone. */
  refusal?: string
}

/** What became of an entry, in words for whoever stands there. */
export type Finding = { state: 'done' | 'refused' | 'unknown'; message: string }

/** What is left of an entry once it has been read: a cart that comes back must not be sold again. */
type ReadEntry = { readAt: number }

const prefixOf = (tenantId: string) => `${tenantId}:journal:`
const keyOf = ({ tenantId, id }: Pick<UnreadPosting, 'tenantId' | 'id'>) => prefixOf(tenantId) + id

/** Longer than any disk takes. A device that cannot write still works online. */
export const diskLimitMs = 2_000

/** No browser brings back a window that is older, or writes so late. */
const rememberedMs = 7 * 24 * 3_600_000

const readingMs = 2_000

const isUnread = (entry: KvEntry): entry is { key: string; value: UnreadPosting } =>
  !('readAt' in (entry.value as UnreadPosting | ReadEntry))

/** For whoever writes it together with something else. */
export const journalRecord = (entry: UnreadPosting): KvEntry => ({ key: keyOf(entry), value: entry })

export const journal = {
  /** Resolves when it is on the disk, or when the device has had its time for it. */
  async write(entry: UnreadPosting): Promise<void> {
    const writing = openDurableDb().then((db) => db.kv.put(journalRecord(entry)))
    const done = writing.catch(() => undefined).then(() => void onTheirWay.delete(entry.id))
    onTheirWay.set(entry.id, done)
    await withinTime(browserHost, writing, diskLimitMs).catch((failure) =>
      console.warn('A posting is sent without a copy on this device', failure),
    )
  },

  /** Its outcome has stood on the screen. */
  async read(entry: Pick<UnreadPosting, 'tenantId' | 'id'>): Promise<void> {
    leaveScreen(entry.id)
    await onTheirWay.get(entry.id)
    const db = await openOfflineDb()
    await db.kv.put({ key: keyOf(entry), value: { readAt: browserHost.now() } satisfies ReadEntry })
  },

  /** Its outcome stands there now, and somebody needs a moment to read it. */
  readSoon(entry: Pick<UnreadPosting, 'tenantId' | 'id'>): void {
    browserHost.after(readingMs, () => {
      this.read(entry).catch((failure) => console.warn('An outcome will be told once more', failure))
    })
  },

  /** It was refused in front of whoever made it, and has left no trace. */
  async drop(entry: Pick<UnreadPosting, 'tenantId' | 'id'>): Promise<void> {
    leaveScreen(entry.id)
    await onTheirWay.get(entry.id)
    const db = await openOfflineDb()
    await db.kv.delete(keyOf(entry))
  },

  /** Null when its outcome has been read, or when there never was one. */
  async find(entry: Pick<UnreadPosting, 'tenantId' | 'id'>): Promise<UnreadPosting | null> {
    const db = await openOfflineDb()
    const kept = await db.kv.get(keyOf(entry))
    return kept && isUnread(kept) ? kept.value : null
  },

  /** Whether it was ever handed over and not refused. */
  async knows(entry: Pick<UnreadPosting, 'tenantId' | 'id'>): Promise<boolean> {
    const db = await openOfflineDb()
    const kept = await db.kv.get(keyOf(entry))
    return kept !== undefined && !(isUnread(kept) && kept.value.refusal !== undefined)
  },

  /** What nobody has read yet and no living window is showing, in the order in which it was written. */
  async cutOff(tenantId: string): Promise<UnreadPosting[]> {
    const db = await openOfflineDb()
    const entries = await db.kv.where('key').startsWith(prefixOf(tenantId)).toArray()
    const old = entries.filter(({ value }) => (value as ReadEntry).readAt < browserHost.now() - rememberedMs)
    if (old.length > 0) await db.kv.bulkDelete(old.map(({ key }) => key))
    const unread = entries.filter(isUnread).map(({ value }) => value)
    const isCut = await Promise.all(unread.map(({ id }) => isFree(shownLock(id))))
    return unread.filter((_, index) => isCut[index])
  },
}

/** Entries that a slow disk has not written yet. */
const onTheirWay = new Map<string, Promise<void>>()

const shownLock = (id: string) => `vantu_shown:${id}`
const sentLock = (id: string) => `vantu_sale:${id}`

/** Postings whose outcome this window is going to show; each ends that. */
const onScreen = new Map<string, () => void>()

/** Until its outcome has been read, or the page is gone, no other window tells of it. */
export function keepOnScreen(id: string): void {
  if (onScreen.has(id)) return
  const shown = new Promise<void>((resolve) => {
    onScreen.set(id, () => {
      onScreen.delete(id)
      resolve()
    })
  })
  void browserHost.locks?.request(shownLock(id), { ifAvailable: true }, (lock) => (lock ? shown : undefined))
}

/** This window has nothing more to say of it, and what became of it is not known. */
export const leaveScreen = (id: string): void => onScreen.get(id)?.()

const isFree = async (name: string): Promise<boolean> =>
  (await browserHost.locks?.request(name, { ifAvailable: true }, (lock) => lock !== null)) ?? true

/** The same posting pressed twice, or taken back in two windows, is sent one time after the other. */
export const whileSending = <T>(id: string, run: () => Promise<T>): Promise<T> =>
  browserHost.locks?.request(sentLock(id), run) ?? run()

/** Null while a living page is sending it. Pages without locks may both send it: the server takes it once. */
export const unlessSending = <T>(id: string, run: () => Promise<T>): Promise<T | null> =>
  browserHost.locks?.request(sentLock(id), { ifAvailable: true }, (lock) => (lock ? run() : null)) ?? run()
