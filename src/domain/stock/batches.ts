import type { ApiClient } from '#src/core/api-client.ts'
import { addDays } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { validateRows } from '#src/core/rows.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { daysToExpiry } from '../catalogue/expiry.ts'
import { type BatchRecord, batchRecord } from '../catalogue/stock-records.ts'

export type BatchInput = {
  productId: string
  batchNumber: string
  expiryDate: string | null
  qty: number
  costPrice: number
}

/** A quantity that replaces the one that was on the screen. */
export type BatchQtyChange = { id: string; shown: number; qty: number }

export type ExpiryFilter = 'all' | 'near' | 'expired'

/** `near` counts from today to so many days ahead, both included. */
export function matchesExpiryFilter(
  batch: { expiry_date: string | null },
  filter: ExpiryFilter,
  now: Date = presentTime(),
  days = 30,
): boolean {
  if (filter === 'all') return true
  const left = daysToExpiry(batch, now)
  if (left === null) return false
  return filter === 'expired' ? left < 0 : left >= 0 && left <= days
}

const table = 'product_batches'
const select = '*,products(name)'

export const productBatchesApi = {
  table,

  /** Of one product all, first to expire first; without a product those that expire within 90 days or have. */
  async list(api: ApiClient, productId: string | null): Promise<BatchRecord[]> {
    if (!productId) return productBatchesApi.expiring(api, 90)
    const rows = await api.select(table, {
      select,
      filters: { product_id: `eq.${productId}` },
      order: 'expiry_date.asc.nullslast,created_at.asc',
    })
    return validateRows(batchRecord, rows)
  },

  async expiring(api: ApiClient, days: number): Promise<BatchRecord[]> {
    const rows = await api.select(table, {
      select,
      filters: { qty: 'gt.0', expiry_date: `lte.${todayIso(addDays(todayIso(), days))}` },
      order: 'expiry_date.asc',
    })
    return validateRows(batchRecord, rows)
  },

  /** Adds to the product's batch of this number, or begins it. The product's stock stays as it is. */
  async add(
    api: ApiClient,
    { productId, batchNumber, expiryDate, qty, costPrice }: BatchInput,
    idempotencyKey?: string,
  ): Promise<void> {
    const batch = {
      product_id: productId,
      batch_number: batchNumber,
      expiry_date: expiryDate,
      qty,
      cost_price: costPrice,
    }
    await api.rpc('add_product_batch', { p_batch: batch }, undefined, idempotencyKey)
  },

  async setQty(api: ApiClient, { id, shown, qty }: BatchQtyChange): Promise<void> {
    // Sent again after a lost answer, it finds what it has written.
    const changed = await api.update(table, { qty }, { id: `eq.${id}`, qty: `in.(${shown},${qty})` })
    if (changed.length === 0)
      throw new Error('تغيّر رصيد الدفعة منذ عرضها — راجع الرصيد الحالي ثم أعد المحاولة')
  },

  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete(table, { id: `eq.${id}` })
  },
}
