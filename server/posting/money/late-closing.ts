import type { Db } from '../../database/connection.ts'
import { recordLooseCash } from './loose-cash.ts'
import { shiftAt } from './shifts.ts'

/**
 * A closing that was made without a line arrives last, and until then the server took the shift for open. What was made behind
 * its count leaves again, for the shift that its maker had open by then, or none. What a void or a deletion gave back by then
 * came out of the drawer of whoever made it. Answers the shifts that have it now.
 */
export async function letGoOfLater(db: Db, shiftId: string): Promise<string[]> {
  const later = await db.rows<{
    id: string
    tenders: string[]
    isDocument: boolean
    sourceType: string
    isDrawers: boolean
    invoice: string | null
    userId: string
    at: string
    cash: number
  }>`
    with taken as (
      select t.*, source_type = 'void' as is_void,
             app.was_in_count(s, t.device, t.unnamed_at, t.made_at) as is_counted
        from shifts s join tenders t on t.shift_id = s.id where s.id = ${shiftId}
    ), documents as (
      -- What was deleted since goes with its document, or by itself where that was counted.
      select *, bool_or(is_counted) over (partition by source_id, is_void) as has_counted from taken
    )
    select source_id as id, array_agg(d.id) as tenders, not is_void and not has_counted as "isDocument",
           (array_agg(source_type order by made_at))[1] as "sourceType",
           -- Nobody misses a receipt in a drawer that its till had not named.
           bool_or(source_type in ('sale', 'customer_payment') or source_type = 'receipt_voucher' and unnamed_at is null) as "isDrawers",
           (select invoice_number from sales where sales.id = d.source_id) as invoice,
           (array_agg(user_id order by made_at))[1] as "userId", min(made_at) as at,
           coalesce(sum(amount) filter (where method = 'cash'), 0) as cash
      from documents d where not has_counted or not is_counted
     group by source_id, is_void, has_counted order by at, source_id`
  const drawers = new Set<string>()
  for (const { id, tenders, isDocument, sourceType, isDrawers, userId, invoice, at, cash: amount } of later) {
    const made = { tillAt: null, waitedSince: at }
    const drawer = await shiftAt(db, { userId, at, made, isExact: true, besides: shiftId })
    await db.rows`
      with money as (update tenders set shift_id = ${drawer} where id = any(${tenders}::uuid[])),
           sale as (update sales set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId} and ${isDocument}),
           refund as (update refunds set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId} and ${isDocument})
      update expenses set shift_id = ${drawer} where id = ${id} and shift_id = ${shiftId} and ${isDocument}`
    if (drawer) drawers.add(drawer)
    else if (isDrawers) {
      await recordLooseCash(db, { userId, amount, documentId: id, sourceType, invoice })
    }
  }
  return [...drawers]
}
