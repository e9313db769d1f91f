/*
 * Reads what the kitchen has to cook, moves dishes and preorders forward, and condenses
 * preparation times for the report. The exported row types are derived from the Zod schemas, so
 * schema and type change together. Both live queries have keys that begin with 'orders', which is
 * why a refresh by `kitchenQueries` reaches the two of them.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { localMidnight, todayIso } from '#src/core/dates.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { dineOrder } from '#src/domain/orders/records.ts'

const queuedOrder = dineOrder.and(z.object({ due_at: optionalText, deposit: numberOrZero }))
export type QueuedOrder = z.output<typeof queuedOrder>

const readQueue = rpcRows('kitchen_queue', queuedOrder)

export const kitchenQueueService = {
  /** What waits or is being prepared; the longest waiting first. */
  queue: (api: ApiClient): Promise<QueuedOrder[]> => readQueue(api, {}),
  // `from` belongs to the window, `to` does not. The upper bound sits under `and` because the
  // filter object can hold the key `due_at` only once.
  preordersDue: async (api: ApiClient, from: string, to: string): Promise<QueuedOrder[]> =>
    validateRows(
      queuedOrder,
      await api.select('orders', {
        select: '*,order_items(*)',
        filters: {
          order_type: 'eq.preorder',
          status: 'in.(new,in_production,ready)',
          due_at: `gte.${from}`,
          and: `(due_at.lt.${to})`,
        },
        order: 'due_at.asc',
      }),
    ),
  /** Begins those that wait, or has those ready that are being prepared; all others stay. */
  markItems: (api: ApiClient, ids: readonly string[], status: 'preparing' | 'ready') =>
    api.rpc('kitchen_mark', { p_items: [...ids], p_status: status }),
  /** The state that the kitchen has seen comes along: a preorder that was delivered or cancelled since stays so. */
  setPreorderStatus: async (
    api: ApiClient,
    { id, status }: Pick<QueuedOrder, 'id' | 'status'>,
    next: 'in_production' | 'ready',
  ): Promise<void> => {
    // The filter on the old status makes the update conditional. An empty result means that no row
    // still had that status, and becomes an error so that the caller does not take it for success.
    const changed = await api.update('orders', { status: next }, { id: `eq.${id}`, status: `eq.${status}` })
    if (changed.length === 0) throw new Error('تغيّرت حالة الطلب المسبق من جهاز آخر')
  },
}

export const kitchenQueries = [['orders']] as const

export function useKitchenQueue(refreshSec = 10) {
  const api = useApi()
  // Reads are at least three seconds apart: a setting of 1 gives 3000 ms, one of 10 gives 10 000
  // ms.
  return useQuery({
    queryKey: ['orders', 'kitchen'],
    queryFn: () => kitchenQueueService.queue(api),
    refetchInterval: Math.max(3, refreshSec) * 1000,
    // The screen hangs on a wall, and nobody touches it.
    refetchIntervalInBackground: true,
  })
}

export function useKitchenPreordersDue() {
  const api = useApi()
  const from = localMidnight(todayIso())
  // `setDate` steps to the next local midnight even when the clocks change, where adding 24 hours
  // would miss it. `from` is in the query key, so a render after midnight asks for the new day.
  const to = new Date(from)
  to.setDate(to.getDate() + 1)
  return useQuery({
    queryKey: ['orders', { kitchenPreorders: from.toISOString() }],
    queryFn: () => kitchenQueueService.preordersDue(api, from.toISOString(), to.toISOString()),
    refetchInterval: 60_000,
  })
}

const kitchenTimes = z.object({
  key: z.string(),
  label: z.string(),
  items: numberOrZero,
  avg_minutes: numberOrZero,
  max_minutes: numberOrZero,
  late_items: numberOrZero,
})
export type KitchenTimesRow = z.output<typeof kitchenTimes>

const fetchKitchenTimes = rpcRows('report_kitchen_times', kitchenTimes)

export function useKitchenTimes(args: {
  p_from: string | null
  p_to: string | null
  p_late_minutes: number
}) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_kitchen_times', args),
    queryFn: () => fetchKitchenTimes(api, args),
  })
}

/**
 * The average is weighted by dishes: 10 at 6 minutes and 30 at 10 minutes give 360 / 40 = 9, not
 * 8.
 */
export function kitchenTimesSummary(rows: readonly KitchenTimesRow[]) {
  const sum = (of: (row: KitchenTimesRow) => number) => rows.reduce((total, row) => total + of(row), 0)
  const items = sum((row) => row.items)
  const late = sum((row) => row.late_items)
  // Divides by the number of dishes and rounds to one decimal, or gives 0 if there are none. One
  // late dish of three: 100 / 3 becomes 33.3.
  const tenths = (number: number) => (items > 0 ? Math.round((number / items) * 10) / 10 : 0)
  // The leading 0 in `Math.max` keeps an empty report from yielding -Infinity.
  return {
    items,
    avg: tenths(sum((row) => row.avg_minutes * row.items)),
    max: Math.max(0, ...rows.map((row) => row.max_minutes)),
    late,
    latePct: tenths(late * 100),
  }
}
