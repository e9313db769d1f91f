import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { foodOrderPayload, hasTypedSince, withHeader, withTry } from '#src/domain/sales/food-order.ts'
import { takeOrderChanges } from '#src/domain/sales/order-changes.ts'
import { isConnectivityError, withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import { toast } from '#src/ui/toast.tsx'
import { asArguments, callUpsert } from './upsert-food-order.ts'

/** Milliseconds that the next customer waits for a server that does not answer. */
const patience = 5_000

/**
 * Writes on the order what was typed for it after the kitchen had it: telephone, address, fee, guests. Call it before the order
 * leaves the cart, and leave it there when this throws.
 */
export async function keepTyped(api: ApiClient): Promise<void> {
  const { saleId } = cartStore.getState()
  await writeTyped(api).catch((error) => {
    if (isConnectivityError(error)) throw new Error(unkept, { cause: error })
    // It was paid or cancelled elsewhere: there is nothing left to write on.
    if (error instanceof ApiError && error.code === 'order_closed') {
      if (cartStore.getState().saleId === saleId) toast.warning(error.message)
      return
    }
    takeOrderChanges(error, saleId)
    throw error
  })
}

/**
 * The same while the cart stays: the page of the orders may bill it, or the cashier sign out. It changes nothing in the cart
 * when it fails, so that whoever leaves or pays is told.
 */
export async function writeTyped(api: ApiClient): Promise<void> {
  const { saleId, foodOrder: sent, patchFoodOrder } = cartStore.getState()
  if (!hasTypedSince(sent)) return
  patchFoodOrder(withTry(sent))
  const { customerId: id } = handoffStore.getState()
  const order = foodOrderPayload(sent, { id, name: null, phone: null })
  const reply = await withinTime(browserHost, callUpsert(api, asArguments(order)), patience)
  const { saleId: inTill, foodOrder: present } = cartStore.getState()
  if (!reply.header || inTill !== saleId || !present.seen) return
  const place = { orderType: reply.order_type, tableId: reply.table_id ?? null }
  const isMoved = present.orderType !== sent.orderType || present.tableId !== sent.tableId
  patchFoodOrder({
    ...withHeader(present, sent, reply.header),
    ...(!isMoved && { ...place, tableName: reply.table_name ?? null }),
    seen: { ...present.seen, ...place, headers: [reply.header] },
  })
  // Somebody has gone on typing.
  await writeTyped(api)
}

const unkept = 'لم يُحفظ ما كُتب للطلب لأن الخادم لا يرد — علّق السلة، أو أعد المحاولة عند عودة الاتصال'
