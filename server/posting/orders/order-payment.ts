import type { SoldDish } from '#src/domain/orders/sold-dishes.ts'
import type { Db } from '../../database/connection.ts'
import { featuresOf } from '../prices/sale-pricing.ts'
import type { SaleInput } from '../sale-input.ts'
import { cancelOrder } from './order-changes.ts'
import { driversFee, isDeliveryPaid, type SaleOfOrder } from './order-fees.ts'
import { isFinished, lockOrder, refreshOrder } from './order-state.ts'

/** From a queue its guests paid when it was made. */
export type PayingSale = Pick<
  SaleInput,
  'id' | 'total' | 'customer_id' | 'offline_synced' | 'created_at' | 'meta' | 'extra_fee'
>

/** Another sale has paid this part of an equal split. */
export const hasPart = (db: Db, orderId: string, part: number) =>
  db.value<boolean>`
    select exists (select from orders o cross join jsonb_array_elements(coalesce(o.meta -> 'sales', '[]')) s
                    where o.id = ${orderId} and o.meta ? 'split_parts' and (s ->> 'part')::numeric = ${part})`

/**
 * Writes down which sale has paid how many pieces. Paying sends a dish to the kitchen that hasn't had it; what a queue
 * brings after more than an hour was eaten long ago.
 */
export async function payDishes(
  db: Db,
  orderId: string,
  sale: PayingSale,
  dishes: readonly SoldDish[],
): Promise<void> {
  if (dishes.length === 0) return
  const paidAt = sale.offline_synced && sale.created_at
  const isEaten =
    paidAt && (await db.value<boolean>`select ${paidAt}::timestamptz < app.now() - interval '1 hour'`)
  await settlePieces(db, orderId, sale.id, dishes, isEaten === true)
  await noteSale(db, orderId, sale, dishes.find((dish) => dish.share)?.share)
}

async function settlePieces(
  db: Db,
  orderId: string,
  saleId: string,
  dishes: readonly SoldDish[],
  isEaten: boolean,
): Promise<void> {
  const paid = [...Map.groupBy(dishes, ({ id }) => id)].map(([id, alike]) => ({
    id,
    pieces: alike.reduce((sum, dish) => sum + dish.pieces, 0),
    of: alike[0]?.share?.of ?? null,
  }))
  await db.rows`
    with asked as (
      select p.id, case when left_over.pieces - p.pieces < 0.0001 then left_over.pieces else p.pieces end as pieces,
             left_over.pieces - p.pieces < 0.0001 as is_all, p.of
        from jsonb_to_recordset(${JSON.stringify(paid)}::jsonb) as p (id uuid, pieces numeric, of numeric)
        join order_items i on i.id = p.id
       cross join lateral (select i.quantity - i.paid_qty as pieces) left_over
       where i.order_id = ${orderId} and left_over.pieces > 0
    ), noted as (
      insert into paid_dishes (sale_id, item_id, quantity) select ${saleId}, id, pieces from asked
      on conflict (tenant_id, sale_id, item_id) do update set quantity = paid_dishes.quantity + excluded.quantity
    )
    update order_items i
       set paid_qty = i.paid_qty + a.pieces,
           -- Single dishes divide nothing.
           split_qty = case when a.of is null then i.split_qty else coalesce(i.split_qty, least(a.of, i.quantity)) end,
           status = case when i.status <> 'pending' then i.status when ${isEaten} then 'ready' else 'preparing' end,
           sent_at = coalesce(i.sent_at, case when not ${isEaten} then app.now() end),
           meta = case when a.is_all
                    then coalesce(i.meta, '{}') || jsonb_build_object('sale_id', ${saleId}::text) else i.meta end,
           updated_at = app.now()
      from asked a where i.id = a.id`
}

interface OrderMeta {
  sales?: SaleOfOrder[]
  split_parts?: number
}

/** The page of the orders lists every sale that paid a part. */
async function noteSale(db: Db, orderId: string, sale: PayingSale, share: SoldDish['share']): Promise<void> {
  const meta = await metaOf(db, orderId)
  const paid = { sale_id: sale.id, total: sale.total, part: share?.part ?? null }
  const fee = isDeliveryPaid(meta.sales) ? 0 : driversFee(sale)
  const sales = [...(meta.sales ?? []), { ...paid, delivery: fee > 0, ...(fee > 0 && { fee }) }]
  const parts = meta.split_parts ?? share?.parts ?? 0
  if (partsPaid(sales) === parts) await settleCrumbs(db, orderId, sale.id, parts)
  await writeMeta(db, orderId, { ...meta, sales, split_parts: parts })
}

const metaOf = async (db: Db, orderId: string): Promise<OrderMeta> =>
  (await db.value<OrderMeta>`select meta from orders where id = ${orderId}`) ?? {}

const partsPaid = (sales: OrderMeta['sales'] = []): number =>
  new Set(sales.map(({ part }) => part).filter(Boolean)).size

/** Two tills without a line may both have sold a part that leaves a thousandth for another one. */
async function settleCrumbs(db: Db, orderId: string, saleId: string, parts: number): Promise<void> {
  const crumbs = await db.rows<SoldDish>`
    select id, least(split_qty, quantity) - paid_qty as pieces from order_items
     where order_id = ${orderId} and least(split_qty, quantity) - paid_qty between 0.00001 and 0.001 * ${parts}::int`
  if (crumbs.length > 0) await settlePieces(db, orderId, saleId, crumbs, false)
}

/** An equal split is over when all of its parts are paid, or none is: the rest is paid in any other way. */
async function writeMeta(db: Db, orderId: string, meta: OrderMeta): Promise<void> {
  const { split_parts: parts = 0, ...rest } = meta
  const done = partsPaid(meta.sales)
  const isUnderWay = done > 0 && done < parts
  const kept = JSON.stringify(isUnderWay ? { ...rest, split_parts: parts } : rest)
  await db.rows`update orders set meta = ${kept}::jsonb where id = ${orderId}`
  if (parts > 0 && !isUnderWay) {
    await db.rows`update order_items set split_qty = null where order_id = ${orderId} and split_qty is not null`
  }
}

/** Puts the number of the sale's invoice beside what it paid; call it once `invoiceNumber` has been asked for. */
export function nameInvoiceOnOrder(db: Db, orderId: string, saleId: string): void {
  db.atEnd(
    () => db.rows`
      with paid as (
        update orders o set meta = jsonb_set(o.meta, '{sales,-1,invoice_number}', to_jsonb(s.invoice_number))
          from sales s where s.id = ${saleId} and o.id = ${orderId} and o.meta #>> '{sales,-1,sale_id}' = s.id::text
        returning o.id, s.invoice_number
      )
      update order_items i set meta = i.meta || jsonb_build_object('invoice_number', paid.invoice_number)
        from paid where i.order_id = paid.id and i.meta ->> 'sale_id' = ${saleId}`,
  )
}

/** The orders of which a sale has paid dishes. Before customers are locked: documents come first. */
export async function lockOrdersOf(db: Db, saleId: string): Promise<string[]> {
  const orders = await db.rows<{ id: string }>`
    select distinct i.order_id as id from paid_dishes d join order_items i on i.id = d.item_id
     where d.sale_id = ${saleId} order by 1`
  const locked: string[] = []
  for (const { id } of orders) locked.push((await lockOrder(db, id))?.id ?? id)
  return [...new Set(locked)]
}

/**
 * The sale was taken back: the pieces that it paid are to be paid again, as cooked as they are, and their order is open
 * again if that was within a day. In a bakery, which has a kitchen and no page of orders, nobody would find it: it ends with
 * its sale.
 */
export async function unpayDishes(db: Db, saleId: string): Promise<void> {
  const orders = await lockOrdersOf(db, saleId)
  const isLost = orders.length > 0 && (await cooksWithoutOrdersPage(db))
  for (const id of orders) {
    await db.rows`
      with undone as (
        delete from paid_dishes d using order_items i
         where d.sale_id = ${saleId} and i.id = d.item_id and i.order_id = ${id}
        returning d.item_id, d.quantity
      )
      update order_items i set paid_qty = greatest(0, i.paid_qty - u.quantity), meta = i.meta - 'sale_id' - 'invoice_number'
        from undone u where i.id = u.item_id`
    const meta = await metaOf(db, id)
    const sales = (meta.sales ?? []).filter((sale) => sale.sale_id !== saleId)
    await writeMeta(db, id, { ...meta, sales })
    const order = await refreshOrder(db, id, { reopens: true })
    if (isLost && !isFinished(order) && order.order_type !== 'preorder') await cancelOrder(db, id)
  }
}

async function cooksWithoutOrdersPage(db: Db): Promise<boolean> {
  const store = await db.row<Parameters<typeof featuresOf>[0]>`
    select business_type, overrides from stores where id = app.store_id()`
  const { kitchen = false, dine_in: hasPage = false } = store ? featuresOf(store) : {}
  return kitchen && !hasPage
}
