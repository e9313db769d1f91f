import { round4 } from '#src/core/rounding.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import type { OrderState } from './order-state.ts'

/** Sends to the kitchen what it hasn't had: all of it, one course, or these dishes. Answers which they were. */
export async function sendDishes(
  db: Db,
  orderId: string,
  { course = null, items = null }: { course?: number | null; items?: readonly string[] | null } = {},
): Promise<string[]> {
  const sent = await db.rows<{ id: string }>`
    update order_items set status = 'preparing', sent_at = app.now(), updated_at = app.now()
     where order_id = ${orderId} and status = 'pending' and course = coalesce(${course}::int, course)
       and (${items}::uuid[] is null or id = any(${items}::uuid[]))
    returning id`
  return sent.map(({ id }) => id)
}

/** So many pieces less of a dish that the kitchen had begun. */
export interface DroppedDish {
  name: string
  pieces: number
}

/** What was cooked and is paid by nobody has to be explained. */
export async function logDropped(db: Db, order: OrderState, dropped: readonly DroppedDish[]): Promise<void> {
  const lost = dropped.filter(({ pieces }) => pieces > 0.0001)
  if (lost.length === 0) return
  const dishes = lost.map(({ name, pieces }) => `${name} × ${round4(pieces)}`).join('، ')
  const place = order.table_name ? ` — ${order.table_name}` : ''
  await recordActivity(db, {
    action: 'order_dishes_dropped',
    entityType: 'order',
    entityId: order.order_id,
    details: `${order.order_number}${place}: ${dishes}`,
  })
}
