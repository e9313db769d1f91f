import { z } from 'zod'
import { managersWith } from '../access.ts'
import { recordActivity } from '../activity.ts'
import { text } from '../arguments.ts'
import { procedure } from '../procedure.ts'
import { Refusal } from '../refusal.ts'

const option = z.object({
  id: z.guid(),
  name: z.string().trim().min(1),
  /** Below zero it makes the dish cheaper. */
  price_delta: z.number(),
  component_product_id: z.guid().nullable(),
  component_qty: z.number().transform((quantity) => (quantity > 0 ? quantity : 1)),
  is_active: z.boolean(),
})

/** A group with all its options, in their order: what is not among them is deleted. */
export const save_modifier_group = procedure({
  may: managersWith('products'),
  args: z.object({
    p_id: z.guid(),
    p_group: z.object({
      name: text,
      min_select: z.int().min(0),
      max_select: z.int().min(1),
      is_active: z.boolean(),
    }),
    p_options: z.array(option),
  }),
  run: async (db, { p_id: id, p_group: group, p_options: options }) => {
    if (!group.name) throw new Refusal('اسم المجموعة مطلوب')
    if (group.min_select > group.max_select) {
      throw new Refusal('حدود الاختيار غير صالحة — الأدنى ≤ الأقصى والأقصى ≥ 1')
    }
    if (options.length === 0) throw new Refusal('أضِف خياراً واحداً على الأقل')
    await db.rows`
      insert into modifier_groups (id, name, min_select, max_select, is_active)
      values (${id}, ${group.name}, ${group.min_select}, ${group.max_select}, ${group.is_active})
      on conflict (tenant_id, id) do update
        set name = excluded.name, min_select = excluded.min_select, max_select = excluded.max_select,
            is_active = excluded.is_active, updated_at = app.now()`
    const before = await db.rows<{ id: string; name: string; price_delta: number }>`
      select id, name, price_delta from modifier_options where group_id = ${id} for update`
    await db.rows`
      delete from modifier_options where group_id = ${id} and id <> all(${options.map((each) => each.id)}::uuid[])`
    await db.rows`
      insert into modifier_options as o (id, group_id, name, price_delta, component_product_id, component_qty, sort_order, is_active)
      select id, ${id}, name, price_delta, component_product_id, component_qty, sort_order, is_active
        from jsonb_populate_recordset(null::modifier_options,
          ${JSON.stringify(options.map((each, sort_order) => ({ ...each, sort_order })))}::jsonb)
      on conflict (tenant_id, id) do update
        set name = excluded.name, price_delta = excluded.price_delta, component_product_id = excluded.component_product_id,
            component_qty = excluded.component_qty, sort_order = excluded.sort_order, is_active = excluded.is_active,
            updated_at = app.now()
        where o.group_id = excluded.group_id`
    const priced = options.flatMap(({ id: optionId, name, price_delta: price }) => {
      const old = before.find((each) => each.id === optionId)
      if (old?.price_delta === price) return []
      return `${name}: ${old ? `${old.price_delta} ← ` : ''}${price}`
    })
    const gone = before.filter((old) => !options.some((each) => each.id === old.id))
    const changes = [...priced, ...gone.map(({ name }) => `حُذف ${name}`)]
    if (changes.length > 0) {
      await recordActivity(db, {
        action: 'price_changed',
        entityType: 'modifier_group',
        entityId: id,
        details: `${group.name} — ${changes.join('، ')}`,
      })
    }
    return id
  },
})

const link = z.object({ product_id: z.guid(), group_id: z.guid() })

/** Offers groups with products, or no longer. Links that nobody names here stay as others have made them. */
export const change_modifier_links = procedure({
  may: 'products',
  args: z.object({ p_added: z.array(link), p_removed: z.array(link) }),
  run: async (db, { p_added: added, p_removed: removed }) => {
    await db.rows`
      delete from product_modifier_groups l
       using jsonb_to_recordset(${JSON.stringify(removed)}::jsonb) as r (product_id uuid, group_id uuid)
       where l.product_id = r.product_id and l.group_id = r.group_id`
    // A new group is asked for after those that the product has.
    await db.rows`
      insert into product_modifier_groups (product_id, group_id, sort_order)
      select product_id, group_id, ordinality + (select coalesce(max(sort_order), -1) from product_modifier_groups l
                                                  where l.product_id = a.product_id)
        from rows from (jsonb_to_recordset(${JSON.stringify(added)}::jsonb) as (product_id uuid, group_id uuid))
             with ordinality a (product_id, group_id, ordinality)
      on conflict (tenant_id, product_id, group_id) do nothing`
    return null
  },
})

declare module './contract.ts' {
  interface Areas {
    modifiers: typeof import('./modifiers.ts')
  }
}
