import { randomUUID } from 'node:crypto'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import { notFound, Refusal } from '../../refusal.ts'
import { account, firstOpenDay, postEntry, settle } from '../books/ledger.ts'
import { nextNumber } from '../books/numbers.ts'
import { batchKey, openBatches } from '../goods/batches.ts'
import { placeOf } from '../goods/places.ts'
import { lockProducts, type Movement, moveStock, type StockAfter, stockChange } from '../goods/stock.ts'
import { assertAllKnown, lockSupplier } from '../money/pay-supplier.ts'
import {
  type Amounts,
  type Arrival,
  type OrderedItem,
  type OrderTax,
  orderAmounts,
  planReceipt,
  type ReceiptPlan,
  type ReceivedLine,
} from './receipt-plan.ts'

export interface NewOrder {
  supplierId: string | null
  notes: string | null
  tax: OrderTax
  at: string
  items: readonly {
    product_id: string
    product_name: string
    quantity: number
    unit_price: number
    free_qty: number
    batch_number: string | null
  }[]
}

/** Writes down what was ordered. Nothing is in stock or owed before it comes. */
export async function createOrder(db: Db, order: NewOrder): Promise<{ id: string; po_number: string }> {
  if (order.supplierId) await lockSupplier(db, order.supplierId)
  const decimals = (await db.value<number>`select app.decimals()`) ?? 2
  const { total, tax } = orderAmounts(order.items, order.tax, decimals)
  const id = randomUUID()
  const number = await nextNumber(db, 'purchase_order', 'PO')
  const written = await db.rows<{ product_id: string }>`
    with header as (
      insert into purchase_orders (id, po_number, supplier_id, total, tax_amount, tax_inclusive, notes, day, created_at)
      values (${id}, ${number}, ${order.supplierId}, ${total}, ${tax}, ${order.tax.inclusive}, ${order.notes},
        app.local_date(${order.at}), ${order.at})
    )
    insert into purchase_order_items (purchase_order_id, product_id, product_name, quantity, unit_price, free_qty,
      batch_number, total)
    select ${id}, p.id, i.product_name, i.quantity, i.unit_price, i.free_qty, i.batch_number,
           app.money(i.quantity * i.unit_price)
      from rows from (jsonb_to_recordset(${JSON.stringify(order.items)}::jsonb)
        as (product_id uuid, product_name text, quantity numeric, unit_price numeric, free_qty numeric, batch_number text)
      ) with ordinality i
      join products p on p.id = i.product_id and not p.is_service
     order by i.ordinality
    returning product_id`
  assertAllKnown(order.items, written)
  return { id, po_number: number }
}

export interface DeliveredLine extends ReceivedLine {
  batch_number?: string | null
  expiry_date?: string | null
  serials?: readonly string[] | null
}

export interface Delivery {
  orderId: string
  lines: readonly DeliveredLine[]
  /** As the supplier's bill says; the order's own when absent. */
  tax?: OrderTax | null
  branchId?: string | null
}

interface OpenOrder {
  id: string
  po_number: string
  supplier_id: string | null
  branch_id: string | null
  status: string
  tax_amount: number
  tax_inclusive: boolean
  decimals: number
}

type TrackedItem = OrderedItem & { track_batch: boolean; batch_number: string | null }
type Plan = ReceiptPlan<TrackedItem, DeliveredLine>

/** Takes ordered goods into stock, in parts or whole, and owes the supplier for them. */
export async function receiveOrder(db: Db, delivery: Delivery): Promise<{ id: string; status: string }> {
  const order = await lockOrder(db, delivery.orderId)
  const items = await db.rows<TrackedItem>`
    select i.id, i.product_id, i.product_name, i.quantity, i.unit_price, i.received_qty, i.free_qty, i.batch_number,
           p.track_batch
      from purchase_order_items i join products p on p.id = i.product_id
     where i.purchase_order_id = ${order.id} order by i.created_at, i.id`
  const booked = await db.row<Amounts>`
    select coalesce(sum(tax), 0) as tax, coalesce(sum(total), 0) as total
      from purchase_receipts where purchase_order_id = ${order.id}`
  const tax = delivery.tax ?? { amount: order.tax_amount, inclusive: order.tax_inclusive }
  const before = { tax: 0, total: 0, ...booked, isFirst: order.status === 'pending' }
  const plan: Plan = planReceipt(items, delivery.lines, tax, before, order.decimals)
  if (plan.arrivals.length === 0) throw new Refusal('لا بنود للاستلام', { code: 'empty_receipt' })

  const branchId = await placeOf(db, delivery.branchId ?? order.branch_id)
  await lockProducts(
    db,
    plan.arrivals.map(({ item }) => item.product_id),
  )
  const goods = await arrivingGoods(db, plan.arrivals, { orderId: order.id, branchId })
  await registerSerials(db, plan.arrivals, { orderId: order.id, branchId })
  const day = await firstOpenDay(db)
  const receiptId = await writeReceipt(db, order.id, plan, { branchId, day, isInclusive: tax.inclusive })
  const moved = await moveStock(
    db,
    { type: 'purchase', sourceId: receiptId, sourceLabel: order.po_number },
    goods,
  )
  await bookReceipt(db, order, { sourceId: receiptId, date: day }, plan.amounts, moved)
  return { id: receiptId, status: statusOf(plan) }
}

const statusOf = ({ isComplete }: Pick<Plan, 'isComplete'>) => (isComplete ? 'received' : 'partial')

async function lockOrder(db: Db, orderId: string): Promise<OpenOrder> {
  const named = await db.row<{ supplier_id: string | null }>`
    select supplier_id from purchase_orders where id = ${orderId}`
  // The supplier first: a payment to him notes on his orders what it has paid of them.
  if (named?.supplier_id) await lockSupplier(db, named.supplier_id)
  const order = await db.row<OpenOrder>`
    select id, po_number, supplier_id, branch_id, status, tax_amount, tax_inclusive, app.decimals() as decimals
      from purchase_orders where id = ${orderId} for update`
  if (!order) throw notFound('أمر الشراء غير موجود')
  if (order.status === 'received' || order.status === 'cancelled') {
    throw new Refusal(order.status === 'received' ? 'أمر الشراء مستلم بالكامل' : 'أمر الشراء ملغى', {
      status: 409,
      code: 'order_closed',
    })
  }
  return order
}

interface Place {
  orderId: string
  branchId: string
}

/** What comes into stock, each line into its batch. */
async function arrivingGoods(
  db: Db,
  arrivals: Plan['arrivals'],
  { orderId, branchId }: Place,
): Promise<Movement[]> {
  const sorted = arrivals.map(({ item, line, quantity, unitCost }) => {
    const number = line?.batch_number?.trim() || item.batch_number
    // Free pieces that nobody named have no batch to be asked for.
    if (item.track_batch && !number && line) {
      throw new Refusal(`رقم الدفعة مطلوب للصنف «${item.product_name}»`, { code: 'batch_missing' })
    }
    const batch = number ? { product_id: item.product_id, batch_number: number } : null
    return { item, quantity, unitCost, batch, expiry_date: line?.expiry_date ?? null }
  })
  const batches = await openBatches(
    db,
    sorted.flatMap(({ batch, expiry_date, unitCost }) =>
      batch
        ? {
            ...batch,
            expiry_date,
            cost_price: unitCost,
            branch_id: branchId,
            purchase_order_id: orderId,
          }
        : [],
    ),
  )
  return sorted.map(({ item, quantity, unitCost, batch }) => ({
    productId: item.product_id,
    branchId,
    batchId: batch && (batches.get(batchKey(batch)) ?? null),
    lineId: item.id,
    quantity,
    unitCost,
    renewsCost: true,
  }))
}

async function registerSerials(
  db: Db,
  arrivals: readonly Arrival<TrackedItem, DeliveredLine>[],
  { orderId, branchId }: Place,
): Promise<void> {
  const serials = arrivals.flatMap(({ item, line }) =>
    (line?.serials ?? []).map((serial) => ({ product_id: item.product_id, serial })),
  )
  if (serials.length === 0) return
  // A defective piece that the supplier took back may come again, mended, under the number it has.
  const added = await db.rows<{ product_id: string; serial: string }>`
    insert into serial_numbers as n (product_id, serial, purchase_order_id, branch_id)
    select distinct product_id, serial, ${orderId}::uuid, ${branchId}::uuid
      from jsonb_to_recordset(${JSON.stringify(serials)}::jsonb) as s (product_id uuid, serial text)
    on conflict (tenant_id, product_id, serial) do update
      set status = 'in_stock', purchase_order_id = excluded.purchase_order_id, branch_id = excluded.branch_id,
          sale_id = null, refund_id = null, warranty_until = null
      where n.status = 'defective'
    returning product_id, serial`
  const fresh = new Set(added.map(({ product_id, serial }) => `${product_id} ${serial}`))
  const known = serials.filter(({ product_id, serial }) => !fresh.delete(`${product_id} ${serial}`))
  if (known.length > 0) {
    throw new Refusal(`أرقام مسجَّلة مسبقاً: ${known.map(({ serial }) => serial).join('، ')}`, {
      status: 409,
      code: '23505',
    })
  }
}

async function writeReceipt(
  db: Db,
  orderId: string,
  plan: Plan,
  { branchId, day, isInclusive }: { branchId: string; day: string; isInclusive: boolean },
): Promise<string> {
  const id = randomUUID()
  const { amounts, order, received } = plan
  await db.rows`
    with receipt as (
      insert into purchase_receipts (id, purchase_order_id, branch_id, net, tax, total, day)
      values (${id}, ${orderId}, ${branchId}, ${amounts.total}::numeric - ${amounts.tax}::numeric, ${amounts.tax},
        ${amounts.total}, ${day})
    ), items as (
      update purchase_order_items i set received_qty = r.quantity
        from jsonb_to_recordset(${JSON.stringify(received)}::jsonb) as r (id uuid, quantity numeric)
       where i.tenant_id = app.store_id() and i.id = r.id and i.received_qty <> r.quantity
    )
    update purchase_orders
       set status = ${statusOf(plan)}, branch_id = coalesce(branch_id, ${branchId}), total = ${order.total},
           tax_amount = ${order.tax}, tax_inclusive = ${isInclusive}
     where id = ${orderId}`
  return id
}

async function bookReceipt(
  db: Db,
  order: OpenOrder,
  document: { sourceId: string; date: string },
  { tax, total }: Amounts,
  moved: readonly StockAfter[],
): Promise<void> {
  const entry = await postEntry(db, {
    ...document,
    sourceType: 'purchase',
    description: `استلام أمر شراء ${order.po_number}`,
    lines: [
      { account: account.inventory, debit: stockChange(moved) },
      { account: account.vatInput, debit: tax },
      {
        account: account.payables,
        credit: total,
        partyType: order.supplier_id ? 'supplier' : null,
        partyId: order.supplier_id,
      },
      // What a changed tax makes dearer or cheaper of goods that came earlier, and what was sold before it came has cost.
      { account: account.cogs, balances: true },
    ],
  })
  if (entry) await settle(db, entry.id)
  await recordActivity(db, {
    action: 'purchase_order_received',
    entityType: 'purchase_order',
    entityId: order.id,
    details: `${order.po_number}: ${total}`,
  })
}
