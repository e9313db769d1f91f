import { z } from 'zod'
import { isIndexed, partExpression } from '#src/core/search-filter.ts'
import { managersWith } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { type Caller, can } from '../caller.ts'
import { Conditions } from '../conditions.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { decideTransfer } from '../posting/sale/transfer-decision.ts'
import { procedure } from '../procedure.ts'

const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() ?? '')

/** A list with the figures above it: everybody but those who may see all sales gets their own. */
const listed = {
  ...period,
  p_search: text,
  p_user_id: z.guid().nullish(),
}
const paged = {
  p_limit: z.number().int().min(1).max(5000).default(50),
  p_offset: z.number().int().min(0).default(0),
}

const sellerOf = (caller: Caller, asked: string | null | undefined): string | null =>
  can(caller, 'view_all_sales') ? (asked ?? null) : caller.userId

const saleFilters = {
  ...listed,
  /** `all`, `pending_reconciliation` or one payment method. */
  p_payment: z.string().default('all'),
}
type SaleFilters = z.output<z.ZodObject<typeof saleFilters>>

const saleColumns = `id, invoice_number, customer_id, user_id, shift_id, branch_id, subtotal, discount, tax, total, paid,
  change_amount, payment_method, status, notes, payment_details, due_date, sale_channel, extra_fee, prev_balance,
  coupon_code, offline_ref, created_at, meta, credit_party_id`

/** What the lines of a sale `s` were lowered by; its own discount is of the whole invoice. */
const lineDiscount = 'coalesce((select sum(i.discount) from sale_items i where i.sale_id = s.id), 0)'

export const list_sales = procedure({
  may: 'sales',
  reads: true,
  args: z.object({ ...saleFilters, ...paged }),
  run: async (db, { p_limit, p_offset, ...filters }, caller) => {
    const asked = new Conditions()
    const { p_from, p_to } = filters
    // By the moment, since that is the order in which the index holds them; worked out once, and not for each row.
    if (p_from) asked.add('created_at >= (select app.day_start(?::date))', p_from)
    if (p_to) asked.add('created_at < (select app.day_start(?::date + 1))', p_to)
    askedOf(asked, filters, sellerOf(caller, filters.p_user_id))
    const sales = await searchedSales(db, asked, filters.p_search)
    return db.query(
      `select s.*, ${lineDiscount} as line_discount, case when c.id is not null then
                jsonb_build_object('name', c.name, 'phone', c.phone, 'vat_number', c.vat_number) end as customers
         from (select ${saleColumns} from ${sales} ${asked.where} order by created_at desc, id desc
                limit ${asked.value(p_limit)}::int offset ${asked.value(p_offset)}::int) s
         left join customers c on c.id = s.customer_id
        order by s.created_at desc, s.id desc`,
      asked.values,
    )
  },
})

const nobody = `'00000000-0000-0000-0000-000000000000'::uuid`

/** The completed sales from their day totals; of the others there are few. */
const countedSales = `(
  select null::uuid as id, day, user_id, payment_method, 'completed' as status, invoices, total, discount, tax from seller_days
  union all
  select id, day, coalesce(user_id, ${nobody}), payment_method, status, 1, total, discount, tax
    from sales where status in ('pending', 'voided')) s`

export const sales_figures = procedure({
  may: 'sales',
  reads: true,
  args: z.object(saleFilters),
  run: async (db, filters, caller) => {
    const asked = new Conditions()
    const { p_from, p_to, p_search } = filters
    if (p_from) asked.add('day >= ?::date', p_from)
    if (p_to) asked.add('day <= ?::date', p_to)
    askedOf(asked, filters, sellerOf(caller, filters.p_user_id))
    const sales = p_search
      ? `(select id, day, user_id, payment_method, status, 1 as invoices, total, discount + ${lineDiscount} as discount, tax
            from ${await searchedSales(db, asked, p_search)}) s`
      : countedSales
    const sellers = await db.query(
      `select nullif(user_id, ${nobody}) as user_id, sum(invoices) as listed,
              coalesce(sum(invoices) filter (where status = 'completed'), 0) as count,
              coalesce(sum(total) filter (where status = 'completed'), 0) as total,
              coalesce(sum(discount) filter (where status = 'completed'), 0) as discount,
              coalesce(sum(tax) filter (where status = 'completed'), 0) as tax,
              coalesce(sum(invoices) filter (where status = 'completed' and payment_method = 'cash'), 0) as cash,
              coalesce(sum(invoices) filter (where status = 'completed' and payment_method = 'credit'), 0) as credit,
              coalesce(sum(invoices) filter (where status = 'pending'), 0) as pending_count,
              -- The transfers themselves: what was paid in cash beside them awaits nothing.
              coalesce(sum((select amount from transfer_reconciliations r where r.sale_id = s.id)) filter (where status = 'pending'), 0)
                as pending_total
         from ${sales} ${asked.where} group by 1 having sum(invoices) > 0 order by total desc`,
      asked.values,
    )
    return { sellers }
  },
})

function askedOf(asked: Conditions, { p_payment }: SaleFilters, seller: string | null): void {
  // Carts that are put aside are no sales.
  asked.add(`status <> 'held'`)
  if (seller) asked.add('user_id = ?::uuid', seller)
  if (p_payment === 'pending_reconciliation') asked.add(`status = 'pending'`)
  else if (p_payment !== 'all') asked.add('payment_method = ?', p_payment)
}

/** Where more sales than this have the text in their number, the newest of them are found sooner by reading on. */
const most = 10_000

/** The sales that have the text in their number or in their customer's name, as what a statement selects from. */
async function searchedSales(db: Db, asked: Conditions, search: string): Promise<string> {
  if (!search) return 'sales'
  const expression = partExpression(search)
  // The lists of identifiers go back as they came.
  const found = isIndexed(search)
    ? await db.row<{ sales: string | null; customers: string | null }>`
        select app.search_sales_by_text('{2}', ${[expression]}, ${most})::text as sales,
               app.search_customers_by_text('{2}', ${[expression]}, ${most})::text as customers`
    : undefined
  const ofCustomer = found?.customers
    ? `customer_id = any(${asked.value(found.customers)}::uuid[])`
    : `customer_id in (select id from customers where name ~* ${asked.value(expression)})`
  return found?.sales
    ? // Read whole before it is sorted: rare hits may all be old.
      `(select * from sales where id = any(${asked.value(found.sales)}::uuid[]) or ${ofCustomer} offset 0) s`
    : `(select * from sales where invoice_number ~* ${asked.value(expression)} or ${ofCustomer}) s`
}

export const list_refunds = procedure({
  may: 'refunds',
  args: z.object({ ...listed, ...paged }),
  run: async (db, { p_from, p_to, p_search, p_user_id, p_limit, p_offset }, caller) => {
    const seller = sellerOf(caller, p_user_id)
    const asked = new Conditions()
    if (seller) asked.add('r.user_id = ?::uuid', seller)
    const own = asked.copy()
    own.add('r.day = (select app.today())')
    if (p_from) asked.add('r.day >= ?::date', p_from)
    if (p_to) asked.add('r.day <= ?::date', p_to)
    if (p_search) {
      asked.add(
        `concat_ws(chr(10), s.invoice_number, r.refund_number, u.display_name) ~* ?`,
        partExpression(p_search),
      )
    }
    // What a sum does not need of the joined records, the database leaves out by itself.
    const refunds = `refunds r left join sales s on s.tenant_id = r.tenant_id and s.id = r.sale_id
      left join staff u on u.tenant_id = r.tenant_id and u.user_id = r.user_id`
    const sum = async ({ where, values }: Conditions) =>
      (
        await db.query(`select count(*), coalesce(sum(r.total), 0) as total from ${refunds} ${where}`, values)
      )[0]
    const [found, today, rows] = await Promise.all([
      sum(asked),
      sum(own),
      db.query(
        `select r.id, r.refund_number, r.sale_id, r.user_id, r.total, r.reason, r.created_at, r.exchange_sale_id, s.invoice_number,
                u.display_name as user_name
           from ${refunds} ${asked.where} order by r.created_at desc, r.id desc limit ${p_limit} offset ${p_offset}`,
        asked.values,
      ),
    ])
    return { found, today, rows }
  },
})

const checksTransfers = managersWith('payments')

export const list_transfer_reconciliations = procedure({
  may: checksTransfers,
  args: z.object({
    ...period,
    ...paged,
    p_search: text,
    p_status: z.enum(['pending', 'matched', 'rejected', 'all']).default('pending'),
  }),
  run: async (db, { p_from, p_to, p_search, p_status, p_limit, p_offset }) => {
    const asked = new Conditions()
    if (p_from) asked.add('r.day >= ?::date', p_from)
    if (p_to) asked.add('r.day <= ?::date', p_to)
    // The digits are written as #1234 on the screen.
    const search = p_search.replace(/^#\s*/, '')
    if (search) {
      asked.add(
        'concat_ws(chr(10), r.trx_last4, s.invoice_number, u.display_name) ~* ?',
        partExpression(search),
      )
    }
    const transfers = `transfer_reconciliations r left join sales s on s.tenant_id = r.tenant_id and s.id = r.sale_id
      left join staff u on u.tenant_id = s.tenant_id and u.user_id = s.user_id`
    const listed = asked.copy()
    if (p_status !== 'all') listed.add('r.status = ?', p_status)
    const [sums, rows] = await Promise.all([
      db.query<{ status: string; count: number; amount: number }>(
        `select r.status, count(*), sum(r.amount) as amount from ${transfers} ${asked.where} group by r.status`,
        asked.values,
      ),
      db.query(
        `select r.id, r.sale_id, s.invoice_number, s.branch_id, b.name as branch_name, s.shift_id, r.payment_method, r.amount,
                s.total as sale_total, r.trx_last4, s.customer_id, c.name as customer_name, c.phone as customer_phone,
                s.user_id as cashier_user_id, u.display_name as cashier_name, s.notes, r.status, r.matched_by, r.matched_by_name,
                r.matched_at, r.decision_note, s.created_at,
                (select coalesce(sum(t.amount), 0) from tenders t where t.source_id = s.id and t.method = 'cash') as cash_paid
           from ${transfers} left join branches b on b.tenant_id = s.tenant_id and b.id = s.branch_id
           left join customers c on c.tenant_id = s.tenant_id and c.id = s.customer_id
          ${listed.where} order by r.created_at desc, r.id desc limit ${p_limit} offset ${p_offset}`,
        listed.values,
      ),
    ])
    const sumOf = (status: string) => sums.find((sum) => sum.status === status) ?? { count: 0, amount: 0 }
    const [pending, matched, rejected] = ['pending', 'matched', 'rejected'].map(sumOf)
    return {
      summary: {
        pending_count: pending?.count,
        pending_amount: pending?.amount,
        matched_count: matched?.count,
        matched_amount: matched?.amount,
        rejected_count: rejected?.count,
        rejected_amount: rejected?.amount,
      },
      rows,
    }
  },
})

export const reconcile_transfer_payment = procedure({
  may: checksTransfers,
  args: z.object({
    /** Of the transfer, not of its sale. */
    p_id: z.guid(),
    p_decision: z.enum(['match', 'reject']),
    p_note: text,
  }),
  run: async (db, { p_id, p_decision, p_note }, caller) => {
    const isFound = p_decision === 'match'
    const decided = await decideTransfer(db, caller, { id: p_id, isFound, note: p_note || null })
    await recordActivity(db, {
      action: isFound ? 'bank_reconciled' : 'sale_voided',
      entityType: 'sale',
      entityId: decided.sale_id,
      details: [decided.invoice_number, `#${decided.trx_last4}`, decided.amount, decided.decision_note]
        .filter(Boolean)
        .join(' — '),
    })
    return decided
  },
})

declare module './contract.ts' {
  interface Areas {
    salesLists: typeof import('./sales-lists.ts')
  }
}
