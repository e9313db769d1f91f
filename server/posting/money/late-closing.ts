import type { Db } from '../../database/connection.ts'
import { recordLooseCash } from './loose-cash.ts'
import { shiftFor } from './shifts.ts'

/**
 * A closing that was made without a line arrives last, and until then the server took the shift for open. What its cashier
 * made behind it without naming the shift was in no counted drawer: it leaves again, for one that was opened since, or none.
 * What a void gave back by then came out of the drawer of whoever made it. Answers the shifts that have it now.
 */
export async function letGoOfLater(db: Db, shiftId: string): Promise<string[]> {
  const later = await db.rows<{
    id: string
    isVoid: boolean
    isPaidIn: boolean
    invoice: string | null
    userId: string
    at: string
    /** With what a deletion has given back since. */
    cash: number
  }>`
    with taken as (
      select t.*, source_type = 'void' as is_void, closed_at,
             min(unnamed_at) filter (where source_type <> 'void') over (partition by source_id) as made_at
        from shifts s join tenders t on t.shift_id = s.id where s.id = ${shiftId}
    )
    select source_id as id, is_void as "isVoid", bool_or(source_type in ('sale', 'customer_payment')) as "isPaidIn",
           (select invoice_number from sales where sales.id = source_id) as invoice,
           (array_agg(user_id order by created_at))[1] as "userId",
           min(case source_type when 'sale' then unnamed_at else created_at end) as at,
           coalesce(sum(amount) filter (where method = 'cash'), 0) as cash
      from taken where made_at > closed_at or is_void and unnamed_at > closed_at
     group by source_id, is_void order by at, id`
  const drawers = new Set<string>()
  for (const { id, isVoid, isPaidIn, userId, invoice, at, cash: amount } of later) {
    const drawer = await shiftFor(db, { shiftId: null, userId, at, isOutside: true })
    await db.rows`
      with money as (
        update tenders set shift_id = ${drawer}
         where source_id = ${id} and shift_id = ${shiftId} and (source_type = 'void') = ${isVoid}),
           sale as (update sales set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId} and not ${isVoid}),
           refund as (update refunds set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId})
      update expenses set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId}`
    if (drawer) drawers.add(drawer)
    else if (isPaidIn) await recordLooseCash(db, { userId, amount, documentId: id, invoice })
  }
  return [...drawers]
}
