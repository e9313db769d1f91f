/*
 * Checks the offline copy of the query cache from two sides. The first group calls the pure rules
 * directly: which queries may be kept, how a stored and a new set merge, and what is purged for a
 * role. The second runs whole persisters over an in-memory store, where opening another persister
 * on the same store stands for a reload or a second window. Time is faked throughout, so
 * throttling, ageing and idle waits move on when a test advances or sets the clock.
 */
import { QueryClient } from '@tanstack/react-query'
import { type PersistedClient, persistQueryClientRestore } from '@tanstack/react-query-persist-client'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  createQueryPersister,
  mergePersistedQueries,
  purgeRestrictedQueries,
  queryPersistOptions,
  shouldPersistQuery,
} from './query-persistence.ts'
import type { QueryStore } from './query-store.ts'
import { isTillList } from './till-lists.ts'

const now = Date.parse('2026-03-01T10:00:00Z')
beforeEach(() => {
  vi.useFakeTimers({ now })
})
afterEach(() => {
  vi.useRealTimers()
})

describe('what is kept', () => {
  // A search that is blank after trimming counts as none, while a term one level down, as under
  // `filters`, still rules the query out. Functions and tables are looked up in separate sets, so
  // `products` is refused as the name of an rpc.
  it.each([
    [['products', { category: 'a' }], true],
    [['products'], true],
    [['products', 'id-1'], true],
    [['products', { search: 'rice' }], false],
    [['products', { search: '  ' }], true],
    [['products', { filters: { q: 'rice' } }], false],
    [['secrets'], false],
    [['rpc', 'report_sales', { p_from: '2026-01-01' }], true],
    [['rpc', 'report_sales', { term: 'x' }], false],
    [['rpc', 'products'], false],
  ])('%j: %s', (queryKey, kept) => {
    const state = { status: 'success', data: [] } as never
    // The `gcTime` of 1 matters just by not being zero, since zero would refuse each of these keys
    // before its name was looked at.
    expect(shouldPersistQuery({ queryKey, state, gcTime: 1 })).toBe(kept)
  })

  // This is a narrower question than being persisted: plain `products` is kept on the device, yet
  // is no till list. The rest of the key counts too, as open orders qualify and their history does
  // not.
  it.each([
    [['doctors', 'picker'], true],
    [['doctors', { search: '', page: 0 }], false],
    [['orders', 'open'], true],
    [['orders', 'history'], false],
    [['serial_numbers', { productId: 'a', search: '' }], true],
    [['serial_numbers', { documents: ['a'] }], false],
    [['products'], false],
  ])('stays for whoever comes next, by the single list: %j %s', (queryKey, stays) => {
    expect(isTillList(queryKey)).toBe(stays)
  })

  it('is nothing that the page itself forgets at once', async () => {
    const client = new QueryClient()
    const queryKey = ['shifts', 'figures', 'id-1']
    // `shifts` is among the persisted tables, so the zero `gcTime` alone makes the answer false.
    // The faked clock stands still here, so the query is still in the cache to be asked about.
    await client.fetchQuery({ queryKey, queryFn: () => ({ expected_cash: 120 }), gcTime: 0 })
    expect(client.getQueryCache().getAll().map(shouldPersistQuery)).toEqual([false])
  })

  it('is the newer of each query, of the last day, 400 at most', () => {
    const query = (queryHash: string, hoursAgo: number) => ({
      queryHash,
      state: { dataUpdatedAt: now - hoursAgo * 3_600_000 },
    })
    // Of these 452 queries `old` is past the 24 hours and falls out. The newer `both` takes the
    // place of the stored one and `new` is added, which leaves 452 again, cut to the 400 newest.
    const stored = [
      query('old', 25),
      query('both', 2),
      ...Array.from({ length: 450 }, (_, i) => query(`${i}`, 3)),
    ]
    const { queries } = mergePersistedQueries(
      { queries: stored },
      { queries: [query('both', 1), query('new', 0)] },
      now,
    )
    expect(queries).toHaveLength(400)
    expect(queries.slice(0, 2)).toEqual([query('new', 0), query('both', 1)])
  })

  it('is of a till’s own lists all that it sells by, whatever else came since', () => {
    // The mark exempts this query from the one-day limit, and room is counted for each marked list
    // apart. So 400 of the 450 recipes stay, and the single options query, a month old, makes 401.
    const options = { queryHash: 'options', queryKey: ['pos-dish-modifier-links'], mark: 1 }
    const recipe = (index: number) => ({
      queryHash: `${index}`,
      queryKey: ['product_components', { parent: index }],
      mark: 1,
      state: { dataUpdatedAt: now },
    })
    const recipes = Array.from({ length: 450 }, (_, index) => recipe(index))
    const month = 30 * 24 * 3_600_000
    const stored = [{ ...options, state: { dataUpdatedAt: now - month } }, ...recipes]
    const { queries } = mergePersistedQueries({ queries: stored }, { queries: [] }, now)
    expect(queries).toHaveLength(401)
    expect(queries).toContainEqual(stored[0])
  })

  it('does not stay in the memory of a user who may not see it', () => {
    const client = new QueryClient()
    const keys = [['journal_entries'], ['rpc', 'trial_balance', {}], ['products'], ['staff']]
    for (const key of keys) client.setQueryData(key, [])
    // Each call purges the same client, so the expectations below build on one another and their
    // order matters. Staff goes when payroll is denied to the manager and is not there for the
    // later roles. The capital in `Accountant` shows that the role is compared without regard to
    // case.
    const left = (role: string, permissions = {}) => {
      purgeRestrictedQueries(client, { role, permissions })
      return client
        .getQueryCache()
        .getAll()
        .map((query) => query.queryKey)
    }
    expect(left('manager')).toHaveLength(4)
    expect(left('manager', { payroll: false })).toEqual(keys.slice(0, 3))
    expect(left('Accountant')).toHaveLength(3)
    expect(left('cashier')).toEqual([['products']])
  })

  // One of the permissions listed for a table is enough. `pos` alone therefore opens
  // `pos-patients` and `sales`, but neither `patients` nor `appointments`, which ask for
  // `customers` or `prescriptions`.
  it.each([
    [{ customers: true }, ['patients', 'appointments', 'pos-patients']],
    [{ pos: true }, ['pos-patients', 'sales']],
    [{ prescriptions: true }, ['patients', 'appointments', 'prescriptions', 'pos-patients']],
    [{}, []],
  ])('leaves people’s health to %j', (granted, kept) => {
    const client = new QueryClient()
    for (const table of ['patients', 'appointments', 'prescriptions', 'pos-patients', 'sales']) {
      client.setQueryData([table], [])
    }
    // Each permission that these tables ask for is denied by name, so that the result rests on
    // what `granted` turns back on and not on what the role may do by default.
    const nothing = { customers: false, pos: false, prescriptions: false, sales: false, reports: false }
    purgeRestrictedQueries(client, { role: 'cashier', permissions: { ...nothing, ...granted } })
    const left = client.getQueryCache().getAll()
    expect(left.map(({ queryKey }) => queryKey[0])).toEqual(kept)
  })
})

/** Copies what it is given, as the browser's database does. */
function memoryStore() {
  // Cloning on the way in and out matters: restored data is never the same object as what was
  // written, so a persister can't recognise it by identity by accident of sharing memory.
  const records = new Map<string, unknown>()
  const puts: string[] = []
  const put = async (key: string, value: unknown) => {
    records.set(key, structuredClone(value))
    puts.push(key)
  }
  const store: QueryStore = {
    put,
    get: async (key) => structuredClone(records.get(key)),
    getMany: async (keys) => keys.map((key) => structuredClone(records.get(key))),
    // Reading, changing and setting happen without an await between them, so two persisters on one
    // store can't lose each other's change. It goes through `put`, so the list also shows up in
    // `puts`.
    change: async (key, change) => put(key, change(structuredClone(records.get(key)))),
    remove: async (keys) => {
      for (const key of keys) records.delete(key)
    },
    keysBelow: async (prefix) => [...records.keys()].filter((key) => key.startsWith(prefix)),
  }
  return { store, records, puts }
}

/**
 * Each call starts with no knowledge of what is already stored, like a freshly loaded page. The
 * idle wait is a faked timer: a write goes on only when the clock is advanced, or when `flush`
 * hurries it.
 */
const openPage = (store: QueryStore) =>
  createQueryPersister('lists:noor', 1000, {
    now: () => Date.now(),
    idle: (wake) => setTimeout(wake, 0),
    store,
  })

/**
 * The values are passed on by reference and dated with the current faked time. Handing in the same
 * object again thus means unchanged data with a newer date, while an equal but new array counts as
 * changed.
 */
const holding = (data: Record<string, unknown>, buster = 'v1'): PersistedClient => ({
  timestamp: Date.now(),
  buster,
  clientState: {
    mutations: [],
    queries: Object.entries(data).map(([name, value]) => ({
      queryHash: name,
      queryKey: [name],
      dehydratedAt: Date.now(),
      state: { data: value, dataUpdatedAt: Date.now(), status: 'success' } as never,
    })),
  },
})

const dataOf = (client?: PersistedClient) =>
  Object.fromEntries(client?.clientState.queries.map((query) => [query.queryHash, query.state.data]) ?? [])

const products = (count: number) =>
  Array.from({ length: count }, (_, index) => ({ id: `p${index}`, price: index, attrs: { colour: 'red' } }))

describe('the copy on the device', () => {
  it('is written at most once a second, with the newest state', async () => {
    const { store, puts } = memoryStore()
    const page = openPage(store)
    // The first write is due at once but runs from a timer, so `b` replaces `a` before anything is
    // stored. `c` comes at 900 ms and has to wait until a second after that write, which 950 ms
    // has not reached.
    page.persistClient(holding({ products: ['a'] }))
    page.persistClient(holding({ products: ['b'] }))
    await vi.advanceTimersByTimeAsync(900)
    page.persistClient(holding({ products: ['c'] }))
    await vi.advanceTimersByTimeAsync(50)
    expect(puts.filter((key) => key === 'lists:noor')).toHaveLength(1)
    expect(dataOf(await openPage(store).restoreClient())).toEqual({ products: ['b'] })
    await vi.advanceTimersByTimeAsync(1000)
    expect(dataOf(await openPage(store).restoreClient())).toEqual({ products: ['c'] })
  })

  it('takes 20,000 rows in small pieces, and only when they have changed', async () => {
    const { store, records, puts } = memoryStore()
    const page = openPage(store)
    const data = {
      products: products(20_000),
      report: { rows: products(6000), total: 6000 },
      tax_rates: [15],
    }
    page.persistClient(holding(data))
    await vi.advanceTimersByTimeAsync(500)
    // The products alone make over a million characters of JSON, so the limit below can't be met
    // unless they are split over many records.
    const sizes = [...records.values()].map((value) => JSON.stringify(value).length)
    expect(Math.max(...sizes)).toBeLessThan(200_000)

    const before = puts.length
    // Moves past the throttle and gives the next state a later date. Products and report are still
    // the same objects, so they are listed again with the slices they have, and only the rate
    // needs a new one.
    await vi.advanceTimersByTimeAsync(2000)
    page.persistClient(holding({ ...data, tax_rates: [5] }))
    await vi.advanceTimersByTimeAsync(500)
    // The new rate, and the list of what is there.
    expect(puts.slice(before)).toHaveLength(2)
    const restored = dataOf(await openPage(store).restoreClient())
    expect(restored).toEqual({ ...data, tax_rates: [5] })
  })

  it('is complete at once when the page is hidden, and keeps what the page has let go', async () => {
    const { store } = memoryStore()
    const page = openPage(store)
    page.persistClient(holding({ products: products(5000) }))
    // The clock is not advanced in this test, so the idle waits between slices would never end if
    // `flush` did not skip them.
    await page.flush()
    page.persistClient(holding({ customers: ['c'] }))
    await page.flush()
    expect(Object.keys(dataOf(await openPage(store).restoreClient())).sort()).toEqual([
      'customers',
      'products',
    ])
  })

  it('leaves nothing behind of replaced data or of a page closed in the middle', async () => {
    const { store, records } = memoryStore()
    // A slice whose id no list mentions, as left by a page that closed before writing its list.
    // The key after it lies outside the prefix and has to survive even `removeClient`.
    records.set('lists:noor:half-written:0', { value: [] })
    records.set('lists:other', {})
    const page = openPage(store)
    for (const name of ['a', 'b']) {
      page.persistClient(holding({ products: [name] }))
      await page.flush()
    }
    await page.restoreClient()
    // `restoreClient` starts the removal of strays without waiting for it, so it is given time to
    // finish. What remains is the list and the one slice of `b`; that of `a` went when it was
    // replaced.
    await vi.advanceTimersByTimeAsync(10)
    expect([...records.keys()].filter((key) => key.startsWith('lists:noor'))).toHaveLength(2)
    await page.removeClient()
    expect([...records.keys()]).toEqual(['lists:other'])
  })

  it('writes data anew that another window has replaced', async () => {
    const { store } = memoryStore()
    const [one, two] = [openPage(store), openPage(store)]
    const mine = ['mine']
    one.persistClient(holding({ products: mine }))
    await one.flush()
    vi.setSystemTime(now + 1000)
    two.persistClient(holding({ products: ['theirs'] }))
    await two.flush()
    // It takes two rounds. In the first, `one` believes its slices are still there and writes no
    // data, then finds them gone from the list and forgets them. In the second it writes the data
    // anew.
    for (const seconds of [2, 3]) {
      vi.setSystemTime(now + seconds * 1000)
      one.persistClient(holding({ products: mine }))
      await one.flush()
    }
    expect(dataOf(await openPage(store).restoreClient())).toEqual({ products: mine })
  })

  describe('of what a till sells by', () => {
    const options = 'pos-dish-modifier-links'
    /** What a page of that release has in its cache after its start. */
    const start = async (store: QueryStore, release: string) => {
      const queryClient = new QueryClient()
      await persistQueryClientRestore({ queryClient, ...queryPersistOptions(openPage(store), release) })
      const cached = queryClient.getQueryCache().getAll()
      return Object.fromEntries(cached.map(({ queryKey, state }) => [queryKey[0], state.data]))
    }
    const write = async (store: QueryStore, data: Record<string, unknown>, release = '1') => {
      const page = openPage(store)
      // The buster has to be built as `queryPersistOptions` builds it, or the copy would count as
      // another release's even when the number is the same.
      page.persistClient(holding(data, `vantu-pos:${release}`))
      await page.flush()
    }
    // Hands out the stored objects themselves, not clones, so a test that changes a mark here
    // changes the copy on the device.
    const queriesIn = (records: Map<string, unknown>) =>
      (records.get('lists:noor') as { clientState: { queries: { queryKey: string[]; mark?: number }[] } })
        .clientState.queries

    it('outlives days and releases, and what changes by the hour does not', async () => {
      const { store } = memoryStore()
      await write(store, { [options]: ['size'], dining_tables: ['1'], 'pos-food-tables': ['soup on 1'] })
      expect(Object.keys(await start(store, '1'))).toHaveLength(3)
      expect(await start(store, '2')).toEqual({ [options]: ['size'], dining_tables: ['1'] })

      // The first list that is read again takes nothing from the others.
      await write(store, { dining_tables: ['1', '2'] }, '2')
      // Forty days are far beyond the one-day limit. Marked queries skip it in the merge, and the
      // part that lasts gets a fresh timestamp and the current buster, so the library's own check
      // doesn't discard it.
      vi.setSystemTime(now + 40 * 24 * 3_600_000)
      expect(await start(store, '3')).toEqual({ [options]: ['size'], dining_tables: ['1', '2'] })
    })

    it('is read from a copy of the time before there were marks', async () => {
      const { store, records } = memoryStore()
      await write(store, { [options]: ['size'], products: ['tea'] })
      for (const query of queriesIn(records)) delete query.mark
      expect(await start(store, '2')).toEqual({ [options]: ['size'] })
    })

    it('is not read by a page that knows it otherwise, nor replaced by one of the release before', async () => {
      const { store, records } = memoryStore()
      await write(store, { [options]: { sizes: 'as they will look' }, dining_tables: ['1'] })
      // Stands for a copy from a later release. A page with a lower mark skips the query when
      // reading, and its own version loses the merge however new it is, while the tables beside it
      // are replaced as usual.
      for (const query of queriesIn(records)) if (query.queryKey[0] === options) query.mark = 2
      expect(await start(store, '1')).toEqual({ dining_tables: ['1'] })
      vi.setSystemTime(now + 1000)
      await write(store, { [options]: ['size'], dining_tables: ['2'] })
      expect(await start(store, '1')).toEqual({ dining_tables: ['2'] })
      expect(queriesIn(records)).toContainEqual(expect.objectContaining({ queryKey: [options], mark: 2 }))
    })

    it('is replaced although the clock was once years ahead', async () => {
      const { store } = memoryStore()
      // By date alone the old list would win for four years. A stored date later than the present
      // gives way to whatever comes next.
      vi.setSystemTime(now + 4 * 365 * 24 * 3_600_000)
      await write(store, { [options]: ['old'] })
      vi.setSystemTime(now)
      await write(store, { [options]: ['new'] })
      expect(await start(store, '1')).toEqual({ [options]: ['new'] })
    })
  })

  it('starts empty for a new version of the application', async () => {
    const { store, records } = memoryStore()
    const page = openPage(store)
    page.persistClient(holding({ products: ['a'] }, 'vantu-pos:1'))
    await page.flush()
    const queryClient = new QueryClient()
    const cached = () =>
      queryClient
        .getQueryCache()
        .getAll()
        .map((query) => query.state.data)
    await persistQueryClientRestore({ queryClient, ...queryPersistOptions(openPage(store), '1') })
    expect(cached()).toEqual([['a']])
    // Without this the list from the first restore would still be in the cache and hide whether
    // the second one brought anything back.
    queryClient.clear()
    await persistQueryClientRestore({ queryClient, ...queryPersistOptions(openPage(store), '2') })
    expect(cached()).toEqual([])
    // `products` has no mark, so nothing of the copy lasts and it is passed on with its old
    // buster. The library sees the mismatch and calls `removeClient`, which deletes the list and
    // its slices.
    expect(records.size).toBe(0)
  })
})
