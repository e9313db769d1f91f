import type { FoodOrderDraft } from '../cart/cart-state.ts'
import type { OrderHeader } from '../orders/order-header.ts'

type Customer = { id: string | null; name: string | null; phone: string | null }

/** The cart's restaurant order as the server takes it, with the kitchen's order and with the sale that pays it. */
export function foodOrderPayload(order: FoodOrderDraft, customer: Customer | null = null) {
  return {
    order_id: order.orderId,
    order_type: order.orderType,
    table_id: order.orderType === 'dine_in' ? order.tableId : null,
    customer_id: customer?.id ?? null,
    ...headerOf(order, customer),
    seen: order.seen && {
      order_type: order.seen.orderType,
      table_id: order.seen.tableId,
      items: [...order.seen.items],
      headers: [...(order.seen.headers ?? [])],
    },
  }
}
export type FoodOrderPayload = ReturnType<typeof foodOrderPayload>

/** The header's fields as the cart and as the server call them, and whether only one kind of order has them. */
const fields = [
  ['guests', 'guests', true],
  ['customerName', 'customer_name', false],
  ['phone', 'phone', false],
  ['notes', 'notes', false],
  ['address', 'address', true],
  ['deliveryFee', 'delivery_fee', true],
  ['driverName', 'driver_name', true],
] as const

type HeaderDraft = Pick<FoodOrderDraft, (typeof fields)[number][0]>

/** As the till's fields show it. */
export const headerDraft = (header: OrderHeader): HeaderDraft => ({
  guests: header.guests || 1,
  customerName: header.customer_name ?? '',
  phone: header.phone ?? '',
  notes: header.notes ?? '',
  address: header.address ?? '',
  deliveryFee: header.delivery_fee,
  driverName: header.driver_name ?? '',
})

/** A field that nobody has changed at this till is sent as it was read, so that the server knows it for that. */
function headerOf(order: FoodOrderDraft, customer: Customer | null = null): OrderHeader {
  const { orderType, seen } = order
  const isDelivery = orderType === 'delivery'
  const forDelivery = (text: string) => (isDelivery && text.trim()) || null
  const typed = {
    guests: orderType === 'dine_in' ? Math.max(1, order.guests || 1) : 0,
    customer_name: order.customerName.trim() || (customer?.name ?? null),
    phone: order.phone.trim() || (customer?.phone ?? null),
    notes: order.notes.trim() || null,
    address: forDelivery(order.address),
    delivery_fee: isDelivery ? Math.max(0, order.deliveryFee || 0) : 0,
    driver_name: forDelivery(order.driverName),
  }
  const read = seen?.headers?.[0]
  if (!read) return typed
  const before = headerDraft(read)
  const kept = fields.filter(
    ([own, , isOfKind]) => order[own] === before[own] && (!isOfKind || orderType === seen?.orderType),
  )
  return { ...typed, ...Object.fromEntries(kept.map(([, name]) => [name, read[name]])) }
}

/**
 * Something was typed for the order that doesn't stand on it yet. Its kind alone doesn't count: whoever presses «سفري» before
 * they make room means the next customer.
 */
export function hasTypedSince(order: FoodOrderDraft): boolean {
  const read = order.seen?.headers?.[0]
  if (!order.orderId || !read) return false
  const before = headerDraft(read)
  return fields.some(([own]) => order[own] !== before[own])
}

/**
 * The order while it is being written: without an answer nobody knows whether this stands there. A new one is then known by its
 * cart, and others may have written on it before it is sent again.
 */
export function withTry({ seen, ...order }: FoodOrderDraft): Pick<FoodOrderDraft, 'seen'> {
  const headers = seen?.headers ?? []
  // Parked by an earlier release: what stood on it isn't known.
  if (order.orderId && headers.length === 0) return { seen }
  const nothingSeen = { orderType: order.orderType, tableId: null, items: [], dishes: '' }
  return { seen: { ...(seen ?? nothingSeen), headers: [...headers, headerOf({ ...order, seen })] } }
}

/** Takes over what stands on the order by now. What was typed since `sent` stays. */
export const withHeader = (order: FoodOrderDraft, sent: FoodOrderDraft, header: OrderHeader): HeaderDraft =>
  followed(order, header, (own) => order[own] !== sent[own])

/** The same after a refusal: where others have changed what was typed here, theirs stays, and the cashier has been told. */
export function withOthersHeader(order: FoodOrderDraft, header: OrderHeader): Partial<FoodOrderDraft> {
  const { seen } = order
  const believed = seen?.headers ?? []
  const before = believed[0] && headerDraft(believed[0])
  const isTyped = (own: keyof HeaderDraft, name: keyof OrderHeader) =>
    !before || (order[own] !== before[own] && believed.some((other) => other[name] === header[name]))
  return {
    ...followed(order, header, isTyped),
    seen: seen && { ...seen, headers: [header] },
  }
}

function followed(
  order: FoodOrderDraft,
  header: OrderHeader,
  isTyped: (own: keyof HeaderDraft, name: keyof OrderHeader) => boolean,
): HeaderDraft {
  const present = headerDraft(header)
  const typed = fields.flatMap(([own, name]) => (isTyped(own, name) ? [[own, order[own]]] : []))
  return { ...present, ...Object.fromEntries(typed) }
}
