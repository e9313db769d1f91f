/*
 * Answers the store's reports from its ledger, its sales and its tables of daily sums, with nearly
 * all the counting done in SQL. Where a report calls `beginReport`, it waits for it before reading
 * its figures, and the value returned serves as today's date. A null date leaves that side of a
 * period open. The dashboard merges five queries into one object and counts the period and the
 * whole history with the same function. The two aging reports share one calculation and differ in
 * how they name and group its columns.
 */
import { z } from 'zod'
import { seesPaidSalaries } from '../access.ts'
import { can } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport, figures, reports } from '../reporting.ts'
import { settingsInForce } from '../store-settings.ts'

export const dashboard_summary = procedure({
  may: figures,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    // Has to come before the other queries, as `latest` needs the day that it returns.
    const today = await beginReport(db)
    // None waits for another: they leave in one packet.
    const parts = await Promise.all([
      tradeOf(db, p_from, p_to),
      goodsAndParties(db),
      latest(db, today),
      paymentsOf(db, p_from, p_to),
      wholeHistory(db),
    ])
    // The parts share one flat object, so their column names must differ: a later part silently
    // overwrites an earlier one, and a column called `from` or `to` would replace the period.
    return Object.assign({ from: p_from, to: p_to }, ...parts)
  },
})

/**
 * The columns that the profit and the all-time figures are made of. The query returns more, such
 * as tax, discounts and the split by payment, which pass through untyped.
 */
interface Trade {
  today_sales: number
  today_exchange_sales: number
  today_refunds: number
  today_exchanges: number
  today_cogs: number
  today_refunds_cogs: number
  today_expenses: number
}

/**
 * The figures of a period, called `today_` whatever the period is. Together they make the net profit of the income
 * statement: what the ledger holds beside trade and the cost of goods counts as expenses. What exchanged goods had cost
 * stands beside what came back for them, as their price does, and takes nothing off the profit on sales.
 */
async function tradeOf(db: Db, from: string | null, to: string | null): Promise<object> {
  // Account 5101 holds the cost of goods net of returns, so the returns are added again to show
  // what the sold goods cost: 30 in the ledger and 6 returned give 36. Closing entries stay out,
  // as they would clear the account and the cost with it. Credit sales are the remainder: sales of
  // 58 and tax of 8.7 less 43.7 in cash leave 23. Both lists are sums without grouping, so one row
  // comes back even for a period without trade.
  const trade = (await db.row<Trade>`
    with days as (
      select coalesce(sum(invoices), 0) as invoices, coalesce(sum(exchange_count), 0) as exchange_count,
             coalesce(sum(sales), 0) as sales, coalesce(sum(exchange_sales), 0) as exchange_sales,
             coalesce(sum(refunds), 0) as refunds, coalesce(sum(exchanges), 0) as exchanges, coalesce(sum(tax), 0) as tax,
             coalesce(sum(refunds_tax), 0) as refunds_tax, coalesce(sum(discounts), 0) as discounts,
             coalesce(sum(refunds_cogs - exchange_cogs), 0) as refunds_cogs,
             coalesce(sum(cash), 0) as cash, coalesce(sum(bank), 0) as bank
        from trade_days where day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
    ), cost as (
      select coalesce(sum(debit - credit), 0) as goods from account_days
       where account_code = '5101' and not is_closing
         and day between coalesce(${from}::date, '-infinity') and coalesce(${to}::date, 'infinity')
    )
    select sales as today_sales, exchange_sales as today_exchange_sales, tax - refunds_tax as today_tax,
           discounts as today_discounts, invoices as today_invoices, exchange_count as today_exchange_count,
           refunds as today_refunds, exchanges as today_exchanges, refunds_cogs as today_refunds_cogs,
           goods + refunds_cogs as today_cogs,
           app.running_costs(${from}, ${to}) as today_expenses, cash as cash_sales, bank as card_sales,
           sales + exchange_sales + tax - cash - bank as credit_sales
      from days, cost`) as Trade
  return { ...trade, today_profit: profitOf(trade) }
}

/**
 * Taking the returns off the cost again leaves the ledger's own cost, so showing the two apart
 * can't shift the profit. Sales of 58, refunds of 10, a cost of 36 with 6 returned and expenses of
 * 5 make 58 − 10 − 30 − 5 = 13.
 */
const profitOf = (trade: Trade) =>
  trade.today_sales +
  trade.today_exchange_sales -
  trade.today_refunds -
  trade.today_exchanges -
  (trade.today_cogs - trade.today_refunds_cogs) -
  trade.today_expenses

/**
 * Takes no period: the balances add up their accounts over all days. Customers and stock are debit
 * less credit, suppliers credit less debit, so that a debt to a supplier is positive.
 * `low_stock_count` covers every low product, while the list stops at ten, those furthest below
 * their minimum first: 2 in stock with a minimum of 10 (−8) comes before 5 with a minimum of 6
 * (−1).
 */
const goodsAndParties = (db: Db) => db.row`
  with low as (
    select id, name, stock_qty, min_stock, unit from products where is_active and is_low
  )
  select (select count(*) from products where is_active) as product_count,
         (select count(*) from customers where is_active) as customer_count,
         (select count(*) from suppliers where is_active) as supplier_count,
         (select count(*) from low) as low_stock_count,
         (select coalesce(jsonb_agg(l), '[]') from (select * from low order by stock_qty - min_stock, name limit 10) l)
           as low_stock_products,
         (select coalesce(sum(debit - credit), 0) from account_days where account_code = '1104') as inventory_value,
         (select coalesce(sum(debit - credit), 0) from account_days where account_code = '1103') as customer_balance,
         (select coalesce(sum(credit - debit), 0) from account_days where account_code = '2101') as supplier_balance,
         o.count as pending_po_count, o.total as pending_po_total, t.count as pending_transfers_count,
         t.total as pending_transfers_total
    from (select count(*), coalesce(sum(total), 0) as total from purchase_orders where status in ('pending', 'partial')) o,
         (select count(*), coalesce(sum(amount), 0) as total from transfer_reconciliations where status = 'pending') t`

const latest = (db: Db, today: string) => {
  // Relies on `today` being an ISO date, whose first seven characters are the year and the month.
  const month = `${today.slice(0, 7)}-01`
  // The period asked for plays no part here. The chart is built on generated days, so a day
  // without trade shows as zero instead of going missing. The month before is cut at the same day:
  // on the 10th, 9 days have passed since the 1st, so the bound is the 11th, itself left out,
  // which makes ten days. On the 31st after a month of 30 days the bound would fall into this
  // month, and `least` holds it at the 1st.
  return db.row`
    select (select jsonb_agg(jsonb_build_object('date', d.day::date, 'label', app.weekday(d.day::date), 'value',
                               (select coalesce(sum(sales), 0) from trade_days t where t.day = d.day)) order by d.day)
              from generate_series(${today}::date - 6, ${today}::date, '1 day') as d (day)) as week_chart,
           (select coalesce(jsonb_agg(s), '[]') from (
              select id, invoice_number, total, payment_method, created_at from sales
               where status = 'completed' order by created_at desc limit 10) s) as recent_sales,
           (select coalesce(jsonb_agg(p order by qty desc), '[]') from (
              select p.id as product_id, coalesce(p.name, '—') as pn, sum(d.quantity) as qty, sum(d.amount) as amt
                from product_days d left join products p on p.id = d.product_id
               where day >= ${month}::date group by p.id, p.name having sum(d.quantity) > 0
               order by qty desc limit 8) p) as top_products,
           (select coalesce(sum(sales), 0) from trade_days where day >= ${month}::date) as this_month_sales,
           (select coalesce(sum(sales), 0) from trade_days
             where day >= (${month}::date - interval '1 month')::date and day < ${month}::date) as prev_month_sales,
           -- As many days of the month before as this one has had; a shorter one has no more.
           (select coalesce(sum(sales), 0) from trade_days
             where day >= (${month}::date - interval '1 month')::date
               and day < least(${month}::date, (${month}::date - interval '1 month')::date + (${today}::date - ${month}::date) + 1)
           ) as prev_month_so_far`
}

/**
 * Both ends of the period count. The four sums are subqueries of their own, since joining the
 * tables would repeat rows and inflate the totals.
 */
const paymentsOf = (db: Db, from: string | null, to: string | null) => db.row`
  with asked as (select coalesce(${from}::date, '-infinity') as first, coalesce(${to}::date, 'infinity') as last)
  select (select coalesce(sum(amount), 0) from customer_payments where day between first and last) as today_cust_payments,
         (select coalesce(sum(amount), 0) from supplier_payments where day between first and last) as today_supp_payments,
         (select coalesce(sum(total), 0) from purchase_receipts where day between first and last) as today_purchases,
         (select coalesce(sum(total), 0) from supplier_returns where day between first and last) as today_supp_returns
    from asked`

/**
 * Goes through `tradeOf` with both dates open, so a change to how a period is counted changes the
 * all-time figures in the same way. The columns are renamed because both sets end up in one
 * object.
 */
async function wholeHistory(db: Db): Promise<object> {
  // The cast adds two fields that the row does carry: the query returns `today_invoices`, and
  // `tradeOf` adds the profit.
  const all = (await tradeOf(db, null, null)) as Trade & { today_invoices: number; today_profit: number }
  return {
    sale_count: all.today_invoices,
    all_sales: all.today_sales,
    all_refunds: all.today_refunds,
    all_exchanges: all.today_exchanges,
    all_cogs: all.today_cogs,
    all_expenses: all.today_expenses,
    all_net_profit: all.today_profit,
  }
}

export const report_overview = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    const today = await beginReport(db)
    // A sale without a channel counts as retail, and a row with a negative `sign` comes off both
    // the total and the count. Goods are stagnant when they are in stock, were created more than
    // 90 days ago and last sold more than 90 days ago; those that never sold have no last day,
    // which `coalesce` turns into true. A day on which as much came back as went out is no day of
    // sale. The value adds up all stagnant goods, while the list stops at the 500 that tie up the
    // most money.
    return db.row`
    with asked as (select coalesce(${p_from}::date, '-infinity') as first, coalesce(${p_to}::date, 'infinity') as last),
    channels as (
      select coalesce(sale_channel = 'wholesale', false) as is_wholesale, sum(sign * (total - tax)) as total, sum(sign) as count
        from app.counted_sales(${p_from}, ${p_to}) group by 1
    ), stagnant as (
      select p.name, p.stock_qty, p.cost_price, p.stock_qty * p.cost_price as tied, last.day as last_sale
        from products p
        left join lateral (select day from product_days d where d.product_id = p.id
                            group by day having sum(quantity) > 0 order by day desc limit 1) last on true
       where is_active and not is_service and stock_qty > 0 and created_at < now() - interval '90 days'
         and coalesce(last.day < ${today}::date - 90, true)
    )
    select (select coalesce(sum(total), 0) from purchase_receipts, asked where day between first and last) as purchases_received,
           (select coalesce(jsonb_agg(c order by v desc), '[]') from (
              select c.name as nm, sum(d.amount) as v
                from asked join product_days d on d.day between first and last
                left join products p on p.id = d.product_id left join categories c on c.id = p.category_id
               group by c.id, c.name having sum(d.amount) <> 0) c) as category_sales,
           (select coalesce(sum(total) filter (where is_wholesale), 0) from channels) as wholesale_sales,
           (select coalesce(sum(count) filter (where is_wholesale), 0) from channels) as wholesale_count,
           (select coalesce(sum(total) filter (where not is_wholesale), 0) from channels) as retail_sales,
           (select coalesce(sum(count) filter (where not is_wholesale), 0) from channels) as retail_count,
           (select coalesce(sum(tied), 0) from stagnant) as stagnant_value,
           (select coalesce(jsonb_agg(s), '[]') from (select * from stagnant order by tied desc limit 500) s) as stagnant_list`
  },
})

export const report_top_products = procedure({
  may: reports,
  args: z.object({ ...period, p_limit: z.number().int().min(1).max(100).default(8) }),
  run: async (db, { p_from, p_to, p_limit }) => {
    await beginReport(db)
    // Ranked by amount, while the dashboard's list goes by quantity. A product whose returns equal
    // or exceed its sales in the period drops out, and sums whose product is not found gather
    // under a dash.
    return db.rows`
    select p.id as product_id, coalesce(p.name, '—') as pn, sum(d.quantity) as qty, sum(d.amount) as amt
      from product_days d left join products p on p.id = d.product_id
     where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
     group by p.id, p.name having sum(d.quantity) > 0 order by amt desc, pn limit ${p_limit}`
  },
})

export const report_sales = procedure({
  may: figures,
  args: z.object({ ...period, p_group: z.enum(['hour', 'day']).default('hour') }),
  run: async (db, { p_from, p_to, p_group }) => {
    await beginReport(db)
    // `trade_days` is kept by the day, so hours have to come from the sales themselves, read in
    // the zone that `app.time_zone()` gives. The same hour of different days is one row: over a
    // week, what was sold after nine on seven mornings is added together. Days carry their weekday
    // as a label, hours have none.
    return p_group === 'hour'
      ? db.rows`
        with zone as materialized (select app.time_zone() as name)
        select extract(hour from created_at at time zone zone.name)::text as key, null as label, sum(sign) as invoices,
               sum(sign * (total - tax)) as total
          from zone, app.counted_sales(${p_from}, ${p_to}) c
         -- Goods given out in exchanges are no sales of the day either.
         where not exists (select from refunds r where r.exchange_sale_id = c.sale_id) group by 1 order by 1`
      : db.rows`
        select day::text as key, app.weekday(day) as label, sum(invoices) as invoices, sum(sales + exchange_sales) as total
          from trade_days where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
         group by day order by day`
  },
})

/**
 * Account 1103 is what customers owe, 2101 what is owed to suppliers. `posting` counts the age of
 * an amount from the day it was booked, `due` from the day it falls due.
 */
const aging = z.object({
  p_as_of: z.iso.date().nullish(),
  p_account_code: z.enum(['1103', '2101']).default('1103'),
  p_basis: z.enum(['posting', 'due']).default('posting'),
})

/**
 * The five columns from `not_due` to `older` add up to `total`, because the advances are already
 * taken off `not_due`, which can therefore fall below zero. With 100 open for 95 days and an
 * advance of 30, `older` is 100, `not_due` −30, `total` 70 and `owed` 100.
 */
interface AgedParty {
  party_id: string | null
  name: string
  total: number
  not_due: number
  /**
   * The limits count in: 30 days is here, 31 in `to_60`, 61 in `to_90` and 91 in `older`. Day 0
   * and dates still ahead belong to `not_due`.
   */
  to_30: number
  to_60: number
  to_90: number
  older: number
  /** Days since the first open amount began to count. */
  oldest: number
  /** What is open without the advances, which pay none of it by themselves. */
  owed: number
}

/**
 * What each party owes, or is owed, by the age of its open lines. Advances lower the youngest amounts first come; what
 * was settled after the day counts as open on it. `party` asks of one alone.
 */
export async function agedParties(
  db: Db,
  { party = null, ...args }: z.output<typeof aging> & { party?: string | null | undefined },
): Promise<AgedParty[]> {
  const today = await beginReport(db)
  const day = args.p_as_of ?? today
  // The account decides which side owes: an open debit on 1103 or an open credit on 2101 is owed,
  // and the opposite side is an advance. Under `due`, a line without a due date falls back to its
  // posting date.
  const { p_account_code: account, p_basis: basis } = args
  // `amount_residual` is what is open now. For an earlier day, whatever was settled by lines
  // posted after it is added back: an invoice of 100 with 40 paid later has 60 left, and 60 + 40
  // is 100 again. Such a line comes in two parts, which the sums join. `open` tests the posting
  // date once more, because the other side of a later settlement may itself be later than the day.
  // A party whose total is zero stays in the list if it has an advance, as it still has an `owed`
  // amount.
  return db.rows<AgedParty>`
  with settled_since as (
    select other, amount from journal_entry_lines l cross join lateral (
      select credit_line_id as other, amount from settlements where debit_line_id = l.id
      union all select debit_line_id, amount from settlements where credit_line_id = l.id) s
     where l.account_code = ${account} and l.posting_date > ${day}::date
  ), parts as (
    select id, amount_residual as amount from journal_entry_lines
     where account_code = ${account} and posting_date <= ${day}::date and amount_residual > 0
       and (${party}::uuid is null or party_id = ${party})
    union all select other, amount from settled_since
  ), open as (
    select l.party_id, (l.debit > 0) = (${account} = '1103') as is_owed, parts.amount, ${day}::date as day,
           case when ${basis} = 'due' then coalesce(l.due_date, l.posting_date) else l.posting_date end as since
      from parts join journal_entry_lines l on l.id = parts.id where l.posting_date <= ${day}::date
       and (${party}::uuid is null or l.party_id = ${party})
  ), parties as (
    select party_id, sum(case when is_owed then amount else -amount end) as total,
           sum(amount) filter (where is_owed and since >= day) as not_due,
           sum(amount) filter (where is_owed and day - since between 1 and 30) as to_30,
           sum(amount) filter (where is_owed and day - since between 31 and 60) as to_60,
           sum(amount) filter (where is_owed and day - since between 61 and 90) as to_90,
           sum(amount) filter (where is_owed and day - since > 90) as older,
           coalesce(sum(amount) filter (where not is_owed), 0) as advance,
           max(day - since) filter (where is_owed) as oldest
      from open group by party_id
  )
  select p.party_id, coalesce(c.name, s.name, 'غير محدد') as name, total, coalesce(not_due, 0) - advance as not_due,
         coalesce(to_30, 0) as to_30, coalesce(to_60, 0) as to_60, coalesce(to_90, 0) as to_90, coalesce(older, 0) as older,
         greatest(oldest, 0) as oldest, total + advance as owed
    from parties p left join customers c on c.id = p.party_id left join suppliers s on s.id = p.party_id
   where total <> 0 or advance <> 0 order by total desc, name`
}

/**
 * Drops the parties whose advances just cover their debts; a caller that needs `owed` has to use
 * `agedParties` itself.
 */
const balances = async (db: Db, args: z.output<typeof aging>) =>
  (await agedParties(db, args)).filter(({ total }) => total !== 0)

export const report_aging = procedure({
  // Either right is enough, so the balances can be opened to somebody without the other reports.
  may: (caller) => reports(caller) || can(caller, 'aged_balances'),
  args: aging,
  // There is no column for what is not yet due, so it joins the first 30 days. Since `not_due`
  // carries the advances, `b0_30` can be negative, and the four columns still add up to `balance`.
  run: async (db, args) =>
    (await balances(db, args)).map(({ party_id, name, total, not_due, to_30, to_60, to_90, older }) => ({
      party_id,
      name,
      balance: total,
      b0_30: not_due + to_30,
      b31_60: to_60,
      b61_90: to_90,
      b90_plus: older,
    })),
})

export const report_aging_buckets = procedure({
  may: (caller) => figures(caller) || can(caller, 'aged_balances'),
  args: aging,
  // Keeps what is not yet due apart: 40 not due and 60 open for 20 days are `current_due` 40 and
  // `d1_30` 60 here, but a single `b0_30` of 100 in `report_aging`.
  run: async (db, args) =>
    (await balances(db, args)).map(({ party_id, name, total, not_due, to_30, to_60, to_90, older }) => ({
      party_id,
      party_name: name,
      current_due: not_due,
      d1_30: to_30,
      d31_60: to_60,
      d61_90: to_90,
      d90_plus: older,
      total,
    })),
})

export const customers_inactive = procedure({
  may: figures,
  args: z.object({
    p_days: z.number().int().min(0).default(60),
    p_limit: z.number().int().min(1).max(1000).default(8),
  }),
  // A customer who never bought is measured from the day they were added, so a new one is not
  // called inactive at once. The latest purchase comes first and those without one last, so a
  // small limit shows the customers who fell silent most recently.
  run: (db, { p_days, p_limit }) => db.rows`
    select c.name, last.created_at as last_sale
      from customers c
      left join lateral (select created_at from sales s where s.customer_id = c.id and status = 'completed'
                          order by created_at desc limit 1) last on true
     where is_active and not is_placeholder and coalesce(last.created_at, c.created_at) < now() - make_interval(days => ${p_days})
     order by last.created_at desc nulls last, c.name limit ${p_limit}`,
})

export const loyalty_summary = procedure({
  may: (caller) => figures(caller) || can(caller, 'loyalty'),
  args: z.object(period),
  // Entries carry a moment, not a day, so the period runs up to the start of the day after `p_to`,
  // itself left out, and the last day counts in full. Redeemed points are shown as positive, while
  // `adjusted` keeps its sign. The top customer is the one who earned the most, whatever they have
  // redeemed since; a tie goes to the more recent entry, and it is null when nobody earned.
  run: (db, { p_from, p_to }) => db.row`
    with entries as (
      select * from loyalty_point_entries
       where created_at >= coalesce(app.day_start(${p_from}), '-infinity') and created_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')
    )
    select coalesce(sum(points) filter (where kind = 'earn'), 0) as earned,
           coalesce(sum(abs(points)) filter (where kind = 'redeem'), 0) as redeemed,
           coalesce(sum(points) filter (where kind not in ('earn', 'redeem')), 0) as adjusted, count(*) as count,
           (select to_jsonb(t) from (
              select c.id as customer_id, c.name, sum(e.points) as points from entries e join customers c on c.id = e.customer_id
               where kind = 'earn' group by c.id, c.name having sum(e.points) > 0 order by points desc, max(e.created_at) desc limit 1) t) as top_customer
      from entries`,
})

export const report_pdf_details = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }, caller) => {
    const setting = await settingsInForce(db)
    await beginReport(db)
    // A reversal has a source type of its own, so its kind is read from the entry that it
    // reverses. An expense of 50 reversed within the period adds nothing, neither to the amount
    // nor to the count; reversed a month later, it stays at 50 in its own month and shows as −50
    // in the next. Salaries, with their reversals, appear only for a caller who passes
    // `seesPaidSalaries`. The balances of customers and suppliers and the low stock are those of
    // now, whatever the period.
    const details = await db.row`
    with asked as (select coalesce(${p_from}::date, '-infinity') as first, coalesce(${p_to}::date, 'infinity') as last)
    select (select coalesce(jsonb_agg(t), '[]') from (
              select k.name, cnt, c.total, k.balance from (
                select customer_id, sum(sign) as cnt, sum(sign * (total - tax)) as total
                  from app.counted_sales(${p_from}, ${p_to}) where customer_id is not null
                 group by customer_id having sum(sign) > 0 order by 3 desc limit 10) c
                join customers k on k.id = c.customer_id order by c.total desc) t) as top_customers,
           (select coalesce(jsonb_agg(t), '[]') from (
              select s.name, sum(r.total) as total, s.balance
                from asked join purchase_receipts r on r.day between first and last
                join purchase_orders o on o.id = r.purchase_order_id join suppliers s on s.id = o.supplier_id
               group by s.id, s.name, s.balance order by total desc limit 10) t) as top_suppliers,
           (select coalesce(jsonb_agg(t), '[]') from (
              -- What was deleted since stands in the month that booked it, and is taken off the one that took it back.
              select coalesce(l.notes, case source when 'salary' then 'رواتب' end) as category,
                     sum(case when e.reversal_of is null then 1 else -1 end) as cnt, sum(l.debit - l.credit) as total
                from asked join journal_entries e on e.source_type in ('expense', 'salary', 'reversal')
                 and e.posting_date between first and last
               cross join lateral (
                 select coalesce((select source_type from journal_entries where id = e.reversal_of), e.source_type) as source) k
                join journal_entry_lines l on l.entry_id = e.id join accounts a on a.code = l.account_code and a.type = 'expense'
               where source = 'expense' or (source = 'salary' and ${seesPaidSalaries(caller)})
               group by 1 having sum(l.debit - l.credit) <> 0 order by total desc) t) as expense_cats,
           (select coalesce(jsonb_agg(t), '[]') from (
              select invoice_number, s.created_at, k.name as customer_name, s.total, s.payment_method
                from asked join sales s on s.booked_on between first and last left join customers k on k.id = s.customer_id
               where status = 'completed' order by s.booked_on desc, s.created_at desc limit 20) t) as recent_sales,
           (select coalesce(jsonb_agg(t), '[]') from (
              select name, stock_qty, min_stock from products where is_active and is_low
               order by stock_qty - min_stock, name limit 500) t) as low_stock_list,
           (select coalesce(jsonb_agg(t), '[]') from (
              select coalesce(u.display_name, s.user_name) as display_name, sum(total_sales) as total_sales,
                     sum(total_refunds) as total_refunds, sum(total_expenses) as total_expenses, sum(coalesce(difference, 0)) as difference
                from asked join shifts s on app.local_date(s.opened_at) between first and last
                left join staff u on u.user_id = s.user_id
               where not s.is_placeholder and s.status = 'closed' group by 1 order by 2 desc) t) as shifts_summary`
    // `details` is spread last, so a column with the name of one of these settings would replace
    // it.
    return { business_name: setting('business_name'), tax_number: setting('tax_number'), ...details }
  },
})

/**
 * Merges the exports above into the contract's types. `agedParties` is among them, but the
 * registry passes over it, as it is a plain function and not an object with `may` and `args`.
 */
declare module './contract.ts' {
  interface Areas {
    reports: typeof import('./reports.ts')
  }
}
