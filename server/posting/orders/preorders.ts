import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { round4 } from '#src/core/rounding.ts'
import { type BilledLine, type BillRules, orderBill } from '#src/domain/orders/order-bill.ts'
import { serviceChargeConfig } from '#src/domain/orders/service-charge.ts'
import { recordActivity } from '../../activity.ts'
import { amount, amountAboveZero, text } from '../../arguments.ts'
import { type Caller, can } from '../../caller.ts'
import type { Db } from '../../database/connection.ts'
import { forbidden, notFound, Refusal } from '../../refusal.ts'
import { settingsInForce } from '../../store-settings.ts'
import { account } from '../books/ledger.ts'
import { nextNumber } from '../books/numbers.ts'
import { lockDocument } from '../lock-document.ts'
import { noCustomer, takeCustomerPayment } from '../money/customer-payment.ts'
import { heldDeposits } from '../money/deposits.ts'
import { tenderMethod } from '../money/tenders.ts'
import { bookVoucher } from '../money/vouchers.ts'
import { grantPrices } from '../prices/source-documents.ts'

/*
 * What is ordered for a day to come: a row of `orders` that `order-changes.ts` leaves alone. Its dishes, its deposit and its
 * batches are written together or not at all; its sale delivers it (`paid-documents.ts`).
 */

/** The sum that the till will ask for, by its own arithmetic. */
async function billing(db: Db): Promise<(lines: readonly BilledLine[]) => number> {
  const setting = await settingsInForce(db)
  const found = await db.row<Pick<BillRules, 'rates' | 'decimals'> & { charge: Record<string, string> }>`
    select app.decimals() as decimals,
           (select coalesce(jsonb_agg(jsonb_build_object('id', id, 'rate', rate, 'is_active', is_active, 'is_default', is_default)), '[]')
              from tax_rates) as rates,
           (select coalesce(jsonb_object_agg(key, value), '{}') from settings where key like 'service_charge_%') as charge`
  const { rates = [], decimals = 2, charge = {} } = found ?? {}
  const charged = { taxRate: setting('tax_rate'), service: serviceChargeConfig(charge) }
  // Other offers will run on the day on which it is sold.
  const rules = { rates, decimals, ...charged, promotions: [] }
  return (lines) => orderBill({ orderType: 'preorder' }, lines, rules).due
}

const method = z.enum(['cash', 'card', 'bank_transfer'])

export const newPreorder = z.object({
  /** Made by the device: sent again after a lost answer, it is one preorder with one deposit. */
  id: z.guid(),
  customer_id: z.guid(),
  phone: text,
  due_at: z.iso.datetime({ offset: true }),
  notes: text,
  items: z
    .array(
      z.object({
        product_id: z.guid(),
        product_name: z.string().trim().min(1),
        quantity: amountAboveZero,
        unit_price: amount,
        notes: text,
      }),
    )
    .min(1)
    .max(500),
  deposit: amount.default(0),
  deposit_method: method.default('cash'),
  shift_id: z.guid().nullish(),
})

export async function createPreorder(db: Db, caller: Caller, order: z.output<typeof newPreorder>) {
  await lockDocument(db, order.id)
  const before = await db.row`select id, order_number from orders where id = ${order.id}`
  if (before) return before
  const customer = await db.row<{ name: string; phone: string | null }>`
    select name, phone from customers where id = ${order.customer_id} for no key update`
  if (!customer) throw noCustomer()
  const number = await nextNumber(db, 'PRE')
  const items = order.items.map((item) => ({ ...item, id: randomUUID() }))
  await db.rows`
    insert into orders (id, order_number, order_type, status, customer_id, customer_name, phone, due_at, notes, total)
    select ${order.id}, ${number}, 'preorder', 'new', ${order.customer_id}, ${customer.name}, ${order.phone ?? customer.phone},
           ${order.due_at}, ${order.notes}, app.money(sum(quantity * round(unit_price, 4)))
      from jsonb_populate_recordset(null::order_items, ${JSON.stringify(items)}::jsonb)`
  await db.rows`
    insert into order_items (id, order_id, product_id, product_name, quantity, unit_price, notes)
    select id, ${order.id}, product_id, product_name, quantity, round(unit_price, 4), notes
      from jsonb_populate_recordset(null::order_items, ${JSON.stringify(items)}::jsonb)`
  await grantPrices(
    db,
    caller,
    'preorder',
    items.map(({ id }) => id),
  )
  if (order.deposit > 0) {
    const bill = await billing(db)
    if (order.deposit > bill(await billedLines(db, order.id)) + 0.005) {
      throw new Refusal('العربون يتجاوز إجمالي الطلب', { code: 'deposit_above_total' })
    }
    await takeCustomerPayment(db, caller, {
      id: randomUUID(),
      customer_id: order.customer_id,
      amount: order.deposit,
      payment_method: order.deposit_method,
      type: 'deposit',
      // untranslated: stored with the payment
      notes: `عربون طلب مسبق ${number}`,
      shift_id: order.shift_id,
      document: { kind: 'preorder', id: order.id },
    })
  }
  return { id: order.id, order_number: number }
}

const billedLines = (db: Db, id: string) =>
  db.rows<BilledLine>`
    select i.quantity, jsonb_build_object('unit_price', i.unit_price, 'products', jsonb_build_object('tax_rate_id', p.tax_rate_id)) as item
      from order_items i left join products p on p.id = i.product_id where i.order_id = ${id}`

/** The open preorders by the day on which they are fetched. */
export async function preordersByDay(db: Db, from: string | null, to: string | null) {
  const bill = await billing(db)
  const orders = await db.rows<{
    day: string
    status: string
    deposit: number
    is_late: boolean
    lines: BilledLine[]
  }>`
    select app.local_date(o.due_at) as day, o.status, o.deposit, o.due_at < app.now() as is_late,
           (select coalesce(jsonb_agg(jsonb_build_object('quantity', i.quantity, 'item', jsonb_build_object(
                     'unit_price', i.unit_price, 'products', jsonb_build_object('tax_rate_id', p.tax_rate_id)))), '[]')
              from order_items i left join products p on p.id = i.product_id where i.order_id = o.id) as lines
      from orders o
     where o.order_type = 'preorder' and o.status in ('new', 'in_production', 'ready')
       and o.due_at >= coalesce(app.day_start(${from}), '-infinity')
       and o.due_at < coalesce(app.day_start(${to}::date + 1), 'infinity')
     order by day`
  return [...Map.groupBy(orders, ({ day }) => day)].map(([day, ofDay]) => {
    const sum = (of: (order: (typeof ofDay)[number]) => number) =>
      round4(ofDay.reduce((total, order) => total + of(order), 0))
    return {
      due_day: day,
      orders: ofDay.length,
      total: sum((order) => bill(order.lines)),
      deposit: sum((order) => order.deposit),
      ready: sum((order) => Number(order.status === 'ready')),
      in_production: sum((order) => Number(order.status === 'in_production')),
      overdue: sum((order) => Number(order.is_late)),
    }
  })
}

interface StoredPreorder {
  order_number: string
  status: string
  customer_id: string | null
  customer_name: string | null
  meta: {
    production_batch_ids?: string[]
    deposit_refund?: { amount: number; method: string; voucher_number: string }
    planned_batches_removed?: number
  }
  invoice: string | null
}

async function lockPreorder(db: Db, id: string): Promise<StoredPreorder> {
  // By itself: whoever had to wait must see what the other one has written.
  await db.row`select 1 from orders where id = ${id} for no key update`
  const order = await db.row<StoredPreorder>`
    select order_number, status, customer_id, customer_name, coalesce(meta, '{}') as meta,
           (select coalesce(invoice_number, offline_ref) from sales s where s.id = o.sale_id) as invoice
      from orders o where id = ${id} and order_type = 'preorder'`
  if (!order) throw notFound('الطلب المسبق غير موجود')
  return order
}

/** Plans what has to be made, for the day on which it is fetched; what is overdue already, for today. */
export async function produceOrdered(db: Db, id: string): Promise<{ id: string; batches: number }> {
  const order = await lockPreorder(db, id)
  if (order.status !== 'new') {
    const reason = `الطلب المسبق ${order.order_number} لم يعد جديداً — غُيّرت حالته من جهاز آخر`
    throw new Refusal(reason, { status: 409, code: 'preorder_moved' })
  }
  // untranslated: stored with the batch
  const notes = [`طلب مسبق ${order.order_number}`, order.customer_name].filter(Boolean).join(' — ')
  const planned = await db.rows<{ id: string }>`
    insert into production_batches (batch_date, product_id, product_name, unit, planned_qty, notes)
    select greatest(app.local_date(coalesce(o.due_at, app.now())), app.today()), i.product_id, i.product_name,
           coalesce(nullif(p.unit, ''), 'قطعة'), i.quantity, ${notes}
      from order_items i join orders o on o.id = i.order_id join products p on p.id = i.product_id
     where i.order_id = ${id} order by i.created_at, i.id
    returning id`
  const batches = JSON.stringify({ production_batch_ids: planned.map((batch) => batch.id) })
  await db.rows`
    update orders set status = 'in_production', meta = coalesce(meta, '{}') || ${batches}::jsonb, updated_at = app.now()
     where id = ${id}`
  return { id, batches: planned.length }
}

/**
 * Takes back what was only planned, and pays the customer what their deposit still holds, as it came. Cancelled again, it
 * answers what the first time did.
 */
export async function cancelPreorder(
  db: Db,
  caller: Caller,
  { id, refundMethod, note }: { id: string; refundMethod: string | null; note: string | null },
) {
  const order = await lockPreorder(db, id)
  const { order_number: number, status, meta, customer_id: customerId } = order
  if (status === 'delivered' || status === 'closed') {
    const reason = `سُلّم الطلب المسبق ${number} بالفاتورة ${order.invoice ?? '—'} — لا يُلغى إلا بعد إلغائها`
    throw new Refusal(reason, { status: 409, code: 'preorder_delivered' })
  }
  if (status !== 'cancelled') {
    const planned = await db.rows`
      delete from production_batches
       where id = any(${meta.production_batch_ids ?? []}::uuid[]) and status = 'planned' returning id`
    meta.planned_batches_removed = planned.length
    const refund = customerId
      ? await payBack(db, caller, { id, order, customerId, refundMethod, note })
      : null
    if (refund) meta.deposit_refund = refund
    const noted = JSON.stringify({ ...meta, ...(note && { cancel_note: note }) })
    await db.rows`
      update orders set status = 'cancelled', closed_at = app.now(), updated_at = app.now(), meta = ${noted}::jsonb
       where id = ${id}`
    await recordActivity(db, {
      action: 'preorder_cancelled',
      entityType: 'order',
      entityId: id,
      // untranslated: stored in the log
      details: [number, order.customer_name, refund && `رُدّ العربون ${refund.amount}`, note]
        .filter(Boolean)
        .join(' — '),
    })
  }
  const balance = await db.value<number>`select balance from customers where id = ${customerId}`
  return {
    id,
    order_number: number,
    status: 'cancelled',
    deposit_refunded: meta.deposit_refund?.amount ?? 0,
    refund_method: meta.deposit_refund?.method ?? null,
    voucher_number: meta.deposit_refund?.voucher_number ?? null,
    customer_balance: balance ?? null,
    planned_batches_removed: meta.planned_batches_removed ?? 0,
  }
}

interface PaidBack {
  id: string
  order: StoredPreorder
  customerId: string
  refundMethod: string | null
  note: string | null
}

async function payBack(
  db: Db,
  caller: Caller,
  { id, order, customerId, refundMethod, note }: PaidBack,
): Promise<StoredPreorder['meta']['deposit_refund'] | null> {
  const customer = await db.row<{ name: string; today: string; now: string }>`
    select name, app.today() as today, app.now() as now from customers where id = ${customerId} for no key update`
  const deposits = await heldDeposits(db, [id])
  if (!customer || !deposits[0]) return null
  const isOtherWay = refundMethod !== null && deposits.some(({ method }) => method !== refundMethod)
  if (isOtherWay && !can(caller, 'refunds')) {
    throw forbidden('يُردّ العربون بالطريقة التي قُبض بها — ردّه بغيرها يحتاج صلاحية المرتجعات')
  }
  const numbers: string[] = []
  for (const { method, amount, entries } of deposits) {
    const voucher = await bookVoucher(db, {
      id: randomUUID(),
      type: 'payment',
      userId: caller.userId,
      amount,
      method: tenderMethod(refundMethod ?? method),
      account: account.receivables,
      partyType: 'customer',
      partyId: customerId,
      partyName: customer.name,
      // untranslated: stored with the voucher
      notes: [`ردّ عربون الطلب المسبق ${order.order_number}`, note].filter(Boolean).join(' — '),
      day: customer.today,
      at: customer.now,
      pays: entries,
    })
    numbers.push(voucher.number)
  }
  return {
    amount: round4(deposits.reduce((sum, { amount }) => sum + amount, 0)),
    method: refundMethod ?? deposits[0].method,
    voucher_number: numbers.join('، '),
  }
}
