/*
 * Changes a customer's balance and writes the matching history row in one statement, so neither is
 * stored without the other.
 */
import type { Db } from '../database/connection.ts'

/** The only way that loyalty points change. */
export async function movePoints(
  db: Db,
  entry: { customerId: string; saleId?: string | null; kind: string; points: number; note?: string | null },
): Promise<number> {
  // The insert selects from moved, so an unknown customer gets no entry; both places round alike,
  // so 1.23456 is added and recorded as 1.2346.
  const balance = await db.value<number>`
    with moved as (
      update customers set loyalty_points = loyalty_points + round(${entry.points}::numeric, 4) where id = ${entry.customerId}
      returning loyalty_points
    )
    insert into loyalty_point_entries (customer_id, sale_id, kind, points, balance_after, note)
    select ${entry.customerId}, ${entry.saleId ?? null}, ${entry.kind}, round(${entry.points}::numeric, 4), loyalty_points,
           ${entry.note ?? null} from moved
    returning balance_after`
  return balance ?? 0
}
