import { z } from 'zod'
import { period } from '../period.ts'
import { procedure } from '../procedure.ts'
import { beginReport } from '../reporting.ts'

/** What of controlled drugs has left the shop in the period. What came back stands there on its own day, with a minus. */
export const controlled_drug_register = procedure({
  may: 'reports',
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
    select m.id as line_id, m.created_at as sold_at, m.sale_id, s.invoice_number, m.product_id, m.product_name, m.quantity, m.dosage,
           m.patient_name, m.doctor_name, m.rx_number, m.cashier
      from controlled_drug_moves m join sales s on s.id = m.sale_id
     where m.day between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
     order by m.created_at desc, m.sale_id, m.product_name, m.id`
  },
})

declare module './contract.ts' {
  interface Areas {
    prescriptions: typeof import('./prescriptions.ts')
  }
}
