/*
 * Turns what a transaction has written into additions to totals by day. `addToDays` takes the
 * lists that `numbers.ts` has collected and starts one statement for each kind that has something
 * in it. Sales, refunds and entries come as ids and are read from their tables when the statement
 * runs; promotions and warranties bring their figures along. The statements group by day and add
 * to the row that is there, so a void or a refund is one more movement, not a recalculation. The
 * slot belongs to every key: a day can have several rows, and its total is their sum.
 */
import type { Db } from '../../database/connection.ts'

/** What a transaction adds to the totals that dashboards and reports read. */
export interface Counted {
  /**
   * With 1 the sale counts on its `booked_on`, with -1 it is taken off on its `voided_on`. A sale
   * that stands here twice is added twice.
   */
  sales: { id: string; sign: 1 | -1 }[]
  /**
   * Matched with `any`, so an id that stands here twice still counts once.
   */
  refunds: string[]
  /** Refunds that a sale has made exchanges of. */
  exchanged: string[]
  /**
   * `isClosing` is part of the key in `account_days`: closing movements keep rows of their own
   * beside the ordinary ones of the same day.
   */
  entries: { id: string; isClosing: boolean }[]
  promotions: PromotionCount[]
  /** By the day on which they end. */
  warranties: { until: string; lines: number }[]
}

/** Leaves with the commit: no statement may wait for another, or it would come after the transaction. */
export async function addToDays(
  db: Db,
  { sales, refunds, exchanged, entries, promotions, warranties }: Counted,
): Promise<void> {
  // Each function reaches its query before its first `await`, so all statements leave at once. An
  // `await` between them would break that. An empty list leaves a `false` here, which
  // `Promise.all` lets through, and costs no query. Refunds and exchanges share one statement
  // because a refund can be in both lists and both change the same row of `trade_days`.
  await Promise.all([
    entries.length > 0 && addEntries(db, entries),
    sales.length > 0 && addSales(db, sales),
    refunds.length + exchanged.length > 0 && addRefunds(db, refunds, exchanged),
    promotions.length > 0 && addPromotions(db, promotions),
    warranties.length > 0 && addWarranties(db, warranties),
  ])
}

/*
 * Each document is looked up by itself (`cross join lateral`). Joined as a set, a plan that was made while the store had few
 * sales goes on reading all of them.
 */

async function addEntries(db: Db, entries: Counted['entries']): Promise<void> {
  // A line without `flows` is one part with its own debit and credit. Otherwise each flow is a
  // part, positive as debit and negative as credit: flows of 100 and -30 give a debit of 100 and a
  // credit of 30 under their own kinds. Only the first part has `lines` 1, so a split line still
  // counts as one. The `group by` has to cover the conflict key, since Postgres refuses to update
  // one row twice in the same upsert. `offset 0` keeps the planner from merging the lookup into
  // the join.
  await db.rows`
    insert into account_days (account_code, day, is_closing, kind, slot, debit, credit, lines, taxed)
    select l.account_code, l.posting_date, e."isClosing", coalesce(part.kind, ''), (select app.day_slot()), sum(part.debit),
           sum(part.credit), sum(part.lines), coalesce(sum(case when l.credit > 0 then l.taxed else -l.taxed end), 0)
      from jsonb_to_recordset(${JSON.stringify(entries)}::jsonb) as e (id uuid, "isClosing" boolean)
     cross join lateral (
       select account_code, posting_date, kind, flows, debit, credit, taxed from journal_entry_lines
        where entry_id = e.id offset 0) l
     cross join lateral (
       select l.kind, l.debit, l.credit, 1 as lines where l.flows is null
       union all
       select account, greatest(amount::numeric, 0), greatest(-amount::numeric, 0), (place = 1)::int
         from jsonb_each_text(l.flows) with ordinality flow (account, amount, place)) part
     group by 1, 2, 3, 4
    on conflict (tenant_id, account_code, day, is_closing, kind, slot) do update
      set debit = account_days.debit + excluded.debit, credit = account_days.credit + excluded.credit,
          lines = account_days.lines + excluded.lines, taxed = account_days.taxed + excluded.taxed`
}

/**
 * `counted` holds each sale with its sign and the day it moves, and the other parts build on it,
 * in one statement with one slot. `seller_days` alone splits a sale over two days: invoices,
 * total, discount and tax go to the receipt's day, net to the day of the books. A sale of 115 with
 * 15 tax, made on 1 May and booked on 3 May, adds 115 to the 1st and 100 net to the 3rd. Its void
 * on 5 May takes 115 off the 1st and 100 off the 5th.
 */
async function addSales(db: Db, sales: Counted['sales']): Promise<void> {
  // `goods` is the total without tax and extra fee, shared out by line totals: goods of 90 over
  // lines of 60 and 40 give products 54 and 36. `nullif` turns a sum of zero into null instead of
  // a division error, and `coalesce` makes it 0. Lines without a product count as goods, not
  // services. Any payment method but `cash` goes to `bank`. The doctors' slot has 100 times
  // `app.months_apart` added, so it isn't the plain slot of the other tables. Postgres runs the
  // inserts in `with` to the end although the last one reads none of them.
  await db.rows`
    with slot as materialized (select app.day_slot() as slot), counted as (
      select s.*, c.sign, case c.sign when 1 then s.booked_on else s.voided_on end as day,
             exists (select from refunds r where r.exchange_sale_id = s.id) as is_exchange
        from jsonb_to_recordset(${JSON.stringify(sales)}::jsonb) as c (id uuid, sign int)
       cross join lateral (
         select id, booked_on, voided_on, total, tax, total - tax - extra_fee as goods, day as made_on, user_id, payment_method,
                cogs, app.rep_of(meta) as rep_user_id, app.as_uuid(meta ->> 'doctor_id') as doctor_id,
                meta ->> 'doctor_name' as doctor_name, app.vehicle_make(meta) as make, app.vehicle_model(meta) as model,
                discount + coalesce((select sum(discount) from sale_items where sale_id = c.id), 0) as discount
           from sales where id = c.id offset 0) s
    ), lines as (
      -- Each product's part of what the goods brought, so that products and categories add up to the sales.
      select c.id, c.day, i.product_id, c.sign * i.quantity as quantity,
             c.sign * c.goods * i.total / nullif(sum(i.total) over (partition by c.id), 0) as amount
        from counted c cross join lateral (
          select product_id, sum(quantity) as quantity, sum(total) as total
            from sale_items where sale_id = c.id group by product_id) i
    ), days as (
      insert into trade_days (day, slot, invoices, exchange_count, sales, exchange_sales, exchange_cogs, tax, discounts, cash, bank)
      select c.day, slot, sum(sign), coalesce(sum(sign) filter (where is_exchange), 0),
             coalesce(sum(sign * (total - tax)) filter (where not is_exchange), 0),
             coalesce(sum(sign * (total - tax)) filter (where is_exchange), 0),
             coalesce(sum(sign * cogs) filter (where is_exchange), 0), sum(sign * tax),
             sum(sign * discount), sum(sign * cash), sum(sign * bank)
        from slot cross join counted c cross join lateral (
          select coalesce(sum(amount) filter (where method = 'cash'), 0) as cash,
                 coalesce(sum(amount) filter (where method <> 'cash'), 0) as bank
            from tenders where source_id = c.id and source_type = 'sale') paid
       group by c.day, slot
      on conflict (tenant_id, day, slot) do update set
        invoices = trade_days.invoices + excluded.invoices, exchange_count = trade_days.exchange_count + excluded.exchange_count,
        sales = trade_days.sales + excluded.sales, exchange_sales = trade_days.exchange_sales + excluded.exchange_sales,
        exchange_cogs = trade_days.exchange_cogs + excluded.exchange_cogs,
        tax = trade_days.tax + excluded.tax, discounts = trade_days.discounts + excluded.discounts,
        cash = trade_days.cash + excluded.cash, bank = trade_days.bank + excluded.bank
    ), sellers as (
      insert into seller_days (day, user_id, payment_method, slot, invoices, total, discount, tax, net)
      select s.day, coalesce(user_id, '00000000-0000-0000-0000-000000000000'), payment_method, slot, sum(s.listed),
             sum(s.listed * total), sum(s.listed * discount), sum(s.listed * tax), sum(s.booked * (total - tax))
        from slot cross join counted c cross join lateral (
          -- One row, unless the receipt has another day than the books.
          select d.day, sum(d.listed) as listed, sum(d.booked) as booked
            from (values (c.made_on, c.sign, 0), (c.day, 0, c.sign)) as d (day, listed, booked) group by d.day) s
       group by 1, 2, 3, 4
      on conflict (tenant_id, day, user_id, payment_method, slot) do update
        set invoices = seller_days.invoices + excluded.invoices, total = seller_days.total + excluded.total,
            discount = seller_days.discount + excluded.discount, tax = seller_days.tax + excluded.tax,
            net = seller_days.net + excluded.net
    ), reps as (
      insert into rep_days (day, rep_user_id, slot, invoices, total, discount, cogs)
      select day, rep_user_id, slot, sum(sign), sum(sign * (total - tax)), sum(sign * discount), sum(sign * cogs)
        from slot cross join counted where rep_user_id is not null group by 1, 2, 3
      on conflict (tenant_id, day, rep_user_id, slot) do update
        set invoices = rep_days.invoices + excluded.invoices, total = rep_days.total + excluded.total,
            discount = rep_days.discount + excluded.discount, cogs = rep_days.cogs + excluded.cogs
    ), doctors as (
      insert into doctor_days (day, doctor_id, slot, doctor_name, invoices, gross, net, services_gross, services_net)
      select day, doctor_id, slot + 100 * app.months_apart(booked_on, day), max(doctor_name), sum(sign), sum(sign * total), sum(sign * goods),
             sum(sign * (goods * part + service_tax)), sum(sign * goods * part)
        from slot cross join counted c cross join lateral (
          select coalesce(sum(i.total) filter (where p.is_service) / nullif(sum(i.total), 0), 0) as part,
                 coalesce(sum(i.tax_amount) filter (where p.is_service), 0) as service_tax
            from sale_items i left join products p on p.id = i.product_id where i.sale_id = c.id) services
       where doctor_id is not null group by 1, 2, 3
      on conflict (tenant_id, day, doctor_id, slot) do update
        set doctor_name = excluded.doctor_name, invoices = doctor_days.invoices + excluded.invoices,
            gross = doctor_days.gross + excluded.gross, net = doctor_days.net + excluded.net,
            services_gross = doctor_days.services_gross + excluded.services_gross,
            services_net = doctor_days.services_net + excluded.services_net
    ), vehicles as (
      insert into vehicle_days (day, make, model, slot, invoices, quantity, total)
      select c.day, make, model, slot, sum(c.sign), sum(c.sign * parts.quantity), sum(c.sign * parts.total)
        from slot cross join counted c cross join lateral (
          select coalesce(sum(i.quantity) filter (where is_part), 0) as quantity,
                 coalesce(round(c.goods * sum(i.total) filter (where is_part) / nullif(sum(i.total), 0), 4), 0) as total
            from sale_items i cross join lateral (
              select not exists (select from products p where p.id = i.product_id and p.is_service) as is_part) p
           where i.sale_id = c.id) parts
       where make <> '' or model <> '' group by 1, 2, 3, 4
      on conflict (tenant_id, day, make, model, slot) do update
        set invoices = vehicle_days.invoices + excluded.invoices, quantity = vehicle_days.quantity + excluded.quantity,
            total = vehicle_days.total + excluded.total
    )
    insert into product_days (day, product_id, slot, quantity, amount)
    select day, coalesce(product_id, '00000000-0000-0000-0000-000000000000'), slot, sum(quantity), coalesce(round(sum(amount), 4), 0)
      from slot cross join lines group by 1, 2, 3
    on conflict (tenant_id, day, product_id, slot) do update
      set quantity = product_days.quantity + excluded.quantity, amount = product_days.amount + excluded.amount`
}

/**
 * A refund counts on its own day, but under the seller, payment method, rep, doctor and vehicle of
 * the sale it belongs to. Those tables go down, while `trade_days` keeps refunds as positive
 * amounts in columns of their own. Only `trade_days` looks at `exchanged`: the others have counted
 * the refund already when it was new, and would otherwise take it off twice.
 */
async function addRefunds(db: Db, refunds: readonly string[], exchanged: readonly string[]): Promise<void> {
  // `is_new` and `is_exchange` are amounts, not flags: the net, or 0 where the id isn't in that
  // list. For a net of 100, a new refund adds 100 to `refunds`. One that becomes an exchange later
  // moves it: `refunds` -100, `exchanges` +100, tax and cost unchanged. One that is both at once
  // adds 0 and 100, with its tax and cost. A vehicle loses its invoice only when nothing of the
  // sale is left to return: 3 sold, 2 returned before and 1 now.
  await db.rows`
    with slot as materialized (select app.day_slot() as slot), sellers as (
      insert into seller_days (day, user_id, payment_method, slot, invoices, total, discount, tax, net)
      select r.day, coalesce(s.user_id, '00000000-0000-0000-0000-000000000000'), s.payment_method, slot, 0, 0, 0, 0,
             -sum(r.total - r.tax)
        from slot cross join refunds r cross join lateral (
          select user_id, payment_method from sales where id = r.sale_id offset 0) s
       where r.id = any(${refunds}::uuid[])
       group by 1, 2, 3, 4
      on conflict (tenant_id, day, user_id, payment_method, slot) do update set net = seller_days.net + excluded.net
    ), reps as (
      insert into rep_days (day, rep_user_id, slot, total, cogs)
      select r.day, app.rep_of(s.meta), slot, -sum(r.total - r.tax), -sum(r.cogs)
        from slot cross join refunds r cross join lateral (select meta from sales where id = r.sale_id offset 0) s
       where r.id = any(${refunds}::uuid[]) and app.rep_of(s.meta) is not null group by 1, 2, 3
      on conflict (tenant_id, day, rep_user_id, slot) do update
        set total = rep_days.total + excluded.total, cogs = rep_days.cogs + excluded.cogs
    ), doctors as (
      insert into doctor_days (day, doctor_id, slot, doctor_name, gross, net, services_gross, services_net)
      select r.day, app.as_uuid(s.meta ->> 'doctor_id'), slot + 100 * app.months_apart(s.booked_on, r.day), max(s.meta ->> 'doctor_name'), -sum(r.total), -sum(r.total - r.tax),
             -sum(services.gross), -sum(services.net)
        from slot cross join refunds r cross join lateral (select meta, booked_on from sales where id = r.sale_id offset 0) s
       cross join lateral (
          select coalesce(sum(i.total), 0) as gross, coalesce(sum(i.total - i.tax_amount), 0) as net
            from refund_items i join products p on p.id = i.product_id and p.is_service where i.refund_id = r.id) services
       where r.id = any(${refunds}::uuid[]) and app.as_uuid(s.meta ->> 'doctor_id') is not null group by 1, 2, 3
      on conflict (tenant_id, day, doctor_id, slot) do update
        set gross = doctor_days.gross + excluded.gross, net = doctor_days.net + excluded.net,
            services_gross = doctor_days.services_gross + excluded.services_gross,
            services_net = doctor_days.services_net + excluded.services_net
    ), vehicles as (
      insert into vehicle_days (day, make, model, slot, invoices, quantity, total)
      select r.day, s.make, s.model, slot, -count(*) filter (where is_last), -sum(parts.quantity), -sum(parts.total)
        from slot cross join refunds r cross join lateral (
          select app.vehicle_make(meta) as make, app.vehicle_model(meta) as model from sales where id = r.sale_id offset 0) s
       cross join lateral (
          select coalesce(sum(b.quantity), 0) as quantity, coalesce(sum(b.total - b.tax_amount), 0) as total
            from refund_items b where b.refund_id = r.id
             and not exists (select from products p where p.id = b.product_id and p.is_service)) parts
       cross join lateral (
          select not exists (select from sale_items i where i.sale_id = r.sale_id and i.quantity > (
                   select coalesce(sum(quantity), 0) from refund_items where sale_item_id = i.id)) as is_last) l
       where r.id = any(${refunds}::uuid[]) and (s.make <> '' or s.model <> '') group by 1, 2, 3, 4
      on conflict (tenant_id, day, make, model, slot) do update
        set invoices = vehicle_days.invoices + excluded.invoices, quantity = vehicle_days.quantity + excluded.quantity,
            total = vehicle_days.total + excluded.total
    )
    insert into trade_days (day, slot, refunds, exchanges, refunds_tax, refunds_cogs)
    select day, (select slot from slot), sum(is_new - is_exchange), sum(is_exchange), sum(new_tax), sum(new_cogs) from (
      select day, (total - tax) * (id = any(${refunds}::uuid[]))::int as is_new,
             (total - tax) * (id = any(${exchanged}::uuid[]))::int as is_exchange,
             tax * (id = any(${refunds}::uuid[]))::int as new_tax, cogs * (id = any(${refunds}::uuid[]))::int as new_cogs
        from refunds where id = any(${refunds}::uuid[]) or id = any(${exchanged}::uuid[])) r
     group by day
    on conflict (tenant_id, day, slot) do update set
      refunds = trade_days.refunds + excluded.refunds, exchanges = trade_days.exchanges + excluded.exchanges,
      refunds_tax = trade_days.refunds_tax + excluded.refunds_tax, refunds_cogs = trade_days.refunds_cogs + excluded.refunds_cogs`
}

async function addPromotions(db: Db, promotions: readonly PromotionCount[]): Promise<void> {
  // Fields find their columns by name, so a renamed one is dropped without an error. Rows of one
  // rule and day are merged first: discounts of 5 and 7 go in as 12. A null day becomes today
  // before grouping and so joins rows that name today.
  await db.rows`
    insert into promotion_days (day, rule_id, slot, name, invoices, applications, discount, quantity, revenue)
    select coalesce(day, app.today()), rule_id, (select app.day_slot()), max(name), sum(invoices), sum(applications), sum(discount),
           sum(quantity), sum(revenue)
      from jsonb_populate_recordset(null::promotion_days, ${JSON.stringify(promotions)}::jsonb) group by 1, 2
    on conflict (tenant_id, day, rule_id, slot) do update set
      name = excluded.name, invoices = promotion_days.invoices + excluded.invoices,
      applications = promotion_days.applications + excluded.applications, discount = promotion_days.discount + excluded.discount,
      quantity = promotion_days.quantity + excluded.quantity, revenue = promotion_days.revenue + excluded.revenue`
}

async function addWarranties(db: Db, warranties: Counted['warranties']): Promise<void> {
  // The day is the one on which the warranty ends, so goods that come back must name the same day
  // as their sale did. Three lines sold and one returned for one day add 2.
  await db.rows`
    insert into warranty_days (until, slot, lines)
    select until, (select app.day_slot()), sum(lines)
      from jsonb_to_recordset(${JSON.stringify(warranties)}::jsonb) as w (until date, lines int) group by until
    on conflict (tenant_id, until, slot) do update set lines = warranty_days.lines + excluded.lines`
}

/** What one promotion did on one day. Below zero where a sale is taken back. */
export interface PromotionCount {
  rule_id: string
  /**
   * Only a label: the newest name replaces the stored one, and the rule's totals go on under
   * `rule_id`.
   */
  name: string
  /** Without one: today. */
  day: string | null
  /** 1 on one promotion of each sale, so that their sum counts the sales. */
  invoices: number
  /**
   * This and the figures below are added as they come. No sign is applied here, so whoever takes a
   * sale back has to pass them negative.
   */
  applications: number
  discount: number
  quantity: number
  revenue: number
}
