import { z } from 'zod'
import { procedure } from '../procedure.ts'
import { beginReport } from '../reporting.ts'

/**
 * What has expired or will within so many days: each batch with its own quantity, and what no dated batch holds by the
 * date of the product. Products that are sold by batches go by these alone, as at the till.
 */
export const report_expiry = procedure({
  may: ['products', 'reports'],
  args: z.object({ p_days: z.int().min(0).max(36_500).default(30) }),
  reads: true,
  run: async (db, { p_days: days }) => {
    const today = await beginReport(db)
    // The figures of 90 days stand beside every list.
    const furthest = Math.max(days, 90)
    return db.row`
    with goods as (
      select b.product_id, b.id as batch_id, b.batch_number, b.expiry_date, b.qty
        from product_batches b where b.qty > 0 and b.expiry_date <= ${today}::date + ${furthest}::int
      union all
      select p.id, null, null, p.expiry_date, p.stock_qty - coalesce(
               (select sum(qty) from product_batches b where b.product_id = p.id and b.qty > 0 and b.expiry_date is not null), 0)
        from products p
       where p.is_active and not p.is_service and not p.track_batch and p.stock_qty > 0
         and p.expiry_date <= ${today}::date + ${furthest}::int
    ), dated as (
      select g.*, p.name, p.unit, round(g.qty * p.cost_price, 4) as cost_value, g.expiry_date - ${today}::date as days_left
        from goods g join products p on p.id = g.product_id where g.qty > 0
    )
    select ${days}::int as days,
           count(*) filter (where days_left < 0) as expired_count,
           coalesce(sum(cost_value) filter (where days_left < 0), 0) as expired_value,
           count(*) filter (where days_left between 0 and ${days}) as soon_count,
           coalesce(sum(cost_value) filter (where days_left between 0 and ${days}), 0) as soon_value,
           count(*) filter (where days_left between 0 and 30) as within_30,
           count(*) filter (where days_left between 0 and 60) as within_60,
           count(*) filter (where days_left between 0 and 90) as within_90,
           coalesce(jsonb_agg(jsonb_build_object(
             'product_id', product_id, 'product_name', name, 'batch_id', batch_id, 'batch_number', batch_number,
             'expiry_date', expiry_date, 'qty', qty, 'unit', unit, 'cost_value', cost_value, 'days_left', days_left,
             'status', case when days_left < 0 then 'expired' else 'soon' end)
             order by expiry_date, name, batch_number) filter (where days_left <= ${days}), '[]') as rows
      from dated`
  },
})

declare module './contract.ts' {
  interface Areas {
    expiry: typeof import('./expiry.ts')
  }
}
