/*
 * Changes product prices in bulk, imports products and sums up sales by variant. Each procedure
 * checks the caller and the arguments first; the first two then leave the writing to the posting
 * modules, while the report is a single query. That query gives each sale line its share of the
 * invoice discount by its part of the subtotal, and takes voids off through the sign of the
 * counted sale. Lines without a label are left out, and so are groups whose quantities cancel out.
 */
import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { text } from '../arguments.ts'
import { can, isManager, momentOf } from '../caller.ts'
import { importProducts } from '../posting/goods/product-import.ts'
import { revaluePrices } from '../posting/goods/revalue-prices.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

export const bulk_revalue_product_prices = procedure({
  // Stricter than the procedures below: the permission for products is not enough without being a
  // manager.
  may: (caller) => isManager(caller) && can(caller, 'products'),
  args: z.object({
    p_mode: z.enum(['percent', 'multiplier']),
    p_value: z.number(),
    p_round_to: z.number().min(0).default(0),
    p_category_id: z.guid().nullish(),
    p_include_cost: z.boolean().default(false),
    p_reason: text,
  }),
  run: async (db, args) => {
    const { p_mode: mode, p_value: value } = args
    // Both ends are allowed: -90 gives a factor of 0.1 and 1000 gives 11. A multiplier is not held
    // to this range.
    if (mode === 'percent' && (value < -90 || value > 1000)) {
      throw new Refusal('النسبة يجب أن تكون بين -90% و +1000%', { code: 'percent_out_of_range' })
    }
    const factor = mode === 'percent' ? 1 + value / 100 : value
    // Percentages have passed the range check and are above zero by now, so this stops multipliers
    // of zero or less.
    if (!(factor > 0)) {
      throw new Refusal('أدخل نسبة أو معامل سعر صرف صحيح أولاً', { code: 'factor_out_of_range' })
    }
    const count = await revaluePrices(db, {
      factor,
      step: args.p_round_to,
      categoryId: args.p_category_id ?? null,
      includeCost: args.p_include_cost,
    })
    const change = mode === 'percent' ? `${value > 0 ? '+' : ''}${value}%` : `× ${value}`
    // Written after the prices, because the text carries the number of products changed. A rise of
    // 12.5 percent reads as +12.5%, a multiplier of 2 as × 2.
    await recordActivity(db, {
      action: 'product_updated',
      entityType: 'product',
      details: `تحديث أسعار ${count} صنف (${change})${args.p_reason ? ` — ${args.p_reason}` : ''}`,
    })
    return { updated_count: count }
  },
})

/** Each row stands for itself: what is wrong with one is answered beside its id, the others are written. */
export const import_products = procedure({
  may: 'products',
  args: z.object({
    p_rows: z
      .array(
        z.object({
          id: z.guid(),
          action: z.enum(['create', 'update']),
          fields: z.unknown(),
          stock_qty: z.number().nullish(),
        }),
      )
      .max(1000),
    p_stock_mode: z.enum(['set', 'add']).default('set'),
  }),
  // The schema lets the fields of a row through unchecked, so importProducts gets them as unknown.
  // One moment is taken for the whole batch.
  run: (db, { p_rows, p_stock_mode }, caller) =>
    importProducts(db, p_rows, { stockMode: p_stock_mode, at: momentOf(caller) }),
})

/** What was sold by size, colour, season or brand, of the products that have one. */
export const report_variant_sales = procedure({
  may: 'reports',
  args: z.object({
    p_from: z.iso.date().nullish(),
    p_to: z.iso.date().nullish(),
    p_group: z.enum(['size', 'color', 'color_size', 'season', 'brand']),
  }),
  // Counted as in the other reports, so that the sums agree: after the discount of the whole invoice, and on the day that
  // booked or voided it.
  run: (db, { p_from, p_to, p_group }) => db.rows`
    with lines as (
      select s.id as sale_id, c.sign, i.quantity, i.total * (s.total - s.tax - s.extra_fee) / nullif(s.subtotal, 0) as amount,
             i.discount + coalesce(i.total * s.discount / nullif(s.subtotal, 0), 0) as discount,
             case ${p_group}
               when 'size' then trim(p.size)
               when 'color' then trim(p.color)
               when 'color_size' then nullif(concat_ws(' / ', nullif(trim(p.color), ''), nullif(trim(p.size), '')), '')
               else trim(p.attrs ->> ${p_group})
             end as label
        from app.counted_sales(${p_from ?? null}, ${p_to ?? null}) c join sales s on s.id = c.sale_id
        join sale_items i on i.sale_id = s.id join products p on p.id = i.product_id
    )
    select label as key, label, count(distinct sale_id) filter (where sign = 1) - count(distinct sale_id) filter (where sign = -1) as invoices,
           sum(sign * quantity) as qty, coalesce(round(sum(sign * amount), 4), 0) as total, round(sum(sign * discount), 4) as discount
      from lines where label <> '' group by label having sum(sign * quantity) <> 0 order by total desc, label`,
})

/**
 * Merges this module into the shared contract by its type. A procedure exported above is thereby
 * part of the contract without being listed here.
 */
declare module './contract.ts' {
  interface Areas {
    products: typeof import('./products.ts')
  }
}
