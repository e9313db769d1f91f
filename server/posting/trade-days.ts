/*
 * Adds the sales and refunds of one transaction to running totals per day. Callers pass only ids
 * and signs; the amounts are read from sales, sale_items, tenders and refunds, so those rows must
 * be written before. Each statement adds to what a day's row already holds, so passing the same
 * trade twice counts it twice. Sales feed trade_days, seller_days and product_days in one
 * statement, while refunds touch trade_days alone.
 */
import type { Db } from '../database/connection.ts'

/** What a transaction adds to the totals that dashboards and reports read. */
export interface CountedTrade {
  /**
   * With 1 a sale is added on its `booked_on`, with -1 it is taken off on its `voided_on`, which
   * must be set by then. An id belongs here once: tenders are summed per id after the join, so a
   * repeated id would double its cash and bank.
   */
  sales: { id: string; sign: 1 | -1 }[]
  /**
   * May share ids with `exchanged`: such a refund is new and already exchanged.
   */
  refunds: string[]
  /** Refunds that a sale has made exchanges of. */
  exchanged: string[]
}

/** Leaves with the commit: neither statement may wait for the other, or it would come after the transaction. */
export async function addToDays(db: Db, { sales, refunds, exchanged }: CountedTrade): Promise<void> {
  // An empty list gives `false`, which Promise.all takes as settled, so nothing is sent for it.
  // Both calls start before either is awaited.
  await Promise.all([
    sales.length > 0 && addSales(db, sales),
    refunds.length + exchanged.length > 0 && addRefunds(db, refunds, exchanged),
  ])
}

/**
 * Taking back yesterday's sale today lowers today's rows in trade_days and product_days, but
 * seller_days goes by the sale's own `day` whatever the sign.
 */
async function addSales(db: Db, sales: CountedTrade['sales']): Promise<void> {
  // A sale with total 118, tax 15 and extra_fee 3 has goods of 100, so lines of 80 and 40 get
  // 66.6667 and 33.3333. Lines that sum to 0 make the share null and the amount 0, while their
  // quantity still counts. Counting `days` makes the other two inserts wait until the trade_days
  // rows are taken, and each insert sorts by its key, which keeps concurrent transactions from
  // locking these rows in opposite orders.
  await db.rows`
    with counted as (
      select s.id, c.sign, case c.sign when 1 then s.booked_on else s.voided_on end as day, s.total, s.tax,
             s.discount + coalesce((select sum(discount) from sale_items i where i.sale_id = s.id), 0) as discount,
             s.total - s.tax - s.extra_fee as goods, s.day as made_on, s.user_id, s.payment_method,
             exists (select from refunds r where r.exchange_sale_id = s.id) as is_exchange
        from jsonb_to_recordset(${JSON.stringify(sales)}::jsonb) as c (id uuid, sign int) join sales s on s.id = c.id
    ), paid as (
      select c.id, coalesce(sum(amount) filter (where method = 'cash'), 0) as cash,
             coalesce(sum(amount) filter (where method <> 'cash'), 0) as bank
        from counted c join tenders t on t.source_id = c.id and t.source_type = 'sale' group by c.id
    ), lines as (
      -- Each product's part of what the goods brought, so that products and categories add up to the sales.
      select c.id, c.day, i.product_id, c.sign * sum(i.quantity) as quantity,
             c.sign * c.goods * sum(i.total) / nullif(sum(sum(i.total)) over (partition by c.id), 0) as amount
        from counted c join sale_items i on i.sale_id = c.id group by c.id, c.day, c.sign, c.goods, i.product_id
    ), days as (
      insert into trade_days (day, invoices, exchange_count, sales, exchange_sales, tax, discounts, cash, bank)
      select c.day, sum(sign), coalesce(sum(sign) filter (where is_exchange), 0),
             coalesce(sum(sign * (total - tax)) filter (where not is_exchange), 0),
             coalesce(sum(sign * (total - tax)) filter (where is_exchange), 0), sum(sign * tax),
             sum(sign * discount), sum(sign * coalesce(cash, 0)), sum(sign * coalesce(bank, 0))
        from counted c left join paid on paid.id = c.id group by c.day order by c.day
      on conflict (tenant_id, day) do update set
        invoices = trade_days.invoices + excluded.invoices, exchange_count = trade_days.exchange_count + excluded.exchange_count,
        sales = trade_days.sales + excluded.sales, exchange_sales = trade_days.exchange_sales + excluded.exchange_sales,
        tax = trade_days.tax + excluded.tax, discounts = trade_days.discounts + excluded.discounts,
        cash = trade_days.cash + excluded.cash, bank = trade_days.bank + excluded.bank
      returning day
    ), sellers as (
      insert into seller_days (day, user_id, payment_method, invoices, total, discount, tax)
      select made_on, coalesce(user_id, '00000000-0000-0000-0000-000000000000'), payment_method, sum(sign), sum(sign * total),
             sum(sign * discount), sum(sign * tax)
        from counted where (select count(*) from days) > 0 group by 1, 2, 3 order by 1, 2, 3
      on conflict (tenant_id, day, user_id, payment_method) do update
        set invoices = seller_days.invoices + excluded.invoices, total = seller_days.total + excluded.total,
            discount = seller_days.discount + excluded.discount, tax = seller_days.tax + excluded.tax
    )
    insert into product_days (day, product_id, quantity, amount)
    select day, coalesce(product_id, '00000000-0000-0000-0000-000000000000'), sum(quantity), coalesce(round(sum(amount), 4), 0)
      from lines where (select count(*) from days) > 0 group by 1, 2 order by 1, 2
    on conflict (tenant_id, day, product_id) do update
      set quantity = product_days.quantity + excluded.quantity, amount = product_days.amount + excluded.amount`
}

/**
 * Goes by the refund's own `day` for both lists, even if the exchange comes later. A row matches
 * `any` once, however often its id is listed.
 */
async function addRefunds(db: Db, refunds: readonly string[], exchanged: readonly string[]): Promise<void> {
  // Take a refund of total 115 and tax 15. Only in `refunds`, it adds 100 to refunds and 15 to
  // their tax. Only in `exchanged`, it moves 100 from refunds to exchanges and leaves tax and cogs
  // alone. In both, refunds gets 100 - 100 = 0, exchanges 100, and tax and cogs count once.
  await db.rows`
    insert into trade_days (day, refunds, exchanges, refunds_tax, refunds_cogs)
    select day, sum(is_new - is_exchange), sum(is_exchange), sum(new_tax), sum(new_cogs) from (
      select day, (total - tax) * (id = any(${refunds}::uuid[]))::int as is_new,
             (total - tax) * (id = any(${exchanged}::uuid[]))::int as is_exchange,
             tax * (id = any(${refunds}::uuid[]))::int as new_tax, cogs * (id = any(${refunds}::uuid[]))::int as new_cogs
        from refunds where id = any(${refunds}::uuid[]) or id = any(${exchanged}::uuid[])) r
     group by day order by day
    on conflict (tenant_id, day) do update set
      refunds = trade_days.refunds + excluded.refunds, exchanges = trade_days.exchanges + excluded.exchanges,
      refunds_tax = trade_days.refunds_tax + excluded.refunds_tax, refunds_cogs = trade_days.refunds_cogs + excluded.refunds_cogs`
}
