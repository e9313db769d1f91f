import { z } from 'zod'
import { ApiError } from '#src/core/api-error.ts'
import { round4 } from '#src/core/rounding.ts'
import { dishOfLine } from '../cart/adding.ts'
import { cartStore } from '../cart/cart-store.ts'
import type { CartLine } from '../cart/line.ts'
import { orderHeader } from '../orders/order-header.ts'
import { dishesInLine } from '../orders/sold-dishes.ts'
import { handoffStore } from './cart-handoff.ts'
import { withOthersHeader } from './food-order.ts'
import { dishChange, seenDish, withDishChanges } from './seen-dishes.ts'

const dishesGone = z.object({
  dishes: z.array(z.object({ id: z.string(), pieces: z.number() })),
  is_delivery_paid: z.boolean().default(false),
})

const refusalDetails = z.object({
  header: orderHeader.optional(),
  changes: z.array(dishChange).optional(),
  items: z.array(seenDish).optional(),
})

/**
 * Another till has paid, or taken back, dishes of the restaurant order in this cart: the refusal names them, and they leave
 * the cart. What the order has lost as a whole goes on as a new one, with the dishes that nobody has paid. A cart of which
 * nothing is left ends whole, or the next customer would sit at that table and pay that driver.
 */
export function takeOrderChanges(error: unknown, cartId: string): void {
  if (!(error instanceof ApiError) || cartStore.getState().saleId !== cartId) return
  const { items, foodOrder, select, replaceItems, setItems, patchFoodOrder, clear } = cartStore.getState()
  if (error.code === 'dishes_changed') {
    const { dishes = [], is_delivery_paid: isDriverPaid } = dishesGone.safeParse(error.details).data ?? {}
    const left = withoutDishes(items, dishes)
    select(null)
    if (isDriverPaid) {
      handoffStore.getState().set({ extraFee: 0, extraFeeLabel: null })
      patchFoodOrder({ deliveryFee: 0 })
    }
    if (left.length > 0) replaceItems(left)
    else clear()
    return
  }
  const details = refusalDetails.safeParse(error.details).data
  const left = withDishChanges(items, details?.changes ?? [], dishOfLine)
  const hasEnded = error.code === 'order_closed' || error.code === 'order_cancelled'
  if (left.length === 0 && (hasEnded || error.code === 'order_changed')) {
    clear()
    return
  }
  // With what others have written on the order, and without a fee that its driver has.
  if (details?.header) patchFoodOrder(withOthersHeader(foodOrder, details.header))
  const { seen } = cartStore.getState().foodOrder
  if (error.code === 'order_changed' && details) {
    select(null)
    replaceItems(left)
    if (seen && details.items) patchFoodOrder({ seen: { ...seen, items: details.items } })
  } else if (hasEnded) {
    setItems(left)
    patchFoodOrder({ orderId: null, orderNumber: null, sentToKitchen: false, seen: null })
  }
}

/** The lines of a handed-over order without the pieces that nobody has to pay here any more. */
function withoutDishes(
  lines: readonly CartLine[],
  gone: readonly { id: string; pieces: number }[],
): CartLine[] {
  const left = new Map(gone.map((dish) => [dish.id, dish.pieces]))
  return lines.flatMap((line) => {
    let taken = 0
    const dishes = dishesInLine(line.meta, line.quantity + line.freeQty).flatMap((dish) => {
      const off = Math.min(dish.pieces, left.get(dish.id) ?? 0)
      left.set(dish.id, (left.get(dish.id) ?? 0) - off)
      taken += off
      const pieces = round4(dish.pieces - off)
      return pieces > 0 ? { ...dish, pieces } : []
    })
    if (taken === 0) return line
    const quantity = round4(line.quantity - taken)
    return quantity > 0 ? { ...line, quantity, meta: { ...line.meta, dishes } } : []
  })
}
