import { formatDate, todayIso } from '#src/core/dates.ts'
import { presentTime } from '#src/core/server-clock.ts'
import type { PosProduct } from './records.ts'
import type { ProductBatch } from './stock-records.ts'

type Dated = { expiry_date: string | null }
type BatchQuantity = Pick<ProductBatch, 'id' | 'qty' | 'expiry_date'>

/** Calendar days until it expires; null without a readable date, below zero once it has expired. */
export function daysToExpiry({ expiry_date }: Dated, now: Date = presentTime()): number | null {
  const text = expiry_date?.trim()
  if (!text) return null
  const date = new Date(/^\d{4}-\d{2}-\d{2}$/.test(text) ? `${text}T00:00:00` : text)
  if (Number.isNaN(date.getTime())) return null
  const midnight = (moment: Date) =>
    new Date(moment.getFullYear(), moment.getMonth(), moment.getDate()).getTime()
  // Rounded, because a day on which the clocks change has 23 or 25 hours.
  return Math.round((midnight(date) - midnight(now)) / 86_400_000)
}

/** What expires today may still be sold today. */
export const isBatchExpired = (batch: Dated, now: Date = presentTime()): boolean =>
  (daysToExpiry(batch, now) ?? 0) < 0

export function expiryText(record: Dated, now: Date = presentTime()): string {
  const days = daysToExpiry(record, now)
  if (days === null) return 'بلا تاريخ'
  if (days < 0) return `منتهية منذ ${-days} يوم`
  return days === 0 ? 'تنتهي اليوم' : `تنتهي خلال ${days} يوم`
}

/** Why a product with a date of its own can't be sold any more on a day of the store's. */
export function expiryRefusal(
  { name, track_batch, expiry_date }: Pick<PosProduct, 'name' | 'track_batch' | 'expiry_date'>,
  today: string = todayIso(),
): string | null {
  const date = expiry_date?.slice(0, 10)
  const isOver = !track_batch && date && date < today
  return isOver ? `الصنف "${name}" منتهي الصلاحية (${formatDate(date)})` : null
}

export type BatchAvailability = { valid: number; expired: number }

export function batchAvailability(
  batches: readonly BatchQuantity[],
  now: Date = presentTime(),
): BatchAvailability {
  const sum: BatchAvailability = { valid: 0, expired: 0 }
  for (const batch of batches) {
    if (batch.qty > 0) sum[isBatchExpired(batch, now) ? 'expired' : 'valid'] += batch.qty
  }
  return sum
}

/**
 * What to take from each batch, in the order given (first to expire first). It may cover less than was asked for: the
 * caller compares.
 */
export function allocateBatchesFefo(
  batches: readonly BatchQuantity[],
  quantity: number,
  now: Date = presentTime(),
): Map<string, number> {
  const taken = new Map<string, number>()
  let open = quantity
  for (const batch of batches) {
    if (open <= 0) break
    if (batch.qty <= 0 || isBatchExpired(batch, now)) continue
    const part = Math.min(batch.qty, open)
    taken.set(batch.id, part)
    open -= part
  }
  return taken
}
