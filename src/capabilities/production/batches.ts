import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { changedFields } from '#src/core/changed-fields.ts'
import { type DateRange, type dateRangeParams, dayRangeFilter } from '#src/core/date-presets.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { listOf, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcFigures, rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { tableCrud } from '#src/core/table-crud.ts'
import { defaultUnit } from '#src/domain/catalogue/records.ts'
import { statusTable } from '#src/ui/status-table.ts'
import { wastePercent } from './waste.ts'

export const batchStatusLabels = statusTable([
  { key: 'planned', label: 'مخطط' },
  { key: 'in_progress', label: 'قيد التنفيذ', tone: 'primary' },
  { key: 'done', label: 'مكتمل', tone: 'success' },
])
export type BatchStatus = (typeof batchStatusLabels.rows)[number]['key']

const productionBatch = z.object({
  id: z.string(),
  /** YYYY-MM-DD */
  batch_date: z.string(),
  product_id: optionalText,
  product_name: textOr(''),
  unit: textOr(defaultUnit),
  planned_qty: numberOrZero,
  /** All that was made, with what was wasted of it. */
  produced_qty: numberOrZero,
  waste_qty: numberOrZero,
  /** Of the ingredients that it has used up. */
  cost: numberOrZero,
  /** Its first line may say why something was wasted. */
  notes: optionalText,
  status: z.enum(['planned', 'in_progress', 'done']).catch('planned'),
  /** What has left stock for it. */
  components_applied: z.record(z.string(), z.unknown()).nullish(),
  created_at: z.string(),
})
export type ProductionBatch = z.output<typeof productionBatch>

export type BatchInput = Pick<
  ProductionBatch,
  | 'batch_date'
  | 'product_id'
  | 'product_name'
  | 'unit'
  | 'planned_qty'
  | 'produced_qty'
  | 'waste_qty'
  | 'notes'
  | 'status'
>

const productionDay = z.object({
  batch_date: z.string(),
  product_id: optionalText,
  product_name: textOr(''),
  planned: numberOrZero,
  produced: numberOrZero,
  waste: numberOrZero,
  waste_pct: numberOrZero,
  cost: numberOrZero,
  batches: numberOrZero,
})
/** What was made of one product on one day. */
export type ProductionReportRow = z.output<typeof productionDay>

type Period = ReturnType<typeof dateRangeParams>

const batches = tableCrud('production_batches', productionBatch)
const saveBatch = rpcObject('save_production_batch', z.object({ warnings: listOf(z.string()) }))
const fetchProductionReport = rpcFigures('report_production', productionDay)

export const productionService = {
  page: (api: ApiClient, { range, ...page }: { range: DateRange; page: number; pageSize: number }) =>
    batches.page(api, {
      ...page,
      filters: dayRangeFilter(range, 'batch_date'),
      order: 'batch_date.desc,created_at.desc,id.asc',
    }),

  /** With everything that it moves. Answers what somebody should know, as an ingredient that has run out. */
  create: (api: ApiClient, id: string, batch: BatchInput) => saveBatch(api, { p_id: id, p_batch: batch }),

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, id: string, batch: BatchInput, opened: BatchInput) =>
    saveBatch(api, { p_id: id, p_batch: changedFields(batch, opened), p_seen: opened }),

  get: batches.get,

  remove: (api: ApiClient, id: string) => api.rpc('delete_production_batch', { p_id: id }),

  /** The newest day first. */
  days: (api: ApiClient, period: Period): Promise<ProductionReportRow[]> =>
    fetchProductionReport(api, period),
}

type Sums = Pick<ProductionReportRow, 'planned' | 'produced' | 'waste' | 'cost' | 'batches'> & {
  wastePct: number
}

export function productionTotals(rows: readonly ProductionReportRow[]): Sums {
  const sum = (key: 'planned' | 'produced' | 'waste' | 'cost' | 'batches') =>
    rows.reduce((total, row) => total + row[key], 0)
  const [produced, waste] = [sum('produced'), sum('waste')]
  return {
    planned: sum('planned'),
    produced,
    waste,
    cost: sum('cost'),
    batches: sum('batches'),
    wastePct: wastePercent(produced, waste),
  }
}

/** What was planned for each day, and how much of it has come about. */
export const dailyPlan = (rows: readonly ProductionReportRow[]) =>
  [...Map.groupBy(rows, (row) => row.batch_date)].map(([day, ofDay]) => {
    const totals = productionTotals(ofDay)
    const { planned, produced } = totals
    return { day, ...totals, completion: planned > 0 ? Math.round((produced / planned) * 1000) / 10 : 0 }
  })
export type DayPlan = ReturnType<typeof dailyPlan>[number]

export function useProductionBatches(query: { range: DateRange; page: number; pageSize: number }) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('production_batches', query),
    queryFn: () => productionService.page(api, query),
    placeholderData: keepPreviousData,
  })
}

/** Kept with the batches, so that a device without a connection still shows them. */
export function useProductionDays(period: Period, refetchInterval: number | false = false) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('production_batches', { days: period }),
    queryFn: () => productionService.days(api, period),
    refetchInterval,
  })
}
