import { z } from 'zod'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport } from '../reporting.ts'

/**
 * Every line by which a controlled drug has left the shop in the period. What came back stands there on its own day, with a
 * minus. A prescription names its own patient and doctor, whoever else is on the invoice.
 */
export const controlled_drug_register = procedure({
  may: 'reports',
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
    with moved as (
      select s.id::text as sale_id, i.id as item_id, i.id as line_id, s.created_at as at, i.quantity + i.free_qty as quantity, s.user_id
        from sales s join sale_items i on i.sale_id = s.id and i.is_controlled
       where s.status in ('completed', 'pending', 'voided')
         and s.day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
      union all
      select r.sale_id::text, i.id, back.id, r.created_at, -back.quantity, r.user_id
        from refunds r join refund_items back on back.refund_id = r.id
        join sale_items i on i.id = back.sale_item_id and i.is_controlled
       where r.day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
      union all
      -- Voided, or its transfer was never found: either way its goods came back in one piece.
      select s.id::text, i.id, back.id, back.created_at, -(i.quantity + i.free_qty), back.user_id
        from sales s join sale_items i on i.sale_id = s.id and i.is_controlled
       cross join lateral (
         select id, created_at, user_id from stock_movements
          where source_id = s.id and line_id = i.id and type = 'void' order by sequence limit 1) back
       where s.status = 'voided'
         and app.local_date(back.created_at) between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
    )
    select m.line_id, m.at as sold_at, m.sale_id, s.invoice_number, i.product_id, i.product_name, m.quantity,
           i.meta ->> 'dosage' as dosage,
           case when p.id is null then s.meta ->> 'patient_name' else p.patient_name end as patient_name,
           case when p.id is null then s.meta ->> 'doctor_name' else p.doctor_name end as doctor_name,
           p.rx_number, u.display_name as cashier
      from moved m join sale_items i on i.id = m.item_id join sales s on s.id = i.sale_id
      left join prescriptions p on p.id = app.as_uuid(s.meta ->> 'prescription_id')
      left join staff u on u.user_id = m.user_id
     order by m.at desc, m.sale_id, i.position`
  },
})

declare module './contract.ts' {
  interface Areas {
    prescriptions: typeof import('./prescriptions.ts')
  }
}
