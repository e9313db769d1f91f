import type { Db } from '../database/connection.ts'

/**
 * The sale was taken back: the dishes that it paid are to be paid again, as cooked as they are. Within a day that opens the
 * order which it closed; later its guests are long gone.
 */
export async function unpayDishes(db: Db, saleId: string): Promise<void> {
  // An order that a cart made has the cart's id, which is the sale's.
  await db.rows`
    with named as (
      select s.id from sales s where s.id = ${saleId}
      union select s.source_id from sales s where s.id = ${saleId}
      union select app.as_uuid(s.meta ->> 'order_id') from sales s where s.id = ${saleId}
      union select o.id from orders o where o.sale_id = ${saleId}
    ), present as (
      select coalesce(case when o.status = 'merged' then app.as_uuid(o.meta ->> 'merged_into') end, o.id) as id
        from orders o where o.id in (select id from named)
    ), state as (
      select o.id, o.status = 'closed' and o.sale_id = ${saleId} and o.closed_at > now() - interval '1 day' as reopens
        from orders o where o.id in (select id from present)
    ), dishes as (
      update order_items i set meta = i.meta - 'sale_id' - 'invoice_number'
       where i.order_id in (select id from present) and i.meta ->> 'sale_id' = ${saleId}
    )
    update orders o
       set status = case when not reopens then o.status
                         when exists (select from order_items i where i.order_id = o.id and i.status = 'preparing') then 'preparing'
                         when exists (select from order_items i where i.order_id = o.id and i.status <> 'ready') then 'open'
                         else 'ready' end,
           sale_id = case when o.sale_id = ${saleId} then null else o.sale_id end,
           closed_at = case when reopens then null else o.closed_at end,
           meta = case when o.meta ? 'sales' then jsonb_set(o.meta, '{sales}', (
                    select coalesce(jsonb_agg(paid order by position), '[]')
                      from jsonb_array_elements(o.meta -> 'sales') with ordinality p (paid, position)
                     where paid ->> 'sale_id' is distinct from ${saleId})) else o.meta end
      from state where state.id = o.id`
}
