/*
 * Saves an edited product in two steps, its data and then its stock, which moves only through an
 * adjustment. A form gets the signed difference from stockDelta, pairs it with a reason and hands
 * both to updateProduct, which posts them after the data.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { round4 } from '#src/core/rounding.ts'
import { stockAdjustmentsApi } from '../stock/adjustments.ts'
import { type ProductInput, productsApi } from './products.ts'
import type { ProductRecord } from './records.ts'

export const productFormAdjustReason = 'تعديل من نموذج المنتج'
export const variantMatrixAdjustReason = 'تعديل من مصفوفة المقاسات'

/** Null when nothing changes. */
export function stockDelta(before: number, after: number): number | null {
  // Rounding takes off binary noise: from 0.1 to 0.3 the raw difference is 0.19999999999999998.
  const delta = round4(after - before)
  return Math.abs(delta) < 1e-9 ? null : delta
}

export type StockChange = { delta: number; reason: string }

/** Answers what the product holds afterwards. */
export async function postStockDelta(
  api: ApiClient,
  { productId, delta, reason }: StockChange & { productId: string },
  idempotencyKey?: string,
): Promise<number> {
  // The sign picks the type and the quantity goes out positive, so -2.5 becomes a remove of 2.5.
  // Zero would also count as a remove.
  const type = delta > 0 ? 'add' : 'remove'
  const change = { productId, type, quantity: Math.abs(delta), reason, branchId: null } as const
  return (await stockAdjustmentsApi.post(api, change, idempotencyKey)).stock_after
}

/** An edited product: its data first, then the difference of its stock as an adjustment. */
export async function updateProduct(
  api: ApiClient,
  {
    opened,
    patch,
    stock,
  }: { opened: ProductRecord; patch: Partial<ProductInput>; stock: StockChange | null },
  idempotencyKey?: string,
): Promise<ProductRecord> {
  // If this fails, no stock has moved yet.
  const updated = await productsApi.save(api, opened, patch)
  if (!stock) return updated
  try {
    // The record above was read before the adjustment, so its stock is replaced.
    const stock_qty = await postStockDelta(api, { productId: opened.id, ...stock }, idempotencyKey)
    return { ...updated, stock_qty }
  } catch (failure) {
    // The data stays saved at this point, and the message has to say so.
    const message = failure instanceof Error ? failure.message : String(failure)
    throw new Error(`حُفظت بيانات المنتج لكن تعذّر تعديل الرصيد: ${message}`)
  }
}
