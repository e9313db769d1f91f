import { z } from 'zod'
import { recordActivity } from '../activity.ts'
import { text } from '../arguments.ts'
import { can, isManager, momentOf } from '../caller.ts'
import { importProducts } from '../posting/product-import.ts'
import { revaluePrices } from '../posting/revalue-prices.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

export const bulk_revalue_product_prices = procedure({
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
    if (mode === 'percent' && (value < -90 || value > 1000)) {
      throw new Refusal('النسبة يجب أن تكون بين -90% و +1000%', { code: 'percent_out_of_range' })
    }
    const factor = mode === 'percent' ? 1 + value / 100 : value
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
  run: (db, { p_from, p_to, p_group }) => db.rows`
    with lines as (
      select s.id as sale_id, i.quantity, i.total, i.discount,
             case ${p_group}
               when 'size' then trim(p.size)
               when 'color' then trim(p.color)
               when 'color_size' then nullif(concat_ws(' / ', nullif(trim(p.color), ''), nullif(trim(p.size), '')), '')
               else trim(p.attrs ->> ${p_group})
             end as label
        from sales s join sale_items i on i.sale_id = s.id join products p on p.id = i.product_id
       where s.status = 'completed' and (${p_from ?? null}::date is null or s.day >= ${p_from ?? null}::date)
         and (${p_to ?? null}::date is null or s.day <= ${p_to ?? null}::date)
    )
    select label as key, label, count(distinct sale_id) as invoices, sum(quantity) as qty, sum(total) as total,
           sum(discount) as discount
      from lines where label <> '' group by label order by total desc, label`,
})
