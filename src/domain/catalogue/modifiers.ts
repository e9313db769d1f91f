import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type NumberInput, toNumber } from '#src/core/numbers.ts'
import { listOf, numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'

const modifierOption = z.object({
  id: z.string(),
  group_id: z.string(),
  name: z.string(),
  price_delta: numberOrZero,
  component_product_id: optionalText,
  component_qty: z.number().default(1),
  sort_order: numberOrZero,
  is_active: z.boolean().default(true),
})
export type ModifierOption = z.output<typeof modifierOption>

export const modifierGroup = z.object({
  id: z.string(),
  name: z.string(),
  min_select: numberOrZero,
  max_select: z.number().default(1),
  sort_order: numberOrZero,
  is_active: z.boolean().default(true),
  modifier_options: listOf(modifierOption),
})
export type ModifierGroup = z.output<typeof modifierGroup>

export const productModifierLink = z.object({
  product_id: z.string(),
  group_id: z.string(),
  sort_order: numberOrZero,
})
export type ProductModifierLink = z.output<typeof productModifierLink>

export type DishModifiers = { links: ProductModifierLink[]; groups: ModifierGroup[] }

/** Product id → what is asked when the dish is sold. */
export type DishModifierMap = ReadonlyMap<string, readonly ModifierGroup[]>

export async function readDishModifiers(api: ApiClient): Promise<DishModifiers> {
  const [links, groups] = await Promise.all([
    api.select('product_modifier_groups', {
      select: 'product_id,group_id,sort_order',
      order: 'sort_order.asc',
    }),
    api.select('modifier_groups', {
      select: '*,modifier_options(*)',
      filters: { is_active: 'is.true' },
      order: 'sort_order.asc,name.asc',
    }),
  ])
  return { links: validateRows(productModifierLink, links), groups: validateRows(modifierGroup, groups) }
}

/** Without the options that are switched off, and without the groups that have none left. */
export function dishModifierMap({ links, groups }: DishModifiers): DishModifierMap {
  const offered = new Map(
    groups.map((group) => {
      const options = group.modifier_options.filter((option) => option.is_active)
      return [group.id, { ...group, modifier_options: options.sort((a, b) => a.sort_order - b.sort_order) }]
    }),
  )
  const dishes = new Map<string, ModifierGroup[]>()
  for (const { product_id, group_id } of links) {
    const group = offered.get(group_id)
    if (!group || group.modifier_options.length === 0) continue
    const own = dishes.get(product_id)
    if (own) own.push(group)
    else dishes.set(product_id, [group])
  }
  return dishes
}

/** What was chosen with a dish, as `meta.modifiers` of its line lists it. The names are those of that moment. */
export type ModifierChoice = {
  group_id: string
  group_name: string
  option_id: string
  name: string
  /** For each unit of the dish; below 0 for what makes it cheaper. */
  price_delta: number
  /** A product that the option takes from the shelf, so many for each unit of the dish. */
  component_product_id: string | null
  component_qty: number
}

/** The choices that a line's meta holds, whoever wrote them. */
export function readModifierChoices(meta: Readonly<Record<string, unknown>>): ModifierChoice[] {
  const entries: unknown[] = Array.isArray(meta.modifiers) ? meta.modifiers : []
  return entries.flatMap((entry) => {
    if (typeof entry !== 'object' || entry === null) return []
    const { name, component_product_id: component, ...rest } = entry as Record<string, unknown>
    const words = text(name).trim()
    if (words === '') return []
    return {
      group_id: text(rest.group_id),
      group_name: text(rest.group_name),
      option_id: text(rest.option_id),
      name: words,
      price_delta: toNumber(rest.price_delta as NumberInput),
      component_product_id: typeof component === 'string' ? component : null,
      component_qty: toNumber(rest.component_qty as NumberInput) || 1,
    }
  })
}

const text = (value: unknown) => (value === null || value === undefined ? '' : String(value))

/** What a unit of the dish costs with its choices; never below nothing. */
export const priceWithModifiers = (
  base: number,
  choices: readonly Pick<ModifierChoice, 'price_delta'>[],
): number => Math.max(0, round4(choices.reduce((price, choice) => price + choice.price_delta, base)))

/** One line for a chosen option: "+جبن (+2.00)". */
export function modifierOptionText(
  { name, price_delta: delta }: Pick<ModifierChoice, 'name' | 'price_delta'>,
  format: (amount: number) => string = (amount) => amount.toFixed(2),
): string {
  if (delta === 0) return name
  return delta > 0 ? `+${name} (+${format(delta)})` : `${name} (−${format(-delta)})`
}
