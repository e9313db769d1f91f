import { useQuery } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { tableCrud } from '#src/core/table-crud.ts'
import { type CategoryRecord, categoryOrder, categoryRecord } from './records.ts'

const crud = tableCrud('categories', categoryRecord)

export const categoriesApi = {
  table: crud.table,

  active: (api: ApiClient): Promise<CategoryRecord[]> =>
    crud.list(api, { filters: { is_active: 'is.true' }, order: categoryOrder, limit: 1000 }),

  async nameExists(api: ApiClient, name: string, exceptId?: string | null): Promise<boolean> {
    const filters = { name: `eq.${name}`, ...(exceptId && { id: `neq.${exceptId}` }) }
    return (await api.count(crud.table, filters)) > 0
  },

  async nextSortOrder(api: ApiClient): Promise<number> {
    const options = { select: 'sort_order', order: 'sort_order.desc', limit: 1 }
    const [last] = (await api.select(crud.table, options)) as { sort_order?: unknown }[]
    return (Number(last?.sort_order ?? 0) || 0) + 1
  },

  async create(api: ApiClient, name: string): Promise<CategoryRecord> {
    return crud.create(api, { name, sort_order: await this.nextSortOrder(api), is_active: true })
  },
}

export function useActiveCategories() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('categories', { active: true }),
    queryFn: () => categoriesApi.active(api),
    staleTime: 60_000,
  })
}
