/*
 * Tells how the workshop stands: a quick count of its open tickets, and a report on a period by
 * status and by technician. Each of the two leaves its counting to one SQL statement that returns
 * one row. The same four statuses mean open in both, so they must change together. In the report,
 * revenue comes from the sales that `paid_documents` links to tickets, not from the prices on the
 * tickets.
 */
import { z } from 'zod'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport, reports } from '../reporting.ts'

/** The tickets that are in the workshop now: all of them, or one customer's. */
export const repair_counts = procedure({
  may: 'repairs',
  args: z.object({ p_customer_id: z.guid().nullish() }),
  // An absent customer becomes null, which switches the filter off in both places. A customer
  // whose repairs are long done gets zeros in the counts, but `has_tickets` is still true.
  run: (db, { p_customer_id: customerId }) => db.row`
    select count(*) as open, count(*) filter (where promised_at < app.now()) as overdue,
           count(*) filter (where status = 'ready') as ready,
           -- Also those that are closed.
           exists (select from repair_orders
                    where ${customerId ?? null}::uuid is null or customer_id = ${customerId ?? null}) as has_tickets
      from repair_orders
     where status in ('received', 'diagnosing', 'waiting_parts', 'ready')
       and (${customerId ?? null}::uuid is null or customer_id = ${customerId ?? null})`,
})

/**
 * What came in during a period counts by its arrival, what went out by its delivery. Revenue is before tax and holds a
 * ticket's own lines alone, not what was bought beside the repair; a void or a refund takes it off again, on its own day.
 */
export const report_repairs = procedure({
  may: reports,
  args: z.object(period),
  // Both dates count in full: arrivals and deliveries run up to the start of the day after `p_to`,
  // itself left out, and a null date leaves its side open. Open and overdue tickets ignore the
  // period.
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    // With three pieces sold and two on the ticket, one returned at 100 takes off 100 × 2/3 =
    // 66.67; `least` keeps the share from passing one when the ticket lists more pieces than were
    // sold. Exchange goods need not be products of the ticket, so there the share is what the
    // ticket earned over the sale's net price. Technicians come from three lists put together with
    // zeros for the missing figures, so one who has received tickets but delivered none still gets
    // a row. Tickets without a technician count in the summary alone.
    return db.row`
    with asked as (
      select coalesce(app.day_start(${p_from}), '-infinity') as first,
             coalesce(app.day_start(${p_to}::date + 1), 'infinity') as last
    ), received as (
      select status, is_warranty, technician_user_id as person
        from asked join repair_orders on created_at >= first and created_at < last
    ), delivered as (
      select technician_user_id as person,
             extract(epoch from delivered_at - coalesce(received_at, created_at)) / 3600 as hours
        from asked join repair_orders on delivered_at >= first and delivered_at < last and status = 'delivered'
    ), trades as (
      select d.document_id, trade.sign * d.earned as revenue
        from app.counted_sales(${p_from}, ${p_to}) trade
        join paid_documents d on d.sale_id = trade.sale_id and d.kind = 'repair'
      union all
      -- Of pieces that the ticket shares with others, its part has come back; of goods that were taken in an exchange, as much
      -- as of those before them.
      select d.document_id, -(back.total - back.tax_amount) * case
               when exists (select from refunds x where x.exchange_sale_id = s.id) then d.earned / nullif(s.subtotal - s.discount, 0)
               else least(1, coalesce(own.quantity, 0) / nullif(sold.quantity, 0)) end
        from refunds r join sales s on s.id = r.sale_id join paid_documents d on d.sale_id = s.id and d.kind = 'repair'
        join refund_items back on back.refund_id = r.id
       cross join lateral (select sum(qty) as quantity from repair_order_items
                            where repair_id = d.document_id and product_id = back.product_id) own
       cross join lateral (select sum(quantity + free_qty) as quantity from sale_items
                            where sale_id = r.sale_id and product_id = back.product_id) sold
       where r.day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
    ), earned as (
      select t.technician_user_id as person, sum(trades.revenue) as revenue
        from trades join repair_orders t on t.id = trades.document_id group by 1
    ), people as (
      select person, sum(tickets) as tickets, sum(delivered) as delivered, sum(hours) / nullif(sum(delivered), 0) as hours,
             sum(revenue) as revenue
        from (select person, count(*) as tickets, 0 as delivered, 0 as hours, 0 as revenue from received group by 1
              union all select person, 0, count(*), sum(hours), 0 from delivered group by 1
              union all select person, 0, 0, 0, revenue from earned) parts
       where person is not null group by person
    )
    select (select jsonb_build_object(
              'received', count(*), 'cancelled', count(*) filter (where status = 'cancelled'),
              'warranty', count(*) filter (where is_warranty),
              'delivered', (select count(*) from delivered),
              'avg_hours', (select coalesce(round(avg(hours), 2), 0) from delivered),
              'revenue', (select coalesce(round(sum(revenue), 4), 0) from earned),
              'deposits', (select coalesce(sum(p.amount), 0)
                             from customer_payments p join repair_orders t on t.id = p.document_id
                            where p.day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity'))
            ) || (select jsonb_build_object('open', count(*), 'overdue', count(*) filter (where promised_at < app.now()))
                    from repair_orders where status in ('received', 'diagnosing', 'waiting_parts', 'ready'))
              from received) as summary,
           (select coalesce(jsonb_agg(s), '[]') from (
              select status, count(*) as tickets from received group by status order by tickets desc, status) s) as by_status,
           (select coalesce(jsonb_agg(p), '[]') from (
              select person as technician_user_id, coalesce(s.display_name, '') as technician, tickets, delivered,
                     coalesce(round(revenue, 4), 0) as revenue, coalesce(round(hours, 2), 0) as avg_hours
                from people left join staff s on s.user_id = person order by revenue desc, technician) p) as by_technician`
  },
})

/**
 * Adds this area to the contract by declaration merging; `typeof import` is a type, so nothing is
 * loaded at run time.
 */
declare module './contract.ts' {
  interface Areas {
    repairs: typeof import('./repairs.ts')
  }
}
