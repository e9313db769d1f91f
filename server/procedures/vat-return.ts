/*
 * Builds a VAT return for a period from what the two tax accounts, 1105 and 2103, hold, and lists
 * the posted lines behind it. Both procedures pick postings by the kinds in returnLines, so a kind
 * moved from one line to another there moves in the sums, the lists and the counts together. The
 * return and the counts read the daily sums in account_days, while the lists read
 * journal_entry_lines. Either date may be missing, which leaves that side of the period open, and
 * both end days are included.
 */
import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { type Caller, can, isManager } from '../caller.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'

/**
 * The role alone isn't enough: an accountant for whom can(caller, 'reports') is false fails here.
 * Both procedures accept 'vat_report' instead, whatever the role.
 */
const mayReport = (caller: Caller) =>
  (isManager(caller) || caller.role === 'accountant') && can(caller, 'reports')

/** The lines of the return, and what postings call the documents that each adds up. */
const returnLines = {
  sales: ['sale', 'income'],
  adjustments: ['refund', 'void', 'correction'],
  purchases: ['purchase', 'return'],
} as const

/**
 * Sales and adjustments keep the sign of credit minus debit, so a refund that debits 5 of tax
 * counts as -5. The query negates the two purchases figures, so a purchase that debits 6 of tax
 * shows as 6. A line without postings is 0, not null.
 */
interface Figures {
  sales_base: number
  sales_tax: number
  adjustments_base: number
  adjustments_tax: number
  purchases_base: number
  purchases_tax: number
}

/** The VAT return as the ledger has it, and beside it what the tills have taken. */
export const report_tax = procedure({
  may: (caller) => mayReport(caller) || can(caller, 'vat_report'),
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    // Neither query needs the other's result, so they run together. `taxable` takes in just sales,
    // refunds and voids; it can differ from the first two lines of the return added up, as those
    // also hold income and corrections.
    const [taxes, trade] = await Promise.all([
      db.row<Figures & { taxable: number }>`
        with days as (
          select kind, sum(credit - debit) as tax, sum(taxed) as base from account_days
           where account_code in ('1105', '2103') and kind <> ''
             and day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity') group by kind
        )
        select coalesce(sum(base) filter (where kind = any(${returnLines.sales}::text[])), 0) as sales_base,
               coalesce(sum(tax) filter (where kind = any(${returnLines.sales}::text[])), 0) as sales_tax,
               coalesce(sum(base) filter (where kind = any(${returnLines.adjustments}::text[])), 0) as adjustments_base,
               coalesce(sum(tax) filter (where kind = any(${returnLines.adjustments}::text[])), 0) as adjustments_tax,
               coalesce(-sum(base) filter (where kind = any(${returnLines.purchases}::text[])), 0) as purchases_base,
               coalesce(-sum(tax) filter (where kind = any(${returnLines.purchases}::text[])), 0) as purchases_tax,
               coalesce(sum(base) filter (where kind in ('sale', 'refund', 'void')), 0) as taxable
          from days`,
      db.row`
        select coalesce(sum(tax - refunds_tax), 0) as vat,
               coalesce(sum(sales + exchange_sales + tax - refunds - exchanges - refunds_tax), 0) as total,
               coalesce(sum(invoices), 0) as count
          from trade_days where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')`,
    ])
    // An aggregate without a group by gives one row even for a period without postings, so the
    // figures are there to be read.
    const figures = taxes as Figures & { taxable: number }
    // Adjustments are added because they bring their own sign, and purchases are subtracted
    // because the query has turned theirs. Sales tax of 15, adjustments of -5 and purchases of 6
    // give 15 + (-5) - 6 = 4 to pay; a negative result means that more was paid on purchases than
    // is owed.
    const net = {
      base: round4(figures.sales_base + figures.adjustments_base - figures.purchases_base),
      tax: round4(figures.sales_tax + figures.adjustments_tax - figures.purchases_tax),
    }
    // `trade` adds vat, total and count from trade_days. Nothing here reconciles its vat with
    // output_vat, which comes from the ledger. It is spread last, so a column added to that query
    // under a name used above would replace the ledger's figure.
    return {
      rows: [
        { label: 'ضريبة المخرجات', base: figures.sales_base, tax: figures.sales_tax },
        { label: 'تعديلات المخرجات', base: figures.adjustments_base, tax: figures.adjustments_tax },
        { label: 'ضريبة المدخلات', base: figures.purchases_base, tax: figures.purchases_tax },
        { label: 'صافي الضريبة', ...net },
      ],
      output_vat: figures.sales_tax,
      output_adjustments: figures.adjustments_tax,
      input_vat: figures.purchases_tax,
      net_due: net.tax,
      taxable: figures.taxable,
      ...trade,
    }
  },
})

/**
 * The documents behind the first three lines of the return, newest first: a page of the one that is asked for, or the first
 * page of each. `counts` says how many there are.
 */
export const report_vat_detail = procedure({
  may: (caller) => mayReport(caller) || can(caller, 'vat_report'),
  args: z.object({
    ...period,
    p_list: z.enum(['sales', 'adjustments', 'purchases']).nullish(),
    p_limit: z.number().int().min(1).max(5000).default(100),
    p_offset: z.number().int().min(0).default(0),
  }),
  run: async (db, { p_from: from, p_to: to, p_list, p_limit: limit, p_offset: offset }) => {
    // Each kind gives its newest limit + offset lines, since the page can't reach deeper into any
    // one of them: with a limit of 100 and an offset of 200, three kinds give up to 900 lines,
    // which are merged, sorted and cut to the 201st to 300th. Joins don't keep that order, so it
    // is asked for again at the end. Tax counts as positive when it is a debit on 1105 or a credit
    // on 2103, and `taxable` follows the same rule; a debit on 2103 makes both negative.
    const page = (list: keyof typeof returnLines) =>
      p_list && p_list !== list
        ? []
        : db.rows`
            with page as (
              select l.* from unnest(${returnLines[list]}::text[]) as k (kind) cross join lateral (
                select * from journal_entry_lines where kind = k.kind and account_code in ('1105', '2103')
                   and posting_date between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
                 order by posting_date desc, sequence desc limit ${limit + offset}) l
               order by posting_date desc, sequence desc limit ${limit} offset ${offset}
            )
            select p.id as line_id, p.posting_date as date,
                   case e.source_type when 'sale' then 'فاتورة مبيعات' when 'refund' then 'مرتجع مبيعات' when 'void' then 'إلغاء فاتورة'
                     when 'purchase' then 'استلام مشتريات' when 'supplier_return' then 'مرتجع مورد' else 'قيد محاسبي' end as doc_type,
                   coalesce(s.invoice_number, r.refund_number, o.po_number, b.return_number, e.entry_number) as doc_number,
                   coalesce(c.name, v.name, '—') as party,
                   case when (p.debit > 0) = (p.account_code = '1105') then p.taxed else -p.taxed end as taxable,
                   case p.account_code when '1105' then p.debit - p.credit else p.credit - p.debit end as vat,
                   p.tax_rate, e.id as entry_id, e.source_id
              from page p join journal_entries e on e.id = p.entry_id
              left join refunds r on e.source_type = 'refund' and r.id = e.source_id
              left join sales s on e.source_type in ('sale', 'void') and s.id = e.source_id
              left join purchase_receipts g on e.source_type = 'purchase' and g.id = e.source_id
              left join purchase_orders o on o.id = g.purchase_order_id
              left join supplier_returns b on e.source_type = 'supplier_return' and b.id = e.source_id
              left join customers c on c.id = coalesce(s.customer_id, case e.party_type when 'customer' then e.party_id end)
              left join suppliers v on e.party_type = 'supplier' and v.id = e.party_id
             order by p.posting_date desc, p.sequence desc`
    // A list that wasn't asked for is a plain empty array, which Promise.all passes through
    // without a query. The counts depend on neither p_list nor the page, so the totals of the
    // other lists stay known while one is being paged.
    const [sales, adjustments, purchases, counts] = await Promise.all([
      page('sales'),
      page('adjustments'),
      page('purchases'),
      db.row`
        select coalesce(sum(lines) filter (where kind = any(${returnLines.sales}::text[])), 0) as sales,
               coalesce(sum(lines) filter (where kind = any(${returnLines.adjustments}::text[])), 0) as adjustments,
               coalesce(sum(lines) filter (where kind = any(${returnLines.purchases}::text[])), 0) as purchases
          from account_days where account_code in ('1105', '2103') and kind <> ''
           and day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')`,
    ])
    return { sales, adjustments, purchases, counts }
  },
})

/**
 * Only types are merged here, nothing runs: Areas takes its vatReturn entry from the exports of
 * this module, so renaming one changes the contract.
 */
declare module './contract.ts' {
  interface Areas {
    vatReturn: typeof import('./vat-return.ts')
  }
}
