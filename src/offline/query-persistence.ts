import type { Query, QueryClient, QueryKey } from '@tanstack/react-query'
import type {
  PersistedClient,
  Persister,
  PersistQueryClientProviderProps,
} from '@tanstack/react-query-persist-client'
import type { PermissionKey } from '#src/access/permissions.ts'
import { type AccessUser, hasPermission, managerRoles, normalizeRole } from '#src/access/roles.ts'
import { newId } from '#src/core/new-id.ts'
import { serial } from '#src/core/single-flight.ts'
import { isOfflineDbAvailable } from './database.ts'
import { type DataSlice, joinSlices, sliceData } from './query-slices.ts'
import { deviceQueryStore, type QueryStore } from './query-store.ts'
import {
  asCopy,
  type CacheState,
  type DehydratedQuery,
  hourly,
  ignoreLostCopy,
  isMap,
  isTillList,
  markOf,
  type SliceRef,
  type StoredCopy,
  type StoredQuery,
  sliceKeys,
} from './till-lists.ts'

const oneDay = 86_400_000
const maxQueries = 400

const names = (list: string) => new Set(list.trim().split(/\s+/))

/** Lists and records that are safe and useful offline, by the first element of their key. */
const persistedQueryTables = names(`
  products pos-products categories pos-categories customers suppliers tax_rates settings branches staff
  price_lists print_templates dining_tables accounts cost_centers budgets sales sales-stats refunds refund_items
  expenses customer_payments supplier_payments supplier_history supplier_returns supplier_return_items
  purchase_orders purchase_order_items product_batches serial_numbers stock_transfers stock_adjustments
  inventory_counts stock_ledger journal_entries journal_entry_lines fiscal_periods recurring_entries cheques
  bank_statement_lines loyalty_point_entries appointments get_started orders vouchers fixed_assets
  asset_depreciation party_names bank_statements payments_register shifts leads patients quotations
  delivery_notes production_batches prescriptions doctors modifier_groups product_modifier_groups table_sessions
  product_components promotions repair_orders repair_order_items pos-dish-modifier-links
  pos-patients pos-appointments
`)

const persistedQueryRpcs = names(`
  dashboard_summary report_overview accounting_dashboard acct_settings_load cash_bank_accounts employee_profile
  inventory_valuation stock_movement_summary stock_movement_types branch_stock_summary report_aging
  report_aging_buckets report_tax trial_balance balance_sheet income_statement cash_flow_statement open_items
  lead_status_counts hr_sales_perf recent_transfers general_ledger_by_code ledger_lines party_statement
  report_tax_ledger budget_actuals cost_center_totals cash_book_daily payments_register_totals
  payments_register_methods bank_reconciliation_summary bank_unreconciled_lines account_balance_as_of
  customer_statement supplier_statement hr_dashboard_stats hr_attendance hr_ledger report_employee_performance
  report_sales customers_inactive report_expiry
`)

const restrictedTables = names(`
  journal_entries journal_entry_lines fiscal_periods recurring_entries budgets fixed_assets asset_depreciation
  bank_statements bank_statement_lines
`)

const restrictedRpcs = names(`
  accounting_dashboard trial_balance balance_sheet income_statement cash_flow_statement general_ledger_by_code
  ledger_lines budget_actuals cost_center_totals hr_dashboard_stats hr_ledger staff_compliance_report
  report_overview dashboard_summary report_employee_performance
`)

/** What people earn and are owed: for those who may open payroll, whatever else they may read. */
const payTables = names('staff')
const payRpcs = names('employee_profile month_pay hr_ledger hr_dashboard_stats hr_comprehensive_audit')

/** Whom people's health concerns, and what is noted of it on invoices: any of these permissions, as on the server. */
const permissionsFor: Readonly<Record<string, readonly PermissionKey[]>> = {
  patients: ['customers', 'prescriptions'],
  appointments: ['customers', 'prescriptions'],
  prescriptions: ['prescriptions'],
  'pos-patients': ['customers', 'pos', 'prescriptions'],
  'pos-appointments': ['customers', 'pos', 'prescriptions'],
  sales: ['pos', 'sales', 'reports'],
}

/** What the query cache's own persistence needs to know; `isKept` says which of the lists this copy holds. */
export function queryPersistOptions(
  persister: Persister,
  appVersion: string,
  isKept: (queryKey: QueryKey) => boolean = () => true,
): PersistQueryClientProviderProps['persistOptions'] {
  const buster = `vantu-pos:${appVersion}`
  return {
    persister: {
      ...persister,
      restoreClient: async () => lastingPart(await persister.restoreClient(), buster),
    },
    maxAge: oneDay,
    buster,
    dehydrateOptions: {
      shouldDehydrateQuery: (query) => shouldPersistQuery(query) && isKept(query.queryKey),
      shouldDehydrateMutation: () => false,
    },
  }
}

/** Of a copy that is too old or another release's, which would be thrown away whole, the lists that have a mark. */
function lastingPart(client: PersistedClient | undefined, buster: string): PersistedClient | undefined {
  if (!client || (client.buster === buster && Date.now() - client.timestamp <= oneDay)) return client
  const queries = client.clientState.queries.filter(({ queryKey }) => markOf(queryKey))
  if (queries.length === 0) return client
  return { timestamp: Date.now(), buster, clientState: { mutations: [], queries } }
}

export function shouldPersistQuery(query: Pick<Query, 'queryKey' | 'state' | 'gcTime'>): boolean {
  if (query.state.status !== 'success' || query.state.data === undefined) return false
  // What a page forgets at once, as the cash in a drawer, would be wrong when it came back.
  if (query.gcTime === 0) return false
  const { queryKey } = query
  const [first, second, third] = queryKey
  if (first === 'rpc') return persistedQueryRpcs.has(String(second)) && !hasSearchParam(third)
  const isKept = isTillList(queryKey) || (typeof first === 'string' && persistedQueryTables.has(first))
  return isKept && !hasSearchParam(second)
}

/** Every letter typed into a search is a query of its own: they would push out what is worth keeping. */
export function hasSearchParam(params: unknown): boolean {
  return (
    isMap(params) &&
    (holdsSearch(params) || Object.values(params).some((inner) => isMap(inner) && holdsSearch(inner)))
  )
}

const holdsSearch = (params: Record<string, unknown>) =>
  ['q', 'search', 'term', 'query', 'text'].some((name) => {
    const value = params[name]
    return typeof value === 'string' && value.trim() !== ''
  })

/** Takes from the cache what this person may not see; the copy on the device may be another user's. */
export function purgeRestrictedQueries(
  client: QueryClient,
  { role, permissions }: AccessUser = { role: 'cashier', permissions: {} },
): void {
  const mayReadBooks = ['owner', 'admin', 'manager', 'accountant'].includes(role.toLowerCase())
  const manages = (permission: PermissionKey) =>
    managerRoles.has(normalizeRole(role)) && hasPermission({ role, permissions }, permission)
  const seesPay = manages('payroll')
  client.removeQueries({
    predicate: ({ queryKey }) => {
      const [first, second] = queryKey
      if (isTillList(queryKey)) return false
      const table = String(first)
      const rpc = first === 'rpc' ? String(second) : ''
      return (
        (!mayReadBooks && (restrictedTables.has(table) || restrictedRpcs.has(rpc))) ||
        (!seesPay && (payTables.has(table) || payRpcs.has(rpc))) ||
        (table === 'doctors' && !manages('customers')) ||
        permissionsFor[table]?.some((permission) => hasPermission({ role, permissions }, permission)) ===
          false
      )
    },
  })
}

type Dated = { queryHash: string; queryKey?: QueryKey; mark?: number; state: { dataUpdatedAt: number } }

/**
 * The newer of each query, the 400 newest of the last day. What the page no longer holds stays until it ages out, and
 * what has a mark for good.
 */
export function mergePersistedQueries<Q extends Dated>(
  stored: { queries: readonly Q[] } | null | undefined,
  next: { queries: readonly Q[] },
  now: number,
): CacheState<Q> {
  const updatedAt = (query: Q) => query.state.dataUpdatedAt || 0
  const isNewer = (query: Q, known: Q) => {
    // A page of the release before may still be open. It leaves alone what it can't read.
    const steps = (query.mark ?? hourly) - (known.mark ?? hourly)
    // What a clock that was ahead has dated would stay for years.
    return steps > 0 || (steps === 0 && (updatedAt(query) >= updatedAt(known) || updatedAt(known) > now))
  }
  const byHash = new Map((stored?.queries ?? []).map((query) => [query.queryHash, query]))
  for (const query of next.queries) {
    const known = byHash.get(query.queryHash)
    if (!known || isNewer(query, known)) byHash.set(query.queryHash, query)
  }
  const queries = [...byHash.values()]
    .filter((query) => query.mark || now - updatedAt(query) <= oneDay)
    .sort((a, b) => updatedAt(b) - updatedAt(a))
  // Of each list with a mark as many, too: recipes, one for every dish, push out no options.
  // Counted by hand: older tablets have no `Map.groupBy`, and would keep nothing without a word.
  const counts = new Map<unknown, number>()
  const hasRoom = ({ mark, queryKey }: Q) => {
    const list = mark && queryKey?.[0]
    const count = counts.get(list) ?? 0
    counts.set(list, count + 1)
    return count < maxQueries
  }
  return { mutations: [], queries: queries.filter(hasRoom) }
}

/** What this page last put on the device, or tried to, for one query. */
type Kept = { data: unknown; updatedAt: number; slices: SliceRef | null }

export type QueryPersister = {
  persistClient(client: PersistedClient): void
  restoreClient(): Promise<PersistedClient | undefined>
  removeClient(): Promise<void>
  /** Writes what waits, now. */
  flush(): Promise<void>
}

type PersisterHost = { now(): number; idle(wake: () => void): void; store: QueryStore | null }

const browserHost = (): PersisterHost => ({
  now: () => Date.now(),
  idle: (wake) => {
    if (typeof requestIdleCallback === 'function') requestIdleCallback(wake, { timeout: 200 })
    else setTimeout(wake, 16)
  },
  store: isOfflineDbAvailable() ? deviceQueryStore : null,
})

/**
 * Keeps the chosen part of the query cache on the device, under a key of its own. Only queries whose data changed are
 * written, in slices, each when the page has nothing better to do.
 */
export function createQueryPersister(
  listKey: string,
  throttleMs = 1000,
  surroundings: Partial<PersisterHost> = {},
): QueryPersister {
  const host = { ...browserHost(), ...surroundings }
  const { store } = host
  const kept = new Map<string, Kept>()
  let pending: PersistedClient | null = null
  let timer: ReturnType<typeof setTimeout> | null = null
  let lastWrite = Number.NEGATIVE_INFINITY
  let hurried = false
  let wake: (() => void) | null = null

  const idle = () =>
    new Promise<void>((resolve) => {
      if (hurried) return resolve()
      wake = resolve
      host.idle(resolve)
    })

  /** One at a time, so that a write never meets a removal or another write of this page. */
  const inTurn = serial((work: () => Promise<void>) => work())

  async function write(): Promise<void> {
    const client = pending
    pending = null
    if (!client || !store) return
    lastWrite = host.now()

    const changed: StoredQuery[] = []
    const written = new Set<string | undefined>()
    for (const query of client.clientState.queries) {
      const known = kept.get(query.queryHash)
      const { data, dataUpdatedAt: updatedAt } = query.state
      const sameData = known && recall(known.data) === data
      if (sameData && known.updatedAt === updatedAt) continue
      const slices = sameData ? known.slices : await writeData(store, data)
      kept.set(query.queryHash, { data: remember(data), updatedAt, slices })
      if (!slices) continue
      if (!sameData) written.add(slices.id)
      changed.push({ ...withoutData(query), slices, mark: markOf(query.queryKey) })
    }
    if (changed.length === 0) return

    const dropped: SliceRef[] = []
    await idle()
    const forget = (queries: StoredQuery[]) => {
      for (const { queryHash } of queries) kept.delete(queryHash)
    }
    const change = store.change(listKey, (value) => {
      const copy = asCopy(value)
      const all = copy?.clientState.queries ?? []
      const stored = copy?.buster === client.buster ? all : all.filter(({ mark }) => mark)
      const listed = new Set(all.map((query) => query.slices?.id))
      const isThere = ({ slices }: StoredQuery) => written.has(slices?.id) || listed.has(slices?.id)
      // Another window may have replaced data that this one believes to be there: then it is written anew next time.
      forget(changed.filter((query) => !isThere(query)))

      const present = changed.filter(isThere)
      const merged = mergePersistedQueries({ queries: stored }, { queries: present }, host.now())
      const inUse = new Set(merged.queries.map((query) => query.slices?.id))
      for (const { slices } of [...all, ...present]) if (slices && !inUse.has(slices.id)) dropped.push(slices)
      return { timestamp: host.now(), buster: client.buster, clientState: merged } satisfies StoredCopy
    })
    await change.catch((failure) => {
      forget(changed)
      throw failure
    })
    await store.remove(dropped.flatMap((slices) => sliceKeys(listKey, slices)))
  }

  /** Null when the device has no room for it, or cannot hold it at all; it is tried again when the data changes. */
  async function writeData(target: QueryStore, data: unknown): Promise<SliceRef | null> {
    const id = newId()
    let count = 0
    try {
      for (const slice of sliceData(data)) {
        await idle()
        await target.put(`${listKey}:${id}:${count}`, slice)
        count += 1
      }
      return { id, count }
    } catch (failure) {
      console.warn('A query was not kept for offline use', failure)
      await target.remove(sliceKeys(listKey, { id, count })).catch(ignoreLostCopy)
      return null
    }
  }

  async function flush(): Promise<void> {
    if (timer !== null) clearTimeout(timer)
    timer = null
    hurried = true
    wake?.()
    await inTurn(write)
      .catch(ignoreLostCopy)
      .finally(() => {
        hurried = false
      })
  }

  async function read(from: QueryStore): Promise<PersistedClient | undefined> {
    const copy = asCopy(await from.get(listKey))
    if (!copy) return undefined
    const queries = mergePersistedQueries(copy.clientState, { queries: [] }, host.now()).queries.filter(
      ({ mark, queryKey }) => mark === markOf(queryKey),
    )
    const records = await from.getMany(queries.flatMap(({ slices }) => sliceKeys(listKey, slices)))
    let next = 0
    const restored: DehydratedQuery[] = []
    for (const { slices, mark: _, ...query } of queries) {
      if (!slices) {
        restored.push(query)
        continue
      }
      const data = joinSlices(records.slice(next, next + slices.count) as (DataSlice | undefined)[])
      next += slices.count
      if (data === undefined) continue
      kept.set(query.queryHash, { data: remember(data), updatedAt: query.state.dataUpdatedAt, slices })
      restored.push({ ...query, state: { ...query.state, data } })
    }
    return { ...copy, clientState: { mutations: [], queries: restored } }
  }

  /** Slices of a page that was closed before it could list them. */
  async function removeStrays(from: QueryStore): Promise<void> {
    const listed = new Set(
      asCopy(await from.get(listKey))?.clientState.queries.map(({ slices }) => slices?.id),
    )
    const keys = await from.keysBelow(`${listKey}:`)
    await from.remove(keys.filter((stray) => !listed.has(stray.slice(listKey.length + 1).split(':')[0])))
  }

  return {
    persistClient(client) {
      pending = client
      if (!store || timer !== null) return
      timer = setTimeout(
        () => {
          timer = null
          inTurn(write).catch(ignoreLostCopy)
        },
        Math.max(0, lastWrite + throttleMs - host.now()),
      )
    },

    async restoreClient() {
      if (!store) return undefined
      await flush()
      const client = await read(store).catch(() => undefined)
      inTurn(() => removeStrays(store)).catch(ignoreLostCopy)
      return client
    },

    async removeClient() {
      if (timer !== null) clearTimeout(timer)
      timer = null
      pending = null
      if (!store) return
      await inTurn(async () => {
        kept.clear()
        await store.remove([listKey, ...(await store.keysBelow(`${listKey}:`))])
      }).catch(ignoreLostCopy)
    },

    flush,
  }
}

function withoutData({ state, ...query }: DehydratedQuery): DehydratedQuery {
  return { ...query, state: { ...state, data: undefined, fetchFailureReason: null, fetchMeta: null } }
}

// Held weakly: the page may let go of data that lies on the device.
const remember = (data: unknown) => (typeof data === 'object' && data !== null ? new WeakRef(data) : data)
const recall = (held: unknown) => (held instanceof WeakRef ? held.deref() : held)

/** Writes what waits whenever the page is hidden: it may never be shown again. Answers a function that stops this. */
export function flushPersisterOnHide(persister: QueryPersister): () => void {
  const onHide = () => {
    if (document.visibilityState === 'hidden') void persister.flush()
  }
  document.addEventListener('visibilitychange', onHide)
  window.addEventListener('pagehide', onHide)
  return () => {
    document.removeEventListener('visibilitychange', onHide)
    window.removeEventListener('pagehide', onHide)
  }
}
