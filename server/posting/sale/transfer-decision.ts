/*
 * Settles a sale that was rung up while its bank transfer was still unconfirmed. `decideTransfer`
 * locks transfer and sale, refuses if a decision exists, and writes the new status to both in one
 * statement. A found transfer then goes through `bookFound`, which dates the sale and books its
 * bank money; a missing one goes through `takeBack`, which undoes the sale with the steps that
 * `voidSale` uses, since `voidSale` itself refuses a pending sale. The row locks last until the
 * transaction ends, so all of it has to run in one.
 */
import type { Caller } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { firstOpenDay, lockParties } from '../books/ledger.ts'
import { bookCostDifference } from '../goods/stock.ts'
import { correctClosedShift } from '../money/shifts.ts'
import { takeTender } from '../money/tenders.ts'
import { unpayDishes } from '../orders/order-payment.ts'
import { reopenDocuments } from './paid-documents.ts'
import { bookSale } from './sale-booking.ts'
import { handBackMoney, returnGoods, reverseSale, undoCouponAndPoints } from './void.ts'

export interface DecidedTransfer {
  id: string
  sale_id: string
  invoice_number: string
  status: 'matched' | 'rejected'
  amount: number
  sale_total: number
  trx_last4: string
  matched_by: string
  matched_by_name: string | null
  matched_at: string
  decision_note: string | null
}

/**
 * `amount` comes from the transfer and is less than the sale's total if part was paid in cash; the
 * other fields are the sale's own.
 */
interface AwaitedSale {
  id: string
  invoice_number: string
  user_id: string | null
  shift_id: string | null
  customer_id: string | null
  credit_party_id: string | null
  amount: number
}

/** Says whether the money of a bank transfer has arrived: once, and for good. */
export async function decideTransfer(
  db: Db,
  caller: Caller,
  decision: { id: string; isFound: boolean; note: string | null },
): Promise<DecidedTransfer> {
  // `for update` names no table and so locks both rows. A second decision on the same transfer
  // waits here, then reads the status that the first one left and is refused below.
  const sale = await db.row<AwaitedSale & { status: string }>`
    select s.id, s.invoice_number, s.user_id, s.shift_id, s.customer_id, s.credit_party_id, r.amount, r.status
      from transfer_reconciliations r join sales s on s.id = r.sale_id where r.id = ${decision.id} for update`
  if (!sale) throw notFound('التحويل غير موجود')
  if (sale.status !== 'pending') {
    throw new Refusal('سبق البت في هذا التحويل — حدّث القائمة لترى حالته', {
      status: 409,
      code: 'transfer_decided',
    })
  }
  // Documents before parties, with the sale locked first: `voidSale` takes the same order.
  if (!decision.isFound) await reopenDocuments(db, sale.id)
  await lockParties(db, [sale.customer_id, sale.credit_party_id])
  // The second update reads what the first one returns, because within one statement it would not
  // see the changed row in the table itself. A decision without a note leaves no
  // `reconciliation_note` in `meta`, as nulls are stripped before the merge.
  const decided = await db.row<DecidedTransfer>`
    with decided as (
      update transfer_reconciliations
         set status = ${decision.isFound ? 'matched' : 'rejected'}, matched_by = ${caller.userId}, matched_at = app.now(),
             matched_by_name = ${caller.displayName || null}, decision_note = ${decision.note}
       where id = ${decision.id} returning *
    ), sale as (
      update sales s
         set status = case d.status when 'matched' then 'completed' else 'voided' end,
             meta = coalesce(s.meta, '{}') || jsonb_strip_nulls(jsonb_build_object('matched_by_name', d.matched_by_name,
               'matched_at', d.matched_at, 'reconciliation_note', d.decision_note))
        from decided d where s.id = d.sale_id returning s.id, s.invoice_number, s.total
    )
    select d.id, d.sale_id, s.invoice_number, d.status, d.amount, s.total as sale_total, d.trx_last4, d.matched_by,
           d.matched_by_name, d.matched_at, d.decision_note from decided d join sale s on s.id = d.sale_id`
  await (decision.isFound ? bookFound(db, sale) : takeBack(db, caller, sale))
  return decided as DecidedTransfer
}

/** The sale counts from the day on which its money was found; what was paid in cash is in the drawer already. */
async function bookFound(db: Db, sale: AwaitedSale): Promise<void> {
  // One day serves for the sale, its stock movements, the tender and the entry, so that they
  // cannot fall on different days.
  const day = await firstOpenDay(db)
  await db.query('update sales set booked_on = $2 where id = $1', [sale.id, day])
  await bookGoods(db, sale.id, day)
  // A shift that is being closed at this moment would miss the sale.
  await db.value`select id from shifts where id = ${sale.shift_id} and status = 'open' for share`
  // Only the bank's part is taken here. Of a sale of 23 with 10 in cash this is 13; the whole
  // total would count the cash twice.
  await takeTender(
    db,
    { sourceType: 'sale', sourceId: sale.id, userId: sale.user_id, shiftId: sale.shift_id, day },
    [{ method: 'bankak', amount: sale.amount }],
  )
  await bookSale(db, sale.id, day, { hasWaited: true })
  await correctClosedShift(db, sale.shift_id)
}

/** Until now the stock account has held what the sale took off the shelf. */
const bookGoods = (db: Db, saleId: string, day: string) =>
  db.rows`update stock_movements set booked_on = ${day} where source_id = ${saleId}`

/** As a void does it, for a sale of which the books have nothing but its cash. */
async function takeBack(db: Db, caller: Caller, sale: AwaitedSale): Promise<void> {
  await undoCouponAndPoints(db, sale.id)
  // Has to come before `returnGoods`: the update takes whatever movements bear the sale's id, and
  // the returning ones are made under that same id.
  await bookGoods(db, sale.id, await firstOpenDay(db))
  const goods = await returnGoods(db, sale.id, sale.invoice_number)
  // What goes back is the sum of the tenders noted for the sale. The bank's part is noted only in
  // `bookFound`, so of 10 in cash and 13 by transfer just the 10 are handed out.
  const shifts = await handBackMoney(db, caller, { id: sale.id, shiftId: sale.shift_id })
  await reverseSale(db, sale)
  await bookCostDifference(db, { sourceId: sale.id }, goods)
  await unpayDishes(db, sale.id)
  // The set holds the shift that paid out and the one that sold, once if they are the same. Both
  // are corrected after the money and the entries have been reversed.
  for (const shift of shifts) await correctClosedShift(db, shift)
}
