import type { QueryClient, QueryKey } from '@tanstack/react-query'
import type { PermissionKey } from '#src/access/permissions.ts'
import { hasPermission } from '#src/access/roles.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { sessionPermissions, sessionRole } from '#src/core/session.ts'

type Read<Args extends unknown[] = []> = (api: ApiClient, ...args: Args) => Promise<unknown>

/** How the back-office screens read their data. Each answers what its screen keeps under the same key. */
export type BackOfficeReads = {
  expenses: Read<[query: typeof firstExpenses]>
  expenseCategories: Read
  vouchers: Read<[query: ReturnType<typeof firstVouchers>]>
  customers: Read
  customerStats: Read<[date: DateRange]>
  customersPage: Read<[query: CustomersQuery]>
  activeAccounts: Read
  customerNames: Read
  supplierNames: Read
  shifts: Read<[limit: number]>
  accountingDashboard: Read<[period: DateRange]>
}

export type CustomersQuery = {
  page: number
  pageSize: number
  search: string
  filter: 'all'
  date: DateRange
}

let loadReads: (() => Promise<BackOfficeReads>) | undefined

/** The reads are loaded when they are first used: the till starts without the back office. */
export function registerBackOfficeReads(load: () => Promise<BackOfficeReads>): void {
  loadReads = load
}

/** The newest expenses and vouchers. Without a connection their screens filter these. */
export const firstExpenses = { search: '', category: 'all', range: allDatesRange, page: 0, pageSize: 200 }
export const firstVouchers = (type: 'receipt' | 'payment') => ({
  type,
  range: allDatesRange,
  page: 0,
  pageSize: 200,
})

const firstCustomers: CustomersQuery = {
  page: 0,
  pageSize: 25,
  search: '',
  filter: 'all',
  date: allDatesRange,
}

const minutes = 60_000

/** In this order, one after the other; without one of the named rights it is not asked. */
const prefetches: [
  key: QueryKey,
  staleMs: number,
  read: (reads: BackOfficeReads, api: ApiClient) => Promise<unknown>,
  needs?: readonly PermissionKey[],
][] = [
  [
    queryKeys.list('expenses', firstExpenses),
    2 * minutes,
    (reads, api) => reads.expenses(api, firstExpenses),
    ['expenses'],
  ],
  [
    queryKeys.list('settings', 'expense_categories'),
    5 * minutes,
    (reads, api) => reads.expenseCategories(api),
  ],
  [
    queryKeys.list('vouchers', firstVouchers('receipt')),
    2 * minutes,
    (reads, api) => reads.vouchers(api, firstVouchers('receipt')),
    ['vouchers'],
  ],
  [
    queryKeys.list('vouchers', firstVouchers('payment')),
    2 * minutes,
    (reads, api) => reads.vouchers(api, firstVouchers('payment')),
    ['vouchers'],
  ],
  [queryKeys.list('customers', { all: true }), 2 * minutes, (reads, api) => reads.customers(api)],
  [
    queryKeys.list('customers', { light: true, date: allDatesRange }),
    2 * minutes,
    (reads, api) => reads.customerStats(api, allDatesRange),
  ],
  [
    queryKeys.list('customers', firstCustomers),
    2 * minutes,
    (reads, api) => reads.customersPage(api, firstCustomers),
  ],
  [
    queryKeys.list('suppliers'),
    2 * minutes,
    (_, api) => api.select('suppliers', { order: 'created_at.desc', limit: 2_000 }),
    ['suppliers', 'vouchers'],
  ],
  [
    queryKeys.list('accounts'),
    5 * minutes,
    (_, api) => api.select('accounts', { order: 'code.asc', limit: 1_000 }),
    ['chart_of_accounts', 'journal_entries', 'vouchers'],
  ],
  [
    queryKeys.list('accounts', { activeOnly: true }),
    5 * minutes,
    (reads, api) => reads.activeAccounts(api),
    ['chart_of_accounts', 'journal_entries', 'vouchers'],
  ],
  [queryKeys.list('customers', 'names'), 5 * minutes, (reads, api) => reads.customerNames(api)],
  [
    queryKeys.list('suppliers', 'names'),
    5 * minutes,
    (reads, api) => reads.supplierNames(api),
    ['suppliers', 'journal_entries', 'vouchers'],
  ],
  [queryKeys.list('shifts', { limit: 200 }), 2 * minutes, (reads, api) => reads.shifts(api, 200), ['shifts']],
  [
    queryKeys.rpc('accounting_dashboard', allDatesRange),
    2 * minutes,
    (reads, api) => reads.accountingDashboard(api, allDatesRange),
    ['accounting_dashboard'],
  ],
]

/** Fills the query cache with what the back office shows without a network. Never fails; what fails is left out. */
export async function prefetchBackOffice(api: ApiClient, queries: QueryClient): Promise<void> {
  const { online, session } = useAppStore.getState()
  if (!online || !session || !loadReads) return
  const reads = await loadReads().catch(() => null)
  if (!reads) return
  const user = { role: sessionRole(session), permissions: sessionPermissions(session) }
  for (const [queryKey, staleTime, read, needs] of prefetches) {
    if (needs && !needs.some((right) => hasPermission(user, right))) continue
    await queries.prefetchQuery({
      queryKey,
      staleTime,
      queryFn: () => read(reads, api),
      // A lost connection ends the read; by default it would wait here until the next one.
      networkMode: 'always',
      retry: false,
    })
  }
}
