import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { allDatesRange, type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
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

/** What the sales of one seller add up to; a voided sale counts nowhere, and a transfer only once it was found. */
const sellerFigures = z.object({
  /** Null for sales of nobody known. */
  user_id: z.string().nullable(),
  /** Rows of the list, whatever their state. */
  listed: z.number(),
  count: z.number(),
  total: z.number(),
  discount: z.number(),
  tax: z.number(),
  /** Numbers of sales, not amounts. */
  cash: z.number(),
  credit: z.number(),
  pending_count: z.number(),
  pending_total: z.number(),
})
type SellerFigures = z.output<typeof sellerFigures>

export type SalesFigures = Omit<SellerFigures, 'user_id'>
export type SalesStats = {
  all: SalesFigures
  /** The one who sold most comes first. */
  sellers: (SellerFigures & { user_name: string | null })[]
}

const readFigures = rpcObject('sales_figures', z.object({ sellers: z.array(sellerFigures) }))

const noSales: SalesFigures = {
  listed: 0,
  count: 0,
  total: 0,
  discount: 0,
  tax: 0,
  cash: 0,
  credit: 0,
  pending_count: 0,
  pending_total: 0,
}

const added = (one: SalesFigures, other: SalesFigures): SalesFigures => ({
  listed: one.listed + other.listed,
  count: one.count + other.count,
  total: round4(one.total + other.total),
  discount: round4(one.discount + other.discount),
  tax: round4(one.tax + other.tax),
  cash: one.cash + other.cash,
  credit: one.credit + other.credit,
  pending_count: one.pending_count + other.pending_count,
  pending_total: round4(one.pending_total + other.pending_total),
})

const table = 'sales'
const withCustomer = '*,customers(name,phone,vat_number)'

const filterArgs = ({ search, payment, userId, date }: Omit<SalesQuery, 'page' | 'pageSize'>) => ({
  ...dateRangeParams(date ?? allDatesRange),
  p_search: search,
  p_payment: payment,
  p_user_id: userId || null,
})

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

/** The newest fitting row of the tax authority's register; null without one, and when it cannot be read. */
export async function zatcaDocument(api: ApiClient, select: string, filters: Filters): Promise<unknown> {
  const rows = await api
    .select('zatca_invoices', { select, filters, order: 'icv.desc', limit: 1 })
    .catch(() => [])
  return rows[0] ?? null
}

/** Posted sales, as the back office reads and voids them. */
export const salesApi = {
  /** Newest first. */
  async page(
    api: ApiClient,
    { page, pageSize, ...filters }: SalesQuery,
    signal?: AbortSignal,
  ): Promise<SaleListRow[]> {
    const args = { ...filterArgs(filters), p_limit: pageSize, p_offset: page * pageSize }
    const rows = await api.rpc('list_sales', args, signal)
    return toSaleListRows(api, Array.isArray(rows) ? rows : [])
  },

  /** The sums of all rows that the filters leave. */
  async stats(
    api: ApiClient,
    query: Omit<SalesQuery, 'page' | 'pageSize'>,
    signal?: AbortSignal,
  ): Promise<SalesStats> {
    const [{ sellers }, names] = await Promise.all([
      readFigures(api, filterArgs(query), signal ? { signal } : {}),
      staffNamesCache.read(api),
    ])
    return {
      all: sellers.reduce<SalesFigures>(added, noSales),
      sellers: sellers.map((seller) => ({
        ...seller,
        user_name: (seller.user_id && names.get(seller.user_id)) || null,
      })),
    }
  },

  byInvoice: (api: ApiClient, invoiceNumber: string) =>
    oneSale(api, { invoice_number: `eq.${invoiceNumber}` }),

  byId: (api: ApiClient, id: string) => oneSale(api, { id: `eq.${id}` }),

  /** Which of these sales were taken back. */
  async voidedOf(api: ApiClient, ids: readonly string[]): Promise<string[]> {
    const filters = { id: `in.(${ids.join(',')})`, status: 'eq.voided' }
    const rows = (await api.select(table, { select: 'id', filters })) as { id: string }[]
    return rows.map(({ id }) => id)
  },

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
    const p_till = { shift_id: useAppStore.getState().shift?.id ?? null }
    const args = { p_sale_id: saleId, p_reason: reason?.trim() || null, p_till }
    await api.rpc('void_sale', args, undefined, idempotencyKey)
  },

  async zatcaQr(api: ApiClient, invoiceNumber: string): Promise<string | null> {
    const row = await zatcaDocument(api, 'qr', { invoice_number: `eq.${invoiceNumber}` })
    return (row as { qr?: string | null } | null)?.qr || null
  },

  async zatcaBySale(api: ApiClient, saleId: string): Promise<ZatcaDocumentRef | null> {
    const columns = 'id,icv,status,subtype,uuid,signed_xml,errors'
    return (await zatcaDocument(api, columns, { sale_id: `eq.${saleId}` })) as ZatcaDocumentRef | null
  },
}
