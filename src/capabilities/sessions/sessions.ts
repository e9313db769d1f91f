/*
 * Reads and changes the timed sessions of tables, and turns their figures into text and totals.
 * Rows and most answers pass through the zod schemas here before the service hands them on, and
 * the hooks wrap the service's reads in cached queries. Starting, stopping and cancelling go
 * through server procedures that take a key from the caller. After such a change the caller
 * refreshes `sessionQueries`, whose first entry is the prefix that the session hooks' keys begin
 * with.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type DiningTable, diningTable } from '#src/domain/orders/records.ts'
import { type SessionDefaults, sessionDefaults } from '#src/domain/orders/table-time.ts'
import { statusTable } from '#src/ui/status-table.ts'

/**
 * A row as the server keeps it, whether running or closed. `minutes` and `amount` mean something
 * only once the session has ended; for a running one the elapsed time has to be worked out from
 * `started_at`.
 */
const tableSession = z.object({
  id: z.string(),
  session_number: textOr(''),
  table_id: optionalText,
  /** The order that got its time. */
  order_id: optionalText,
  started_at: z.string(),
  ended_at: optionalText,
  /** Of one guest where each pays. */
  rate_per_hour: numberOrZero,
  min_minutes: numberOrZero,
  per_head: z.boolean().default(false),
  guests: z.number().default(1),
  /** Of an ended one. */
  minutes: numberOrZero,
  amount: numberOrZero,
  status: textOr('active'),
  notes: optionalText,
  created_at: optionalText,
  dining_tables: z.object({ name: z.string(), zone: optionalText }).nullish(),
})
export type TableSession = z.output<typeof tableSession>

export const sessionStates = statusTable([
  { key: 'active', label: 'نشطة', tone: 'primary' },
  { key: 'ended', label: 'منتهية', english: 'Ended', tone: 'success' },
  { key: 'cancelled', label: 'ملغاة', tone: 'danger' },
])

/**
 * What the server settled when it stopped the session. `minutes` is kept apart from
 * `billable_minutes`, since a minimum can raise the second above the first. The order fields are
 * optional because a session may be stopped without being charged to an order.
 */
const stopResult = z.object({
  id: z.string(),
  session_number: textOr(''),
  minutes: numberOrZero,
  billable_minutes: numberOrZero,
  amount: numberOrZero,
  order_id: optionalText,
  order_item_id: optionalText,
  product_id: optionalText,
})
export type SessionStopResult = z.output<typeof stopResult>

/**
 * The default fills in only a missing `key` or `label`; a null passes through as null, so readers
 * need their own fallback for it.
 */
const reportRow = z.object({
  key: z.string().nullable().default(''),
  label: z.string().nullable().default(''),
  sessions: numberOrZero,
  minutes: numberOrZero,
  revenue: numberOrZero,
  avg_minutes: numberOrZero,
})
export type SessionReportRow = z.output<typeof reportRow>
export type SessionGrouping = 'table' | 'hour' | 'day'

const startSession = rpcObject('session_start', tableSession)
const stopSession = rpcObject('session_stop', stopResult)
export const fetchSessionsReport = rpcRows('report_sessions', reportRow)

export interface SessionInput {
  tableId: string
  ratePerHour: number
  minMinutes: number
  perHead: boolean
  guests: number
  notes: string | null
}

/**
 * Every read of sessions goes through here, so each one embeds the table's name and zone, which
 * `dining_tables` in the schema expects.
 */
const sessions = async (
  api: ApiClient,
  request: { filters: Record<string, string>; order: string; limit?: number },
): Promise<TableSession[]> =>
  validateRows(
    tableSession,
    await api.select('table_sessions', { ...request, select: '*,dining_tables(name,zone)' }),
  )

/** `key` makes one that is sent again after a lost answer count once. */
export const tableSessionsService = {
  tables: async (api: ApiClient): Promise<DiningTable[]> =>
    validateRows(
      diningTable,
      await api.select('dining_tables', {
        filters: { is_active: 'is.true' },
        order: 'sort_order.asc,name.asc',
      }),
    ),
  // The longest-running session comes first.
  active: (api: ApiClient) => sessions(api, { filters: { status: 'eq.active' }, order: 'started_at.asc' }),
  // Closed sessions of both kinds, newest first. The limit keeps the answer bounded, so older
  // sessions beyond it are not in the list.
  history: (api: ApiClient, limit = 100) =>
    sessions(api, { filters: { status: 'in.(ended,cancelled)' }, order: 'started_at.desc', limit }),
  // Cancelled sessions are left out, so totals built on this count ended ones only. `since` is
  // compared with the end, so a session begun at 23:30 and ended at 00:30 belongs to the later
  // day.
  endedSince: (api: ApiClient, since: string) =>
    sessions(api, { filters: { status: 'eq.ended', ended_at: `gte.${since}` }, order: 'ended_at.desc' }),

  start: (api: ApiClient, input: SessionInput, key: string) =>
    startSession(
      api,
      {
        p_table_id: input.tableId,
        p_rate_per_hour: input.ratePerHour,
        p_min_minutes: input.minMinutes,
        p_per_head: input.perHead,
        p_guests: input.guests,
        p_notes: input.notes,
      },
      { idempotencyKey: key },
    ),
  /** Its time goes onto the table's order as a line of this product; without one nobody is charged. */
  stop: (api: ApiClient, sessionId: string, productId: string | null, key: string) =>
    stopSession(api, { p_session_id: sessionId, p_product_id: productId }, { idempotencyKey: key }),
  // Called without a result schema, unlike start and stop: the answer is not checked here.
  cancel: (api: ApiClient, sessionId: string, key: string) =>
    api.rpc('session_cancel', { p_session_id: sessionId }, undefined, key),
}

/** Read again after each change: the time of a stopped session stands on its table's order. */
export const sessionQueries = [['table_sessions'], ['orders'], ['pos-food-tables']]

export function useSessionTables() {
  const api = useApi()
  return useQuery({
    queryKey: ['dining_tables', 'sessions'],
    queryFn: () => tableSessionsService.tables(api),
  })
}

/**
 * Polled every 30 seconds, so sessions started or stopped on another device show up without a
 * reload.
 */
export function useActiveSessions() {
  const api = useApi()
  return useQuery({
    queryKey: ['table_sessions', 'active'],
    queryFn: () => tableSessionsService.active(api),
    refetchInterval: 30_000,
  })
}

export function useSessionHistory() {
  const api = useApi()
  return useQuery({
    queryKey: ['table_sessions', 'history'],
    queryFn: () => tableSessionsService.history(api),
  })
}

export function useSessionsEndedToday() {
  const api = useApi()
  // Local midnight written in UTC. The text stays the same all day, so the query key is stable
  // between renders; the first render after midnight yields a new key and with it a fresh query
  // for the new day.
  const endedSince = localMidnight(todayIso()).toISOString()
  return useQuery({
    queryKey: queryKeys.list('table_sessions', { endedSince }),
    queryFn: () => tableSessionsService.endedSince(api, endedSince),
    refetchInterval: 60_000,
  })
}

/** "45 د", "2 س", "2 س 5 د". */
export function sessionDurationText(minutes: number): string {
  // Rounds before splitting, so 59.6 becomes 60 and reads as one hour, never as 60 minutes. 125
  // splits into 2 hours and 5 minutes, and a negative duration counts as 0.
  const total = Math.max(0, Math.round(minutes))
  const [hours, left] = [Math.floor(total / 60), total % 60]
  if (hours === 0) return `${left} د`
  if (left === 0) return `${hours} س`
  // Inside a sentence only a single figure with its unit finds its English by itself.
  return withEnglish(`${hours} س ${left} د`, `${hours} h ${left} min`)
}

/**
 * Sums first and rounds the revenue once at the end, so rounding errors do not add up per session.
 * Sessions of 50 and 65 minutes give 115 in total and an average of 58; an empty list gives an
 * average of 0 instead of dividing by zero.
 */
export function sessionsSummary(ended: readonly Pick<TableSession, 'minutes' | 'amount'>[], decimals = 2) {
  const minutes = ended.reduce((sum, session) => sum + session.minutes, 0)
  return {
    count: ended.length,
    minutes,
    revenue: roundMoney(
      ended.reduce((sum, session) => sum + session.amount, 0),
      decimals,
    ),
    avgMinutes: ended.length > 0 ? Math.round(minutes / ended.length) : 0,
  }
}

export function useSessionDefaults(): SessionDefaults {
  // Selecting a JSON string lets unchanged defaults compare equal by value, where a newly built
  // object would look like a change on each store update. The parsed object is new on every
  // render, so it should not serve as an effect dependency.
  const stored = useAppStore(({ settings }) => JSON.stringify(sessionDefaults(settings)))
  return JSON.parse(stored) as SessionDefaults
}
