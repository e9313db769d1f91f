import type { QueryKey } from '@tanstack/react-query'
import type { PersistedClient } from '@tanstack/react-query-persist-client'
import type { OfflineDb } from './database.ts'

/*
 * The lists that a till sells by, and how the copy of the query cache that holds them lies on the device. The page needs
 * this before anybody has signed in; `query-persistence.ts`, which reads and writes such copies, comes with the store.
 */

/** What changes by the hour is kept for a day, and for as long as the release is the same. */
export const hourly = 0

/**
 * What the server answers alike to every member of staff, and a till sells by: each list by its name and what was asked
 * for. The device keeps these for whoever comes next. All others belong to the person who has read them.
 *
 * Those with a mark say what can be sold, and how. A till without a line needs them however old they are, and after an
 * update too: only a release that changes what such a list looks like raises its mark, and the list is read anew.
 */
const tillLists = new Map([
  ['settings expense_categories', 1],
  ['branches activeOnly', 1],
  ['print_templates default-receipt', 1],
  ['price_lists', 1],
  ['price_lists active', 1],
  // They run for days: what is left of them without a line says `running-promotions.ts`.
  ['promotions active tenantId', hourly],
  ['product_batches productId available', hourly],
  ['serial_numbers productId search', hourly],
  ['pos-dish-modifier-links', 1],
  ['modifier_groups', 1],
  ['product_components parent', 1],
  ['dining_tables', 1],
  ['dining_tables sessions', 1],
  ['table_sessions active', hourly],
  ['pos-food-tables tables', 1],
  // With what is ordered on them.
  ['pos-food-tables', hourly],
  ['orders open', hourly],
  ['orders kitchen', hourly],
  ['doctors picker', 1],
])

function nameOf([name, asked]: QueryKey): string {
  const what = isMap(asked) ? Object.keys(asked) : typeof asked === 'string' ? [asked] : []
  return [name, ...what].join(' ')
}

export const isTillList = (queryKey: QueryKey): boolean => tillLists.has(nameOf(queryKey))

export const markOf = (queryKey: QueryKey): number => tillLists.get(nameOf(queryKey)) ?? hourly

export const isMap = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export type CacheState<Q> = { mutations: never[]; queries: Q[] }
export type DehydratedQuery = PersistedClient['clientState']['queries'][number]

/** A query as it stands in the stored list: its data lies beside it, in records of its own. */
export type StoredQuery = DehydratedQuery & { slices?: SliceRef; mark?: number }
export type SliceRef = { id: string; count: number }
export type StoredCopy = Omit<PersistedClient, 'clientState'> & { clientState: CacheState<StoredQuery> }

export const sliceKeys = (listKey: string, slices?: SliceRef | null): string[] =>
  slices ? Array.from({ length: slices.count }, (_, index) => `${listKey}:${slices.id}:${index}`) : []

export function asCopy(value: unknown): StoredCopy | null {
  const copy = value as StoredCopy | null | undefined
  if (!Array.isArray(copy?.clientState?.queries)) return null
  // Copies from before there were marks hold the lists as the first mark has them.
  const queries = copy.clientState.queries.map((query) => ({
    ...query,
    mark: query.mark ?? Math.min(1, markOf(query.queryKey)),
  }))
  return { ...copy, clientState: { mutations: [], queries } }
}

/**
 * Pages before this version kept everybody's lists in one place. The first start after them moves those with a mark to
 * where a till's lie now, so that it sells by them without a line too. All others go. Never fails: a full disk keeps none.
 */
export async function sortFormerCopies(db: OfflineDb): Promise<void> {
  const former = () => db.kv.where('key').startsWith('rq_cache:')
  await db
    .transaction('rw', db.kv, async () => {
      await moveTillLists(db.kv, await former().primaryKeys())
      await former().delete()
    })
    .catch(() => former().delete())
    .catch(ignoreLostCopy)
}

async function moveTillLists(kv: OfflineDb['kv'], keys: string[]): Promise<void> {
  const present = (key: string) => key.replace('rq_cache:', 'till_lists:')
  for (const listKey of keys.filter((key) => key.split(':').length === 2)) {
    const copy = asCopy((await kv.get(listKey))?.value)
    const queries = copy?.clientState.queries.filter(({ mark }) => mark) ?? []
    if (queries.length === 0 || (await kv.get(present(listKey)))) continue
    const slices = await kv.bulkGet(queries.flatMap((query) => sliceKeys(listKey, query.slices)))
    const value = { ...copy, clientState: { mutations: [], queries } }
    const kept = [{ key: listKey, value }, ...slices.filter((slice) => slice !== undefined)]
    await kv.bulkPut(kept.map((entry) => ({ ...entry, key: present(entry.key) })))
  }
}

/** The copy is a convenience: whatever happens to it, the page reads from the server. */
export const ignoreLostCopy = () => undefined
