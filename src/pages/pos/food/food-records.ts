/*
 * Reads open orders and active dining tables through the API and checks the rows against their
 * record schemas. The three exported loaders share one query, which sets the open states and the
 * newest-first order, and each adds a filter of its own.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import {
  type DineOrder,
  type DiningTable,
  dineOrder,
  diningTable,
  openOrderStates,
} from '#src/domain/orders/records.ts'

export type FoodTables = {
  tables: DiningTable[]
  /** The open orders of each table by its id, newest first. */
  byTable: ReadonlyMap<string, DineOrder[]>
}

/**
 * The caller's filters are spread last, so a status among them would replace the open states.
 */
const openOrders = async (api: ApiClient, filters: Record<string, string>): Promise<DineOrder[]> =>
  validateRows(
    dineOrder,
    await api.select('orders', {
      select: '*,order_items(*)',
      filters: { status: openOrderStates, ...filters },
      order: 'created_at.desc',
    }),
  )

export async function loadFoodTables(api: ApiClient): Promise<FoodTables> {
  const [tables, orders] = await Promise.all([
    api.select('dining_tables', { filters: { is_active: 'is.true' }, order: 'sort_order.asc,name.asc' }),
    openOrders(api, { order_type: 'eq.dine_in' }),
  ])
  // Orders without a table are dropped before grouping, or they would share the key "null". A
  // table without open orders has no entry in the map, so a lookup has to expect undefined.
  return {
    tables: validateRows(diningTable, tables),
    byTable: Map.groupBy(
      orders.filter((order) => order.table_id),
      (order) => String(order.table_id),
    ),
  }
}

export const allOpenOrders = (api: ApiClient) => openOrders(api, { order_type: 'neq.preorder' })

/** Null when it is open no longer. */
export const openOrder = async (api: ApiClient, id: string): Promise<DineOrder | null> =>
  (await openOrders(api, { id: `eq.${id}` }))[0] ?? null
