import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import type { DateRange } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { isPromotionActiveOn, type Promotion, promotion } from '#src/domain/promotions/promotion.ts'
import { rangeToRpc } from '#src/domain/reports/period-context.ts'
import { isOfflineDbAvailable, openOfflineDb } from '#src/offline/database.ts'

export type PromotionFields = Omit<Promotion, 'id' | 'created_at' | 'updated_at'>

const crud = tableCrud('promotions', promotion)
const isRunning = (now: Date) => (each: Promotion) => isPromotionActiveOn(each, todayIso(now))

export const promotionsService = {
  table: crud.table,

  /** Those that are switched on first, and of them the latest. */
  list: (api: ApiClient): Promise<Promotion[]> =>
    crud.list(api, { order: 'is_active.desc,start_date.desc,id.asc' }),

  create: (api: ApiClient, fields: PromotionFields & { id?: string }): Promise<Promotion> =>
    crud.create(api, fields),

  update: (api: ApiClient, id: string, patch: Partial<PromotionFields>): Promise<Promotion> =>
    crud.update(api, id, patch),

  remove: (api: ApiClient, id: string): Promise<void> => crud.remove(api, id),

  /** What runs now, the oldest first: of two that give the same, the older one counts. */
  async active(api: ApiClient, now: Date = presentTime()): Promise<Promotion[]> {
    const query = { filters: { is_active: 'is.true' }, order: 'created_at.asc,id.asc' }
    return (await crud.list(api, query)).filter(isRunning(now))
  },

  /** The same without a connection, as the device last heard of it. */
  async activeOfflineFirst(
    api: ApiClient,
    tenantId: string | null,
    now: Date = presentTime(),
  ): Promise<Promotion[]> {
    const engine = getSyncEngine()
    const known = async () => (await readCachedActivePromotions(tenantId)).filter(isRunning(now))
    if (engine?.isOffline) return known()
    try {
      const running = await promotionsService.active(api, now)
      void cacheActivePromotions(tenantId, running)
      return running
    } catch (error) {
      if (!(error instanceof ApiError) || error.status !== null) throw error
      engine?.reportNetworkFailure()
      return known()
    }
  },
}

const cacheKey = (tenantId: string | null) => `promotions:${tenantId ?? ''}:active`

async function readCachedActivePromotions(tenantId: string | null): Promise<Promotion[]> {
  if (!isOfflineDbAvailable()) return []
  try {
    const kept = (await (await openOfflineDb()).kv.get(cacheKey(tenantId)))?.value
    return Array.isArray(kept) ? validateRows(promotion, kept) : []
  } catch {
    return [] // A broken database holds up no sale.
  }
}

async function cacheActivePromotions(tenantId: string | null, running: readonly Promotion[]): Promise<void> {
  if (!isOfflineDbAvailable()) return
  try {
    await (await openOfflineDb()).kv.put({ key: cacheKey(tenantId), value: running })
  } catch {
    // The till sells with what the server has said; only without a connection it would miss this copy.
  }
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
