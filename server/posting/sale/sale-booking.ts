import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import type { Db } from '../../database/connection.ts'
import { account, type EntryLine, postEntry, settle } from '../books/ledger.ts'
import { countSale, invoiceMark } from '../books/numbers.ts'
import { feeRate, type Taxed, vatLines } from '../books/vat.ts'
import { depositEntries } from '../money/deposits.ts'
import { countSalePromotions } from './promotion-days.ts'

/**
 * Cash beside a transfer that somebody still has to find is in the drawer at once, and so in the books: as money that is
 * kept for the customer.
 */
export async function bookDeposit(db: Db, saleId: string, date: string): Promise<void> {
  const cash = await db.rows<{ account: string; amount: number; user_id: string | null }>`
    select account_code as account, amount, user_id from tenders where source_id = ${saleId} and source_type = 'sale'`
  if (cash.length === 0) return
  await postEntry(db, {
    sourceType: 'sale',
    sourceId: saleId,
    date,
    userId: cash[0]?.user_id,
    description: `نقد فاتورة ${invoiceMark} بانتظار مطابقة تحويلها`,
    journalType: 'cash',
    lines: [
      ...cash.map((tender) => ({ account: tender.account, debit: tender.amount })),
      { account: account.customerDeposits, balances: true },
    ],
  })
}

/**
 * The entries of a completed sale: what it brought in, and what its goods had cost. `hasWaited`: its transfer has just been
 * found, and its cash was booked before.
 */
export async function bookSale(
  db: Db,
  saleId: string,
  date: string,
  { hasWaited = false } = {},
): Promise<void> {
  const sale = await db.row<{
    user_id: string | null
    customer_id: string | null
    total: number
    subtotal: number
    discount: number
    discounts: number
    tax: number
    extra_fee: number
    cogs: number
    credit_party_id: string | null
    credit_party_amount: number
    due_date: string
    tenders: { account: string; method: string; amount: number }[]
    /** What its lines come to, and the lowest and the highest rate of their tax. */
    net: number
    low: number
    high: number
    tax_rate: string | null
    country: string
    decimals: number
    is_promoted: boolean
  }>`
    select user_id, customer_id, total, subtotal, tax, extra_fee, cogs, credit_party_id, credit_party_amount, discount,
           discount + goods.discounts as discounts, goods.net, goods.low, goods.high, app.decimals() as decimals,
           coalesce(meta ? 'rule_discounts', false) or goods.is_promoted as is_promoted,
           app.setting('tax_rate') as tax_rate, (select country from stores where id = app.store_id()) as country,
           coalesce(due_date, day + coalesce(substring(app.setting('default_due_days') from '^\d{1,3}')::int, ${storeSetting('default_due_days', {})})) as due_date,
           (select coalesce(jsonb_agg(jsonb_build_object('account', account_code, 'method', method, 'amount', amount)), '[]')
              from tenders where source_id = s.id and source_type = 'sale') as tenders
      from sales s cross join lateral (
        select coalesce(sum(discount), 0) as discounts, sum(total) as net, min(tax_rate) as low, max(tax_rate) as high,
               coalesce(bool_or(meta ? 'rule_discounts'), false) as is_promoted
          from sale_items where sale_id = s.id) goods
     where id = ${saleId}`
  if (!sale) return
  countSale(db, saleId, 1)
  if (sale.is_promoted) await countSalePromotions(db, saleId, { day: date, sign: 1 })
  const goods =
    sale.low === sale.high
      ? [{ rate: sale.low, net: sale.net }]
      : await db.rows<Taxed>`
          select tax_rate as rate, sum(total) as net from sale_items where sale_id = ${saleId} group by tax_rate order by tax_rate desc`
  const receivable = (partyId: string | null, debit: number): EntryLine => ({
    account: account.receivables,
    debit,
    partyType: partyId ? 'customer' : null,
    partyId,
    dueDate: sale.due_date,
  })
  const paid = sale.tenders.reduce((sum, tender) => sum + tender.amount, 0)
  const open = sale.total - sale.credit_party_amount - paid
  const entry = await postEntry(db, {
    sourceType: 'sale',
    sourceId: saleId,
    date,
    userId: sale.user_id,
    description: `فاتورة مبيعات ${invoiceMark}`,
    lines: [
      ...sale.tenders.map((tender) => ({
        account: hasWaited && tender.method === 'cash' ? account.customerDeposits : tender.account,
        debit: tender.amount,
      })),
      receivable(sale.credit_party_id, sale.credit_party_amount),
      // What nobody paid is owed by the customer. Without one nobody will ever pay it, like what a drawer lacks.
      sale.customer_id
        ? receivable(sale.customer_id, open)
        : { account: account.operatingExpenses, debit: open },
      { account: account.salesDiscounts, debit: sale.discounts },
      ...vatLines('credit', taxedParts(goods, sale), {
        net: sale.total - sale.tax,
        tax: sale.tax,
        decimals: sale.decimals,
      }),
      { account: account.serviceFees, credit: sale.extra_fee },
      { account: account.salesRevenue, balances: true },
    ],
  })
  if (entry && sale.total > paid) {
    const first = sale.credit_party_amount > 0 ? await depositEntries(db, saleId) : []
    await settle(db, entry.id, { first })
  }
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

/** Its goods, each with its share of the invoice's discount, and the fee. */
function taxedParts(
  lines: readonly Taxed[],
  sale: {
    subtotal: number
    discount: number
    tax: number
    extra_fee: number
    tax_rate: string | null
    country: string
    decimals: number
  },
): Taxed[] {
  const kept = sale.subtotal > 0 ? 1 - Math.min(1, sale.discount / sale.subtotal) : 1
  const goods = lines.map(({ rate, net }) => ({ rate, net: net * kept }))
  if (sale.extra_fee <= 0) return goods
  const onGoods = goods.reduce((sum, { rate, net }) => sum + (net * rate) / 100, 0)
  const { tax_rate, country, extra_fee: net } = sale
  const present = storeSetting('tax_rate', tax_rate === null ? {} : { tax_rate }, { country })
  const rates = [...goods.map((line) => line.rate), present]
  return [...goods, { rate: feeRate({ net, tax: sale.tax - onGoods }, rates, sale.decimals), net }]
}
