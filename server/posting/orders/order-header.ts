import type { OrderHeader } from '#src/domain/orders/order-header.ts'
import type { Db } from '../../database/connection.ts'
import { tellOfDroppedFees } from './order-fees.ts'
import type { KnownOrder } from './order-state.ts'

interface OrderPlace {
  order_type: string
  table_id: string | null
}

/**
 * Writes what was changed of an order's header, and no more: another waiter may have written the rest. A customer who comes to
 * it lends their name and telephone where it has none.
 */
export async function writeHeader(
  db: Db,
  order: KnownOrder,
  changed: Partial<OrderHeader & OrderPlace> & { customer_id?: string | null },
): Promise<void> {
  const { delivery_fee, ...others } = changed
  // What the driver was paid stays on the order.
  const written = order.is_delivery_paid || delivery_fee === undefined ? others : changed
  if (Object.keys(written).length === 0) return
  await tellOfDroppedFees(db, order, written)
  await db.rows`
    update orders o
       set order_type = h.order_type, table_id = (select t.id from dining_tables t where t.id = h.table_id),
           customer_id = coalesce(c.id, o.customer_id), customer_name = coalesce(h.customer_name, case when not c.is_placeholder then c.name end),
           phone = coalesce(h.phone, c.phone), address = h.address, guests = h.guests, notes = h.notes,
           delivery_fee = h.delivery_fee, driver_name = h.driver_name
      from orders before
     cross join lateral jsonb_populate_record(before, ${JSON.stringify(written)}::jsonb) h
      left join customers c on c.id = ${changed.customer_id ?? null}
     where o.id = ${order.id} and before.id = o.id`
}
