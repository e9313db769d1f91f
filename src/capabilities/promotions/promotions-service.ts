import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import type { DateRange } from '#src/core/date-presets.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { type Promotion, promotion } from '#src/domain/promotions/promotion.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'

export type PromotionFields = Omit<Promotion, 'id' | 'created_at' | 'updated_at'>

const crud = tableCrud('promotions', promotion)

export const promotionsService = {
  table: crud.table,

  /** Those that are switched on first, and of them the latest. */
  list: (api: ApiClient): Promise<Promotion[]> =>
    crud.list(api, { order: 'is_active.desc,start_date.desc,id.asc' }),

  create: (api: ApiClient, fields: PromotionFields & { id?: string }): Promise<Promotion> =>
    crud.create(api, fields),

  get: crud.get,

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: Promotion, fields: Partial<PromotionFields>): Promise<Promotion> =>
    crud.save(api, opened, fields),

  remove: (api: ApiClient, id: string): Promise<void> => crud.remove(api, id),
}

/** Whether it runs on a day of the period. One without a first or a last day is in no period but all of them. */
export function promotionOverlapsRange(
  { start_date, end_date }: Pick<Promotion, 'start_date' | 'end_date'>,
  range: DateRange,
): boolean {
  if (range.preset === 'all') return true
  const [first, last] = [start_date.slice(0, 10), end_date.slice(0, 10)]
  if (!isDay(first) || !isDay(last)) return false
  return (!range.end || first < range.end) && (!range.start || last >= range.start)
}

const isDay = (text: string) => z.iso.date().safeParse(text).success

const reportRow = z.object({
  rule_id: z.string(),
  name: z.string(),
  kind: optionalText,
  is_active: z.boolean().nullable().default(null),
  applications: numberOrZero,
  discount: numberOrZero,
  qty: numberOrZero,
  revenue: numberOrZero,
})
export type PromotionReportRow = z.output<typeof reportRow>

const promotionReport = z
  .object({
    rules: z.array(reportRow).default([]),
    total_discount: numberOrZero,
    sales_with_promotions: numberOrZero,
    active_promotions: numberOrZero,
  })
  .nullish()
  .transform(
    (report) => report ?? { rules: [], total_discount: 0, sales_with_promotions: 0, active_promotions: 0 },
  )
export type PromotionReport = z.output<typeof promotionReport>

const readReport = rpcObject('report_promotions', promotionReport)

export const promotionReportService = {
  /** `end` is the first day after the period. */
  report(api: ApiClient, range: { start: string | null; end: string | null }): Promise<PromotionReport> {
    const { from, to } = rangeToRpc(range)
    return readReport(api, { p_from: from, p_to: to })
  },
}
