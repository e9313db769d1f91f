import { z } from 'zod'
import { lineMergeKey } from '#src/domain/cart/adding.ts'
import type { Db } from '../database/connection.ts'
import { nextNumber } from './numbers.ts'

const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() || null)
const identifier = z
  .guid()
  .nullish()
  .catch(null)
  .transform((value) => value ?? null)

/** The restaurant order as the till holds it beside its cart. */
export const foodOrderInput = z.object({
  order_id: identifier,
  order_type: z.enum(['takeaway', 'dine_in', 'delivery']),
  table_id: identifier,
  guests: z.coerce.number().int().min(0).max(10_000).catch(0),
  customer_id: identifier,
  customer_name: text,
  phone: text,
  address: text,
  notes: text,
  delivery_fee: z.coerce.number().min(0).catch(0),
  driver_name: text,
})
export type FoodOrderInput = z.output<typeof foodOrderInput>

export interface FoodOrderLine {
  product_id: string | null
  product_name: string
  quantity: number
  unit_price: number
  notes: string | null
  meta: Readonly<Record<string, unknown>>
}

export interface OrderItem extends FoodOrderLine {
  id: string
}

export interface SavedFoodOrder {
  order_id: string
  order_number: string
  order_type: string
  status: string
}

const finished: readonly string[] = ['closed', 'cancelled', 'merged']

/**
 * Brings an order up to what the till holds, or makes it; the kitchen has it from then on. Its sale closes it and frees
 * the table. Null where the order was finished by somebody else meanwhile: then it stays as it is.
 */
export async function saveFoodOrder(
  db: Db,
  order: FoodOrderInput,
  lines: readonly FoodOrderLine[],
  sale: { id: string; total: number } | null = null,
): Promise<SavedFoodOrder | null> {
  // The same lock as every sale of the order takes.
  if (order.order_id) await db.row`select pg_advisory_xact_lock(hashtextextended(${order.order_id}, 0))`
  const known = order.order_id
    ? await db.row<{ id: string; order_number: string; status: string }>`
        select id, order_number, status from orders where id = ${order.order_id}`
    : undefined
  if (known && finished.includes(known.status)) return null

  const status = sale ? 'closed' : 'preparing'
  const written = {
    ...order,
    id: known?.id,
    order_number: known?.order_number ?? (await nextNumber(db, 'ORD')),
    status,
    sale_id: sale?.id ?? null,
    total: lines.reduce((sum, line) => sum + line.quantity * line.unit_price, 0),
    // The page of the orders lists every sale that paid a part.
    meta: sale ? { sales: [{ sale_id: sale.id, total: sale.total, part: null }] } : {},
  }
  const id = await db.value<string>`
    insert into orders (id, order_number, order_type, table_id, customer_id, customer_name, phone, address, guests, notes,
                        status, total, delivery_fee, driver_name, sale_id, meta, closed_at)
    select coalesce(o.id, gen_random_uuid()), o.order_number, o.order_type,
           (select t.id from dining_tables t where t.id = o.table_id), (select c.id from customers c where c.id = o.customer_id),
           o.customer_name, o.phone, o.address, o.guests, o.notes, o.status, round(o.total, 4), o.delivery_fee, o.driver_name,
           o.sale_id, o.meta, case when o.sale_id is not null then now() end
      from jsonb_populate_record(null::orders, ${JSON.stringify(written)}::jsonb) o
    on conflict (tenant_id, id) do update
      set order_type = excluded.order_type, table_id = excluded.table_id, guests = excluded.guests,
          customer_id = coalesce(excluded.customer_id, orders.customer_id), customer_name = excluded.customer_name,
          phone = excluded.phone, address = excluded.address, notes = excluded.notes, status = excluded.status,
          total = excluded.total + (select coalesce(sum(i.quantity * i.unit_price), 0) from order_items i
                                     where i.order_id = orders.id and i.meta ? 'sale_id'),
          delivery_fee = excluded.delivery_fee, driver_name = excluded.driver_name, sale_id = excluded.sale_id,
          meta = orders.meta || excluded.meta || case when excluded.sale_id is null then '{}' else jsonb_build_object(
            'sales', coalesce(orders.meta -> 'sales', '[]') || (excluded.meta -> 'sales')) end,
          updated_at = now(), closed_at = excluded.closed_at
    returning id`
  await writeItems(db, String(id), lines, sale?.id ?? null)
  return { order_id: String(id), order_number: written.order_number, order_type: order.order_type, status }
}

async function writeItems(
  db: Db,
  orderId: string,
  lines: readonly FoodOrderLine[],
  saleId: string | null,
): Promise<void> {
  const open = await db.rows<OrderItem>`
    select id, product_id, product_name, quantity, unit_price, notes, coalesce(meta, '{}') as meta from order_items
     where order_id = ${orderId} and not coalesce(meta, '{}') ? 'sale_id' order by created_at, id for update`
  const { kept, added } = planOrderItems(open, lines)
  const settled = JSON.stringify(saleId ? { sale_id: saleId } : {})
  await db.rows`
    with gone as (
      delete from order_items where order_id = ${orderId} and id = any(${open.map(({ id }) => id)}::uuid[])
         and id <> all(${kept.map(({ id }) => id)}::uuid[])
    ), kept as (
      update order_items i
         set quantity = k.quantity, unit_price = k.unit_price, meta = coalesce(i.meta, '{}') || k.meta || ${settled}::jsonb,
             -- The kitchen shows of a paid order only what is being prepared.
             status = case when i.status = 'pending' then 'preparing' else i.status end, updated_at = now()
        from jsonb_to_recordset(${JSON.stringify(kept)}::jsonb)
          as k (id uuid, quantity numeric, unit_price numeric, meta jsonb)
       where i.id = k.id
    )
    insert into order_items (order_id, product_id, product_name, quantity, unit_price, notes, status, meta)
    select ${orderId}, (select p.id from products p where p.id = a.product_id), a.product_name, a.quantity, a.unit_price,
           a.notes, 'preparing', a.meta || ${settled}::jsonb
      from jsonb_to_recordset(${JSON.stringify(added)}::jsonb)
        as a (product_id uuid, product_name text, quantity numeric, unit_price numeric, notes text, meta jsonb)`
}

/**
 * Which items of the order stay, with how many pieces, and which come to it. What the kitchen has begun stays the item
 * that it is: further pieces of the same dish are an item of their own.
 */
export function planOrderItems(
  items: readonly OrderItem[],
  lines: readonly FoodOrderLine[],
): { kept: OrderItem[]; added: FoodOrderLine[] } {
  const dish = ({ product_id, product_name, meta, notes }: FoodOrderLine) =>
    lineMergeKey(product_id ?? product_name, meta, notes)
  const waiting = new Map([...Map.groupBy(items, dish)].map(([key, alike]) => [key, [...alike]]))
  const kept: OrderItem[] = []
  const added: FoodOrderLine[] = []
  for (const line of lines) {
    let left = line.quantity
    const alike = waiting.get(dish(line)) ?? []
    while (left > 0.0001 && alike.length > 0) {
      const item = alike.shift() as OrderItem
      const quantity = Math.min(item.quantity, left)
      left -= quantity
      kept.push({ ...item, quantity, unit_price: line.unit_price, meta: line.meta })
    }
    if (left > 0.0001) added.push({ ...line, quantity: left })
  }
  return { kept, added }
}

/** Puts the number of the sale's invoice beside what it paid; call it once `invoiceNumber` has been asked for. */
export function nameInvoiceOnOrder(db: Db, saleId: string): void {
  db.atEnd(
    () => db.rows`
      with paid as (
        update orders o set meta = jsonb_set(o.meta, '{sales,-1,invoice_number}', to_jsonb(s.invoice_number))
          from sales s where s.id = ${saleId} and o.sale_id = s.id
        returning o.id, s.invoice_number
      )
      update order_items i set meta = i.meta || jsonb_build_object('invoice_number', paid.invoice_number)
        from paid where i.order_id = paid.id and i.meta ->> 'sale_id' = ${saleId}`,
  )
}
