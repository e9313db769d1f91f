/*
 * Reads customers and their own prices straight from the server for the till; a request that fails
 * throws to the caller, with no fallback here.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { toNumber } from '#src/core/numbers.ts'
import { validateRows } from '#src/core/rows.ts'
import { type Customer, customer } from './records.ts'

/** The till's look-ups of customers on the server. */
export const posCustomersApi = {
  /** Active or not, newest first. */
  async all(api: ApiClient): Promise<Customer[]> {
    return validateRows(customer, await api.select('customers', { order: 'created_at.desc' }))
  },

  async byId(api: ApiClient, id: string): Promise<Customer | null> {
    const rows = await api.select('customers', { filters: { id: `eq.${id}` }, limit: 1 })
    // No row for the id gives null, not an error.
    return validateRows(customer, rows)[0] ?? null
  },

  /** Product id → the customer's own price. */
  async specialPrices(api: ApiClient, customerId: string): Promise<Map<string, number>> {
    const rows = (await api.select('customer_prices', {
      select: 'product_id,price',
      filters: { customer_id: `eq.${customerId}` },
    })) as { product_id: unknown; price: number | string | null }[]
    // The cast above checks nothing, so ids become text and prices numbers here; if a product came
    // twice, its last row would win.
    return new Map(rows.map((row) => [String(row.product_id), toNumber(row.price)]))
  },
}
