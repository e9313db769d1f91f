import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { allDatesRange, type DateRange, dateRangeFilter } from '#src/ui/date-presets.ts'
import {
  type SaleItemBatch,
  type SaleItemRow,
  type SaleListRow,
  saleItemBatch,
  saleItemRow,
  saleRow,
  type ZatcaDocumentRef,
} from './sale-records.ts'
import { staffNamesCache } from './staff-names.ts'

export type SalesQuery = {
  search: string
  /** Counted from 0. */
  page: number
  pageSize: number
  /** `all`, `pending_reconciliation` or one payment method. */
  payment: string
  /** Only this cashier's. */
  userId?: string | null
  date?: DateRange
}

export type SalesStats = {
  total: number
  count: number
  discount: number
  tax: number
  /** Numbers of sales, not amounts. */
  cash: number
  credit: number
  pendingReconciliationCount: number
  pendingReconciliationTotal: number
  /** By user id; empty for sales without one. */
  byUser: Map<string, { count: number; total: number }>
}

const table = 'sales'
const withCustomer = '*,customers(name,phone,vat_number)'

/** The characters that have a meaning in a filter become blanks. */
const cleanSearch = (search: string) => search.replace(/[,()*]/g, ' ').trim()

export function salesListFilters(
  query: Omit<SalesQuery, 'page' | 'pageSize'>,
  customerIds: readonly string[],
): Filters {
  const text = cleanSearch(query.search)
  const isTransfers = query.payment === 'pending_reconciliation'
  const ofCustomers =
    customerIds.length > 0 ? `,customer_id.in.(${customerIds.map((id) => `"${id}"`).join(',')})` : ''
  return {
    // Carts that are put aside are no sales.
    status: isTransfers ? 'eq.pending' : 'neq.held',
    ...dateRangeFilter(query.date ?? allDatesRange),
    ...(query.payment !== 'all' && !isTransfers && { payment_method: `eq.${query.payment}` }),
    ...(query.userId && { user_id: `eq.${query.userId}` }),
    ...(text && { or: `(invoice_number.ilike.*${text}*${ofCustomers})` }),
  }
}

async function customersNamed(api: ApiClient, search: string): Promise<string[]> {
  const text = cleanSearch(search)
  if (text === '') return []
  const rows = await api.select('customers', {
    select: 'id',
    filters: { name: `ilike.*${text}*` },
    limit: 50,
  })
  return (rows as { id: unknown }[]).map((row) => String(row.id))
}

async function toSaleListRows(api: ApiClient, rows: readonly unknown[]): Promise<SaleListRow[]> {
  const sales = validateRows(saleRow, rows)
  const names = sales.some((sale) => sale.user_id) ? await staffNamesCache.read(api) : null
  return sales.map((sale) => ({
    ...sale,
    customer_name: sale.customers?.name ?? null,
    customer_phone: sale.customers?.phone ?? null,
    customer_vat: sale.customers?.vat_number ?? null,
    user_name: (sale.user_id && names?.get(sale.user_id)) || null,
  }))
}

async function oneSale(api: ApiClient, filters: Filters): Promise<SaleListRow | null> {
  const rows = await api.select(table, { select: withCustomer, filters, limit: 1 })
  return (await toSaleListRows(api, rows))[0] ?? null
}

/** One row of the tax authority's register; null without one, and when it cannot be read. */
export async function zatcaDocument(api: ApiClient, select: string, filters: Filters): Promise<unknown> {
  const rows = await api.select('zatca_invoices', { select, filters, limit: 1 }).catch(() => [])
  return rows[0] ?? null
}

/** Posted sales, as the back office reads and voids them. */
export const salesApi = {
  async page(api: ApiClient, query: SalesQuery): Promise<{ rows: SaleListRow[]; total: number | null }> {
    const from = query.page * query.pageSize
    const { rows, total } = await api.page(table, {
      select: withCustomer,
      filters: salesListFilters(query, await customersNamed(api, query.search)),
      order: 'created_at.desc',
      from,
      to: from + query.pageSize - 1,
    })
    return { rows: await toSaleListRows(api, rows), total }
  },

  async stats(api: ApiClient, query: Omit<SalesQuery, 'page' | 'pageSize'>): Promise<SalesStats> {
    const rows = await api.select(table, {
      select: 'total,discount,tax,payment_method,status,user_id',
      filters: salesListFilters(query, await customersNamed(api, query.search)),
      limit: 5000,
    })
    return salesStats(rows as StatsRow[])
  },

  byInvoice: (api: ApiClient, invoiceNumber: string) =>
    oneSale(api, { invoice_number: `eq.${invoiceNumber}` }),

  byId: (api: ApiClient, id: string) => oneSale(api, { id: `eq.${id}` }),

  async items(api: ApiClient, saleId: string): Promise<SaleItemRow[]> {
    const ofSale = { filters: { sale_id: `eq.${saleId}` }, order: 'position' }
    return validateRows(saleItemRow, await api.select('sale_items', ofSale))
  },

  /** The batches that the lines were taken from; none when they cannot be read. */
  async itemBatches(api: ApiClient, itemIds: readonly string[]): Promise<SaleItemBatch[]> {
    if (itemIds.length === 0) return []
    const rows = await api
      .select('sale_item_batches', {
        select: 'sale_item_id,qty,product_batches(batch_number,expiry_date)',
        filters: { sale_item_id: `in.(${itemIds.join(',')})` },
      })
      .catch(() => [])
    return validateRows(saleItemBatch, rows)
  },

  /** The key is made once per confirmed dialog: a second press after a lost answer then hears the first one. */
  async voidSale(
    api: ApiClient,
    saleId: string,
    reason?: string | null,
    idempotencyKey?: string,
  ): Promise<void> {
    const args = { p_sale_id: saleId, p_reason: reason?.trim() || null }
    await api.rpc('void_sale', args, undefined, idempotencyKey)
  },

  async zatcaQr(api: ApiClient, invoiceNumber: string): Promise<string | null> {
    const row = await zatcaDocument(api, 'qr', { invoice_number: `eq.${invoiceNumber}` })
    return (row as { qr?: string | null } | null)?.qr || null
  },

  async zatcaBySale(api: ApiClient, saleId: string): Promise<ZatcaDocumentRef | null> {
    const columns = 'id,icv,status,subtype,uuid,signed_xml'
    return (await zatcaDocument(api, columns, { sale_id: `eq.${saleId}` })) as ZatcaDocumentRef | null
  },
}

type StatsRow = {
  total: number | null
  discount: number | null
  tax: number | null
  payment_method: string | null
  status: string | null
  user_id: string | null
}

/** A transfer that nobody has found yet is no turnover, and a voided sale counts nowhere. */
export function salesStats(rows: readonly StatsRow[]): SalesStats {
  const stats: SalesStats = {
    total: 0,
    count: 0,
    discount: 0,
    tax: 0,
    cash: 0,
    credit: 0,
    pendingReconciliationCount: 0,
    pendingReconciliationTotal: 0,
    byUser: new Map(),
  }
  for (const row of rows) {
    const status = row.status ?? 'completed'
    const total = row.total ?? 0
    if (status === 'pending') {
      stats.pendingReconciliationCount += 1
      stats.pendingReconciliationTotal += total
    }
    if (status !== 'completed') continue
    stats.count += 1
    stats.total += total
    stats.discount += row.discount ?? 0
    stats.tax += row.tax ?? 0
    if (row.payment_method === 'cash') stats.cash += 1
    if (row.payment_method === 'credit') stats.credit += 1
    const own = stats.byUser.get(row.user_id ?? '') ?? { count: 0, total: 0 }
    stats.byUser.set(row.user_id ?? '', { count: own.count + 1, total: own.total + total })
  }
  return stats
}
