import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { changedMeanwhile } from '#src/core/changed-fields.ts'
import { headerChanges, orderHeader } from '#src/domain/orders/order-header.ts'
import { crumb } from '#src/domain/orders/sold-dishes.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { nextNumber } from '../books/numbers.ts'
import { tillPrices } from '../prices/price-rights.ts'
import { begunPieces, type DroppedDish, logDropped, menuOf, sendDishes } from './order-dishes.ts'
import { tellOfDroppedFees, tellOfUnpaidFee } from './order-fees.ts'
import { writeHeader } from './order-header.ts'
import {
  assertRoom,
  isFinished,
  type KnownOrder,
  lockOrder,
  lockTable,
  mostDishes,
  type OrderState,
  ordersOnTable,
  refreshOrder,
} from './order-state.ts'

/*
 * Waiters, tills, sales and the kitchen share one order of the restaurant, and no table request writes it. What waiters, the
 * kitchen and timed tables do to it stands here. `food-order.ts` takes over a till's cart and keeps what others have changed
 * since the cart has `seen` it, `order-of-sale.ts` finds the dishes that a sale pays, and `order-payment.ts` notes how many
 * pieces of which. What stands on an order beside its dishes is written by `order-header.ts`, so that nobody takes back what
 * others have written there, and `order-fees.ts` tells of fees that nobody has paid. `src/domain/orders/` holds what screens
 * need of all this.
 *
 * New dishes have the store's price with that of their options (`menuOf`), whatever the page says. A sale has an order's
 * price for the pieces that it pays and no others: its lines name their dishes in `meta.dishes`, and what was added beside
 * them at the till becomes new dishes.
 */

const written = z
  .string()
  .nullable()
  .transform((value) => value?.trim() || null)
const words = written.default(null)

export const newOrder = z.object({
  /** Made by the device: sent again after a lost answer, it is still one order. */
  id: z.guid().default(() => randomUUID()),
  order_type: z.enum(['dine_in', 'takeaway', 'delivery']).default('dine_in'),
  table_id: z.guid().nullish().default(null),
  guests: z.number().int().min(0).max(10_000).default(0),
  customer_name: words,
  phone: words,
  address: words,
  notes: words,
})

/** Opens an order. Where somebody else has opened one on the table a moment ago, it is that one. */
export async function openOrder(db: Db, order: z.output<typeof newOrder>): Promise<OrderState> {
  if (order.table_id) {
    await lockTable(db, order.table_id)
    const [first] = order.order_type === 'dine_in' ? await ordersOnTable(db, order.table_id) : []
    if (first) return refreshOrder(db, first.id)
    const table =
      await db.value<string>`select id from dining_tables where id = ${order.table_id} for key share`
    if (!table) throw notFound('هذه الطاولة حُذفت')
  }
  const known = await lockOrder(db, order.id)
  if (!known) {
    const number = await nextNumber(db, 'ORD')
    await db.rows`
      insert into orders (id, order_number, order_type, table_id, guests, customer_name, phone, address, notes)
      values (${order.id}, ${number}, ${order.order_type}, ${order.table_id}, ${order.guests}, ${order.customer_name},
              ${order.phone}, ${order.address}, ${order.notes})`
  }
  return refreshOrder(db, known?.id ?? order.id)
}

const course = z.number().int().min(1).max(4)
const meta = z.record(z.string(), z.unknown())

export const orderChanges = z.object({
  header: z
    .object({
      guests: z.number().int().min(0).max(10_000),
      customer_name: written,
      phone: written,
      address: written,
      notes: written,
    })
    .partial()
    .nullish(),
  /** The header as the waiter has read it, and as they have tried to write it since. */
  believed: z.array(orderHeader.partial()).default([]),
  add: z
    .array(
      z.object({
        id: z.guid().default(() => randomUUID()),
        product_id: z.guid().nullish().default(null),
        product_name: z.string().min(1),
        quantity: z.number().positive().default(1),
        /** Pages of before send what they have read; the store's own price counts. */
        unit_price: z.number().optional(),
        notes: words,
        course: course.default(1),
        meta: meta.default({}),
      }),
    )
    .max(mostDishes)
    .default([]),
  change: z
    .array(
      z.object({
        id: z.guid(),
        /** So many pieces more or fewer: two people who press at once both count. */
        by: z.number().optional(),
        notes: written.optional(),
        course: course.optional(),
        unit_price: z.number().optional(),
        /** Keys to write; null takes one away. Other options change the price by what they cost. */
        meta: meta.optional(),
      }),
    )
    .max(mostDishes)
    .default([]),
  remove: z.array(z.guid()).default([]),
  /** To the kitchen: all that it hasn't had, or one course. */
  send: z.union([z.literal('all'), course]).nullish(),
  /** So many pieces stand on a ticket that was printed. It sends nothing. */
  printed: z
    .array(z.object({ id: z.guid(), pieces: z.number().positive() }))
    .max(mostDishes)
    .default([]),
})
export type OrderChanges = z.input<typeof orderChanges>

interface NewDish {
  id: string
  product_id: string | null
  product_name: string
  quantity: number
  unit_price: number
  notes: string | null
  course: number
  meta: Readonly<Record<string, unknown>>
}

interface Dish extends NewDish {
  paid_qty: number
  ticket_qty: number
  status: string
}

export interface ChangedOrder extends OrderState {
  /** What went to the kitchen with this change: the cook gets a ticket of it, and of nothing else. */
  sent: Dish[]
}

/** Changes an open order as a whole: what others have done to it meanwhile stays. */
export async function changeOrder(
  db: Db,
  orderId: string,
  { header, believed, add, change, remove, send, printed }: z.output<typeof orderChanges>,
): Promise<ChangedOrder> {
  const order = await openOrderOf(db, orderId)
  const dishes = new Map((await dishesOf(db, order.id)).map((dish) => [dish.id, dish]))
  const named = change.flatMap(({ id, meta }) => {
    const dish = dishes.get(id)
    return dish ? { product_id: dish.product_id, meta: mergedMeta(dish.meta, meta) } : []
  })
  const menu = menuOf(await tillPrices(db, [...add, ...named]))
  const added: NewDish[] = add.map((dish) => menu.more({ ...menu.named(dish), unit_price: 0 }, dish.quantity))
  const dropped: DroppedDish[] = []
  const kept = new Map<string, Dish>()

  for (const { id, by = 0, unit_price: _, meta: patch, ...fields } of change) {
    const dish = dishes.get(id)
    if (!dish) throw new Refusal('هذا الصنف حُذف من الطلب من جهاز آخر', { status: 409, code: 'dish_gone' })
    const meta = mergedMeta(dish.meta, patch)
    const present = {
      ...(patch && 'modifiers' in patch ? menu.withOther(dish, meta) : { ...dish, meta }),
      ...definedOf(fields),
    }
    const isRepriced = present.unit_price !== dish.unit_price
    if (by < 0 || isRepriced) assertUnpaid(dish, isRepriced ? 0 : dish.quantity + by)
    const isBegun = dish.status !== 'pending'
    if (by > 0) {
      const { session, sale_id, invoice_number, ...own } = present.meta
      const more = menu.more({ ...present, id: randomUUID(), meta: own }, by)
      // What the kitchen has begun stays as it is, and what was ordered at another price keeps it.
      if (isBegun || more.unit_price !== present.unit_price) added.push(more)
      else present.quantity += by
    } else present.quantity += by
    if (present.quantity <= crumb) throw new Refusal('الكمية يجب أن تكون أكبر من صفر', { code: 'no_pieces' })
    const begun = begunPieces(dish)
    if (by < 0) dropped.push({ name: dish.product_name, pieces: begun - present.quantity })
    if (present.unit_price < dish.unit_price) {
      const name = `${dish.product_name} (${dish.unit_price} ← ${present.unit_price})`
      dropped.push({ name, pieces: begun })
    }
    dishes.set(id, present)
    kept.set(id, present)
  }
  for (const id of remove) {
    const dish = dishes.get(id)
    if (!dish) continue
    assertUnpaid(dish, 0)
    dropped.push({ name: dish.product_name, pieces: begunPieces(dish) })
  }

  if (header) {
    const { changed, contested } = headerChanges(order.header, header, believed)
    if (contested.length > 0) throw new Refusal(changedMeanwhile, { status: 409, code: 'header_changed' })
    await writeHeader(db, order, changed)
  }
  if (kept.size > 0) {
    await db.rows`
      update order_items i set quantity = k.quantity, unit_price = k.unit_price, notes = k.notes, course = k.course,
             meta = k.meta, ticket_qty = least(i.ticket_qty, k.quantity), updated_at = app.now()
        from jsonb_populate_recordset(null::order_items, ${JSON.stringify([...kept.values()])}::jsonb) k where i.id = k.id`
  }
  if (remove.length > 0) {
    await db.rows`delete from order_items where order_id = ${order.id} and id = any(${remove}::uuid[])`
  }
  if (added.length > 0) {
    await db.rows`
      insert into order_items (id, order_id, product_id, product_name, quantity, unit_price, notes, course, meta)
      select id, ${order.id}, product_id, product_name, quantity, unit_price, notes, course, meta
        from jsonb_populate_recordset(null::order_items, ${JSON.stringify(added)}::jsonb)
      on conflict (tenant_id, id) do nothing`
  }
  if (printed.length > 0) {
    await db.rows`
      update order_items i set ticket_qty = greatest(i.ticket_qty, least(p.pieces, i.quantity))
        from jsonb_to_recordset(${JSON.stringify(printed)}::jsonb) as p (id uuid, pieces numeric)
       where i.id = p.id and i.order_id = ${order.id}`
  }
  const sent = send ? await sendDishes(db, order.id, send === 'all' ? {} : { course: send }) : []
  const state = await refreshOrder(db, order.id)
  await assertRoom(db, order.id)
  await logDropped(db, state, dropped)
  const onTicket = sent.length > 0 ? await dishesOf(db, order.id) : []
  return { ...state, sent: onTicket.filter(({ id }) => sent.includes(id)) }
}

const definedOf = <Fields extends object>(fields: Fields) =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as {
    [Name in keyof Fields]-?: Exclude<Fields[Name], undefined>
  }

const mergedMeta = (own: Dish['meta'], patch: Dish['meta'] = {}): Dish['meta'] =>
  Object.fromEntries(Object.entries({ ...own, ...patch }).filter(([, value]) => value !== null))

function assertUnpaid(dish: Dish, left: number): void {
  if (dish.paid_qty <= left + crumb) return
  const reason = `دُفع من «${dish.product_name}» ${dish.paid_qty} من ${dish.quantity} — لا يمكن إنقاصه عن المدفوع`
  throw new Refusal(reason, { status: 409, code: 'dish_paid' })
}

const dishesOf = (db: Db, orderId: string) =>
  db.rows<Dish>`
    select id, product_id, product_name, quantity, paid_qty, ticket_qty, unit_price, notes, status, course,
           coalesce(meta, '{}') as meta
      from order_items where order_id = ${orderId} order by created_at, id`

async function openOrderOf(db: Db, id: string): Promise<KnownOrder> {
  const order = await lockOrder(db, id)
  if (!order || order.order_type === 'preorder') throw notFound('الطلب غير موجود')
  if (isFinished(order)) {
    const { status, order_number: number } = order
    const reason =
      status === 'cancelled' ? `الطلب ${number} أُلغي من جهاز آخر` : `الطلب ${number} أُغلق من جهاز آخر`
    throw new Refusal(reason, { status: 409, code: 'order_closed' })
  }
  return order
}

/** What was paid stays, in the kitchen too, and closes the order; the rest is taken off. */
export async function cancelOrder(db: Db, orderId: string): Promise<OrderState> {
  const order = await openOrderOf(db, orderId)
  const dishes = await dishesOf(db, order.id)
  if (dishes.some((dish) => dish.paid_qty > 0)) {
    await db.rows`delete from order_items where order_id = ${order.id} and paid_qty = 0`
    await db.rows`update order_items set quantity = paid_qty where order_id = ${order.id} and quantity > paid_qty`
  } else {
    await db.rows`update orders set status = 'cancelled', closed_at = app.now() where id = ${order.id}`
  }
  const state = await refreshOrder(db, order.id)
  await logDropped(
    db,
    state,
    dishes.map((dish) => ({ name: dish.product_name, pieces: begunPieces(dish) - dish.paid_qty })),
  )
  await tellOfUnpaidFee(db, state)
  return state
}

/** To a free table, or to none. The guests take their running session along. */
export async function moveOrder(db: Db, orderId: string, tableId: string | null): Promise<OrderState> {
  if (tableId) {
    await lockTable(db, tableId)
    const known = await db.value<string>`select id from dining_tables where id = ${tableId} for key share`
    if (!known) throw notFound('هذه الطاولة حُذفت')
  }
  const order = await openOrderOf(db, orderId)
  const others = tableId ? await ordersOnTable(db, tableId) : []
  if (others.some(({ id }) => id !== order.id)) {
    const reason = 'الطاولة المستهدفة مشغولة — استعمل «دمج» بدلاً من النقل'
    throw new Refusal(reason, { status: 409, code: 'table_taken' })
  }
  await tellOfDroppedFees(db, order, { order_type: 'dine_in' })
  await db.rows`update orders set table_id = ${tableId}, order_type = 'dine_in' where id = ${order.id}`
  await moveSession(db, order, { id: order.id, table_id: tableId })
  return refreshOrder(db, order.id)
}

/** All dishes go to the other order, with what was paid of them, and the notes; this one ends and points there. */
export async function mergeOrders(db: Db, orderId: string, intoId: string): Promise<OrderState> {
  if (orderId === intoId) throw intoItself()
  // In the order of their identifiers, so that two merges never wait for each other.
  for (const id of [orderId, intoId].sort()) await lockOrder(db, id)
  const source = await openOrderOf(db, orderId)
  const target = await lockOrder(db, intoId)
  if (!target || isFinished(target) || target.order_type === 'preorder') {
    throw new Refusal('الطلب المستهدف غير مفتوح', { status: 409, code: 'order_closed' })
  }
  if (source.id === target.id) throw intoItself()
  await tellOfDroppedFees(db, source, { order_type: target.order_type, delivery_fee: 0 })
  await db.rows`
    update order_items set order_id = ${target.id}, split_qty = null, updated_at = app.now() where order_id = ${source.id}`
  const notes = [target, source].flatMap(({ header }) => header.notes ?? [])
  await writeHeader(db, target, { notes: [...new Set(notes)].join(' — ') || null })
  const pointer = JSON.stringify({ merged_into: target.id, merged_into_number: target.order_number })
  await db.rows`
    update orders set status = 'merged', total = 0, closed_at = app.now(), updated_at = app.now(),
           meta = meta - 'split_parts' || ${pointer}::jsonb where id = ${source.id}`
  await moveSession(db, source, target)
  await assertRoom(db, target.id)
  return refreshOrder(db, target.id)
}

const intoItself = () => new Refusal('لا يمكن دمج الطلب في نفسه', { code: 'same_order' })

/** A table has one running session, which belongs to the guests and not to the table. */
async function moveSession(
  db: Db,
  from: Pick<KnownOrder, 'id' | 'table_id'>,
  to: Pick<KnownOrder, 'id' | 'table_id'>,
): Promise<void> {
  if (!from.table_id || from.table_id === to.table_id) return
  const left = await ordersOnTable(db, from.table_id)
  // Other guests still sit there, and the time may be theirs.
  if (left.length > 0) return
  const running = await db.rows<{ id: string; table_id: string }>`
    select id, table_id from table_sessions
     where status = 'active' and table_id = any(${[from.table_id, to.table_id]}::uuid[]) order by id for update`
  const own = running.find((session) => session.table_id === from.table_id)
  if (!own) return
  if (running.length > 1) {
    const reason = 'على الطاولتين جلستان جاريتان — أوقف إحداهما أولاً'
    throw new Refusal(reason, { status: 409, code: 'two_sessions' })
  }
  // Without a table nobody would find it again.
  if (!to.table_id) {
    throw new Refusal('على الطاولة جلسة جارية — أوقفها أولاً', { status: 409, code: 'session_running' })
  }
  await db.rows`update table_sessions set table_id = ${to.table_id} where id = ${own.id}`
}

/**
 * What the kitchen does to single dishes: it begins those that wait, and those that it prepares become ready. All others
 * stay as somebody else has left them.
 */
export async function markDishes(
  db: Db,
  ids: readonly string[],
  status: 'preparing' | 'ready',
): Promise<OrderState[]> {
  const orders = await db.rows<{ id: string }>`
    select distinct order_id as id from order_items where id = any(${ids}::uuid[]) order by 1`
  const states: OrderState[] = []
  for (const { id } of orders) {
    const order = await lockOrder(db, id)
    if (!order || order.status === 'cancelled' || order.status === 'delivered') continue
    await db.rows`
      update order_items set status = ${status}, updated_at = app.now(), sent_at = coalesce(sent_at, app.now()),
             ready_at = case when ${status} = 'ready' then app.now() end
       where order_id = ${order.id} and id = any(${ids}::uuid[])
         and status = case when ${status} = 'ready' then 'preparing' else 'pending' end`
    states.push(await refreshOrder(db, order.id))
  }
  return states
}
