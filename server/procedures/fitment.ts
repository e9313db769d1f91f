import { z } from 'zod'
import { text } from '../arguments.ts'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport, reports } from '../reporting.ts'

/** As many parts as a list shows. Each is looked up by itself: of a filled store the planner may still know nothing. */
const most = 100

/**
 * The parts that fit a vehicle, those in stock first. A part made for all models of a make fits each of them, and one without
 * years every year. Where the model is known by the very name that was asked for, longer names are other models.
 */
export const products_by_fitment = procedure({
  may: 'pos',
  args: z.object({ p_make: text, p_model: text, p_year: z.int().nullish() }),
  run: async (db, { p_make, p_model, p_year }) => {
    if (!p_make && !p_model) return []
    return db.rows`
    with asked as materialized (
      select nullif(app.vehicle_words(${p_make}), '') as make, nullif(app.vehicle_words(${p_model}), '') as model
    ), alike as materialized (
      select v.make, v.model, app.vehicle_likeness(v.make, asked.make) as make_likeness,
             app.vehicle_likeness(v.model, asked.model) as model_likeness,
             asked.make is null or v.make = '' as any_make, asked.model is null or v.model = '' as any_model
        from part_vehicles v cross join asked
    ), vehicles as materialized (
      select make, model from (
        select *, max(model_likeness) over () as best from alike
         where (any_make or make_likeness > 0) and (any_model or model_likeness > 0)
           and (make_likeness > 0 or model_likeness > 0)) a
       where any_model or model_likeness = best
    ), hits as (
      select product_id, bool_or(in_stock) as in_stock, min(part.name) as name
        from vehicles v cross join lateral (
          select product_id, in_stock, name from part_fitments f
           where f.make = v.make and f.model = v.model
             and (${p_year ?? null}::int is null or ${p_year ?? null} between year_from and year_to)
           order by in_stock desc, name, product_id limit ${most}) part
       group by product_id order by 2 desc, 3, 1 limit ${most}
    )
    select p.* from hits cross join lateral (
      select id, name, barcode, sell_price, wholesale_price, stock_qty, unit, is_service, attrs
        from products where id = hits.product_id offset 0) p
     order by hits.in_stock desc, hits.name, p.id`
  },
})

/** The parts that bear a number, or one that begins so; signs and spaces between its letters and digits don't count. */
export const products_by_part_number = procedure({
  may: 'pos',
  args: z.object({ p_q: z.string().trim().max(200) }),
  run: (db, { p_q: typed }) => db.rows`
    with asked as materialized (
      select number, case when length(number) < 3 then number || '!' else number || '~' end as last
        from app.part_number(${typed}) number where number <> ''
    ), hits as (
      select product_id, bool_or(in_stock) as in_stock, min(number) as number from (
        select found.* from asked cross join (values (true), (false)) shelf (in_stock) cross join lateral (
          select product_id, n.in_stock, n.number from part_numbers n
           where n.in_stock = shelf.in_stock and n.number >= asked.number and n.number < asked.last
           -- A part may have several numbers that begin so.
           order by n.number, product_id limit ${10 * most}) found
        union all
        select id, is_service or stock_qty > 0, asked.number
          from asked join products on barcode in (${typed}, asked.number) where is_active) found
       group by product_id order by 2 desc, 3, 1 limit ${most}
    )
    select p.* from hits cross join lateral (
      select id, name, barcode, sell_price, wholesale_price, stock_qty, unit, is_service, attrs
        from products where id = hits.product_id offset 0) p
     order by hits.in_stock desc, hits.number, p.id`,
})

/** For which vehicles parts were sold. What came back or was voided counts against them, on its own day. */
export const report_fitment_top = procedure({
  may: reports,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
    with written as (
      select make, model, sum(invoices) as invoices, sum(quantity) as qty, sum(total) as total
        from vehicle_days where day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
       group by make, model
    )
    select max(make) as make, max(model) as model, sum(invoices) as invoices, sum(qty) as qty, sum(total) as total
      from written group by app.vehicle_words(make), app.vehicle_words(model)
    having sum(invoices) <> 0 or sum(qty) <> 0 or sum(total) <> 0
     order by 3 desc, 4 desc, 5 desc, 1, 2`
  },
})

declare module './contract.ts' {
  interface Areas {
    fitment: typeof import('./fitment.ts')
  }
}
