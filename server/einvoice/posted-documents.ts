import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { isSaudiVatNumber, plainDigits } from '#src/domain/einvoice/unit.ts'
import type { Db } from '../database/connection.ts'
import { feeRate } from '../posting/books/vat.ts'
import type { DocumentLine, TaxCategory } from './amounts.ts'
import { type DocumentInput, simplified, standard } from './document-xml.ts'

/** What a document is made for. */
export interface Source {
  kind: 'sale' | 'refund'
  id: string
}

type Posted = Omit<DocumentInput, 'uuid' | 'seller' | 'icv' | 'pih'>

interface PostedRow {
  status: string
  number: string
  moment: string
  total: number
  tax: number
  payment_method: string
  buyer: { name: string; vat_number: string | null; address: string | null } | null
  /** What the changed invoice was, if it has a document: a note is of the same kind. */
  invoice_subtype?: string | null
  lines: {
    name: string
    quantity: number
    unit_price: number
    net: number
    rate: number
    code: TaxCategory | null
    reason: string | null
  }[]
}

/**
 * A posted sale or refund as the authority wants to see it; nothing when it is not complete, such as a sale that was
 * voided before its document was made. `mayBeStandard`: the unit may issue invoices to businesses.
 */
export async function postedDocument(db: Db, source: Source, mayBeStandard: boolean): Promise<Posted | null> {
  const posted = source.kind === 'sale' ? await postedSale(db, source.id) : await postedRefund(db, source.id)
  if (!posted) return null
  const { row, changes } = posted
  const vatNumber = plainDigits(row.buyer?.vat_number ?? '')
  const buyer = row.buyer && isSaudiVatNumber(vatNumber) ? { ...row.buyer, vatNumber } : null
  const isStandard = buyer && mayBeStandard && (row.invoice_subtype ?? standard) === standard
  const [date = '', time = ''] = row.moment.split(' ')
  return {
    type: changes ? '381' : '388',
    subtype: isStandard ? standard : simplified,
    number: row.number,
    date,
    time,
    buyer: buyer && { name: buyer.name, vatNumber, address: buyer.address ?? '' },
    paymentCode: paymentCodes[row.payment_method] ?? '1',
    changes,
    lines: row.lines.map(lineOf),
    total: row.total,
    tax: row.tax,
  }
}

/** Means of payment by their numbers in the UN's list; 1 is any other. */
const paymentCodes: Readonly<Record<string, string>> = {
  cash: '10',
  credit: '30',
  bankak: '42',
  transfer: '42',
  card: '48',
}

// untranslated: these stand in documents
const [notTaxed, goodsReturned, extraFee] = ['غير خاضع للضريبة', 'مرتجع بضاعة', 'رسوم إضافية']

function lineOf(line: PostedRow['lines'][number]): DocumentLine {
  const isTaxed = line.rate > 0
  // A product without a tax of its own is not taxed for no reason that the store has named.
  const untaxed = line.code && line.code !== 'S' ? line.code : 'O'
  return {
    name: line.name,
    quantity: line.quantity || 1,
    net: line.net,
    listPrice: line.unit_price,
    rate: line.rate,
    category: isTaxed ? 'S' : untaxed,
    reason: isTaxed ? '' : (line.reason ?? notTaxed),
  }
}

async function postedSale(db: Db, id: string) {
  const row = await db.row<PostedRow & { extra_fee: number; present_rate: string | null }>`
    select s.status, s.invoice_number as number, to_char(s.created_at at time zone app.time_zone(), 'YYYY-MM-DD HH24:MI:SS') as moment,
           s.total, s.payment_method, s.extra_fee, s.tax, app.setting('tax_rate') as present_rate,
           (select jsonb_build_object('name', name, 'vat_number', vat_number, 'address', address)
              from customers where id = s.customer_id) as buyer,
           (select coalesce(jsonb_agg(line order by position), '[]') from (
              select i.position, i.product_name as name, i.quantity, i.unit_price, i.tax_rate as rate, t.zatca_code as code,
                     t.name as reason,
                     -- Each line bears its share of the invoice's discount.
                     i.total * case when s.subtotal > 0 then 1 - least(1, s.discount / s.subtotal) else 1 end as net
                from sale_items i left join tax_rates t on t.id = i.tax_rate_id where i.sale_id = s.id) line) as lines
      from sales s where id = ${id} for share`
  if (row?.status !== 'completed') return null
  return { row: { ...row, lines: [...row.lines, ...feeLines(row)] }, changes: null }
}

function feeLines(sale: {
  extra_fee: number
  tax: number
  present_rate: string | null
  lines: PostedRow['lines']
}): PostedRow['lines'] {
  if (sale.extra_fee <= 0) return []
  const onLines = sale.lines.reduce((sum, line) => sum + (line.net * line.rate) / 100, 0)
  const present = storeSetting('tax_rate', { tax_rate: sale.present_rate }, { country: 'SA' })
  const { extra_fee: net } = sale
  const rates = [...sale.lines.map((line) => line.rate), present]
  return [
    {
      name: extraFee,
      quantity: 1,
      unit_price: net,
      net,
      rate: feeRate({ net, tax: sale.tax - onLines }, rates, 2),
      code: null,
      reason: null,
    },
  ]
}

async function postedRefund(db: Db, id: string) {
  const row = await db.row<
    PostedRow & {
      invoice_number: string
      reason: string | null
      extra_fee: number
      present_rate: string | null
    }
  >`
    select s.status, r.refund_number as number, to_char(r.created_at at time zone app.time_zone(), 'YYYY-MM-DD HH24:MI:SS') as moment,
           r.total, r.tax, 'cash' as payment_method, s.invoice_number, r.reason, app.setting('tax_rate') as present_rate,
           (select coalesce(sum(sold.unit_price * i.quantity), 0) * service.share
              from refund_items i join sale_items sold on sold.id = i.sale_item_id where i.refund_id = r.id) as extra_fee,
           (select subtype from zatca_invoices where sale_id = s.id order by icv desc limit 1) as invoice_subtype,
           (select jsonb_build_object('name', name, 'vat_number', vat_number, 'address', address)
              from customers where id = s.customer_id) as buyer,
           (select coalesce(jsonb_agg(line), '[]') from (
              select i.product_name as name, i.quantity, i.unit_price, sold.tax_rate as rate,
                     i.total - i.tax_amount - sold.unit_price * i.quantity * service.share as net,
                     t.zatca_code as code, t.name as reason
                from refund_items i join sale_items sold on sold.id = i.sale_item_id
                left join tax_rates t on t.id = sold.tax_rate_id
               where i.refund_id = r.id order by sold.position) line) as lines
      from refunds r join sales s on s.id = r.sale_id
     -- What was asked for serving the goods comes back with them, and has a tax of its own.
     cross join lateral (
       select case when jsonb_typeof(s.meta -> 'service_charge') = 'number'
                then coalesce(least(s.extra_fee, (s.meta ->> 'service_charge')::numeric)
                              / nullif((select sum(unit_price * quantity) from sale_items where sale_id = s.id), 0), 0)
                else 0 end as share) service
     where r.id = ${id}`
  if (!row) return null
  return {
    row: { ...row, lines: [...row.lines, ...feeLines(row)] },
    changes: { number: row.invoice_number, reason: row.reason?.trim() || goodsReturned },
  }
}
