import { z } from 'zod'
import type { Db } from '../../database/connection.ts'
import { lockDocument } from '../lock-document.ts'
import type { SaleInput } from '../sale-input.ts'

// A cart may be parked several times: taken back without a line, its first row stays, and so does one whose answer was lost.
// All of them bear the identifier of the sale that the cart becomes.

/** Once it is sold nobody can take it back and be paid for it again. */
export const forgetParked = (db: Db, { id, held_id }: Pick<SaleInput, 'id' | 'held_id'>) =>
  db.query(`delete from sales where status = 'held' and (id = $2 or meta ->> 'sale_id' = $1::text)`, [
    id,
    held_id,
  ])

const parkedMeta = z.looseObject({ sale_id: z.guid() })

/** A till without a line may have sold the cart before another one parks it: that row is nobody's to take. */
export async function hideSoldCarts(db: Db, rows: readonly Record<string, unknown>[]): Promise<void> {
  for (const row of rows) {
    const meta = parkedMeta.safeParse(row.meta).data
    if (!meta) continue
    // Its sale may be under way.
    await lockDocument(db, meta.sale_id)
    const isSold = await db.value<boolean>`
      select exists (select from sales where id = ${meta.sale_id} and status <> 'held')`
    if (isSold) row.meta = { ...meta, taken_at: new Date().toISOString(), taken_by: 'sold' }
  }
}
