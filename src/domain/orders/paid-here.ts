import { useQuery } from '@tanstack/react-query'
import { useAppStore, useOnline } from '#src/core/app-store.ts'
import { round4 } from '#src/core/rounding.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable, openOfflineDb } from '#src/offline/database.ts'
import { documentsPaid } from '#src/offline/queued-sale.ts'
import type { FoodOrderPayload } from '../sales/food-order.ts'
import { readQueuedWork } from '../shifts/queued-figures.ts'
import { crumb, dishesInLine } from './sold-dishes.ts'

/** Pieces of dishes, by their id, that this device has sold and the server doesn't know of yet. */
export type PaidHere = ReadonlyMap<string, number>

export async function readPaidHere(): Promise<PaidHere> {
  const paid = new Map<string, number>()
  const add = (id: string, pieces: number) => paid.set(id, (paid.get(id) ?? 0) + pieces)
  const { sales } = await readQueuedWork()
  for (const { sale, items, status } of sales) {
    if (status === 'synced') continue
    const order = sale.food_order as FoodOrderPayload | undefined
    for (const dish of order?.seen?.items ?? []) add(dish.id, dish.quantity)
    if (order) continue
    for (const line of items as { quantity?: number; free_qty?: number; meta?: Record<string, unknown> }[]) {
      const pieces = (line.quantity ?? 0) + (line.free_qty ?? 0)
      for (const dish of dishesInLine(line.meta, pieces)) add(dish.id, dish.pieces)
    }
  }
  return paid
}

/**
 * The documents that this device has sold, for lists that don't say so yet: nobody may be asked to pay them again. That is so
 * while the sale waits here, and in a list that was read before it went out: soon renewed with a line, never without one.
 */
export function useSoldHere(): readonly string[] {
  const online = useOnline()
  const { data = [] } = useQuery({
    queryKey: ['pos-food-tables', 'sold-here', { online }],
    queryFn: () => readSoldHere(online),
    networkMode: 'always',
    staleTime: 0,
  })
  return data
}

async function readSoldHere(online: boolean): Promise<string[]> {
  const tenantId = useAppStore.getState().tenant?.id
  if (!tenantId || !isOfflineDbAvailable()) return []
  const db = await openOfflineDb()
  const sales = await db.sale_queue.where('tenantId').equals(tenantId).toArray()
  const isListed = ({ syncedAt }: QueuedSale) =>
    online && syncedAt !== null && Date.now() - Date.parse(syncedAt) > listAge
  return sales.flatMap((sold) => (isListed(sold) ? [] : documentsPaid(sold.sale)))
}

/** Milliseconds after which a page reads its list again when it is opened. */
const listAge = 60_000

const nothing: PaidHere = new Map()

export function usePaidHere(enabled = true): PaidHere {
  const { data = nothing } = useQuery({
    queryKey: ['pos-food-tables', 'paid-here'],
    queryFn: readPaidHere,
    enabled,
    networkMode: 'always',
  })
  return data
}

type Dish = { id: string; product_id: string | null; quantity: number; paid_qty: number }

/** The orders as they are once the server has these sales: what is paid here isn't offered again. */
export const withPaidHere = <Item extends Dish, Order extends { order_items: readonly Item[] }>(
  orders: readonly Order[],
  paid: PaidHere,
): Order[] =>
  paid.size === 0
    ? [...orders]
    : orders.flatMap((order) => {
        const items = order.order_items.map((item) => {
          const pieces = paid.get(item.id)
          return pieces
            ? { ...item, paid_qty: Math.min(item.quantity, round4(item.paid_qty + pieces)) }
            : item
        })
        const isPaid =
          items.some((item) => paid.has(item.id)) &&
          items.every((item) => !item.product_id || item.quantity - item.paid_qty <= crumb)
        return isPaid ? [] : { ...order, order_items: items }
      })
