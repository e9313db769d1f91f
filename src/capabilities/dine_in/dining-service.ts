/*
 * Reads and writes the tables and orders of the dining hall. Orders are read through one helper
 * that fixes the columns, leaves out preorders and validates the rows; they are changed only
 * through server procedures, whose answers are checked against a schema. Tables are written
 * directly as rows. The hooks at the end wrap the reads in queries, and those for open orders and
 * for a single order repeat on a timer, so that a screen follows what others do.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ProcedureArgs } from '#server/procedures/contract.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { saveChanges } from '#src/core/save-changes.ts'
import {
  type DineOrder,
  type DiningTable,
  dineOrder,
  diningTable,
  openOrderStates,
  orderItem,
} from '#src/domain/orders/records.ts'

const dishColumns =
  'id,order_id,product_id,product_name,quantity,paid_qty,split_qty,unit_price,notes,status,course,meta,created_at,sent_at'
/**
 * Brings the dishes, the name of the table and the invoice number along in one request, so an
 * order needs no further reads to be shown.
 */
const columns = `*,order_items(${dishColumns},products(tax_rate_id,category_id)),dining_tables(name),sales(invoice_number)`

/**
 * The procedures answer only this much of an order; whoever needs its dishes or its table reads it
 * again.
 */
const orderState = z.object({ order_id: z.string(), order_number: z.string(), status: z.string() })

const openOrder = rpcObject('order_open', orderState)
/** With the dishes that this change has sent to the kitchen. */
const changedOrder = orderState.extend({ sent: z.array(orderItem).default([]) })
const changeOrder = rpcObject('order_change', changedOrder)
const moveOrder = rpcObject('order_move', orderState)
const mergeOrder = rpcObject('order_merge', orderState)
const cancelOrder = rpcObject('order_cancel', orderState)

/**
 * Both types come from the server's own contract, so a change there shows up as a type error here.
 */
export type OrderChanges = ProcedureArgs['order_change']['p_changes']
export type NewOrder = ProcedureArgs['order_open']['p_order']

/**
 * `filters` must follow the spread of `request`, or the caller's filters would replace the merged
 * ones and let preorders in. Within the merge the caller's entries come last, so one that named
 * `order_type` itself would override the exclusion.
 */
const orders = async (
  api: ApiClient,
  request: { filters: Record<string, string>; order?: string; limit?: number },
): Promise<DineOrder[]> =>
  validateRows(
    dineOrder,
    await api.select('orders', {
      ...request,
      select: columns,
      filters: { order_type: 'neq.preorder', ...request.filters },
    }),
  )

/**
 * Tables and orders as waiters read and write them. Everybody's changes go through the same rules on the server; `key` makes
 * one sent again after a lost answer count once.
 */
export const diningService = {
  // Inactive tables are left out unless the caller passes false.
  tables: async (api: ApiClient, activeOnly = true): Promise<DiningTable[]> =>
    validateRows(
      diningTable,
      await api.select('dining_tables', {
        filters: activeOnly ? { is_active: 'is.true' } : {},
        order: 'sort_order.asc,name.asc',
      }),
    ),
  // Does not look at `is_active`, so an inactive table is found too. Null when no row has this id.
  table: async (api: ApiClient, id: string): Promise<DiningTable | null> =>
    validateRows(diningTable, await api.select('dining_tables', { filters: { id: `eq.${id}` } }))[0] ?? null,
  // Without an id the field is left out of the row altogether.
  addTable: (api: ApiClient, table: Pick<DiningTable, 'name' | 'zone' | 'seats'>, id?: string) =>
    api.insert('dining_tables', { ...table, ...(id && { id }) }),
  /** Writes what has changed since the form was opened. */
  saveTable: (
    api: ApiClient,
    opened: DiningTable,
    fields: Pick<DiningTable, 'name' | 'zone' | 'seats'>,
  ): Promise<DiningTable> => saveChanges(api, ['dining_tables', diningTable], opened, fields),
  deleteTable: (api: ApiClient, id: string) => api.delete('dining_tables', { id: `eq.${id}` }),

  // Oldest first, an order that `ordersByTable` keeps when it groups them.
  openOrders: (api: ApiClient) =>
    orders(api, { filters: { status: openOrderStates }, order: 'created_at.asc' }),
  // Newest first, so the limit cuts off the oldest orders.
  history: (api: ApiClient, limit = 200) =>
    orders(api, { filters: { status: 'in.(closed,cancelled,merged)' }, order: 'created_at.desc', limit }),
  // Goes through the same helper, so the id of a preorder gives null just as an unknown id does.
  get: async (api: ApiClient, id: string): Promise<DineOrder | null> =>
    (await orders(api, { filters: { id: `eq.${id}` } }))[0] ?? null,

  /** Answers the order that somebody else has opened on the table a moment ago, if there is one. */
  create: (api: ApiClient, order: NewOrder) => openOrder(api, { p_order: order }),
  // To repeat a change whose answer was lost, pass the key of the first attempt; a new key, or
  // none, makes it a separate change.
  change: (api: ApiClient, orderId: string, changes: OrderChanges, key?: string) =>
    changeOrder(api, { p_order_id: orderId, p_changes: changes }, key ? { idempotencyKey: key } : {}),
  cancel: (api: ApiClient, orderId: string) => cancelOrder(api, { p_order_id: orderId }),
  moveToTable: (api: ApiClient, orderId: string, tableId: string) =>
    moveOrder(api, { p_order_id: orderId, p_table_id: tableId }),
  // The direction matters: the dishes of `orderId` go to `intoId`, and `orderId` is the order that
  // ends up merged.
  mergeInto: (api: ApiClient, orderId: string, intoId: string) =>
    mergeOrder(api, { p_order_id: orderId, p_into_id: intoId }),
}

/** Read again after each change: the till and the kitchen show the same orders. */
export const orderQueries = [['orders'], ['dining_tables'], ['pos-food-tables']] as const

/** Milliseconds: other waiters are at work. */
const renewal = 15_000

/**
 * Not on the timer, unlike the open orders: tables change far less often than what is on them.
 */
export function useDiningTables() {
  const api = useApi()
  return useQuery({ queryKey: queryKeys.list('dining_tables'), queryFn: () => diningService.tables(api) })
}

export function useOpenOrders() {
  const api = useApi()
  return useQuery({
    queryKey: ['orders', 'open'],
    queryFn: () => diningService.openOrders(api),
    refetchInterval: renewal,
  })
}

/**
 * Has no timer either, but its key begins with `orders`, so a refresh of `orderQueries` reaches
 * it.
 */
export function useOrderHistory() {
  const api = useApi()
  return useQuery({ queryKey: ['orders', 'history'], queryFn: () => diningService.history(api) })
}

/**
 * Renewed on the timer, so an open order also shows dishes that another waiter adds.
 */
export function useDineOrder(id: string) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.one('orders', id),
    queryFn: () => diningService.get(api, id),
    refetchInterval: renewal,
  })
}
