/*
 * Reads and writes the categories of products and gives components cached queries over them.
 * Single records go through the shared table functions, while names, sort numbers and product
 * counts have queries of their own. New categories are placed last: both ways of creating ask for
 * the next sort number first and then insert.
 */
import { useQuery } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { countBy, validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { tableCrud } from '#src/core/table-crud.ts'
import { type CategoryRecord, categoryOrder, categoryRecord } from './records.ts'

const crud = tableCrud('categories', categoryRecord)

export const categoriesApi = {
  table: crud.table,

  list: (api: ApiClient): Promise<CategoryRecord[]> => crud.list(api, { order: categoryOrder }),

  active: (api: ApiClient): Promise<CategoryRecord[]> =>
    crud.list(api, { filters: { is_active: 'is.true' }, order: categoryOrder, limit: 1000 }),

  async nameExists(api: ApiClient, name: string, exceptId?: string | null): Promise<boolean> {
    // `exceptId` leaves out the category being renamed, which would otherwise find its own name
    // taken.
    const filters = { name: `eq.${name}`, ...(exceptId && { id: `neq.${exceptId}` }) }
    return (await api.count(crud.table, filters)) > 0
  },

  async nextSortOrder(api: ApiClient): Promise<number> {
    const options = { select: 'sort_order', order: 'sort_order.desc', limit: 1 }
    const [last] = (await api.select(crud.table, options)) as { sort_order?: unknown }[]
    // One more than the highest number: after 7 comes 8. An empty table, or a value that is not a
    // number, gives 1.
    return (Number(last?.sort_order ?? 0) || 0) + 1
  },

  /** One that is sent again with the same identifier, since its answer was lost, is there once. */
  async create(api: ApiClient, name: string, id?: string): Promise<CategoryRecord> {
    const sort_order = await this.nextSortOrder(api)
    return crud.create(api, { ...(id && { id }), name, sort_order, is_active: true })
  },

  /** All or none, in the order given. */
  async createMany(api: ApiClient, names: readonly string[]): Promise<CategoryRecord[]> {
    // Nothing to add means no request at all, not even for the sort number.
    if (names.length === 0) return []
    const first = await this.nextSortOrder(api)
    // With 4 as the next number, three names get 4, 5 and 6. They go out in a single insert, which
    // is what makes it all or none.
    const rows = names.map((name, index) => ({ name, sort_order: first + index, is_active: true }))
    return validateRows(categoryRecord, await api.insert(crud.table, rows))
  },

  get: crud.get,

  /** Writes what has changed since the form was opened. */
  save: (
    api: ApiClient,
    opened: CategoryRecord,
    fields: Partial<Pick<CategoryRecord, 'name' | 'is_active'>>,
  ): Promise<CategoryRecord> => crud.save(api, opened, fields),

  remove: (api: ApiClient, id: string): Promise<void> => crud.remove(api, id),

  /** How many products on sale each category has; one without any is missing. */
  async productCounts(api: ApiClient): Promise<Map<string, number>> {
    // Products without a category are left out here, so each row counted has an identifier to
    // count under.
    const filters = { is_active: 'is.true', category_id: 'not.is.null' }
    const rows = await api.select('products', { select: 'category_id', filters })
    return countBy(rows as { category_id: string }[], 'category_id')
  },

  /** On sale or not. */
  countProducts: (api: ApiClient, id: string): Promise<number> =>
    api.count('products', { category_id: `eq.${id}` }),
}

export function useCategories() {
  const api = useApi()
  return useQuery({ queryKey: queryKeys.list('categories'), queryFn: () => categoriesApi.list(api) })
}

export function useCategoryProductCounts() {
  const api = useApi()
  // The counts need a key apart from the plain list: they are a Map, and one cache entry can't
  // serve both shapes.
  return useQuery({
    queryKey: queryKeys.list('categories', { counts: true }),
    queryFn: () => categoriesApi.productCounts(api),
  })
}

export function useActiveCategories() {
  const api = useApi()
  // For a minute after loading, the result counts as fresh, so a component that mounts again
  // reuses it without a request.
  return useQuery({
    queryKey: queryKeys.list('categories', { active: true }),
    queryFn: () => categoriesApi.active(api),
    staleTime: 60_000,
  })
}
