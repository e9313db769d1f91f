import { formatQty, parseNumber, quantityText } from '#src/core/numbers.ts'
import type { BatchPick } from '#src/domain/cart/line.ts'
import { allocateBatchesFefo } from '#src/domain/catalogue/expiry.ts'
import type { ProductBatch } from '#src/domain/catalogue/stock-records.ts'

/** Batch id → what stands in its field. */
export type TypedQuantities = Readonly<Record<string, string>>

/** Quantities that come out of a division differ by less than this. */
const hair = 0.0001

export const typedQuantity = (typed: TypedQuantities, { id }: ProductBatch): number =>
  parseNumber(typed[id] ?? '') ?? 0

export const typedTotal = (typed: TypedQuantities, batches: readonly ProductBatch[]): number =>
  batches.reduce((sum, batch) => sum + typedQuantity(typed, batch), 0)

export const covers = (total: number, qty: number): boolean => Math.abs(total - qty) <= hair

/** First what expires first, and nothing that has. */
export const proposedQuantities = (batches: readonly ProductBatch[], qty: number): TypedQuantities =>
  Object.fromEntries([...allocateBatchesFefo(batches, qty)].map(([id, part]) => [id, quantityText(part)]))

/** What is sold from which batch; or why the figures can't stand. */
export function planBatchPicks(
  batches: readonly ProductBatch[],
  typed: TypedQuantities,
  qty: number,
): { refusal: string } | { refusal: null; picks: BatchPick[] } {
  const beyond = batches.find((batch) => typedQuantity(typed, batch) > batch.qty + hair)
  if (beyond) {
    return { refusal: `كمية الدفعة ${beyond.batch_number} أكبر من المتاح (${formatQty(beyond.qty)})` }
  }
  const total = typedTotal(typed, batches)
  if (!covers(total, qty)) {
    return { refusal: `المجموع المختار ${formatQty(total)} والمطلوب ${formatQty(qty)}` }
  }
  const picks = batches.flatMap((batch) => {
    const part = typedQuantity(typed, batch)
    const { id: batchId, batch_number: batchNumber, expiry_date: expiryDate } = batch
    return part > 0 ? { batchId, batchNumber, qty: part, expiryDate } : []
  })
  return { refusal: null, picks }
}
