import type { Db } from '../../database/connection.ts'
import { recordLooseCash } from './loose-cash.ts'
import { shiftFor } from './shifts.ts'

/**
 * A closing that was made without a line arrives last, and until then the server took the shift for open. What its cashier
 * made behind it without naming the shift was in no counted drawer: it leaves again, for one that was opened since, or none.
 * Answers the shifts that have it now.
 */
export async function letGoOfLater(db: Db, shiftId: string): Promise<string[]> {
  const later = await db.rows<{
    id: string
    isPaidIn: boolean
    invoice: string | null
    userId: string
    at: string
    /** With what a void or a deletion has given back since. */
    cash: number
  }>`
    select source_id as id, bool_or(source_type in ('sale', 'customer_payment')) as "isPaidIn", s.user_id as "userId",
           (select invoice_number from sales where sales.id = source_id) as invoice,
           min(case source_type when 'refund' then t.created_at else unnamed_at end) as at,
           coalesce(sum(amount) filter (where method = 'cash'), 0) as cash
      from shifts s join tenders t on t.shift_id = s.id where s.id = ${shiftId}
     group by source_id, s.user_id, s.closed_at having min(unnamed_at) > s.closed_at order by at, id`
  const drawers = new Set<string>()
  for (const { id, isPaidIn, userId, invoice, at, cash: amount } of later) {
    const drawer = await shiftFor(db, { shiftId: null, userId, at, isOutside: true })
    await db.rows`
      with money as (update tenders set shift_id = ${drawer} where source_id = ${id} and shift_id = ${shiftId}),
           sale as (update sales set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId}),
           refund as (update refunds set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId})
      update expenses set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId}`
    if (drawer) drawers.add(drawer)
    else if (isPaidIn) await recordLooseCash(db, { userId, amount, documentId: id, invoice })
  }
  return [...drawers]
}
