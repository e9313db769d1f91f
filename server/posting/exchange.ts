import { round4 } from '#src/domain/cart/rounding.ts'
import type { Db } from '../database/connection.ts'
import type { SaleInput } from './sale-input.ts'
import type { Tender } from './tenders.ts'

/**
 * An exchange is a refund and then a sale that the till calls paid in cash, although the customer hands over only the
 * difference. So what the refund gave back pays first, and in the way it was given: as less debt, on a card, in cash.
 */
export async function payExchange(
  db: Db,
  sale: SaleInput,
  tenders: Tender[],
): Promise<{ sale: SaleInput; tenders: Tender[] }> {
  if (!sale.notes || sale.payment_method !== 'cash') return { sale, tenders }
  const refund = await db.row<{ customer_id: string | null; on_account: number; tenders: Tender[] }>`
    with refund as (
      update refunds set exchange_sale_id = ${sale.id}
       where id = (select id from refunds where sale_id = app.exchanged_sale(${sale.notes}) and exchange_sale_id is null
                    order by created_at desc limit 1 for update)
      returning id, sale_id
    )
    select s.customer_id,
           (select coalesce(sum(l.credit), 0) from journal_entries e join journal_entry_lines l on l.entry_id = e.id
             where e.source_id = refund.id and l.account_code = '1103' and l.party_id = s.customer_id) as on_account,
           (select coalesce(jsonb_agg(jsonb_build_object('method', method, 'amount', -amount)), '[]')
              from tenders where source_id = refund.id and method <> 'cash') as tenders
      from refund join sales s on s.id = refund.sale_id`
  if (!refund) return { sale, tenders }

  let open = sale.total
  const take = (most: number) => {
    const part = Math.min(open, most)
    open = round4(open - part)
    return part
  }
  const onAccount = take(refund.on_account)
  const asRefunded = refund.tenders.map(({ method, amount }) => ({ method, amount: take(amount) }))
  return {
    sale:
      onAccount > 0
        ? { ...sale, customer_id: refund.customer_id, paid: round4(sale.total - onAccount) }
        : sale,
    tenders: [...asRefunded, { method: 'cash', amount: open }],
  }
}
