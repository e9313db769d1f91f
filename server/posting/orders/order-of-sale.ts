import { randomUUID } from 'node:crypto'
import { round4 } from '#src/core/rounding.ts'
import type { TillPrices } from '#src/domain/cart/measure.ts'
import { readModifierChoices } from '#src/domain/catalogue/modifiers.ts'
import { crumb, dishesInLine, type SoldDish } from '#src/domain/orders/sold-dishes.ts'
import type { Db } from '../../database/connection.ts'
import type { SourceLine } from '../prices/source-documents.ts'
import type { Objection, SaleInput, SaleItemInput } from '../sale-input.ts'
import {
  type FoodOrderLine,
  type FoodOrderPlan,
  isPreorder,
  planFoodOrder,
  saveFoodOrder,
} from './food-order.ts'
import { begunPieces, type DroppedDish, logDropped, menuOf } from './order-dishes.ts'
import { driversFee, tellOfUnpaidFee } from './order-fees.ts'
import { hasPart, payDishes } from './order-payment.ts'
import { isFinished, type KnownOrder, lockOrder, type OrderState, refreshOrder } from './order-state.ts'

/** The restaurant order that a sale pays, at least in part, locked for as long as its posting takes. */
export interface OrderOfSale {
  /** The pieces that it settles, each at the price of its dish: nothing else of the sale has an order's price. */
  settled: SourceLine[]
  /** The till's own cart is the order. */
  plan?: FoodOrderPlan
  /** The page of the orders has handed the cart over. */
  bill?: Bill
}

interface Bill {
  order: KnownOrder
  dishes: SoldDish[]
  /** What was added at the till: the kitchen has yet to hear of it. */
  added: SaleItemInput[]
  /** Options that the kitchen has made and the till took off. */
  dropped: DroppedDish[]
}

/**
 * Finds the dishes that a sale pays for, wherever their order was merged. What somebody else has paid or cancelled meanwhile
 * speaks against the sale. Call it before customers are locked.
 */
export async function orderOfSale(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  object: Objection,
): Promise<OrderOfSale | null> {
  const { source_document: source, food_order: own } = sale
  if (own) {
    const plan = await planFoodOrder(db, own, items.map(orderLine), sale, object)
    if (plan?.known) assertOneDelivery(plan.known, sale, object)
    return plan && { plan, settled: plan.kept.flatMap(settledPieces) }
  }
  const order = source?.kind === 'order' ? await lockOrder(db, source.id) : undefined
  if (!order) return null
  if (order.order_type === 'preorder') {
    object(isPreorder(order), 'other_document')
    return null
  }
  return billOf(db, order, sale, items, object)
}

/** Guests may have moved while their bill lay in a till: their invoice names the table where they sit. */
export function withPresentTable({ meta }: SaleInput, { plan, bill }: OrderOfSale): SaleInput['meta'] {
  const order = plan?.known ?? bill?.order
  const isAtTable = meta?.table_name && order?.order_type === 'dine_in'
  return isAtTable ? { ...meta, table_name: order.table_name } : meta
}

const orderLine = (item: SaleItemInput): FoodOrderLine => ({
  ...item,
  sold_by: item.id,
  // The kitchen makes what is given on top, too.
  quantity: item.quantity + item.free_qty,
  unit_price: round4((item.unit_price * item.quantity) / (item.quantity + item.free_qty)),
  notes: typeof item.meta?.note === 'string' ? item.meta.note : null,
  meta: item.meta ?? {},
})

const settledPieces = ({ pieces, ...item }: FoodOrderPlan['kept'][number]): SourceLine[] =>
  pieces.flatMap(({ line, quantity }) =>
    settledPiece({ ...item, meta: item.ordered }, quantity, line.sold_by),
  )

interface PricedDish {
  product_id: string | null
  price: number
  /** With the options that are in this price. */
  meta: SourceLine['meta']
  priced_for: string | null
  priced_at: string
}

/** A dish that no invoice can hold has no price to lend. */
const settledPiece = (
  { product_id, price, meta, priced_for, priced_at }: PricedDish,
  quantity: number,
  soldBy: string | undefined,
): SourceLine[] =>
  product_id && soldBy
    ? [
        {
          product_id,
          quantity,
          unit_price: price,
          discount: 0,
          free_qty: 0,
          meta,
          priced_for,
          priced_at,
          sold_by: soldBy,
          is_made: true,
        },
      ]
    : []

async function billOf(
  db: Db,
  order: KnownOrder,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  object: Objection,
): Promise<OrderOfSale> {
  const { source_document: source } = sale
  const present = await db.rows<
    PricedDish & { id: string; product_name: string; status: string; ticket_qty: number; open: number }
  >`
    select id, product_id, product_name, status, ticket_qty, unit_price as price, meta, priced_for, created_at as priced_at,
           -- Nobody pays for what was cancelled, or lies in an order that ended days before its sale was taken back.
           case when ${isFinished(order)} then 0 else quantity - paid_qty end as open
      from order_items where order_id = ${order.id}`
  const known = new Map(present.map((dish) => [dish.id, dish]))
  const added: SaleItemInput[] = []
  const dishes: SoldDish[] = []
  const settled: SourceLine[] = []
  const missing: { id: string; pieces: number }[] = []
  const changed: string[] = []
  const dropped: DroppedDish[] = []
  for (const item of items) {
    const quantity = item.quantity + item.free_qty
    // Only what is sold is paid: a tea is no lamb, whatever its line says.
    const named = dishesInLine(item.meta, quantity).filter(
      ({ id }) => (known.get(id)?.product_id ?? item.product_id) === item.product_id,
    )
    for (const asked of named) {
      const dish = known.get(asked.id)
      const left = dish?.open ?? 0
      // The last part of a split may ask for a hair more than the first ones have left.
      const pieces = Math.min(asked.pieces, left)
      if (asked.pieces - pieces > crumb) missing.push({ id: asked.id, pieces: asked.pieces - pieces })
      if (!dish || pieces <= crumb) continue
      dish.open = left - pieces
      if (asked.price !== undefined && Math.abs(asked.price - dish.price) > crumb)
        changed.push(dish.product_name)
      dropped.push(...optionsOff(dish, item, begunPieces({ ...dish, quantity: pieces })))
      // The other guests of a merged order have nothing to do with this one's split.
      const share = order.id === source?.id ? asked.share : undefined
      dishes.push({ ...asked, pieces, share })
      settled.push(...settledPiece(dish, pieces, item.id))
    }
    const more = quantity - named.reduce((sum, dish) => sum + dish.pieces, 0)
    if (more > crumb) added.push({ ...item, quantity: more, free_qty: 0 })
  }
  if (missing.length > 0) {
    const names = present.filter(({ id }) => missing.some((dish) => dish.id === id))
    const what = names.map((dish) => `«${dish.product_name}»`).join('، ') || 'أصناف'
    const reason = `${what} من الطلب ${order.order_number} دُفعت أو أُلغيت من جهاز آخر — خرجت من السلة، راجع المبلغ ثم أكّد الدفع`
    object(reason, 'dishes_changed', { dishes: missing, is_delivery_paid: order.is_delivery_paid })
  }
  if (changed.length > 0) {
    const what = changed.map((name) => `«${name}»`).join('، ')
    const reason = `تغيّر ${what} في الطلب ${order.order_number} بعد أن أخذته السلة — خذ الطلب إليها من جديد`
    object(reason, 'document_changed')
  }
  const share = dishes.find((dish) => dish.share)?.share
  if (share && (await hasPart(db, order.id, share.part))) {
    object(
      `الفاتورة ${share.part} من ${share.parts} للطلب ${order.order_number} دُفعت من جهاز آخر — أعد فتح التقسيم من شاشة الطلبات`,
      'order_changed',
    )
  }
  assertOneDelivery(order, sale, object)
  return { settled, bill: { order, dishes, added, dropped } }
}

function assertOneDelivery(order: KnownOrder, sale: SaleInput, object: Objection): void {
  const { order_type: type, order_number: number, is_delivery_paid: isPaid } = order
  if (type !== 'delivery' || !isPaid || driversFee(sale) === 0) return
  const reason = sale.offline_synced
    ? `رسوم توصيل الطلب ${number} دُفعت بفاتورة أخرى أيضاً`
    : `رسوم توصيل الطلب ${number} دُفعت بفاتورة أخرى — تُحذف من هذه الفاتورة، راجع المبلغ ثم أكّد الدفع`
  object(reason, 'dishes_changed', { dishes: [], is_delivery_paid: true })
}

function optionsOff(
  { product_name: name, meta }: PricedDish & { product_name: string },
  item: SaleItemInput,
  pieces: number,
): DroppedDish[] {
  const sold = readModifierChoices(item.meta ?? {})
  const off = readModifierChoices(meta ?? {}).filter(
    (made) => made.price_delta > 0 && !sold.some((choice) => choice.option_id === made.option_id),
  )
  return off.map((option) => ({ name: `${name} (${option.name})`, pieces }))
}

/** Once the sale is written: settles the pieces that it sold, no more. Answers their order as it is then. */
export async function payOrder(
  db: Db,
  { plan, bill }: OrderOfSale,
  sale: SaleInput,
  prices: TillPrices,
): Promise<PaidOrder | null> {
  if (bill) return payBill(db, bill, sale, prices)
  return plan ? saveFoodOrder(db, plan, { sale, prices }) : null
}

type PaidOrder = Omit<OrderState, 'total'>

async function payBill(
  db: Db,
  { order, dishes, added, dropped }: Bill,
  sale: SaleInput,
  prices: TillPrices,
): Promise<PaidOrder> {
  const menu = menuOf(prices)
  const more = added.map((item) => ({
    id: randomUUID(),
    product_id: item.product_id,
    product_name: menu.named(item, true).product_name,
    quantity: item.quantity,
    unit_price: item.unit_price,
    notes: typeof item.meta?.note === 'string' ? item.meta.note : null,
    meta: menu.metaOf({ ...item, meta: item.meta ?? {} }),
    priced_for: sale.customer_id,
  }))
  if (more.length > 0) {
    // What was cancelled as a whole ends as one that was paid in part does: with what the guests have had after all.
    if (order.status === 'cancelled') await reopenWithout(db, order.id)
    await db.rows`
      insert into order_items (id, order_id, product_id, product_name, quantity, unit_price, notes, meta, priced_for)
      select a.id, ${order.id}, (select p.id from products p where p.id = a.product_id), a.product_name, a.quantity,
             a.unit_price, a.notes, a.meta, a.priced_for
        from jsonb_populate_recordset(null::order_items, ${JSON.stringify(more)}::jsonb) a`
  }
  await payDishes(db, order.id, sale, [
    ...dishes,
    ...more.map(({ id, quantity }) => ({ id, pieces: quantity })),
  ])
  const state = await refreshOrder(db, order.id)
  await logDropped(db, state, dropped)
  await tellOfUnpaidFee(db, state)
  return state
}

async function reopenWithout(db: Db, id: string): Promise<void> {
  await db.rows`delete from order_items where order_id = ${id} and paid_qty = 0`
  await db.rows`update orders set status = 'open', closed_at = null where id = ${id}`
}
