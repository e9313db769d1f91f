/*
 * Finds sold goods by serial number and reports how many warranties run, end soon or are over. The
 * lookup first asks a database search for the lines that may match, then tests their serials one
 * by one and splits a line by what has come back. The report takes its counts from the daily sums
 * in warranty_days and its list from the sold lines themselves. Both read the end date stored with
 * the sale.
 */
import { z } from 'zod'
import { isIndexed, partExpression } from '#src/core/search-filter.ts'
import { type Caller, can } from '../caller.ts'
import { procedure } from '../procedure.ts'
import { beginReport, reports } from '../reporting.ts'

/**
 * A time without an offset is refused, as it would name no exact moment. An absent one becomes
 * null, which the query reads as no bound on that side.
 */
const moment = z.iso
  .datetime({ offset: true })
  .nullish()
  .transform((value) => value ?? null)

/** Where more lines than this hold the text, the newest of them are found sooner by reading sales from the newest on. */
const most = 1000

/** The sold goods with this serial number or a part of it, newest first. What has come back is listed without its warranty. */
export const warranty_lookup = procedure({
  may: 'products',
  args: z.object({
    p_serial: z.string().trim().min(1).max(200),
    p_from: moment,
    p_to: moment,
    p_limit: z.int().min(1).max(500).default(30),
  }),
  run: async (db, { p_serial: serial, p_from, p_to, p_limit }) => {
    // What the index can't find has to be the whole number.
    const isPart = isIndexed(serial)
    // The anchors make the text match an entire serial, so a short search can't hit the middle of
    // a longer one.
    const expression = isPart ? partExpression(serial) : `^${partExpression(serial)}$`
    // Inside JSON a serial has its escapes: X%"7 is written "X%\"7" with quotes around it. For a
    // part the outer quotes are cut off, since the text may start in the middle of a serial; for a
    // whole number they stay and mark both ends.
    const written = JSON.stringify(serial)
    const listed = partExpression(isPart ? written.slice(1, -1) : written)
    // Null and an empty result differ: null sends the query below to its second branch, which
    // reads sales from the newest on, while an empty array ends with no rows.
    const found =
      await db.value<string>`select app.search_sold_serials(array[2], ${[listed]}::text[], ${most})::text`
    // One branch of `lines` gives rows: a null `found` matches no id in the first, and any other
    // value switches off the second. The serials of a line are then grouped by whether they are
    // back, and a group stays if one of its serials matches, but shows all of its serials. With
    // A-1 returned and A-2 kept, a search for A-2 gives one row and a search that fits both gives
    // two, which is why the limit is applied again at the end.
    return db.rows`
    with lines as (
      (select i.id, s.created_at from sale_items i join sales s on s.id = i.sale_id
        where i.id = any(${found}::uuid[])
          and s.created_at >= coalesce(${p_from}::timestamptz, '-infinity')
          and s.created_at < coalesce(${p_to}::timestamptz, 'infinity')
          and exists (select from jsonb_array_elements_text(i.serials_json) serial where serial ~* ${expression})
        order by s.created_at desc limit ${p_limit})
      union all
      (select i.id, s.created_at from sales s join sale_items i on i.sale_id = s.id
        where ${found === null}::boolean and i.serials_json is not null
          and s.created_at >= coalesce(${p_from}::timestamptz, '-infinity')
          and s.created_at < coalesce(${p_to}::timestamptz, 'infinity')
          and exists (select from jsonb_array_elements_text(i.serials_json) serial where serial ~* ${expression})
        order by s.created_at desc limit ${p_limit})
    )
    select i.product_name, pieces.serials as serials_json, i.quantity, s.invoice_number, s.created_at, s.customer_id,
           c.name as customer_name, c.phone as customer_phone,
           case when is_back or i.warranty_until is null then 0 else i.warranty_months end as warranty_months,
           case when not is_back then i.warranty_until end as warranty_until
      from lines join sale_items i on i.id = lines.id join sales s on s.id = i.sale_id left join customers c on c.id = s.customer_id
     cross join lateral (
       select jsonb_agg(serial order by place) as serials, is_back
         from jsonb_array_elements_text(i.serials_json) with ordinality piece (serial, place)
        cross join lateral (
          select exists (select from refund_items r where r.sale_item_id = i.id and r.serials_json ? serial) as is_back) r
        group by is_back having bool_or(serial ~* ${expression})) pieces
     order by s.created_at desc, i.position, is_back limit ${p_limit}`
  },
})

/**
 * Either right is enough, so staff who may see products get these counts without access to
 * reports.
 */
const mayCount = (caller: Caller) => reports(caller) || can(caller, 'products')

/** How many sold lines are under warranty now, those that end within so many days, and the claims in the workshop. */
export const report_warranty = procedure({
  may: mayCount,
  args: z.object({
    p_days: z.int().min(0).max(36_500),
    /** How many of those that end soon are listed; all of them when absent. */
    p_rows: z.int().min(0).nullish(),
  }),
  run: async (db, { p_days: days, p_rows: rows }) => {
    // Has to come before the query, which measures its bounds from this day.
    const today = await beginReport(db)
    // The last day still counts as covered, and expiring lines are part of the active ones. With
    // 30 days on 1 March, an end from 1 to 31 March is both, and an earlier one is expired. The
    // list is cut to the soonest ends; a null limit cuts nothing, while 0 leaves it empty. The
    // claims depend on neither the day nor p_days.
    return db.row`
    with ends as (select until, sum(lines) as lines from warranty_days group by until)
    select coalesce(sum(lines) filter (where until >= ${today}::date), 0) as active,
           coalesce(sum(lines) filter (where until between ${today}::date and ${today}::date + ${days}::int), 0) as expiring,
           coalesce(sum(lines) filter (where until < ${today}::date), 0) as expired,
           ${days}::int as days,
           (select coalesce(jsonb_agg(l order by l.warranty_end, l.sold_at), '[]') from (
              select i.product_name, s.invoice_number, s.created_at as sold_at, c.name as customer_name, c.phone as customer_phone,
                     i.warranty_months, i.warranty_until as warranty_end,
                     -- Of several pieces some may be back.
                     (select jsonb_agg(serial) from jsonb_array_elements_text(i.serials_json) serial
                       where not exists (select from refund_items r where r.sale_item_id = i.id and r.serials_json ? serial)) as serials_json
                from sale_items i join sales s on s.id = i.sale_id left join customers c on c.id = s.customer_id
               where i.warranty_until between ${today}::date and ${today}::date + ${days}::int
               order by i.warranty_until limit ${rows ?? null}) l) as expiring_list,
           (select jsonb_build_object('total', count(*), 'open', count(*) filter (where status not in ('delivered', 'cancelled')))
              from repair_orders where is_warranty) as claims
      from ends`
  },
})

declare module './contract.ts' {
  interface Areas {
    warranty: typeof import('./warranty.ts')
  }
}
