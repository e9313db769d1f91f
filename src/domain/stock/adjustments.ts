import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { type ListPage, periodMoments, windowOf } from './list-page.ts'

/** People post the first three; counts and returns to suppliers write the others. */
export const adjustmentTypes = statusTable([
  { key: 'add', label: 'إضافة', tone: 'success' },
  { key: 'remove', label: 'سحب', tone: 'danger' },
  { key: 'damage', label: 'تالف', tone: 'danger' },
  { key: 'inventory_over', label: 'زيادة جرد', tone: 'success' },
  { key: 'inventory_short', label: 'نقص جرد', tone: 'danger' },
  { key: 'supplier_return', label: 'مرتجع مورد', tone: 'danger' },
])
export const adjustmentTypeLabel = adjustmentTypes.label

export const isPostedByHand = (type: string): boolean => ['add', 'remove', 'damage'].includes(type)

export const isIncrease = (type: string): boolean => type === 'add' || type === 'inventory_over'

const named = z.object({ name: optionalText }).nullable().default(null)

const stockAdjustmentRow = z
  .object({
    id: z.string(),
    product_id: z.string(),
    type: z.string(),
    created_at: z.string(),
    user_id: optionalText,
    reason: optionalText,
    branch_id: optionalText,
    /** Always above zero: the type says whether goods came or went. */
    quantity: numberOrZero,
    products: named,
    branches: named,
  })
  .transform(({ products, branches, ...row }) => ({
    ...row,
    product_name: products?.name ?? null,
    branch_name: branches?.name ?? null,
  }))
export type StockAdjustmentRow = z.output<typeof stockAdjustmentRow>

export type StockAdjustmentInput = {
  productId: string
  type: 'add' | 'remove' | 'damage'
  quantity: number
  reason: string | null
  /** The main branch when null. */
  branchId: string | null
}

const postAdjustment = rpcObject('post_stock_adjustment', z.object({ stock_after: numberOrZero }))

/** `added` and `removed` are both above zero. */
const adjustmentTotals = z.object({ added: numberOrZero, removed: numberOrZero })
export type StockAdjustmentTotals = z.output<typeof adjustmentTotals>

const readTotals = rpcObject('stock_adjustment_totals', adjustmentTotals)

const table = 'stock_adjustments'

export const stockAdjustmentsApi = {
  table,

  /** All of the period, newest first. */
  async recent(api: ApiClient, range: DateRange): Promise<StockAdjustmentRow[]> {
    return validateRows(stockAdjustmentRow, await api.select(table, newestOf(range)))
  },

  async page(
    api: ApiClient,
    { range, ...page }: ListPage & { range: DateRange },
  ): Promise<{ rows: StockAdjustmentRow[]; total: number | null }> {
    const { rows, total } = await api.page(table, { ...newestOf(range), ...windowOf(page) })
    return { rows: validateRows(stockAdjustmentRow, rows), total }
  },

  /** Over the whole period. */
  totals: (api: ApiClient, range: DateRange): Promise<StockAdjustmentTotals> =>
    readTotals(api, periodMoments(range)),

  /** The one way in which a screen changes stock by hand. Answers what the product holds afterwards. */
  async post(
    api: ApiClient,
    { productId, type, quantity, reason, branchId }: StockAdjustmentInput,
    idempotencyKey?: string,
  ): Promise<{ stock_after: number }> {
    if (!(quantity > 0)) throw new Error('الكمية يجب أن تكون أكبر من صفر')
    const adjustment = {
      product_id: productId,
      type,
      quantity: round4(quantity),
      reason,
      branch_id: branchId,
      created_at: presentTime().toISOString(),
    }
    return postAdjustment(api, { p_adj: adjustment }, { idempotencyKey })
  },
}

const newestOf = (range: DateRange) => ({
  select: '*,products(name),branches(name)',
  filters: dateRangeFilter(range),
  // The differences of a count are written at one moment: the identifier keeps them in place from page to page.
  order: 'created_at.desc,id.desc',
})
