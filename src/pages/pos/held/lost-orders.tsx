/*
 * Fetches the orders that count as lost and draws each one like a held cart, to be taken back or
 * cancelled. The hook supplies the list, and the component turns one order into the props that
 * card and row share. Both actions refresh under 'orders', the first part of the hook's query key.
 */
import { useQuery } from '@tanstack/react-query'
import { useStore } from 'zustand'
import { useApi } from '#src/core/runtime.tsx'
import type { DineOrder } from '#src/domain/orders/records.ts'
import { openItems, openPieces } from '#src/domain/orders/split-bill.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { useAction } from '#src/ui/use-action.ts'
import { lostOrders, recallOrder } from '../food/food-orders.ts'
import { HeldCard, HeldRow } from './held-row.tsx'

export function useLostOrders(isShown = true): readonly DineOrder[] {
  const api = useApi()
  // One that is taken back or parked meanwhile is lost no more.
  const held = useStore(heldSalesStore, (state) => state.held)
  // The sale ids are part of the key, so parking or taking back a cart asks the server again.
  const { data = [] } = useQuery({
    queryKey: ['orders', 'lost', held.map(({ saleId }) => saleId)],
    queryFn: () => lostOrders(api),
    enabled: isShown,
    // A changed key has no data yet; the former rows stay on screen until its answer comes.
    placeholderData: (before) => before,
    staleTime: 0,
  })
  return data
}

interface LostOrderProps {
  order: DineOrder
  /** In the list; a phone's cards have none. */
  position?: number
  onRecalled: () => void
}

export function LostOrder({ order, position, onRecalled }: LostOrderProps) {
  const api = useApi()
  const recall = useAction({
    call: () => recallOrder(api, order),
    refresh: [['orders']],
    onDone: onRecalled,
  })
  const cancel = useAction({
    call: () => api.rpc('order_cancel', { p_order_id: order.id }),
    confirm: () => ({
      title: 'إلغاء الطلب',
      body: 'المطبخ لديه هذا الطلب، وقد يكون في سلة كاشير آخر الآن. هل تلغيه؟ لا يمكن التراجع.',
      confirmLabel: 'إلغاء الطلب',
      cancelLabel: 'رجوع',
      danger: true,
    }),
    refresh: [['orders']],
  })
  const dishes = openItems(order)
  // Only open pieces count: two at 15 and one at 10 sum to 40. Missing label parts leave no stray
  // separator.
  const held = {
    label: [order.order_number, order.customer_name, order.phone].filter(Boolean).join(' · '),
    isJoined: true,
    items: dishes.map((dish) => ({ productName: dish.product_name, quantity: openPieces(dish) })),
    sum: dishes.reduce((sum, dish) => sum + openPieces(dish) * dish.unit_price, 0),
    heldAt: new Date(order.created_at),
    busy: recall.busy || cancel.busy,
    onRecall: () => void recall.run(),
    onRemove: () => void cancel.run(),
  }
  // Compared with undefined, so position 0 still draws a row.
  return position === undefined ? <HeldCard {...held} /> : <HeldRow {...held} position={position} />
}
