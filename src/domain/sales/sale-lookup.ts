import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { cleanCode } from '../catalogue/pos-catalogue.ts'
import { type SaleItemLight, type SaleLookupRow, saleItemLight, saleLookupRow } from './sale-records.ts'

const find = async (api: ApiClient, filters: Filters, limit = 1, order?: string): Promise<SaleLookupRow[]> =>
  validateRows(saleLookupRow, await api.select('sales', { filters, limit, ...(order && { order }) }))

const newest = async (api: ApiClient, filters: Filters) =>
  (await find(api, { ...filters, status: 'neq.held' }, 1, 'created_at.desc'))[0] ?? null

/** Finds a sale by what a cashier types or scans. */
export const saleLookupApi = {
  async byInvoice(api: ApiClient, invoiceNumber: string): Promise<SaleLookupRow | null> {
    return (await find(api, { invoice_number: `eq.${invoiceNumber}` }))[0] ?? null
  },

  /**
   * By the whole number, the provisional one of a sale made offline, the end of a number, then any part of it. Who
   * scans has the receipt in hand: another sale would be the wrong one.
   */
  async findByInvoice(api: ApiClient, typed: string, isScanned = false): Promise<SaleLookupRow | null> {
    const text = cleanCode(typed).replace(/[,()*]/g, '')
    if (text === '') return null
    const exact = await this.byInvoice(api, text)
    if (exact) return exact
    const provisional = text.toUpperCase()
    const renumbered = provisional.startsWith('OFF-')
      ? await newest(api, { offline_ref: `eq.${provisional}` })
      : null
    if (renumbered || isScanned) return renumbered
    return (
      (await newest(api, { invoice_number: `ilike.*${text}` })) ??
      (await newest(api, { invoice_number: `ilike.*${text}*` }))
    )
  },

  recent: (api: ApiClient, { limit = 10, userId }: { limit?: number; userId?: string | null } = {}) =>
    find(
      api,
      { status: 'not.in.(voided,held)', ...(userId && { user_id: `eq.${userId}` }) },
      limit,
      'created_at.desc',
    ),

  async items(api: ApiClient, saleId: string): Promise<SaleItemLight[]> {
    return validateRows(
      saleItemLight,
      await api.select('sale_items', { filters: { sale_id: `eq.${saleId}` } }),
    )
  },
}
