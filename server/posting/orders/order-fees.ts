import {
  deliveryFeeLabel,
  serviceChargeAmount,
  serviceChargeConfig,
  servicePercent,
} from '#src/domain/orders/service-charge.ts'
import { recordActivity } from '../../activity.ts'
import type { Db } from '../../database/connection.ts'
import type { SaleInput } from '../sale-input.ts'
import type { KnownOrder, OrderState } from './order-state.ts'

/*
 * What a bill has beside its dishes: the fee that the driver of a delivery brings, and the charge for being served. Cashiers may
 * take both off, and the log says so.
 */

/** A sale that has paid a part of an order. `delivery` is true for the one that has paid the driver, and `fee` is what he got. */
export interface SaleOfOrder {
  sale_id?: string
  part?: number | null
  delivery?: boolean
  fee?: number
}

/** Those of earlier releases say nothing where they have paid him. */
export const isDeliveryPaid = (sales: readonly SaleOfOrder[] = []): boolean =>
  sales.some(({ delivery }) => delivery !== false)

/** What of a sale's fees is the driver's. */
export const driversFee = ({ meta, extra_fee: fee }: Pick<SaleInput, 'meta' | 'extra_fee'>): number =>
  String(meta?.extra_fee_label ?? '').includes(deliveryFeeLabel)
    ? Math.max(0, fee - (Number(meta?.service_charge) || 0))
    : 0

/** Call it where an order may have ended: its driver has brought the fee, whatever stands on the invoice. */
export async function tellOfUnpaidFee(
  db: Db,
  { order_id: id, order_number: number, order_type, status }: OrderState,
): Promise<void> {
  if (order_type !== 'delivery' || status !== 'closed') return
  const order = await db.row<{ due: number; sales: SaleOfOrder[] }>`
    select delivery_fee as due, coalesce(meta -> 'sales', '[]') as sales from orders where id = ${id}`
  const { due = 0, sales = [] } = order ?? {}
  const paid = sales.reduce((sum, { delivery, fee = due }) => sum + (delivery === false ? 0 : fee), 0)
  await tellOfLowerFee(db, { id, number, before: due, after: paid })
}

/** What an order isn't asked for any more once it is of another kind, or has another fee. */
export async function tellOfDroppedFees(
  db: Db,
  { id, order_number: number, order_type: before, header }: KnownOrder,
  { order_type: after = before, delivery_fee: fee = header.delivery_fee }: OrderCharges,
): Promise<void> {
  const due = (type: string, amount: number) => (type === 'delivery' ? amount : 0)
  await tellOfLowerFee(db, { id, number, before: due(before, header.delivery_fee), after: due(after, fee) })
  if (before !== 'dine_in' || after === before) return
  const stored = await db.value<Record<string, string>>`
    select coalesce(jsonb_object_agg(key, value), '{}') from settings where key like 'service_charge_%'`
  const charge = serviceChargeConfig(stored ?? {})
  const pct = servicePercent(charge, before) - servicePercent(charge, after)
  const lines = await db.rows<{ quantity: number; unitPrice: number }>`
    select quantity - paid_qty as quantity, unit_price as "unitPrice" from order_items where order_id = ${id}`
  const waived = serviceChargeAmount(lines, pct)
  if (waived <= 0) return
  await recordActivity(db, {
    action: 'service_exempt',
    entityType: 'order',
    entityId: id,
    details: `${number} — ${waived}`,
  })
}

interface OrderCharges {
  order_type?: string | undefined
  delivery_fee?: number | undefined
}

async function tellOfLowerFee(
  db: Db,
  { id, number, before, after }: { id: string; number: string; before: number; after: number },
): Promise<void> {
  if (before - after < 0.01) return
  await recordActivity(db, {
    action: 'delivery_fee_dropped',
    entityType: 'order',
    entityId: id,
    details: `${number}: ${before} ← ${after}`,
  })
}
