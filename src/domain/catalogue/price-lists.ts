import { useQuery } from '@tanstack/react-query'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { newId } from '#src/core/new-id.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { countBy, validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { tableCrud } from '#src/core/table-crud.ts'
import { type PriceList, type PriceListItem, priceList, priceListItem } from './records.ts'

export type PriceListInput = Pick<PriceList, 'name' | 'description' | 'is_default' | 'is_active'>

export interface PriceListLine {
  product_id: string
  price: number
  /** From this quantity on. 0 means from the first piece. */
  min_qty: number
}

const crud = tableCrud('price_lists', priceList)
const items = tableCrud('price_list_items', priceListItem)
const itemsTable = items.table
const order = 'is_default.desc,name.asc'

/** Lines that travel together: a second or less on the server. */
const batchSize = 1000

/**
 * Named sets of special prices: the server keeps at most one list the default, and deletes a list with its lines.
 * These screens keep one line a product in each list.
 */
export const priceListsApi = {
  table: crud.table,

  /** The default first. */
  list: (api: ApiClient): Promise<PriceList[]> => crud.list(api, { order, limit: 500 }),

  active: (api: ApiClient): Promise<PriceList[]> =>
    crud.list(api, { filters: { is_active: 'is.true' }, order, limit: 500 }),

  create: (api: ApiClient, input: PriceListInput & { id?: string }): Promise<PriceList> =>
    crud.create(api, input),

  get: crud.get,

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: PriceList, fields: Partial<PriceListInput>): Promise<PriceList> =>
    crud.save(api, opened, fields),

  remove: (api: ApiClient, id: string): Promise<void> => crud.remove(api, id),

  /** How many lines each list has; one without any is missing. */
  async itemCounts(api: ApiClient): Promise<Map<string, number>> {
    const rows = await api.select(itemsTable, { select: 'price_list_id' })
    return countBy(rows as { price_list_id: string }[], 'price_list_id')
  },

  /** How many customers each list is for; one without any is missing. */
  async customerCounts(api: ApiClient): Promise<Map<string, number>> {
    const filters = { price_list_id: 'not.is.null' }
    const rows = await api.select('customers', { select: 'price_list_id', filters })
    return countBy(rows as { price_list_id: string }[], 'price_list_id')
  },

  /** By product name. */
  async items(api: ApiClient, listId: string): Promise<PriceListItem[]> {
    const rows = await api.select(itemsTable, {
      select: '*,products(name,sell_price,barcode)',
      filters: { price_list_id: `eq.${listId}` },
      order: 'created_at.asc',
    })
    return validateRows(priceListItem, rows).sort((a, b) => byName.compare(a.product_name, b.product_name))
  },

  item: (api: ApiClient, id: string): Promise<PriceListItem | null> =>
    items.get(api, id, '*,products(name,sell_price,barcode)'),

  addItem(api: ApiClient, listId: string, line: PriceListLine): Promise<void> {
    return this.bulkSet(api, listId, [line])
  },

  /** Writes what has changed since the form was opened. */
  saveItem: (
    api: ApiClient,
    opened: PriceListItem,
    fields: Pick<PriceListLine, 'price' | 'min_qty'>,
  ): Promise<PriceListItem> => items.save(api, opened, fields),

  async removeItem(api: ApiClient, itemId: string): Promise<void> {
    await api.delete(itemsTable, { id: `eq.${itemId}` })
  },

  /** Changes the lines of products that have one and adds the others. What a broken line leaves out, a repeat writes. */
  async bulkSet(api: ApiClient, listId: string, lines: readonly PriceListLine[]): Promise<void> {
    if (lines.length === 0) return
    const filters: Filters = { price_list_id: `eq.${listId}` }
    if (lines.length === 1 && lines[0]) filters.product_id = `eq.${lines[0].product_id}`
    const present = await api.select(itemsTable, { select: 'id,product_id', filters })
    const ids = new Map(
      (present as { id: string; product_id: string }[]).map((row) => [row.product_id, row.id]),
    )
    const rows = lines.map((line) => ({
      id: ids.get(line.product_id) ?? newId(),
      price_list_id: listId,
      ...line,
    }))
    for (let from = 0; from < rows.length; from += batchSize) {
      await api.insert(itemsTable, rows.slice(from, from + batchSize), { upsert: true })
    }
  },
}

const byName = new Intl.Collator('ar')

export function usePriceLists() {
  const api = useApi()
  return useQuery({ queryKey: queryKeys.list('price_lists'), queryFn: () => priceListsApi.list(api) })
}

/** For those who choose one for a customer. */
export function useActivePriceLists() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('price_lists', { active: true }),
    queryFn: () => priceListsApi.active(api),
    staleTime: 60_000,
  })
}
