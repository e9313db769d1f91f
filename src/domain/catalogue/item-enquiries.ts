import type { ApiClient } from '#src/core/api-client.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { isUuid } from '../is-uuid.ts'

export type ItemEnquiry = {
  productId?: string | null
  barcode?: string | null
  priceShown?: number | null
  stockShown?: number | null
  userId?: string | null
}

export const itemEnquiriesApi = {
  /** Notes that a price was asked for. The note is not worth a failure, so it never causes one. */
  async log(
    api: ApiClient,
    { productId, barcode, priceShown, stockShown, userId }: ItemEnquiry,
  ): Promise<void> {
    await api
      .insert('item_enquiries', {
        product_id: isUuid(productId) ? productId : null,
        barcode: barcode ?? null,
        price_shown: priceShown ?? null,
        stock_shown: stockShown ?? null,
        created_at: presentTime().toISOString(),
        ...(isUuid(userId) && { user_id: userId }),
      })
      .catch(() => undefined)
  },
}
