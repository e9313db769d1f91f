import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import { dishOfLine } from '../cart/adding.ts'
import { cartStore } from '../cart/cart-store.ts'
import { dishChange, seenDish, withDishChanges } from './seen-dishes.ts'

const refusalDetails = z.object({ changes: z.array(dishChange), items: z.array(seenDish) })

/**
 * Another till has paid, or taken back, dishes of the restaurant order in this cart: the refusal names them, and they leave
 * the cart. What the order has lost as a whole goes on as a new one, with the dishes that nobody has paid.
 */
export function takeOrderChanges(error: unknown, cartId: string): void {
  if (!(error instanceof ApiError) || cartStore.getState().saleId !== cartId) return
  const { items, foodOrder, select, replaceItems, setItems, patchFoodOrder } = cartStore.getState()
  const details = refusalDetails.safeParse(error.details).data
  const left = withDishChanges(items, details?.changes ?? [], dishOfLine)
  if (error.code === 'order_changed' && details) {
    select(null)
    replaceItems(left)
    if (foodOrder.seen) patchFoodOrder({ seen: { ...foodOrder.seen, items: details.items } })
  } else if (error.code === 'order_closed' || error.code === 'order_cancelled') {
    setItems(left)
    patchFoodOrder({ orderId: null, orderNumber: null, sentToKitchen: false, seen: null })
  }
}
