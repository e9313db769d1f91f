import type { OrderHeader } from '#src/domain/orders/order-header.ts'
import type { Db } from '../../database/connection.ts'
import { Refusal } from '../../refusal.ts'
import { lockDocument } from '../lock-document.ts'

/*
 * What every change of a restaurant order begins and ends with. Whoever writes one has its lock from `lockOrder`, changes
 * its dishes and calls `refreshOrder`: status, total and end of an order follow from its dishes and are written nowhere else.
 */

export interface KnownOrder {
  id: string
  order_number: string
  order_type: string
  table_id: string | null
  customer_id: string | null
  status: string
  table_name: string | null
  merged_into: string | null
  invoice_number: string | null
  header: OrderHeader
  /** A sale has paid the driver: he comes once, however the bill is split. */
  is_delivery_paid: boolean
}

const finished: readonly string[] = ['closed', 'cancelled', 'merged', 'delivered']
export const isFinished = ({ status }: Pick<KnownOrder, 'status'>): boolean => finished.includes(status)

/** The order, or the one that it has been merged into, for this transaction alone. */
export async function lockOrder(db: Db, id: string): Promise<KnownOrder | undefined> {
  const passed = new Set<string>()
  let order: KnownOrder | undefined
  for (let next: string | null = id; next && !passed.has(next); next = order?.merged_into ?? null) {
    passed.add(next)
    // The same lock as every sale of the order takes.
    await lockDocument(db, next)
    order = await db.row<KnownOrder>`
      select id, order_number, order_type, table_id, customer_id, status,
             case when status = 'merged' then meta ->> 'merged_into' end as merged_into,
             (select invoice_number from sales s where s.id = o.sale_id) as invoice_number,
             (select name from dining_tables t where t.id = o.table_id) as table_name, paid.delivery as is_delivery_paid,
             jsonb_build_object(
               'guests', guests, 'customer_name', customer_name, 'phone', phone, 'address', address, 'notes', notes,
               'delivery_fee', case when paid.delivery then 0 else delivery_fee end, 'driver_name', driver_name
             ) as header
        from orders o
       cross join lateral (
         select exists (select from jsonb_array_elements(coalesce(o.meta -> 'sales', '[]')) s
                         where s -> 'delivery' is distinct from 'false') as delivery
       ) paid
       where id = ${next}`
  }
  return order
}

/** For whoever puts an order on a table or takes one from it: before the order's own lock. */
export async function lockTable(db: Db, tableId: string): Promise<void> {
  await lockDocument(db, tableId)
}

/** The open orders of a table, the oldest first. */
export const ordersOnTable = (db: Db, tableId: string) =>
  db.rows<{ id: string; order_number: string }>`
    select id, order_number from orders
     where table_id = ${tableId} and order_type = 'dine_in' and status not in ('closed', 'cancelled', 'merged', 'delivered')
     order by created_at, id`

/** More than any table orders: the kitchen and every till read them all. */
export const mostDishes = 1_000

/** Call it when dishes were written that nobody has paid yet. */
export async function assertRoom(db: Db, id: string): Promise<void> {
  const dishes = await db.value<number>`select count(*) from order_items where order_id = ${id}`
  if ((dishes ?? 0) <= mostDishes) return
  throw new Refusal(`الطلب لا يتسع لأكثر من ${mostDishes} صنف`, { status: 409, code: 'order_full' })
}

export interface OrderState {
  order_id: string
  order_number: string
  order_type: string
  status: string
  table_id: string | null
  table_name: string | null
  total: number
}

/**
 * An order is being prepared while any of its dishes is, and closed when pieces of it were paid and nothing is left to pay:
 * a dish without a product is on no invoice, so nobody waits for its payment. A closed one is open again only where its
 * sale was taken back, and within a day: later its guests are long gone.
 */
export async function refreshOrder(
  db: Db,
  id: string,
  { reopens = false }: { reopens?: boolean } = {},
): Promise<OrderState> {
  const state = await db.row<OrderState>`
    with dishes as (
      select round(coalesce(sum(quantity * unit_price), 0), 4) as total, coalesce(bool_or(status = 'preparing'), false) as cooks,
             -- Time at the table is no dish that waits to be served.
             coalesce(bool_or(status = 'ready' and not coalesce(meta, '{}') ? 'session'), false) as is_ready,
             coalesce(bool_or(paid_qty > 0), false) as is_paid,
             coalesce(bool_or(product_id is not null and quantity - paid_qty > 0.0001), false) as is_owed
        from order_items where order_id = ${id}
    ), present as (
      select o.id, dishes.total,
             case when o.order_type = 'preorder' or o.status in ('cancelled', 'merged') then o.status
                  when is_paid and not is_owed then 'closed'
                  when o.status = 'closed' and not (${reopens} and o.closed_at > app.now() - interval '1 day') then 'closed'
                  when cooks then 'preparing'
                  when is_ready then 'ready'
                  else 'open' end as status
        from orders o cross join dishes where o.id = ${id}
    )
    update orders o
       set total = p.total, status = p.status, updated_at = app.now(),
           closed_at = case when p.status in ('closed', 'cancelled', 'merged') then coalesce(o.closed_at, app.now())
                            when o.order_type = 'preorder' then o.closed_at end,
           sale_id = case when o.order_type = 'preorder' then o.sale_id
                          when p.status = 'closed' then (
                            select d.sale_id from order_items i join paid_dishes d on d.item_id = i.id
                             where i.order_id = o.id order by d.created_at desc limit 1) end
      from present p where o.id = p.id
    returning o.id as order_id, o.order_number, o.order_type, o.status, o.table_id, o.total,
              (select name from dining_tables t where t.id = o.table_id) as table_name`
  if (!state) throw new Error('an order to refresh is missing')
  return state
}
