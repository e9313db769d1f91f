import { formatQty } from '#src/core/numbers.ts'
import type { DineOrder, DiningTable } from '#src/domain/orders/records.ts'
import type { Tone } from '#src/ui/tones.ts'

/** The tables of each part of the hall, in the order in which they are listed. */
export const groupByZone = (tables: readonly DiningTable[]): [string, DiningTable[]][] => [
  ...Map.groupBy(tables, (table) => table.zone?.trim() || 'عام'),
]

/** How long ago, short enough for a card: "7 د", "2 س 5 د". */
export function sinceLabel(time: string, now: number): string {
  const minutes = Math.max(0, Math.floor((now - Date.parse(time)) / 60_000))
  return minutes < 60 ? `${minutes} د` : `${Math.floor(minutes / 60)} س ${minutes % 60} د`
}

/** What a glance at the table's card says. */
export function tableTone(order: Pick<DineOrder, 'status'> | undefined): {
  label: string
  tone: Tone | null
} {
  switch (order?.status) {
    case undefined:
      return { label: 'خالية', tone: null }
    case 'ready':
      return { label: 'جاهز', tone: 'success' }
    case 'preparing':
      return { label: 'قيد التحضير', tone: 'primary' }
    case 'served':
      return { label: 'تم التقديم', tone: 'neutral' }
    default:
      return { label: 'مشغولة', tone: 'warning' }
  }
}

/** The open orders of each table, the oldest first. */
export const ordersByTable = (orders: readonly DineOrder[]): ReadonlyMap<string, DineOrder[]> =>
  Map.groupBy(
    orders.filter((order) => order.table_id && order.order_type === 'dine_in'),
    (order) => String(order.table_id),
  )

export const pieces = (quantity: number): string => `×${formatQty(quantity)}`
