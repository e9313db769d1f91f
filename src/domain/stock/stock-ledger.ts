/*
 * Reads stock movements for lists, sums and running balances. The plain lists and the running
 * balance share one set of filters, one newest-first order and one row schema, while sums, types
 * and the balance before a moment come from database functions. Only the running balance computes
 * anything here: it reads the newest rows, asks what the product held before the oldest of them,
 * and adds forward from there.
 */
import { z } from 'zod'
import type { ApiClient, Filters } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcRows } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { periodMoments } from './list-page.ts'

/**
 * The keys count and inventory_count share one label, so a label does not lead back to a single
 * type.
 */
export const stockMovements = statusTable([
  { key: 'opening', label: 'رصيد افتتاحي' },
  { key: 'change', label: 'تغيّر مخزون' },
  { key: 'sale', label: 'بيع' },
  { key: 'refund', label: 'مرتجع' },
  { key: 'purchase', label: 'شراء' },
  { key: 'adjustment', label: 'تعديل', english: 'Adjustment' },
  { key: 'count', label: 'جرد' },
  { key: 'transfer', label: 'تحويل' },
  { key: 'production', label: 'إنتاج' },
  { key: 'supplier_return', label: 'مرتجع مورد' },
  { key: 'inventory_count', label: 'جرد' },
  { key: 'void', label: 'إلغاء فاتورة' },
  { key: 'branch_reconcile', label: 'تسوية فرع' },
])

export const stockMovementLabel = (type: string | null | undefined): string =>
  type ? stockMovements.shown(type) : 'غير محدد'

const stockLedgerRow = z.object({
  id: z.string(),
  created_at: z.string(),
  product_id: optionalText,
  branch_id: optionalText,
  type: optionalText,
  source_id: optionalText,
  user_id: optionalText,
  product_name: optionalText,
  unit: optionalText,
  /** The document that moved the goods, in words. */
  source_label: optionalText,
  /** Above zero goods came in. */
  delta: numberOrZero,
})
export type StockLedgerRow = z.output<typeof stockLedgerRow> & {
  /** What the product held after this movement; known only while one product is shown. */
  balance?: number
}

const stockMovementSummaryRow = z.object({
  type: optionalText,
  cnt: numberOrZero,
  in_qty: numberOrZero,
  out_qty: numberOrZero,
})
export type StockMovementSummaryRow = z.output<typeof stockMovementSummaryRow>

export type StockLedgerFilter = {
  productId: string | null
  type: string | null
  date: DateRange
  search: string
  limit: number
}

export type StockSummaryFilter = Pick<StockLedgerFilter, 'productId' | 'date' | 'search'>

const readSummary = rpcRows('stock_movement_summary', stockMovementSummaryRow)
const readTypes = rpcRows('stock_movement_types', z.object({ type: optionalText }))

const table = 'stock_ledger'
const newestFirst = 'created_at.desc,sequence.desc'
/** The newest movements of one product that are shown with their balances. */
const mostBalanced = 5000

/**
 * A null product or type adds no condition at all, so null means any. The running balance relies
 * on this when it passes a null type to get every movement.
 */
export const stockLedgerFilters = ({
  productId,
  type,
  date,
  search,
}: Omit<StockLedgerFilter, 'limit'>): Filters => ({
  ...dateRangeFilter(date),
  ...(productId && { product_id: `eq.${productId}` }),
  ...(type && { type: `eq.${type}` }),
  ...searchFilter(search, ['product_name']),
})

export const stockLedgerApi = {
  table,

  /** All movements that match, newest first. */
  async matching(api: ApiClient, filter: Omit<StockLedgerFilter, 'limit'>): Promise<StockLedgerRow[]> {
    const rows = await api.select(table, { filters: stockLedgerFilters(filter), order: newestFirst })
    return validateRows(stockLedgerRow, rows)
  },

  async list(
    api: ApiClient,
    filter: StockLedgerFilter,
  ): Promise<{ rows: StockLedgerRow[]; total: number | null }> {
    // Both ends of the range are included: a limit of 50 asks for rows 0 to 49.
    const answer = await api.page(table, {
      filters: stockLedgerFilters(filter),
      order: newestFirst,
      from: 0,
      to: filter.limit - 1,
    })
    return { rows: validateRows(stockLedgerRow, answer.rows), total: answer.total }
  },

  /** Newest first, each with what the product held after it. The type hides rows and changes no balance. */
  async runningBalance(
    api: ApiClient,
    productId: string,
    range: DateRange,
    type: string | null,
  ): Promise<StockLedgerRow[]> {
    const filters = stockLedgerFilters({ productId, type: null, date: range, search: '' })
    // With the newest first, the limit can only cut off the oldest movements.
    const read = await api.select(table, { filters, order: newestFirst, limit: mostBalanced })
    const newest = validateRows(stockLedgerRow, read)
    // A full read counts as cut, even if the product has exactly that many movements.
    const isCut = read.length === mostBalanced
    // The moment at which the list was cut may have more movements than were read: they are left out together.
    const lastMoment = newest.at(-1)?.created_at
    const rows = isCut ? newest.filter((row) => row.created_at !== lastMoment) : newest
    const first = rows.at(-1)
    // An uncut list without a start date reaches back to the first movement, so it begins at 0. In
    // the other cases earlier movements exist or may exist, and their sum has to come from the
    // database.
    let balance = first && (isCut || range.start) ? await balanceBefore(api, productId, first.created_at) : 0
    const balanced = rows.toReversed().map((row) => {
      // Adds from the oldest to the newest: deltas of -2, 10 and 5 from 0 give -2, 8 and 13.
      // Rounding at each step keeps binary fractions from piling up.
      balance = round4(balance + row.delta)
      return { ...row, balance }
    })
    // The type is applied only now, because a row hidden earlier would be missing from the
    // balances after it.
    return balanced.filter((row) => !type || row.type === type).reverse()
  },

  /** Movements by type, over the same period as the list. */
  async summary(
    api: ApiClient,
    { productId, date, search }: StockSummaryFilter,
  ): Promise<StockMovementSummaryRow[]> {
    // A search of nothing but spaces is sent as null, not as text to look for.
    return readSummary(api, {
      ...periodMoments(date),
      p_product_id: productId,
      p_search: search.trim() || null,
    })
  },

  /** Those that occur in the ledger. */
  async types(api: ApiClient): Promise<string[]> {
    // A null or empty type becomes an empty array, which flatMap drops.
    return (await readTypes(api, {})).flatMap(({ type }) => type || [])
  },
}

async function balanceBefore(api: ApiClient, productId: string, moment: string): Promise<number> {
  const reply = await api.rpc('stock_balance_before', { p_product_id: productId, p_before: moment })
  // A null or non-numeric reply counts as 0.
  return Number(reply) || 0
}
