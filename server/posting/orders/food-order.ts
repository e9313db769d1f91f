import { randomUUID } from 'node:crypto'
import { round4 } from '#src/core/rounding.ts'
import { lineMergeKey, noteInKey } from '#src/domain/cart/adding.ts'
import type { TillPrices } from '#src/domain/cart/measure.ts'
import { headerChanges, type OrderHeader } from '#src/domain/orders/order-header.ts'
import { crumb } from '#src/domain/orders/sold-dishes.ts'
import {
  changesByOthers,
  type DishChange,
  type SeenDish,
  withDishChanges,
} from '#src/domain/sales/seen-dishes.ts'
import type { Db } from '../../database/connection.ts'
import { notFound } from '../../refusal.ts'
import { nextNumber } from '../books/numbers.ts'
import type { FoodOrderInput, Objection } from '../sale-input.ts'
import { begunPieces, type DroppedDish, logDropped, menuOf, sendDishes } from './order-dishes.ts'
import { tellOfUnpaidFee } from './order-fees.ts'
import { writeHeader } from './order-header.ts'
import { type PayingSale, payDishes } from './order-payment.ts'
import {
  assertRoom,
  isFinished,
  type KnownOrder,
  lockOrder,
  lockTable,
  ordersOnTable,
  refreshOrder,
} from './order-state.ts'

export interface FoodOrderLine {
  /** The line of a sale that sells it. */
  sold_by?: string
  product_id: string | null
  product_name: string
  quantity: number
  unit_price: number
  notes: string | null
  course?: number
  meta: Readonly<Record<string, unknown>>
}

export interface OrderItem extends FoodOrderLine {
  id: string
  status: string
  paid_qty: number
}

interface OpenItem extends OrderItem {
  ticket_qty: number
  /** Whose own prices it may have, when it got its price, and which that is, whatever the till says. */
  priced_for: string | null
  priced_at: string
  price: number
  /** Its `meta` as the order has it. */
  ordered: FoodOrderLine['meta']
}

export interface SavedFoodOrder {
  order_id: string
  order_number: string
  order_type: string
  status: string
  table_id: string | null
  table_name: string | null
  header: OrderHeader | undefined
  /** The items that the till's lines are by now. */
  items: SeenDish[]
  /** What had been paid or taken back before: the till's lines must follow. */
  changes: DishChange[]
  /** Of the items, those that are new or have another price. */
  priced: string[]
  /** What else is on the order and not paid yet: another waiter's items, or those of the table it was merged into. */
  others: OrderItem[]
}

/** A till's cart beside the order that it is, which stays locked until its transaction ends. */
export interface FoodOrderPlan {
  order: FoodOrderInput
  cartId: string
  id: string
  known: KnownOrder | undefined
  isMerged: boolean
  /** What this till has changed of the header. */
  header: Partial<OrderHeader>
  present: PresentItems
  kept: KeptItem[]
  added: FoodOrderLine[]
}

/** An item of the order, with the lines that are some of its pieces. */
type KeptItem = OpenItem & { pieces: { line: FoodOrderLine; quantity: number }[] }

const finishedBefore = 'طلب المطعم أُغلق قبل هذه الفاتورة من مكان آخر — راجعه في شاشة الطلبات'
const changedBefore = 'أصناف من طلب المطعم دُفعت أو أُلغيت من مكان آخر قبل هذه الفاتورة — راجعه في شاشة الطلبات'

/**
 * Compares a till's cart with its order. What others have paid, cancelled or taken back meanwhile speaks against it; from a
 * queue an order that has ended stays as it is, which null says.
 */
export async function planFoodOrder(
  db: Db,
  order: FoodOrderInput,
  lines: readonly FoodOrderLine[],
  sale: Pick<PayingSale, 'id' | 'offline_synced'> | null,
  object: Objection,
): Promise<FoodOrderPlan | null> {
  const cartId = sale?.id ?? order.cart_id ?? randomUUID()
  const asked = order.order_id ?? cartId
  const known = (await lockOrder(db, asked)) ?? (await orderBegunElsewhere(db, order, cartId, sale === null))
  if (known?.order_type === 'preorder') {
    object(isPreorder(known), 'other_document')
    return null
  }
  const isMerged = known !== undefined && known.id !== asked
  // A cart that doesn't know its order has lost the answer that named it, and others may have ordered since.
  const seen = order.seen?.items ?? (order.order_id ? undefined : [])
  const present = await presentItems(db, known, { seen, cartId }, lines)
  const isLate = sale?.offline_synced === true
  const hasEnded = known && (isFinished(known) || (isMerged && order.order_id && !order.seen))
  if (hasEnded) {
    const isCancelled = known.status !== 'closed'
    const reason = isCancelled && sale === null ? sendAgain : endedElsewhere(known)
    const details = isCancelled && sale === null ? undefined : whatChanged(known, present)
    object(isLate ? finishedBefore : reason, isCancelled ? 'order_cancelled' : 'order_closed', details)
    return null
  }
  const header = known ? changedHeader(known, { order, isMerged, isLate }, object) : {}
  if (sale && present.changes.length > 0) {
    object(isLate ? changedBefore : changedElsewhere, 'order_changed', whatChanged(known, present))
  }
  return { order, cartId, id: known?.id ?? asked, known, isMerged, header, present, ...planItems(present) }
}

/** What a till has typed for an order that the kitchen has, without its dishes: the cart makes room for the next customer. */
export async function keepHeader(db: Db, order: FoodOrderInput, object: Objection) {
  const known = order.order_id ? await lockOrder(db, order.order_id) : undefined
  if (!known || known.order_type === 'preorder') throw notFound('الطلب غير موجود')
  if (isFinished(known)) object(endedElsewhere(known), 'order_closed')
  const isMerged = known.id !== order.order_id
  const header = changedHeader(known, { order, isMerged }, object)
  await saveHeader(db, { order, id: known.id, known, isMerged, header })
  const state = await refreshOrder(db, known.id)
  return { ...state, header: (await lockOrder(db, known.id))?.header }
}

/** A till that doesn't say what it has read, as those of before, has changed everything. */
function changedHeader(
  known: KnownOrder,
  { order, isMerged, isLate = false }: Pick<FoodOrderPlan, 'order' | 'isMerged'> & { isLate?: boolean },
  object: Objection,
): Partial<OrderHeader> {
  const believed = order.seen?.headers ?? []
  // An order that this one has joined has guests of its own.
  if (isMerged && believed.length === 0) return {}
  const { changed, contested } = headerChanges(known.header, order, believed)
  if (contested.length > 0) {
    const number = known.order_number
    const reason = isLate
      ? `عدّل شخص آخر بيانات الطلب ${number} قبل هذه الفاتورة، وبقي ما كتبه`
      : `عدّل شخص آخر بيانات الطلب ${number} منذ أخذته السلة، وبقي ما كتبه — راجعها ثم أعد المحاولة`
    object(reason, 'header_changed', { header: known.header })
  }
  return changed
}

/**
 * Brings an order up to what the till holds, or makes it; the kitchen has it from then on. Its sale settles the items and,
 * when nothing else is open, closes the order and frees the table.
 */
export async function saveFoodOrder(
  db: Db,
  plan: FoodOrderPlan,
  { sale, prices }: { sale: PayingSale | null; prices: TillPrices },
): Promise<SavedFoodOrder> {
  const { id, present } = plan
  await saveHeader(db, plan)
  const customerId = (sale ?? plan.order).customer_id
  const { written, dropped } = await writeItems(db, plan, { customerId, isSold: sale !== null, prices })
  if (sale) {
    const dishes = written.map((item) => ({ id: item.id, pieces: item.quantity }))
    await payDishes(db, id, sale, dishes)
  } else await assertRoom(db, id)
  const saved = await refreshOrder(db, id)
  await logDropped(db, saved, dropped)
  await tellOfUnpaidFee(db, saved)
  const { changes, others, gone } = present
  const before = new Map(present.own.map((item) => [item.id, item.unit_price]))
  return {
    ...saved,
    header: sale ? undefined : (await lockOrder(db, id))?.header,
    items: [...written.map(asSeen), ...gone],
    changes,
    priced: written.filter((item) => before.get(item.id) !== item.unit_price).map((item) => item.id),
    others,
  }
}

/**
 * The order that has the dishes which this cart has sent before its answer was lost. Two waiters may also open one free
 * table: the dishes of the second go onto the order of the first.
 */
async function orderBegunElsewhere(
  db: Db,
  { order_id, order_type, table_id, seen }: FoodOrderInput,
  cartId: string,
  joins: boolean,
): Promise<KnownOrder | undefined> {
  if (order_id) return undefined
  const own = await db.value<string>`select order_id from order_items where cart_id = ${cartId} limit 1`
  if (own) return lockOrder(db, own)
  const wasFree = table_id && order_type === 'dine_in' && seen?.table_id === table_id
  if (!joins || !wasFree) return undefined
  await lockTable(db, table_id)
  const [first] = await ordersOnTable(db, table_id)
  return first && lockOrder(db, first.id)
}

/** It has a deposit, and a sale of its own. */
export const isPreorder = ({ order_number: number }: KnownOrder): string =>
  `الطلب ${number} طلب مسبق — خذه إلى السلة من شاشة الطلبات المسبقة`

const sendAgain = 'أُلغي الطلب من جهاز آخر — أعد الإرسال إن أردته طلباً جديداً'

const endedElsewhere = ({ status, order_number: number, invoice_number: invoice }: KnownOrder): string =>
  status === 'cancelled'
    ? `الطلب ${number} أُلغي من جهاز آخر — خرجت أصنافه من السلة`
    : invoice
      ? `الطلب ${number} مدفوع بالفاتورة ${invoice} من جهاز آخر — خرجت أصنافه من السلة`
      : `الطلب ${number} أُغلق من جهاز آخر — خرجت أصنافه من السلة`

const changedElsewhere =
  'أصناف من هذا الطلب دُفعت أو عُدّلت أو أُلغيت من جهاز آخر وخرجت من السلة — راجع المبلغ ثم أكّد الدفع'

const whatChanged = (known: KnownOrder | undefined, { changes, own, gone }: PresentItems) => ({
  header: known?.header,
  changes,
  items: [...own.map(asSeen), ...gone],
})

async function saveHeader(
  db: Db,
  {
    id,
    order,
    known,
    isMerged,
    header,
  }: Pick<FoodOrderPlan, 'id' | 'order' | 'known' | 'isMerged' | 'header'>,
): Promise<void> {
  const { seen, order_type, table_id, customer_id } = order
  if (known) {
    // Only what this till has changed: the table may have been moved from the page of the orders.
    const isUnmoved = order.order_id && seen && seen.order_type === order_type && seen.table_id === table_id
    const place = isUnmoved ? {} : { order_type, table_id }
    await writeHeader(
      db,
      known,
      isMerged ? header : { ...header, ...place, ...(customer_id && { customer_id }) },
    )
    return
  }
  const row = JSON.stringify({ ...order, id, order_number: await nextNumber(db, 'ORD') })
  await db.rows`
    insert into orders (id, order_number, order_type, table_id, customer_id, customer_name, phone, address, guests, notes,
                        delivery_fee, driver_name)
    select o.id, o.order_number, o.order_type, (select t.id from dining_tables t where t.id = o.table_id),
           (select c.id from customers c where c.id = o.customer_id), o.customer_name, o.phone, o.address, o.guests, o.notes,
           o.delivery_fee, o.driver_name
      from jsonb_populate_record(null::orders, ${row}::jsonb) o`
}

interface PresentItems {
  /** Unpaid, and known to the till; with so many pieces as are left to pay. */
  own: OpenItem[]
  others: OrderItem[]
  /** From this cart and paid by another: the till keeps them in mind with no pieces, or they would count as lost again. */
  gone: SeenDish[]
  changes: DishChange[]
  /** The till's lines with the changes in them. */
  lines: FoodOrderLine[]
}

/** Compares the till's lines with the order, which others may have changed. */
async function presentItems(
  db: Db,
  order: KnownOrder | undefined,
  { seen, cartId }: { seen: readonly SeenDish[] | undefined; cartId: string },
  lines: readonly FoodOrderLine[],
): Promise<PresentItems> {
  const items = order
    ? // What the kitchen has begun comes first: pieces that are taken back are those that it has yet to begin.
      await db.rows<OpenItem & { cart_id: string | null }>`
    select id, product_id, product_name, quantity - paid_qty as quantity, paid_qty, ticket_qty, unit_price, notes, cart_id, status,
           coalesce(meta, '{}') as meta, priced_for, created_at as priced_at, unit_price as price, coalesce(meta, '{}') as ordered
      from order_items where order_id = ${order.id} order by status = 'pending', created_at, id for update`
    : []
  // Nobody pays for what was cancelled.
  const isCancelled = order?.status === 'cancelled'
  const open = isCancelled ? [] : items.filter((item) => item.quantity > crumb)
  if (!seen && !isCancelled) return { own: open, others: [], gone: [], changes: [], lines: [...lines] }
  const known = new Map((seen ?? items.map(asSeen)).map((item) => [item.id, item]))
  // The till has seen what it has sent itself, also when no answer told it so.
  for (const item of items) {
    if (item.cart_id === cartId && !known.has(item.id)) known.set(item.id, asSeen(item))
  }
  const asKnown = open.map((item) => withKnownNote(item, known.get(item.id)))
  const own = asKnown.filter((item) => known.get(item.id)?.dish === dishOf(item))
  const isOwn = new Set(own.map(({ id }) => id))
  const changes = changesByOthers(lines.map(asDish), [...known.values()], own.map(asDish))
  return {
    own,
    // One with other options is another dish: the till has yet to ask for it.
    others: open.filter(({ id }) => !isOwn.has(id)),
    gone: items
      .filter((item) => item.cart_id === cartId && !open.includes(item))
      .map((item) => ({ ...asSeen(item), quantity: 0 })),
    changes,
    lines: withDishChanges(lines, changes, dishOf),
  }
}

/** Another waiter's note stays on the order, and the dish is the one that the till has. */
const withKnownNote = (item: OpenItem, seen: SeenDish | undefined): OpenItem =>
  seen ? { ...item, notes: noteInKey(seen.dish) } : item

async function writeItems(
  db: Db,
  { id: orderId, cartId, present: { own }, kept, added: wanted }: FoodOrderPlan,
  { customerId, isSold, prices }: { customerId: string | null; isSold: boolean; prices: TillPrices },
): Promise<{ written: OrderItem[]; dropped: DroppedDish[] }> {
  const menu = menuOf(prices)
  const added = wanted.map((line) => ({
    course: 1,
    ...menu.named(line, isSold),
    meta: menu.metaOf(line),
    id: randomUUID(),
    status: 'pending',
    paid_qty: 0,
  }))
  const left = kept.map(
    ({ id, quantity, unit_price, meta: { modifiers, modifiers_base, dishes, ...meta } }) => ({
      id,
      quantity,
      unit_price,
      meta,
    }),
  )
  await db.rows`
    with own as (
      select * from jsonb_to_recordset(${JSON.stringify(own.map(({ id }) => ({ id })))}::jsonb) as o (id uuid)
    ), kept as (
      select * from jsonb_to_recordset(${JSON.stringify(left)}::jsonb)
        as k (id uuid, quantity numeric, unit_price numeric, meta jsonb)
    ), gone as (
      delete from order_items i using own
       where i.id = own.id and i.order_id = ${orderId} and i.paid_qty = 0 and i.id not in (select id from kept)
    ), left_over as (
      update order_items i
         set quantity = i.paid_qty + coalesce(k.quantity, 0), unit_price = coalesce(k.unit_price, i.unit_price),
             priced_for = case when k.unit_price <> i.unit_price then ${customerId} else i.priced_for end,
             meta = coalesce(i.meta, '{}') || coalesce(k.meta, '{}'), updated_at = app.now()
        from own left join kept k on k.id = own.id
       where i.id = own.id and i.order_id = ${orderId} and (k.id is not null or i.paid_qty > 0)
    )
    insert into order_items (id, order_id, product_id, product_name, quantity, unit_price, notes, course, cart_id, meta, priced_for)
    select a.id, ${orderId}, (select p.id from products p where p.id = a.product_id), a.product_name, a.quantity,
           a.unit_price, a.notes, a.course, ${cartId}, a.meta, ${customerId}
      from jsonb_to_recordset(${JSON.stringify(added)}::jsonb) as a (id uuid, product_id uuid, product_name text,
             quantity numeric, unit_price numeric, notes text, course int, meta jsonb)`
  const written = [...kept, ...added]
  // Its sale sends them by itself.
  if (!isSold) await sendDishes(db, orderId, { items: written.map(({ id }) => id) })
  const keptPieces = new Map(kept.map((item) => [item.id, item.quantity]))
  const dropped = own.map((item) => ({
    name: item.product_name,
    pieces: begunPieces(item) - (keptPieces.get(item.id) ?? 0),
  }))
  return { written, dropped }
}

const dishOf = ({ product_id, product_name, meta, notes }: FoodOrderLine): string =>
  lineMergeKey(product_id ?? product_name, meta, notes)
const asDish = (line: FoodOrderLine) => ({ dish: dishOf(line), quantity: line.quantity })
const asSeen = (item: OrderItem): SeenDish => ({ id: item.id, ...asDish(item) })

/**
 * Which items of the order stay, with how many pieces, and which come to it. What the kitchen has begun stays the item
 * that it is: further pieces of the same dish are an item of their own.
 */
function planItems({ own, lines }: PresentItems): Pick<FoodOrderPlan, 'kept' | 'added'> {
  const portions = lines.map((line) => ({ line, dish: dishOf(line), left: line.quantity }))
  const kept = own.flatMap((item) => {
    const alike = portions.filter(({ dish, left }) => left > 0.0001 && dish === dishOf(item))
    // Two tills may have the same dish at two prices.
    const ownPrice = alike.filter(({ line }) => line.unit_price === item.unit_price)
    const pieces: KeptItem['pieces'] = []
    let quantity = 0
    let worth = 0
    for (const portion of new Set([...ownPrice, ...alike])) {
      const part = Math.min(item.quantity - quantity, portion.left)
      portion.left -= part
      quantity += part
      worth += part * portion.line.unit_price
      pieces.push({ line: portion.line, quantity: part })
    }
    const [first] = alike
    return first && quantity > 0
      ? { ...item, quantity, unit_price: round4(worth / quantity), meta: first.line.meta, pieces }
      : []
  })
  const added = portions.filter(({ left }) => left > 0.0001)
  return { kept, added: added.map(({ line, left }) => ({ ...line, quantity: left })) }
}
