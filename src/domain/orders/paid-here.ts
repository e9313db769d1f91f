import { useQuery } from '@tanstack/react-query'
import { round4 } from '#src/core/rounding.ts'
import type { FoodOrderPayload } from '../sales/food-order.ts'
import type { SourceDocument } from '../sales/sale-payload.ts'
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
 * The documents of a kind whose sale waits on this device: nobody may be asked to pay them again. A sale names the one that
 * handed its cart over, and those that it pays beside it in its `meta`.
 */
export function useSoldHere(kind: string): readonly string[] {
  const { data = [] } = useQuery({
    queryKey: ['pos-food-tables', 'sold-here', kind],
    queryFn: async () => {
      const { sales } = await readQueuedWork()
      return sales.flatMap(({ sale, status }) => {
        if (status === 'synced') return []
        const source = sale.source_document as SourceDocument | null | undefined
        const named = (sale.meta as Record<string, unknown> | null | undefined)?.[`${kind}_id`]
        return [source?.kind === kind && source.id, named].filter((id) => typeof id === 'string')
      })
    },
    networkMode: 'always',
    staleTime: 0,
  })
  return data
}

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
