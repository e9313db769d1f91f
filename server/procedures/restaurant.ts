/*
 * Answers the till, the waiters, the kitchen and the reports of a restaurant. Each procedure
 * declares who may call it and a zod schema of its arguments; changes to orders are handed on to
 * the posting modules, while the kitchen's queue and the reports are SQL written here. The till's
 * cart takes the longest path: it is planned, priced and saved, and then its prices are granted to
 * the caller. Reports share one period, in which both ends may be null, and call beginReport
 * before they query.
 */
import { z } from 'zod'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { keepHeader, planFoodOrder, saveFoodOrder } from '../posting/orders/food-order.ts'
import {
  cancelOrder,
  changeOrder,
  markDishes,
  mergeOrders,
  moveOrder,
  newOrder,
  openOrder,
  orderChanges,
} from '../posting/orders/order-changes.ts'
import { lockOrder, mostDishes } from '../posting/orders/order-state.ts'
import { tillPrices } from '../posting/prices/price-rights.ts'
import { grantPrices } from '../posting/prices/source-documents.ts'
import { foodOrderInput, type Objection } from '../posting/sale-input.ts'
import { JsonText, procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'
import { beginReport, reports } from '../reporting.ts'

/**
 * The field checks of a food order, taken one by one so that the till's p_ arguments obey the same
 * rules as the order they become.
 */
const { shape: order } = foodOrderInput

/**
 * One line of the till's cart. A dish may cost nothing but must have a quantity above zero, and a
 * product id or note that is left out becomes null, so the code behind it meets one kind of
 * absence.
 */
const dish = z.object({
  product_id: z.guid().nullish().default(null),
  product_name: z.string(),
  quantity: z.number().positive(),
  unit_price: z.number().min(0),
  notes: z.string().nullish().default(null),
  course: z.number().int().min(1).max(4).default(1),
  meta: z.record(z.string(), z.unknown()).default({}),
})

/** The till's cart as an order of the restaurant: made or brought up to date, and in the kitchen from then on. */
export const pos_upsert_food_order = procedure({
  may: 'pos',
  args: z.object({
    p_order_id: order.order_id,
    p_cart_id: order.cart_id,
    p_order_type: order.order_type,
    p_table_id: order.table_id,
    p_guests: order.guests,
    p_customer_id: order.customer_id,
    p_customer_name: order.customer_name,
    p_phone: order.phone,
    p_address: order.address,
    p_notes: order.notes,
    p_delivery_fee: order.delivery_fee,
    p_driver_name: order.driver_name,
    p_seen: order.seen,
    /** Left out where only what was typed for the order is to be kept. */
    p_items: z.array(dish).max(mostDishes).nullish(),
    p_sale_id: z.guid().nullish(),
  }),
  // Three ways lead through here, and their order matters: a sale id wins over everything else and
  // only looks the order up, a call without dishes keeps the header, and the rest is planned and
  // saved.
  run: async (db, { p_items, p_sale_id, ...args }, caller) => {
    if (p_sale_id) return settledBy(db, p_sale_id)
    // From here on this name hides the module's field checks: it is the same set of fields, now
    // with the caller's values and without the p_ prefix.
    const order = {
      order_id: args.p_order_id,
      cart_id: args.p_cart_id,
      order_type: args.p_order_type,
      table_id: args.p_table_id,
      guests: args.p_guests,
      customer_id: args.p_customer_id,
      customer_name: args.p_customer_name,
      phone: args.p_phone,
      address: args.p_address,
      notes: args.p_notes,
      delivery_fee: args.p_delivery_fee,
      driver_name: args.p_driver_name,
      seen: args.p_seen,
    }
    // Null and a missing list both end here. An empty list doesn't: it goes on to planning as a
    // cart without dishes.
    if (!p_items) return keepHeader(db, order, refuse)
    const plan = await planFoodOrder(db, order, p_items, null, refuse)
    if (!plan) throw notFound('الطلب غير موجود')
    // Only what the plan adds is priced, so this has to come after planning and before saving.
    const prices = await tillPrices(db, plan.added)
    // The priced lines are split off because they are needed for the grant below and are no part
    // of what the till gets back.
    const { priced, ...answer } = await saveFoodOrder(db, plan, { sale: null, prices })
    // The sale of the order will be believed these prices.
    await grantPrices(db, caller, 'order', priced, args.p_cart_id)
    return answer
  },
})

/**
 * Passed into planning and header keeping as their way to object. It throws, so nothing after an
 * objection runs, and the caller gets a 409 with the reason, code and details.
 */
const refuse: Objection = (reason, code, details) => {
  throw new Refusal(reason, { status: 409, code, details })
}

/** The sale's own posting has settled its order already: this writes nothing. */
async function settledBy(db: Db, saleId: string) {
  // The way from a sale to its order leads over the dishes it paid. A sale that paid three dishes
  // of an order would give the same row three times, hence the limit; one that paid none gives no
  // row and ends in the refusal below.
  const order = await db.row`
    select o.id as order_id, o.order_number, o.order_type, o.status
      from paid_dishes d join order_items i on i.id = d.item_id join orders o on o.id = i.order_id
     where d.sale_id = ${saleId} limit 1`
  if (!order) throw notFound('لا طلب مطعم على هذه الفاتورة')
  return order
}

/** Opens an order, or answers the one that somebody else has opened on this table a moment ago. */
export const order_open = procedure({
  may: 'pos',
  args: z.object({ p_order: newOrder }),
  run: (db, { p_order }) => openOrder(db, p_order),
})

/** Everything that a waiter does to an order's dishes and notes, as a whole or not at all. */
export const order_change = procedure({
  may: 'pos',
  args: z.object({ p_order_id: z.guid(), p_changes: orderChanges }),
  run: (db, { p_order_id, p_changes }) => changeOrder(db, p_order_id, p_changes),
})

/**
 * The table may be null but not left out, so a caller has to say outright that an order is to have
 * no table.
 */
export const order_move = procedure({
  may: 'pos',
  args: z.object({ p_order_id: z.guid(), p_table_id: z.guid().nullable() }),
  run: (db, { p_order_id, p_table_id }) => moveOrder(db, p_order_id, p_table_id),
})

/**
 * The first order goes into the second. Both are plain ids, so the schema can't notice if they are
 * swapped.
 */
export const order_merge = procedure({
  may: 'pos',
  args: z.object({ p_order_id: z.guid(), p_into_id: z.guid() }),
  run: (db, { p_order_id, p_into_id }) => mergeOrders(db, p_order_id, p_into_id),
})

export const order_cancel = procedure({
  may: 'pos',
  args: z.object({ p_order_id: z.guid() }),
  run: (db, { p_order_id }) => cancelOrder(db, p_order_id),
})

/** How far an order is paid. Its sales have settled it by themselves: this writes nothing. */
export const order_apply_sale = procedure({
  may: 'pos',
  args: z.object({
    p_order_id: z.guid(),
    p_sale_id: z.guid(),
    p_item_ids: z.array(z.guid()).nullish(),
    p_part: z.number().int().nullish(),
    p_parts: z.number().int().nullish(),
  }),
  run: async (db, { p_order_id }) => {
    const order = await lockOrder(db, p_order_id)
    if (!order) throw notFound('الطلب غير موجود')
    // The left join keeps an order without dishes, and counting i.id gives it 0 instead of 1. The
    // tolerance forgives what is lost in splitting: a dish of 1 that is paid 0.99995 is covered.
    // Parts are null if the order has no split_parts. Grouping by tenant and id together lets the
    // other columns of the order be read without an aggregate.
    return db.row`
      select o.id as order_id, o.status = 'closed' as closed, count(i.id) as items,
             count(i.id) filter (where i.quantity - i.paid_qty <= 0.0001) as covered_items,
             jsonb_array_length(coalesce(o.meta -> 'sales', '[]')) as sales, (o.meta ->> 'split_parts')::int as parts
        from orders o left join order_items i on i.order_id = o.id where o.id = ${order.id} group by o.tenant_id, o.id`
  },
})

/** The kitchen begins dishes, or has them ready. */
export const kitchen_mark = procedure({
  may: 'pos',
  args: z.object({ p_items: z.array(z.guid()).min(1).max(1000), p_status: z.enum(['preparing', 'ready']) }),
  run: (db, { p_items, p_status }) => markDishes(db, p_items, p_status),
})

/**
 * What waits or is being prepared. A paid order stays until its last dish is ready, a day at most; one that was never sent
 * isn't here yet.
 */
export const kitchen_queue = procedure({
  may: 'pos',
  args: z.object({}),
  reads: true,
  run: async (db) => {
    // The two halves of orders_here can't overlap, since the first shuts out closed orders and the
    // second takes nothing else; that is why union all gives no order twice. Pending dishes show
    // only while the order isn't closed. An order with no dish left has a null since, because min
    // over no rows is null, and drops out. The longest wait comes first, counted from when a dish
    // was sent or, if it wasn't, created.
    const queue = await db.value<string>`
      with orders_here as (
        select * from orders
         where status not in ('closed', 'cancelled', 'merged', 'delivered') and status <> 'open' and order_type <> 'preorder'
        union all
        select * from orders
         where status = 'closed' and closed_at > app.now() - interval '1 day' and order_type <> 'preorder'
           and id in (select order_id from order_items
                       where status = 'preparing' and sent_at > app.now() - interval '1 day')
      ), queue as (
        select o.id, o.order_number, o.order_type, o.table_id, o.customer_name, o.status, o.sale_id, o.notes, o.guests,
               o.total, o.created_at, items.list as order_items, items.since,
               (select json_build_object('name', t.name) from dining_tables t where t.id = o.table_id) as dining_tables
          from orders_here o cross join lateral (
            select json_agg(i order by created_at, id) as list, min(coalesce(sent_at, created_at)) as since
              from (
                select i.id, order_id, product_id, product_name, quantity, i.notes, i.status, course, i.meta, i.created_at,
                       sent_at, (select row_to_json(c) from (select p.category_id) c) as products
                  from order_items i left join products p on p.id = i.product_id
                 where i.order_id = o.id and (i.status = 'preparing' or i.status = 'pending' and o.status <> 'closed')
              ) i
          ) items
         where items.since is not null
      )
      select coalesce(json_agg(q order by since, created_at), '[]')::text from queue q`
    // The database has already built the JSON as text, which is wrapped as it is instead of being
    // parsed and written again.
    return new JsonText(queue ?? '[]')
  },
})

/** The orders that ended in the period: revenue is before tax, as their total. */
export const report_order_types = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    // The day after p_to is the open end, so p_to itself counts in full, and null leaves that side
    // unbounded. Cancelled orders share the row of their type but are filtered out of the money
    // and the minutes: one order closed at 20 and one cancelled give an average ticket of 20. A
    // type with cancelled orders only gets 0 rather than null. An order without closed_at is in no
    // period, not even an unbounded one.
    return db.rows`
      select order_type, count(*) filter (where status = 'closed') as orders,
             count(*) filter (where status = 'cancelled') as cancelled,
             coalesce(sum(total) filter (where status = 'closed'), 0) as revenue,
             round(coalesce(avg(total) filter (where status = 'closed'), 0), 4) as avg_ticket,
             round(coalesce(avg(extract(epoch from closed_at - created_at) / 60) filter (where status = 'closed'), 0), 1)
               as avg_minutes
        from orders
       where closed_at >= coalesce(app.day_start(${p_from}), '-infinity')
         and closed_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')
         and order_type <> 'preorder' and status in ('closed', 'cancelled')
       group by order_type order by revenue desc, order_type`
  },
})

export const report_tables = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    // The left join keeps dine-in orders whose table isn't found, under an empty name, so the
    // revenue adds up. Tables without a closed order in the period have no row. The sort order is
    // grouped by only because it settles ties in revenue.
    return db.rows`
      select o.table_id, coalesce(t.name, '') as table_name, t.zone, count(*) as orders, sum(o.guests) as guests,
             sum(o.total) as revenue, round(avg(o.total), 4) as avg_ticket,
             round(avg(extract(epoch from o.closed_at - o.created_at) / 60), 1) as avg_minutes
        from orders o left join dining_tables t on t.id = o.table_id
       where o.closed_at >= coalesce(app.day_start(${p_from}), '-infinity')
         and o.closed_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity')
         and o.order_type = 'dine_in' and o.status = 'closed'
       group by o.table_id, t.name, t.zone, t.sort_order order by revenue desc, t.sort_order, t.name`
  },
})

/** How long dishes took from the moment the kitchen got them, by the hour in which they were ready. */
export const report_kitchen_times = procedure({
  may: reports,
  args: z.object({ ...period, p_late_minutes: z.number().min(0).default(20) }),
  run: async (db, { p_from, p_to, p_late_minutes }) => {
    await beginReport(db)
    // The hour is that of the store's clock and gathers the same hour of all days in the period:
    // dishes ready at 09:10 on two days both count under 09. Late means strictly more than the
    // limit, so with 20 a dish of exactly 20 minutes isn't late. Hours in which nothing got ready
    // are missing from the answer.
    return db.rows`
      with made as (
        select date_part('hour', ready_at at time zone app.time_zone()) as hour,
               extract(epoch from ready_at - coalesce(sent_at, created_at)) / 60 as minutes
          from order_items
         where ready_at >= coalesce(app.day_start(${p_from}), '-infinity')
           and ready_at < coalesce(app.day_start(${p_to}::date + 1), 'infinity') and status = 'ready'
      )
      select lpad(hour::text, 2, '0') as key, lpad(hour::text, 2, '0') || ':00' as label, count(*) as items,
             round(avg(minutes), 1) as avg_minutes, round(max(minutes), 1) as max_minutes,
             count(*) filter (where minutes > ${p_late_minutes}::numeric) as late_items
        from made group by hour order by hour`
  },
})

/**
 * Merges this module's exports into the contract's Areas under the key restaurant. It is types
 * only and leaves nothing at run time; a procedure exported above becomes part of it by itself.
 */
declare module './contract.ts' {
  interface Areas {
    restaurant: typeof import('./restaurant.ts')
  }
}
