import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import type { FoodOrderPayload } from '#src/domain/sales/food-order.ts'
import { readQueuedWork } from '#src/domain/shifts/queued-figures.ts'

const text = z.string().nullish()

const diningTable = z.object({
  id: z.string(),
  name: z.string(),
  zone: text,
  seats: z.number().default(4),
  sort_order: z.number().default(0),
})
export type DiningTable = z.output<typeof diningTable>

export const foodOrderItem = z.object({
  id: z.string(),
  product_id: text,
  product_name: z.string(),
  quantity: z.number().default(1),
  unit_price: z.number().default(0),
  notes: text,
  status: z.string().default('pending'),
  course: z.number().default(1),
  meta: z.record(z.string(), z.unknown()).nullish(),
  created_at: text,
})
export type FoodOrderItem = z.output<typeof foodOrderItem>

const foodOrderRow = z.object({
  id: z.string(),
  order_number: z.string(),
  order_type: z.string().default('dine_in'),
  table_id: text,
  customer_id: text,
  customer_name: text,
  phone: text,
  address: text,
  guests: z.number().default(1),
  notes: text,
  status: z.string().default('open'),
  order_items: z.array(foodOrderItem).default([]),
})
export type FoodOrderRow = z.output<typeof foodOrderRow>

export type FoodTables = {
  tables: DiningTable[]
  /** The open orders of each table by its id, newest first. */
  byTable: ReadonlyMap<string, FoodOrderRow[]>
}

export const openOrderStates = 'not.in.(closed,cancelled,merged)'

const orderColumns =
  'id,order_number,order_type,table_id,customer_id,customer_name,phone,address,guests,notes,status,order_items(*)'

const openOrders = async (api: ApiClient, filters: Record<string, string>): Promise<FoodOrderRow[]> =>
  validateRows(
    foodOrderRow,
    await api.select('orders', {
      select: orderColumns,
      filters: { status: openOrderStates, ...filters },
      order: 'created_at.desc',
    }),
  )

export async function loadFoodTables(api: ApiClient): Promise<FoodTables> {
  const [tables, orders] = await Promise.all([
    api.select('dining_tables', { filters: { is_active: 'is.true' }, order: 'sort_order.asc,name.asc' }),
    openOrders(api, { order_type: 'eq.dine_in' }),
  ])
  return {
    tables: validateRows(diningTable, tables),
    byTable: Map.groupBy(
      orders.filter((order) => order.table_id),
      (order) => String(order.table_id),
    ),
  }
}

/** Null when it is open no longer. */
export const openOrder = async (api: ApiClient, id: string): Promise<FoodOrderRow | null> =>
  (await openOrders(api, { id: `eq.${id}` }))[0] ?? null

/** Items of orders that this device has sold and the server doesn't know of yet. */
export async function itemsPaidHere(): Promise<ReadonlySet<string>> {
  const { sales } = await readQueuedWork()
  return new Set(
    sales.flatMap(
      ({ sale }) =>
        (sale.food_order as FoodOrderPayload | undefined)?.seen?.items?.map((item) => item.id) ?? [],
    ),
  )
}

/** What is left of the orders to be paid. */
export const unpaidOrders = (orders: readonly FoodOrderRow[], paid: ReadonlySet<string>): FoodOrderRow[] =>
  orders.flatMap((order) => {
    const left = order.order_items.filter((item) => !paid.has(item.id))
    const isPaid = left.length === 0 && order.order_items.length > 0
    return isPaid ? [] : { ...order, order_items: left }
  })
