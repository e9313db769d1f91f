import { z } from 'zod'
import { withEnglish } from '#src/core/language/language.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { statusTable } from '#src/ui/status-table.ts'
import type { OrderHeader } from './order-header.ts'

/** Table rows of the restaurant, as waiters, kitchen and till read them. */

export const diningTable = z.object({
  id: z.string(),
  name: z.string(),
  zone: optionalText,
  seats: z.number().default(4),
  sort_order: numberOrZero,
  is_active: z.boolean().default(true),
  updated_at: optionalText,
})
export type DiningTable = z.output<typeof diningTable>

const openRecord = z
  .record(z.string(), z.unknown())
  .nullish()
  .transform((map) => map ?? {})

export const orderItem = z.object({
  id: z.string(),
  order_id: z.string().default(''),
  product_id: optionalText,
  product_name: z.string(),
  quantity: z.number().default(1),
  /** So many pieces are paid. */
  paid_qty: numberOrZero,
  /** So many are divided by the equal split that is under way. */
  split_qty: z.number().nullable().default(null),
  /** With the chosen options. */
  unit_price: numberOrZero,
  notes: optionalText,
  status: z.string().default('pending'),
  course: z.number().default(1),
  meta: openRecord,
  created_at: z.string().default(''),
  /** When the kitchen got it. */
  sent_at: optionalText,
  ready_at: optionalText,
  /** Where it was asked for: its rate of tax and its station in the kitchen. */
  products: z.object({ tax_rate_id: optionalText, category_id: optionalText }).nullish(),
})
export type DineOrderItem = z.output<typeof orderItem>

const orderSale = z.object({
  sale_id: z.string().default(''),
  invoice_number: z.string().default(''),
  total: z.number().catch(0),
  part: z.number().nullish().catch(null),
  /** False where an earlier one has paid the driver. */
  delivery: z.boolean().catch(true),
})
export type OrderSaleEntry = z.output<typeof orderSale>

export const dineOrder = z.object({
  id: z.string(),
  order_number: z.string().default(''),
  order_type: z.string().default('dine_in'),
  table_id: optionalText,
  customer_id: optionalText,
  customer_name: optionalText,
  phone: optionalText,
  address: optionalText,
  status: z.string().default('open'),
  notes: optionalText,
  sale_id: optionalText,
  user_id: optionalText,
  guests: numberOrZero,
  /** Of all dishes, paid ones too, before tax. */
  total: numberOrZero,
  delivery_fee: numberOrZero,
  driver_name: optionalText,
  meta: openRecord,
  created_at: z.string(),
  updated_at: optionalText,
  closed_at: optionalText,
  order_items: z
    .array(orderItem)
    .default([])
    .transform((items) => items.toSorted((a, b) => a.created_at.localeCompare(b.created_at))),
  dining_tables: z.object({ name: z.string() }).nullish(),
  sales: z.object({ invoice_number: z.string().nullish() }).nullish(),
})
export type DineOrder = z.output<typeof dineOrder>

/** The sales that have paid this order or a part of it. */
export const salesOfOrder = ({ meta }: Pick<DineOrder, 'meta'>): OrderSaleEntry[] =>
  (Array.isArray(meta.sales) ? meta.sales : []).flatMap((entry) => orderSale.safeParse(entry).data ?? [])

const isDriverPaid = (order: Pick<DineOrder, 'meta'>) => salesOfOrder(order).some((sale) => sale.delivery)

/** As whoever changes it has read it. */
export const headerOfOrder = (order: DineOrder): OrderHeader => ({
  guests: order.guests,
  customer_name: order.customer_name,
  phone: order.phone,
  address: order.address,
  notes: order.notes,
  delivery_fee: isDriverPaid(order) ? 0 : order.delivery_fee,
  driver_name: order.driver_name,
})

/** What its invoices came to, with the offers and the tax of their day; nothing before one was paid. */
export const paidForOrder = (order: Pick<DineOrder, 'meta'>): number =>
  salesOfOrder(order).reduce((sum, { total }) => sum + total, 0)

/** What the driver of a delivery is still to be paid; 0 as long as an invoice with his fee stands. */
export const deliveryFeeOf = (order: Pick<DineOrder, 'order_type' | 'status' | 'delivery_fee' | 'meta'>) =>
  order.order_type === 'delivery' && order.status !== 'merged' && !isDriverPaid(order)
    ? order.delivery_fee
    : 0

/** Of an equal split under way; 0 without one. */
export const splitPartsOf = ({ meta }: Pick<DineOrder, 'meta'>): number =>
  typeof meta.split_parts === 'number' ? meta.split_parts : 0

export const orderTypes = statusTable([
  { key: 'dine_in', label: 'صالة', icon: 'table_restaurant' },
  { key: 'takeaway', label: 'سفري', icon: 'shopping_bag' },
  { key: 'delivery', label: 'توصيل', icon: 'delivery_dining' },
  { key: 'preorder', label: 'مسبق' },
])

export const orderStates = statusTable([
  { key: 'open', label: 'مفتوح' },
  { key: 'preparing', label: 'قيد التحضير', tone: 'primary' },
  { key: 'ready', label: 'جاهز', tone: 'success' },
  { key: 'served', label: 'تم التقديم' },
  { key: 'closed', label: 'مغلق' },
  { key: 'cancelled', label: 'ملغى', tone: 'danger' },
  { key: 'merged', label: 'مدمج', english: 'Merged' },
])

export const dishStates = statusTable([
  { key: 'pending', label: 'معلّق' },
  { key: 'preparing', label: 'قيد التحضير', tone: 'primary' },
  { key: 'ready', label: 'جاهز', tone: 'success' },
])

const finalStates = ['closed', 'cancelled', 'merged', 'delivered']
export const isOpenOrder = ({ status }: Pick<DineOrder, 'status'>): boolean => !finalStates.includes(status)
/** As a filter of a table request. */
export const openOrderStates = `not.in.(${finalStates.join(',')})`

/** Most tables are called by a number, others "طاولة 7" already. As it stands on paper. */
export const tableLabel = (name: string, table = 'طاولة'): string =>
  /^\d/.test(name.trim()) ? `${table} ${name}` : name

/** The same on a screen, which may be English: only the table's own name stays. */
export const shownTable = (name: string): string => tableLabel(name, withEnglish('طاولة', 'Table'))

const courseNames = ['مقبّلات', 'رئيسي', 'حلويات']

export function courseLabel(course: number): string {
  const name = courseNames[course - 1]
  return name ? `المرحلة ${course} — ${name}` : `المرحلة ${course}`
}

/** In the order in which they are served. */
export const byCourse = <Item extends { course: number }>(items: readonly Item[]): [number, Item[]][] =>
  [...Map.groupBy(items, (item) => item.course)].sort(([one], [other]) => one - other)
