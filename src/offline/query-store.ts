import { changeKv, openOfflineDb } from './database.ts'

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
  getMany: async (keys) => (await (await openOfflineDb()).kv.bulkGet(keys)).map((entry) => entry?.value),
  put: async (key, value) => (await openOfflineDb()).kv.put({ key, value }),
  change: changeKv,
  remove: async (keys) => (await openOfflineDb()).kv.bulkDelete(keys),
  keysBelow: async (prefix) => (await openOfflineDb()).kv.where('key').startsWith(prefix).primaryKeys(),
}
