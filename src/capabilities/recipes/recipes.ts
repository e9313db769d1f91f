/*
 * Reads and saves the recipes of dishes and reads the report of what they cost. Ingredient rows
 * come joined with their product, and the schema flattens them into the shape that the editor and
 * the costing work on. Saving sends the wanted quantities and those seen before in one call, which
 * leaves the merging to the database. The two hooks differ in freshness: a recipe is stale at
 * once, the report after a minute.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

/**
 * The joined product can be null or absent. The row then stays valid with an empty name, no cost
 * and no unit, so the ingredient keeps its id and quantity and is not lost on the next save.
 */
const recipeComponent = z
  .object({
    component_product_id: z.string(),
    qty: numberOrZero,
    component: z
      .object({
        name: textOr(''),
        cost_price: numberOrZero,
        unit: optionalText,
        is_service: z.boolean().default(false),
      })
      .nullish(),
  })
  .transform(({ component, ...row }) => ({
    ...row,
    name: component?.name ?? '',
    cost_price: component?.cost_price ?? 0,
    unit: component?.unit ?? null,
    is_service: component?.is_service ?? false,
  }))
/**
 * The type after the transform: flat, without the nested `component`.
 */
export type RecipeComponent = z.output<typeof recipeComponent>

const recipeCostRow = z.object({
  product_id: z.string(),
  product_name: z.string(),
  sell_price: numberOrZero,
  /** Of one unit, at what its ingredients cost now. */
  unit_cost: numberOrZero,
  margin: numberOrZero,
  margin_pct: numberOrZero,
  components: numberOrZero,
})
export type RecipeCostRow = z.output<typeof recipeCostRow>

/**
 * Filters and maps in one go: of flour at 0.2 and salt at 0 only the flour is sent. Both the new
 * rows and the seen ones pass through it, so the server compares like with like. Names and costs
 * are not sent back.
 */
const quantitiesOf = (rows: readonly RecipeComponent[]) =>
  rows.flatMap(({ component_product_id, qty }) => (qty > 0 ? { component_product_id, qty } : []))

const readCosts = rpcRows('report_recipe_costs', recipeCostRow)

export const recipesService = {
  /** The oldest first. */
  async components(api: ApiClient, parentId: string): Promise<RecipeComponent[]> {
    // The filter on `kind` keeps out parts that belong to the product in another way than by a
    // recipe. The join names its column because a row refers to two products, the dish and the
    // ingredient, and the ingredient is wanted.
    const rows = await api.select('product_components', {
      select:
        'component_product_id,qty,component:products!component_product_id(name,cost_price,unit,is_service)',
      filters: { parent_product_id: `eq.${parentId}`, kind: 'eq.recipe' },
      order: 'created_at.asc',
    })
    return validateRows(recipeComponent, rows)
  },

  /**
   * Makes the recipe equal to the rows that have a quantity, but for what somebody else has changed since it was `seen`;
   * without any the dish has none.
   */
  save: (
    api: ApiClient,
    parentId: string,
    rows: readonly RecipeComponent[],
    seen: readonly RecipeComponent[],
  ) =>
    api.rpc('save_recipe', {
      p_product_id: parentId,
      p_components: quantitiesOf(rows),
      p_seen: quantitiesOf(seen),
    }),

  costs: (api: ApiClient): Promise<RecipeCostRow[]> => readCosts(api, {}),
}

/**
 * With a null id nothing is read and `data` stays undefined. The stale time of 0 makes each
 * mounting read anew, which the editor relies on to get a copy younger than its opening.
 */
export function useRecipeComponents(parentId: string | null) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('product_components', { parent: parentId }),
    queryFn: () => recipesService.components(api, parentId ?? ''),
    enabled: parentId !== null,
    staleTime: 0,
  })
}

/**
 * Within a minute of the last read, a page or card that mounts takes the cached report.
 */
export function useRecipeCosts() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_recipe_costs', {}),
    queryFn: () => recipesService.costs(api),
    staleTime: 60_000,
  })
}
