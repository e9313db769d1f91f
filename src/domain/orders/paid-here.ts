import { useQuery } from '@tanstack/react-query'
import { useAppStore, useOnline } from '#src/core/app-store.ts'
import { round4 } from '#src/core/rounding.ts'
import type { QueuedSale } from '#src/core/sync-status.ts'
import { isOfflineDbAvailable, openOfflineDb } from '#src/offline/database.ts'
import { documentsPaid } from '#src/offline/queued-sale.ts'
import type { FoodOrderPayload } from '../sales/food-order.ts'
import { deliveryFeeLabel } from './service-charge.ts'
import { crumb, dishesInLine } from './sold-dishes.ts'

/** Pieces of a dish that this device has sold, and when the server got them, in milliseconds. */
export type PaidDish = {
  id: string
  pieces: number
  sentAt: number | null
  /** The driver was paid with it. */
  delivery?: boolean
}

export const readPaidHere = async (): Promise<PaidDish[]> =>
  (await salesOfDevice()).flatMap(({ sale, items, syncedAt }) => {
    const sentAt = syncedAt === null ? null : Date.parse(syncedAt)
    const order = sale.food_order as FoodOrderPayload | undefined
    const dishes = order
      ? (order.seen?.items ?? []).map(({ id, quantity }) => ({ id, pieces: quantity }))
      : (items as SoldLine[]).flatMap(({ quantity = 0, free_qty = 0, meta }) =>
          dishesInLine(meta, quantity + free_qty),
        )
    const fees = (sale.meta as { extra_fee_label?: unknown } | undefined)?.extra_fee_label
    const delivery = String(fees ?? '').includes(deliveryFeeLabel)
    return dishes.map(({ id, pieces }) => ({ id, pieces, sentAt, delivery }))
  })

type SoldLine = { quantity?: number; free_qty?: number; meta?: Record<string, unknown> }

async function salesOfDevice(): Promise<QueuedSale[]> {
  const tenantId = useAppStore.getState().tenant?.id
  if (!tenantId || !isOfflineDbAvailable()) return []
  try {
    const db = await openOfflineDb()
    return await db.sale_queue.where('tenantId').equals(tenantId).toArray()
  } catch (failure) {
    console.warn('What this device has sold could not be read', failure)
    return []
  }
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
  const isListed = ({ syncedAt }: QueuedSale) =>
    online && syncedAt !== null && Date.now() - Date.parse(syncedAt) > listAge
  return (await salesOfDevice()).flatMap((sold) => (isListed(sold) ? [] : documentsPaid(sold.sale)))
}

/** Milliseconds after which a page reads its list again when it is opened. */
const listAge = 60_000

const nothing: readonly PaidDish[] = []

export function usePaidHere(enabled = true): readonly PaidDish[] {
  const online = useOnline()
  const { data = nothing } = useQuery({
    queryKey: ['pos-food-tables', 'paid-dishes', { online }],
    queryFn: readPaidHere,
    enabled,
    networkMode: 'always',
    staleTime: 0,
  })
  return data
}

type Dish = { id: string; product_id: string | null; quantity: number; paid_qty: number }

/**
 * An order as it is once the server has these sales. One that was read after the server got a sale has its pieces already, and
 * nobody may take them off twice.
 */
export function asPaidHere<Item extends Dish, Order extends { order_items: readonly Item[] }>(
  order: Order,
  paid: readonly PaidDish[],
  readAt: number,
): Order {
  const unread = paid.filter(({ sentAt }) => sentAt === null || sentAt >= readAt)
  const order_items = order.order_items.map((item) => {
    const pieces = unread.reduce((sum, dish) => sum + (dish.id === item.id ? dish.pieces : 0), 0)
    return pieces > 0 ? { ...item, paid_qty: Math.min(item.quantity, round4(item.paid_qty + pieces)) } : item
  })
  const isDriverPaid = unread.some(
    ({ id, delivery }) => delivery && order_items.some((item) => item.id === id),
  )
  return { ...order, order_items, ...(isDriverPaid && { delivery_fee: 0 }) }
}

/** The same of a list of open orders: what is paid here isn't offered again. */
export const withPaidHere = <Item extends Dish, Order extends { order_items: readonly Item[] }>(
  orders: readonly Order[],
  paid: readonly PaidDish[],
  readAt: number,
): Order[] =>
  orders.flatMap((listed) => {
    const order = asPaidHere<Item, Order>(listed, paid, readAt)
    const isPaidHere = order.order_items.some((item, place) => item !== listed.order_items[place])
    const isOpen = order.order_items.some((item) => item.product_id && item.quantity - item.paid_qty > crumb)
    return isPaidHere && !isOpen ? [] : order
  })
