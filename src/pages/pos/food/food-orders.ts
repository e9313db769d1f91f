import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { round4 } from '#src/core/rounding.ts'
import { dishOfLine } from '#src/domain/cart/adding.ts'
import { type CartState, type FoodOrderDraft, newFoodOrder } from '#src/domain/cart/cart-state.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { type CartLine, newCartLine } from '#src/domain/cart/line.ts'
import { isBundleProduct } from '#src/domain/catalogue/bundles.ts'
import { priceWithModifiers, readModifierChoices } from '#src/domain/catalogue/modifiers.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { readPaidHere, withPaidHere } from '#src/domain/orders/paid-here.ts'
import {
  type DineOrder,
  type DineOrderItem,
  type DiningTable,
  headerOfOrder,
} from '#src/domain/orders/records.ts'
import { openPieces } from '#src/domain/orders/split-bill.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { foodOrderPayload, headerDraft, withHeader, withTry } from '#src/domain/sales/food-order.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { takeOrderChanges } from '#src/domain/sales/order-changes.ts'
import { type SeenDish, withDishChanges } from '#src/domain/sales/seen-dishes.ts'
import { classifySyncError, isConnectivityError } from '#src/offline/failures.ts'
import { toast } from '#src/ui/toast.tsx'
import { linesAddedSince } from '../checkout/sell-cart.ts'
import { holdCart } from '../held/hold-cart.ts'
import { allOpenOrders, openOrder } from './food-records.ts'
import { keepTyped } from './keep-typed.ts'
import { asArguments, callUpsert, orderKind } from './upsert-food-order.ts'

export type FoodOrderUpsert = {
  foodOrder: FoodOrderDraft
  items: readonly CartLine[]
  /** Of the cart: a new order takes it, so that a repeat after a lost answer finds that order. */
  cartId?: string
  customerId?: string | null
  customerName?: string | null
  customerPhone?: string | null
  saleId?: string | null
}

export async function upsertFoodOrder(api: ApiClient, input: FoodOrderUpsert) {
  const { customerId = null, customerName = null, customerPhone = null } = input
  const order = foodOrderPayload(input.foodOrder, {
    id: customerId,
    name: customerName,
    phone: customerPhone,
  })
  const reply = await callUpsert(
    api,
    asArguments({
      ...order,
      cart_id: input.cartId ?? null,
      items: foodOrderItemsPayload(input.items),
      sale_id: input.saleId ?? null,
    }),
  )
  return { orderId: reply.order_id, orderNumber: reply.order_number, reply }
}

const orderPrice = 'سعر الطلب'

/** An order knows pieces and their price alone: what was taken off or given on top is in the price from then on. */
function asOrdered(line: CartLine): CartLine {
  const { quantity, freeQty, discount, unitPrice } = line
  if (discount <= 0 && freeQty <= 0) return line
  const pieces = quantity + freeQty
  const price = round4(Math.max(0, unitPrice * quantity - discount) / pieces)
  const agreed = { unitPrice: price, manualPrice: true, priceLabel: orderPrice }
  return { ...line, ...agreed, quantity: pieces, freeQty: 0, discount: 0 }
}

const foodOrderItemsPayload = (items: readonly CartLine[]) =>
  items.map(asOrdered).map(({ productId, productName, quantity, unitPrice, note, meta }) => ({
    product_id: productId,
    product_name: productName,
    quantity,
    unit_price: unitPrice,
    notes: note,
    course: 1,
    meta: { ...meta },
  }))

type Dishes = Pick<CartState, 'items' | 'foodOrder'>

const dishesOf = (items: readonly CartLine[]): string =>
  items
    .map(asOrdered)
    .map((line) => `${dishOfLine(line)}×${line.quantity}@${round4(line.unitPrice)}`)
    .sort()
    .join('|')

/** The kitchen has the order as it stands in the cart. */
export const isInKitchen = ({ items, foodOrder }: Dishes): boolean =>
  foodOrder.sentToKitchen &&
  (!foodOrder.seen ||
    (foodOrder.seen.dishes === dishesOf(items) && foodOrder.seen.orderType === foodOrder.orderType))

export function sendRefusal({ items, foodOrder }: Dishes, hasTables: boolean): string | null {
  if (items.length === 0) return 'أضف أصنافاً إلى الطلب أولاً قبل الإرسال للمطبخ'
  if (!useAppStore.getState().online) return 'الإرسال الفوري لشاشة المطبخ يتطلب اتصالاً بالشبكة'
  if (foodOrder.orderType === 'dine_in' && !foodOrder.tableId && hasTables) {
    return 'اختر الطاولة أولاً لطلب الصالة أو حوّل النوع إلى «سفري»'
  }
  return null
}

/** Sends the cart to the kitchen and answers the order's number. `clear` then makes room for the next customer. */
export async function sendFoodOrder(api: ApiClient, clear: boolean): Promise<string> {
  const sent = cartStore.getState()
  sent.patchFoodOrder(withTry(sent.foodOrder))
  const { orderNumber, reply } = await upsertFoodOrder(api, {
    foodOrder: sent.foodOrder,
    items: sent.items,
    cartId: sent.saleId,
    customerId: handoffStore.getState().customerId,
  }).catch((error) => {
    takeOrderChanges(error, sent.saleId)
    throw error
  })
  const others = clear ? noLines : await linesOf(api, reply.others).catch(() => noLines)
  const cart = cartStore.getState()
  // Held, emptied or sold while the answer was on its way: the order is in the kitchen, the till has moved on.
  if (cart.saleId !== sent.saleId) return orderNumber
  const takeChanges = (lines: readonly CartLine[]) => withDishChanges(lines, reply.changes, dishOfLine)
  const ordered = takeChanges(sent.items.map(asOrdered))
  const tableId = reply.table_id ?? null
  cart.patchFoodOrder({
    ...(reply.header && withHeader(cart.foodOrder, sent.foodOrder, reply.header)),
    orderId: reply.order_id,
    orderNumber,
    orderType: reply.order_type,
    tableId,
    tableName: reply.table_name ?? null,
    sentToKitchen: true,
    seen: {
      orderType: reply.order_type,
      tableId,
      items: [...reply.items, ...others.seen],
      dishes: dishesOf([...ordered, ...others.lines]),
      ...(reply.header && { headers: [reply.header] }),
    },
  })
  if (clear) {
    // Somebody may have gone on typing.
    await leaveOrder(api, sent.items)
    return orderNumber
  }
  const present = cart.items.map((line) => (sent.items.includes(line) ? asOrdered(line) : line))
  cart.replaceItems([...takeChanges(present), ...others.lines])
  if (reply.changes.length > 0) {
    cart.select(null)
    toast.warning(`أصناف من الطلب ${orderNumber} دُفعت أو أُلغيت من جهاز آخر — خرجت من السلة`)
  } else if (others.lines.length > 0) {
    toast.info(`في الطلب ${orderNumber} أصناف من جهاز آخر — أُضيفت إلى السلة`)
  }
  return orderNumber
}

/** What was scanned since the cart held only these lines is the next customer's, and stays. */
export function emptyCart(lines: readonly CartLine[] = cartStore.getState().items): void {
  const { items, clear, setItems } = cartStore.getState()
  const added = linesAddedSince(lines, items)
  clear()
  handoffStore.getState().clear()
  if (added.length > 0) setItems(added)
}

/** Empties the cart once its order has what was typed for it. Where that can't be written it throws, and the cart stays. */
export async function leaveOrder(api: ApiClient, lines = cartStore.getState().items): Promise<void> {
  const { saleId } = cartStore.getState()
  await keepTyped(api)
  if (cartStore.getState().saleId === saleId) emptyCart(lines)
}

/** The page of the orders shows those that have left the till. A bakery has none: only the till itself can bring one back. */
export function isOnlyInTill({ orderId }: Pick<FoodOrderDraft, 'orderId'>): boolean {
  return orderId !== null && isWithoutOrdersPage()
}

function isWithoutOrdersPage(): boolean {
  const { kitchen = false, dine_in: hasPage = false } = useAppStore.getState().profile?.features ?? {}
  return kitchen && !hasPage
}

/**
 * In a shop without a page of orders: the open ones that lie neither in this till nor among the parked carts. Their tab was
 * closed, or somebody else has signed in, and the kitchen cooks them all the same.
 */
export async function lostOrders(api: ApiClient): Promise<DineOrder[]> {
  if (!isWithoutOrdersPage() || !useAppStore.getState().online) return []
  const [orders, paid] = await Promise.all([allOpenOrders(api), readPaidHere()])
  const kept = [cartStore.getState(), ...heldSalesStore.getState().held].map(
    (cart) => cart.foodOrder?.orderId,
  )
  return withPaidHere(orders, paid, Date.now()).filter(({ id }) => !kept.includes(id))
}

/** Nobody wants the cart any more: where no page would show its order, that ends with it, and the log has what was cooked. */
export async function giveUpOrder(api: ApiClient, order: FoodOrderDraft | undefined): Promise<void> {
  if (!order?.orderId || !isOnlyInTill(order)) return
  await api.rpc('order_cancel', { p_order_id: order.orderId }).catch((error) => {
    // A refusal says that the order has ended before.
    if (classifySyncError(error) === 'transient') throw error
  })
}

/** Makes room for another order. What the kitchen has stays on its table; everything else is parked. */
async function leaveCart(api: ApiClient): Promise<void> {
  const cart = cartStore.getState()
  const { orderId, orderType, tableId } = cart.foodOrder
  if (cart.items.length === 0 && !orderId) return
  const isOnTable = orderType === 'dine_in' && tableId !== null && isInKitchen(cart)
  if (isOnTable || cart.items.length === 0) return leaveOrder(api)
  void holdCart(api, cart.items)
  emptyCart()
}

/**
 * A cart that is an order already takes it along to a free table, and makes room for the order of an occupied one. Other
 * lines become a new order for the table.
 */
export async function chooseTable(
  api: ApiClient,
  table: DiningTable | null,
  orders: readonly DineOrder[],
): Promise<void> {
  const { items, foodOrder, patchFoodOrder } = cartStore.getState()
  const { orderId, seen } = foodOrder
  // An order that stands at no table would be found by nobody.
  if (!table && orderId) return
  const place = { tableId: table?.id ?? null, tableName: table?.name ?? null }
  const [order, ...more] = orders.filter(({ id }) => id !== orderId)
  if (table && order && (items.length === 0 || orderId)) {
    if (more.length === 0) return recallOrder(api, order, table.name)
    await leaveCart(api)
    // Several orders: the cashier says which.
    patchFoodOrder({ ...place, orderType: 'dine_in', orderId: null, orderNumber: null, seen: null })
    return
  }
  if (orderId) {
    await api.rpc('order_move', { p_order_id: orderId, p_table_id: place.tableId })
  }
  const isFree = table !== null && orders.length === 0
  const atTable = { tableId: place.tableId, orderType: 'dine_in' } as const
  patchFoodOrder({
    ...place,
    seen: orderId
      ? seen && { ...seen, ...atTable }
      : isFree
        ? { ...atTable, items: [], dishes: '', headers: seen?.headers ?? [] }
        : null,
  })
}

const closedElsewhere = (number: string | null) => `الطلب ${number} أُغلق أو دُمج من جهاز آخر`

async function presentOrder(api: ApiClient, { id, order_number }: DineOrder): Promise<DineOrder> {
  const present = await openOrder(api, id)
  if (!present) throw new Error(closedElsewhere(order_number))
  const [order] = withPaidHere([present], await readPaidHere(), Date.now())
  if (!order) throw new Error(`الطلب ${order_number} مدفوع على هذا الجهاز، وفاتورته بانتظار المزامنة`)
  return order
}

/** Puts an open order into the till; `listed` is it as the till shows it, without what was paid here. */
export async function recallOrder(
  api: ApiClient,
  listed: DineOrder,
  tableName: string | null = null,
): Promise<void> {
  // The list may be some seconds old, and the order paid elsewhere. Without a line the list has to do.
  const order = await presentOrder(api, listed).catch((error) => {
    if (isConnectivityError(error)) return listed
    throw error
  })
  const { lines, seen } = await linesOf(api, order.order_items)

  await leaveCart(api)
  const { setItems, patchFoodOrder } = cartStore.getState()
  setItems(lines)
  if (order.customer_id) handoffStore.getState().set({ customerId: order.customer_id })
  const tableId = order.table_id ?? null
  const orderType = orderKind.parse(order.order_type)
  const header = headerOfOrder(order)
  patchFoodOrder({
    ...newFoodOrder(),
    ...headerDraft(header),
    orderId: order.id,
    orderNumber: order.order_number,
    orderType,
    tableId,
    tableName,
    sentToKitchen: order.status === 'preparing' || order.status === 'ready',
    seen: { orderType, tableId, items: seen, dishes: dishesOf(lines), headers: [header] },
  })
  const number = order.order_number
  toast.success(tableName ? `تم استدعاء طلب ${tableName} (${number})` : `تم استدعاء الطلب ${number}`)
}

const isCloseTo = (price: number, other: number) => Math.abs(price - other) <= 0.001

const noLines: { lines: CartLine[]; seen: SeenDish[] } = { lines: [], seen: [] }

/** What of an order is still to be paid, as the till sells it. */
async function linesOf(api: ApiClient, items: readonly DineOrderItem[]): Promise<typeof noLines> {
  const open = items
    .filter((item) => openPieces(item) > 0)
    .sort((a, b) => a.created_at.localeCompare(b.created_at))
  if (open.length === 0) return noLines
  const found = await posProductLookup.byIds(api, [...new Set(open.map((item) => String(item.product_id)))])
  const products = new Map(found.map((product) => [product.id, product]))
  const sold = open.flatMap((item) => {
    const product = products.get(String(item.product_id))
    if (!product) return []
    const { sell_price: base } = product
    const price = item.unit_price
    const choices = readModifierChoices(item.meta)
    const manual = !isCloseTo(price, base)
    const line = newCartLine(product, { price, qty: openPieces(item), base, manual, special: null })
    return {
      id: item.id,
      line: {
        ...line,
        // A bundle is limited by its parts, not by a stock of its own.
        ...(isBundleProduct(product) && { isService: true, stockQty: 0 }),
        priceLabel: isCloseTo(price, priceWithModifiers(base, choices)) ? null : orderPrice,
        note: item.notes || null,
        meta: { ...item.meta, dishes: [{ id: item.id, pieces: line.quantity }] },
      },
    }
  })
  const lines = sold.map(({ line }) => line)
  return {
    lines,
    seen: sold.map(({ id, line }) => ({ id, dish: dishOfLine(line), quantity: line.quantity })),
  }
}
