import { changeKv, type KvEntry, type OfflineDb, openOfflineDb } from './database.ts'

/** Where the copy of the query cache lies: records under keys of their own. */
export type QueryStore = {
  get(key: string): Promise<unknown>
  getMany(keys: string[]): Promise<unknown[]>
  put(key: string, value: unknown): Promise<unknown>
  /** Reads and writes in one step that no other window can come between. */
  change(key: string, change: (value: unknown) => unknown): Promise<unknown>
  remove(keys: string[]): Promise<void>
  keysBelow(prefix: string): Promise<string[]>
}

export const deviceQueryStore: QueryStore = {
  get: async (key) => (await (await openOfflineDb()).kv.get(key))?.value,
  getMany: async (keys) => valuesOf(await (await openOfflineDb()).kv.bulkGet(keys)),
  put: async (key, value) => (await openOfflineDb()).kv.put({ key, value }),
  change: changeKv,
  remove: async (keys) => (await openOfflineDb()).kv.bulkDelete(keys),
  keysBelow: async (prefix) => (await openOfflineDb()).kv.where('key').startsWith(prefix).primaryKeys(),
}

const valuesOf = (entries: (KvEntry | undefined)[]) => entries.map((entry) => entry?.value)

type Kv = OfflineDb['kv']

/** Below it lie the lists that one person alone has read. */
export const ownLists = 'own_lists:'

const readerKey = 'own_lists_of'

/**
 * Part of the transaction that notes who is at the device: it has the lists of that person from then on, and nobody
 * else's. An empty name stands for nobody.
 */
export async function leaveListsTo(kv: Kv, userId: string): Promise<void> {
  if ((await kv.get(readerKey))?.value === userId) return
  await kv.where('key').startsWith(ownLists).delete()
  await kv.put({ key: readerKey, value: userId })
}

const isSomebodyElses = new Error('The device has been left to somebody else')

/** What one person has read. Once the device has been left to somebody else nothing more is written or found. */
export function queryStoreOf(userId: string): QueryStore {
  const whileTheirs = async <T>(mode: 'r' | 'rw', work: (kv: Kv) => Promise<T>): Promise<T | undefined> => {
    const db = await openOfflineDb()
    // Both at once, since a page that is being closed has no time for two steps; a refusal takes back what was written.
    const working = db.transaction(mode, db.kv, async () => {
      const [reader, result] = await Promise.all([db.kv.get(readerKey), work(db.kv)])
      if (reader?.value !== userId) throw isSomebodyElses
      return result
    })
    return working.catch((failure) => {
      if (failure === isSomebodyElses) return undefined
      throw failure
    })
  }
  return {
    ...deviceQueryStore,
    get: (key) => whileTheirs('r', async (kv) => (await kv.get(key))?.value),
    getMany: async (keys) => (await whileTheirs('r', async (kv) => valuesOf(await kv.bulkGet(keys)))) ?? [],
    put: (key, value) => whileTheirs('rw', (kv) => kv.put({ key, value })),
    change: (key, change) =>
      whileTheirs('rw', async (kv) => kv.put({ key, value: change((await kv.get(key))?.value) })),
  }
}
