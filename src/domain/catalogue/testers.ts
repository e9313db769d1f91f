import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeFilter } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { defaultUnit } from './records.ts'

/** Begins the reason of every piece that left the stock to be shown or given away; reports find them by it. */
const reason = 'تستر/عيّنة'

export const testerReason = (note: string): string => (note.trim() ? `${reason}: ${note.trim()}` : reason)

/** What was noted beside the reason. */
export const testerNote = (text: string): string =>
  text.startsWith(reason) ? text.slice(reason.length).replace(/^:?\s*/, '') : text

const withdrawal = z.object({
  id: z.string(),
  product_id: z.string(),
  quantity: numberOrZero,
  reason: textOr(''),
  created_at: z.string(),
  products: z
    .object({ name: z.string(), cost_price: numberOrZero, unit: optionalText })
    .nullable()
    .default(null),
})

/** To the currency's decimals. */
export const testerCost = (cost: number, quantity: number, decimals?: number): number =>
  roundMoney(cost * quantity, decimals)

/** Newest first, at what the products cost today. */
export async function fetchTesterWithdrawals(api: ApiClient, range: DateRange, decimals?: number) {
  const rows = await api.select('stock_adjustments', {
    select: 'id,product_id,quantity,reason,created_at,products(name,cost_price,unit)',
    filters: { reason: `like.${reason}*`, type: 'eq.remove', ...dateRangeFilter(range) },
    order: 'created_at.desc',
  })
  return validateRows(withdrawal, rows).map(({ products, ...row }) => ({
    ...row,
    product_name: products?.name ?? '—',
    unit: products?.unit || defaultUnit,
    cost_value: testerCost(products?.cost_price ?? 0, row.quantity, decimals),
  }))
}
export type TesterWithdrawal = Awaited<ReturnType<typeof fetchTesterWithdrawals>>[number]
