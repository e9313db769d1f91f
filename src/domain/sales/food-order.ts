import type { FoodOrderDraft } from '../cart/cart-state.ts'

type Customer = { id: string | null; name: string | null; phone: string | null }

/** The cart's restaurant order as the server takes it, with the kitchen's order and with the sale that pays it. */
export function foodOrderPayload(order: FoodOrderDraft, customer: Customer | null = null) {
  const isTable = order.orderType === 'dine_in'
  const isDelivery = order.orderType === 'delivery'
  const forDelivery = (text: string) => (isDelivery && text.trim()) || null
  return {
    order_id: order.orderId,
    order_type: order.orderType,
    table_id: isTable ? order.tableId : null,
    guests: isTable ? Math.max(1, order.guests || 1) : 0,
    customer_id: customer?.id ?? null,
    customer_name: order.customerName.trim() || (customer?.name ?? null),
    phone: order.phone.trim() || (customer?.phone ?? null),
    address: forDelivery(order.address),
    notes: order.notes.trim() || null,
    delivery_fee: isDelivery ? Math.max(0, order.deliveryFee || 0) : 0,
    driver_name: forDelivery(order.driverName),
    seen: order.seen && {
      order_type: order.seen.orderType,
      table_id: order.seen.tableId,
      items: [...order.seen.items],
    },
  }
}
export type FoodOrderPayload = ReturnType<typeof foodOrderPayload>
