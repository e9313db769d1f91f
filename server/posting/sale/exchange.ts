import { settleExchange } from '#src/domain/sales/refund-plan.ts'
import { saleTenders } from '#src/domain/sales/sale-tenders.ts'
import type { Db } from '../../database/connection.ts'
import { lockParties } from '../books/ledger.ts'
import { countExchange } from '../books/numbers.ts'
import type { Tender } from '../money/tenders.ts'
import type { Objection, SaleInput } from '../sale-input.ts'

/**
 * An exchange is a refund and then a sale that the till calls paid in cash, although only the difference changes hands.
 * What the refund took off the customer's debt may come back onto it; it runs before products are locked, since it
 * locks that customer.
 */
export async function payExchange(
  db: Db,
  sale: SaleInput,
  { userId, decimals }: { userId: string; decimals: number },
  object: Objection,
): Promise<Pick<SaleInput, 'customer_id' | 'paid' | 'meta'> & { tenders: readonly Tender[] }> {
  const { customer_id, paid } = sale
  const asSent = { customer_id, paid, meta: sale.meta, tenders: saleTenders(sale, decimals) }
  if (!sale.exchange_refund_id) return asSent
  // Each refund has one sale, rung up by whoever took the goods back: it must not hide the cash of other sales.
  const refund = await db.row<{
    customer_id: string | null
    cash: number
    offDebt: number
    isOpen: boolean
    meta: Record<string, unknown> | null
  }>`
    with refund as (
      update refunds set exchange_sale_id = ${sale.id}
       where id = ${sale.exchange_refund_id} and user_id = ${userId} and exchange_sale_id is null
      returning sale_id, total - credit_party_amount - debt_amount as cash, debt_amount, day
    )
    select s.customer_id, s.meta, cash, debt_amount as "offDebt", app.first_open_day(refund.day) = refund.day as "isOpen"
      from refund join sales s on s.id = sale_id`
  if (!refund) {
    object('المرتجع المرتبط بهذا الاستبدال غير موجود أو سبق استبداله', 'exchange_refused')
    return asSent
  }
  // In a closed period it stays the refund that its reports show; only the new goods count, on a day that is open.
  if (refund.isOpen) countExchange(db, sale.exchange_refund_id)
  const meta = { ...takenOver(refund.meta), ...sale.meta }
  // What came back of a deposit stands in the sale itself.
  const { onAccount, cash } = settleExchange({ ...refund, deposit: 0 }, sale.total - sale.credit_party_amount)
  const isSameCustomer = !sale.customer_id || sale.customer_id === refund.customer_id
  if (onAccount === 0 || sale.payment_method !== 'cash' || !isSameCustomer) return { ...asSent, meta }
  await lockParties(db, [refund.customer_id])
  return { customer_id: refund.customer_id, paid: cash, meta, tenders: [{ method: 'cash', amount: cash }] }
}

/** Whose commission it is, and for whom registers name the goods: as with those before them. */
const takenOver = (meta: Readonly<Record<string, unknown>> | null) =>
  Object.fromEntries(Object.entries(meta ?? {}).filter(([key]) => keptNames.includes(key)))

const keptNames = [
  'rep_user_id',
  'rep_name',
  'patient_id',
  'patient_name',
  'doctor_id',
  'doctor_name',
  'prescription_id',
  'rx_number',
]
