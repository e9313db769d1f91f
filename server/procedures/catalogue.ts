/*
 * Counts the products created in a period and sums their stock value in one aggregate query, so
 * every figure describes the same set of rows.
 */
import { z } from 'zod'
import { procedure } from '../procedure.ts'

const moment = z.iso.datetime({ offset: true }).nullish()

/** The figures above the list of products: of those that were added in the period. */
export const product_figures = procedure({
  may: 'products',
  args: z.object({ p_from: moment, p_before: moment }),
  // A missing bound becomes infinity on its side. p_before itself is left out, so two periods that
  // meet at a moment do not both count a product created then.
  run: (db, { p_from, p_before }) => db.row`
    select count(*) as total, count(*) filter (where is_low) as low, count(*) filter (where stock_qty <= 0) as "out",
           count(*) filter (where barcode is null) as no_barcode,
           coalesce(sum(stock_value), 0) as stock_value
      from products
     where created_at >= coalesce(${p_from ?? null}::timestamptz, '-infinity')
       and created_at < coalesce(${p_before ?? null}::timestamptz, 'infinity')`,
})

declare module './contract.ts' {
  interface Areas {
    catalogue: typeof import('./catalogue.ts')
  }
}
