/*
 * Fetches the dine-in figures through React Query. The two report hooks each call a server
 * function for a period and key the result by that function's name and the period, so another
 * period is another cache entry. The summary instead reads order rows and counts them on the
 * client. Rows pass a zod schema before any arithmetic.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { openOrderStates } from '#src/domain/orders/records.ts'

const tableRow = z.object({
  table_id: optionalText,
  table_name: textOr(''),
  zone: optionalText,
  orders: numberOrZero,
  guests: numberOrZero,
  revenue: numberOrZero,
  avg_ticket: numberOrZero,
  avg_minutes: numberOrZero,
})
export type TableReportRow = z.output<typeof tableRow>

const typeRow = z.object({
  order_type: z.string(),
  orders: numberOrZero,
  cancelled: numberOrZero,
  revenue: numberOrZero,
  avg_ticket: numberOrZero,
  avg_minutes: numberOrZero,
})
export type OrderTypeReportRow = z.output<typeof typeRow>

type Period = { p_from: string | null; p_to: string | null }
const tables = rpcRows('report_tables', tableRow)
const types = rpcRows('report_order_types', typeRow)

export function useTableReport(period: Period) {
  const api = useApi()
  return useQuery({ queryKey: queryKeys.rpc('report_tables', period), queryFn: () => tables(api, period) })
}

export function useOrderTypeReport(period: Period) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_order_types', period),
    queryFn: () => types(api, period),
  })
}

const openOrder = z.object({ table_id: optionalText })
const closedOrder = z.object({ total: numberOrZero })

/** Who sits there now, and what those have paid who were here since that moment. */
export async function dineSummary(api: ApiClient, since: string) {
  // Both reads go through here, so pre-orders stay out of the open and the closed figures alike.
  // The caller's filters are spread last, so one named order_type would replace that exclusion.
  const read = (select: string, filters: Record<string, string>) =>
    api.select('orders', { select, filters: { order_type: 'neq.preorder', ...filters } })
  // The reads run side by side. If either fails, or a row doesn't fit its schema, the whole
  // summary rejects.
  const [open, closed] = await Promise.all([
    read('table_id', { status: openOrderStates }).then((rows) => z.array(openOrder).parse(rows)),
    read('total', { status: 'eq.closed', closed_at: `gte.${since}` }).then((rows) =>
      z.array(closedOrder).parse(rows),
    ),
  ])
  // Totals of 30 and 50 average 40; with no closed orders the average is 0, not 0 / 0. Three open
  // orders, two at one table and one without a table, give openOrders 3 and busyTables 1.
  const sum = closed.reduce((total, order) => total + order.total, 0)
  return {
    openOrders: open.length,
    busyTables: new Set(open.flatMap((order) => order.table_id ?? [])).size,
    closedToday: closed.length,
    avgTicket: closed.length > 0 ? sum / closed.length : 0,
  }
}

export function useDineSummary() {
  const api = useApi()
  return useQuery({
    queryKey: ['orders', 'summary'],
    // Midnight is worked out at each fetch, so a page left open overnight moves to the new day
    // with its next refetch.
    queryFn: () => dineSummary(api, localMidnight(todayIso()).toISOString()),
    refetchInterval: 60_000,
  })
}
