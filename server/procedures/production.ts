import { z } from 'zod'
import { changedFields, changedMeanwhile, isContested } from '#src/core/changed-fields.ts'
import { managersWith } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { amount, amountAboveZero } from '../arguments.ts'
import { type Caller, can } from '../caller.ts'
import type { Db } from '../database/connection.ts'
import { period } from '../period.ts'
import { deleteBatch, moveComponents, saveBatch } from '../posting/goods/production.ts'
import { procedure } from '../procedure.ts'
import { notFound, Refusal } from '../refusal.ts'
import { beginReport, reports } from '../reporting.ts'

const recipes = managersWith('products')
const makers = (caller: Caller) => can(caller, 'products') || reports(caller)

const recipeLine = z.object({ component_product_id: z.guid(), qty: amountAboveZero })
type RecipeLine = z.output<typeof recipeLine>

/** Makes the recipe of a dish equal to these ingredients; without any it has none. */
export const save_recipe = procedure({
  may: recipes,
  args: z.object({
    p_product_id: z.guid(),
    p_components: z.array(recipeLine),
    /** The recipe as its editor had read it: what somebody else has written since stays. */
    p_seen: z.array(recipeLine).nullish(),
  }),
  run: async (db, { p_product_id: productId, p_components, p_seen: seen }) => {
    const dish = await db.row<{ name: string }>`
      select name from products where id = ${productId} for no key update`
    if (!dish) throw notFound('المنتج غير موجود')
    if (p_components.some((line) => line.component_product_id === productId))
      throw new Refusal('لا يمكن أن يكون الطبق مكوّناً في وصفته')
    if (new Set(p_components.map((line) => line.component_product_id)).size < p_components.length) {
      throw new Refusal('مكوّن مكرّر في الوصفة — اجمع كميته في سطر واحد')
    }
    const components = seen ? await mergedRecipe(db, productId, p_components, seen) : p_components
    const ids = components.map((line) => line.component_product_id)
    const changed = await db.rows`
      with given as (
        select * from jsonb_to_recordset(${JSON.stringify(components)}::jsonb) as c (component_product_id uuid, qty numeric)
      ), gone as (
        delete from product_components
         where parent_product_id = ${productId} and kind = 'recipe' and component_product_id <> all(${ids}::uuid[])
        returning component_product_id
      ), written as (
        insert into product_components as c (parent_product_id, component_product_id, qty, kind)
        select ${productId}, component_product_id, qty, 'recipe' from given
        on conflict (tenant_id, parent_product_id, component_product_id, kind) do update set qty = excluded.qty
          where c.qty <> excluded.qty
        returning component_product_id
      )
      select * from gone union all select * from written`
    if (changed.length === 0) return null
    await recordActivity(db, {
      action: 'product_updated',
      entityType: 'product',
      entityId: productId,
      details: components.length > 0 ? `${dish.name} — تعديل الوصفة` : `${dish.name} — حذف الوصفة`,
    })
    return null
  },
})

/** Ingredient by ingredient. */
async function mergedRecipe(
  db: Db,
  productId: string,
  wanted: readonly RecipeLine[],
  seen: readonly RecipeLine[],
): Promise<RecipeLine[]> {
  const present = await db.rows<RecipeLine>`
    select component_product_id, qty from product_components where parent_product_id = ${productId} and kind = 'recipe'`
  const byIngredient = (lines: readonly RecipeLine[]): { [id: string]: number | null | undefined } =>
    Object.fromEntries(lines.map(({ component_product_id: id, qty }) => [id, qty]))
  const before = byIngredient(seen)
  const removed = Object.fromEntries(Object.keys(before).map((id) => [id, null]))
  const changes = changedFields<typeof before>({ ...removed, ...byIngredient(wanted) }, before)
  if (isContested(changes, before, byIngredient(present)))
    throw new Refusal(changedMeanwhile, { status: 409 })
  return Object.entries({ ...byIngredient(present), ...changes }).flatMap(([component_product_id, qty]) =>
    qty ? { component_product_id, qty } : [],
  )
}

/** What one unit of each dish costs by its recipe, at the present cost of its ingredients. */
export const report_recipe_costs = procedure({
  may: makers,
  args: z.object({}),
  run: (db) => db.rows`
    select p.id as product_id, p.name as product_name, p.sell_price, round(c.cost, 4) as unit_cost,
           round(p.sell_price - c.cost, 4) as margin,
           case when p.sell_price > 0 then round((p.sell_price - c.cost) / p.sell_price * 100, 1) else 0 end as margin_pct,
           c.components
      from products p
      join (select r.parent_product_id as id, count(*) as components,
                   sum(case when i.is_service then 0 else i.cost_price * r.qty end) as cost
              from product_components r join products i on i.id = r.component_product_id
             where r.kind = 'recipe' group by r.parent_product_id) c on c.id = p.id
     order by p.name, p.id`,
})

const batchFields = z.object({
  batch_date: z.iso.date(),
  product_id: z.guid().nullable(),
  product_name: z.string().trim().min(1),
  unit: z.string().trim().min(1),
  planned_qty: amount,
  produced_qty: amount,
  waste_qty: amount,
  notes: z.string().trim().nullable(),
  status: z.enum(['planned', 'in_progress', 'done']),
})

/** A batch that the device has named: what is left out stays as it is. */
export const save_production_batch = procedure({
  may: 'products',
  args: z.object({ p_id: z.guid(), p_batch: batchFields.partial(), p_seen: batchFields.partial().nullish() }),
  run: async (db, { p_id, p_batch, p_seen }) => {
    const { isNew, batch, ...outcome } = await saveBatch(db, p_id, p_batch, p_seen)
    const { product_name: name, batch_date: date } = batch
    const used = outcome.components > 0 && ` (خُصمت ${outcome.components} مكوّنات بتكلفة ${outcome.cost})`
    await recordActivity(db, {
      action: isNew ? 'production_batch_added' : 'production_batch_updated',
      entityType: 'production_batches',
      entityId: p_id,
      details: isNew
        ? `دفعة إنتاج جديدة: ${name} — ${date}${used || ''}`
        : `تعديل دفعة إنتاج: ${name} — ${date}`,
    })
    return outcome
  },
})

export const delete_production_batch = procedure({
  may: 'products',
  args: z.object({ p_id: z.guid() }),
  run: async (db, { p_id }) => {
    const batch = await deleteBatch(db, p_id)
    if (!batch) return null
    await recordActivity(db, {
      action: 'production_batch_deleted',
      entityType: 'production_batches',
      entityId: p_id,
      details: `حذف دفعة إنتاج: ${batch.product_name}`,
    })
    return null
  },
})

export const production_apply_components = procedure({
  may: 'products',
  args: z.object({ p_batch_id: z.guid(), p_reverse: z.boolean().default(false) }),
  run: (db, { p_batch_id, p_reverse }) => moveComponents(db, p_batch_id, p_reverse),
})

/** What was made by day and product, the newest day first. */
export const report_production = procedure({
  may: makers,
  args: z.object(period),
  run: async (db, { p_from, p_to }) => {
    await beginReport(db)
    return db.rows`
      select batch_date, product_id, product_name, planned, produced, waste, cost, batches,
             case when produced + waste > 0 then round(waste / (produced + waste) * 100, 1) else 0 end as waste_pct
        from (select batch_date, product_id, max(product_name) as product_name, sum(planned_qty) as planned,
                     sum(produced_qty) as produced, sum(waste_qty) as waste, sum(cost) as cost, count(*) as batches
                from production_batches
               where batch_date between coalesce(${p_from}::date, '-infinity') and coalesce(${p_to}::date, 'infinity')
               group by batch_date, product_id, case when product_id is null then product_name end) made
       order by batch_date desc, product_name, product_id`
  },
})

declare module './contract.ts' {
  interface Areas {
    production: typeof import('./production.ts')
  }
}
