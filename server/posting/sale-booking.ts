import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { Db } from '../database/connection.ts'
import { account, type EntryLine, postEntry, settle } from './ledger.ts'
import { countSale, invoiceMark } from './numbers.ts'
import { countSalePromotions } from './promotion-days.ts'

/** The entries of a completed sale: what it brought in, and what its goods had cost. */
export async function bookSale(db: Db, saleId: string, date: string): Promise<void> {
  const sale = await db.row<{
    user_id: string | null
    customer_id: string | null
    total: number
    discounts: number
    tax: number
    extra_fee: number
    cogs: number
    credit_party_id: string | null
    credit_party_amount: number
    due_date: string
    tenders: { account: string; amount: number }[]
    is_promoted: boolean
  }>`
    select user_id, customer_id, total, tax, extra_fee, cogs, credit_party_id, credit_party_amount,
           coalesce(meta ? 'rule_discounts', false)
             or exists (select from sale_items where sale_id = s.id and meta ? 'rule_discounts') as is_promoted,
           discount + (select coalesce(sum(discount), 0) from sale_items where sale_id = s.id) as discounts,
           -- The books may have a term of their own.
           coalesce(due_date, day + coalesce(substring(app.setting('acct.default_due_days') from '^\d{1,3}')::int,
             substring(app.setting('default_due_days') from '^\d{1,3}')::int, ${storeSetting('default_due_days', {})})) as due_date,
           (select coalesce(jsonb_agg(jsonb_build_object('account', account_code, 'amount', amount)), '[]')
              from tenders where source_id = s.id and source_type = 'sale') as tenders
      from sales s where id = ${saleId}`
  if (!sale) return
  countSale(db, saleId, 1)
  if (sale.is_promoted) await countSalePromotions(db, saleId, { day: date, sign: 1 })
  const receivable = (partyId: string | null, debit: number): EntryLine => ({
    account: account.receivables,
    debit,
    partyType: partyId ? 'customer' : null,
    partyId,
    dueDate: sale.due_date,
  })
  const paid = sale.tenders.reduce((sum, tender) => sum + tender.amount, 0)
  const entry = await postEntry(db, {
    sourceType: 'sale',
    sourceId: saleId,
    date,
    userId: sale.user_id,
    description: `فاتورة مبيعات ${invoiceMark}`,
    lines: [
      ...sale.tenders.map((tender) => ({ account: tender.account, debit: tender.amount })),
      receivable(sale.credit_party_id, sale.credit_party_amount),
      // What nobody paid is owed, by the customer when there is one.
      receivable(sale.customer_id, sale.total - sale.credit_party_amount - paid),
      { account: account.salesDiscounts, debit: sale.discounts },
      { account: account.vatPayable, credit: sale.tax },
      { account: account.serviceFees, credit: sale.extra_fee },
      { account: account.salesRevenue, balances: true },
    ],
  })
  if (entry && sale.total > paid) await settle(db, entry.id)
  await postEntry(db, {
    sourceType: 'sale_cogs',
    sourceId: saleId,
    date,
    userId: sale.user_id,
    description: `تكلفة فاتورة ${invoiceMark}`,
    lines: [
      { account: account.cogs, debit: sale.cogs },
      { account: account.inventory, credit: sale.cogs },
    ],
  })
}
