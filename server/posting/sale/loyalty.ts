import { round4 } from '#src/core/rounding.ts'
import type { Db } from '../../database/connection.ts'

/** The only way that loyalty points change. */
export async function movePoints(
  db: Db,
  entry: { customerId: string; saleId?: string | null; kind: string; points: number; note?: string | null },
): Promise<number> {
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

/**
 * Takes back what a sale earned and gives back what it redeemed, in proportion to its goods: `share` of them, from 0 to
 * 1, are back by now.
 */
export async function returnPoints(db: Db, saleId: string, share: number, note: string): Promise<void> {
  const moved = await db.rows<{ customer_id: string; given: number; now: number }>`
    select customer_id, coalesce(sum(points) filter (where kind <> 'adjust'), 0) as given, sum(points) as now
      from loyalty_point_entries where sale_id = ${saleId} group by customer_id`
  for (const { customer_id: customerId, given, now } of moved) {
    const points = round4(given * (1 - share) - now)
    if (points !== 0) await movePoints(db, { customerId, saleId, kind: 'adjust', points, note })
  }
}
