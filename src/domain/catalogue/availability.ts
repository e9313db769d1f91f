/*
 * Reads what can be sold of products tracked by batch or by serial number. Both objects filter and
 * sort in the query and validate the rows before returning them. For batches, the quantities come
 * from the same rows, which are then split by expiry date into valid and expired.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { holdsTerm, searchTerm } from '#src/core/search-filter.ts'
import { type BatchAvailability, batchAvailability } from './expiry.ts'
import { type ProductBatch, productBatch, type SerialNumber, serialNumber } from './stock-records.ts'

export const batchAvailabilityApi = {
  /** First to expire first; those without a date last. */
  async forProduct(api: ApiClient, productId: string, availableOnly = true): Promise<ProductBatch[]> {
    // An empty batch is left out unless `availableOnly` is false; an expired one with stock stays
    // in, since this query does not look at the date.
    const rows = await api.select('product_batches', {
      filters: { product_id: `eq.${productId}`, ...(availableOnly && { qty: 'gt.0' }) },
      order: 'expiry_date.asc.nullslast,created_at.asc',
    })
    return validateRows(productBatch, rows)
  },

  async availability(api: ApiClient, productId: string): Promise<BatchAvailability> {
    return batchAvailability(await this.forProduct(api, productId))
  },

  async availableQty(api: ApiClient, productId: string): Promise<number> {
    // Expired stock does not count: with 6 valid and 3 expired the answer is 6.
    return (await this.availability(api, productId)).valid
  },
}

export const serialAvailabilityApi = {
  /** Oldest first; with a text, those that contain it. */
  async available(api: ApiClient, productId: string, search = ''): Promise<SerialNumber[]> {
    const term = searchTerm(search)
    const rows = await api.select('serial_numbers', {
      filters: {
        status: 'eq.in_stock',
        product_id: `eq.${productId}`,
        ...(term && { serial: holdsTerm(term) }),
      },
      order: 'created_at.asc',
    })
    return validateRows(serialNumber, rows)
  },
}
