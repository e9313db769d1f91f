import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcFigures } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { insertOnce } from '#src/core/table-crud.ts'
import { type CostCenter, costCenter, costCentersApi } from './accounts.ts'
import type { ReportPeriod } from './statements.ts'

const totalsRow = z.object({
  cost_center_id: z.string(),
  revenue: numberOrZero,
  expense: numberOrZero,
  /** How many lines carry the centre. */
  lines: numberOrZero,
})
export type CostCenterTotals = Omit<z.output<typeof totalsRow>, 'cost_center_id'>

const readTotals = rpcFigures('cost_center_totals', totalsRow)

export const costCenterNet = ({ revenue, expense }: Pick<CostCenterTotals, 'revenue' | 'expense'>): number =>
  round4(revenue - expense)

const { table } = costCentersApi

export const costCenterAdminService = {
  table,

  /** The identifier is the dialog's own, so that a second press makes no second centre. */
  async create(
    api: ApiClient,
    input: { code: string; name: string; notes?: string | null },
    id: string,
  ): Promise<CostCenter> {
    const code = input.code.trim()
    if (!code) throw new ApiError('كود مركز التكلفة مطلوب', 400, 'validation')
    if ((await api.count(table, { code: `eq.${code}`, id: `neq.${id}` })) > 0) {
      throw new ApiError(`كود مركز التكلفة ${code} مستخدم مسبقاً`, 409, 'duplicate')
    }
    const row = { id, code, name: input.name.trim(), notes: input.notes?.trim() || null }
    const [created] = validateRows(costCenter, await insertOnce(api, table, row))
    if (!created) throw new ApiError('لم يُرجِع الخادم المركز المُنشأ', 500)
    return created
  },

  /** The code never changes. */
  async update(
    api: ApiClient,
    id: string,
    patch: Partial<Pick<CostCenter, 'name' | 'notes' | 'is_active'>>,
  ): Promise<void> {
    if (Object.keys(patch).length > 0) await api.update(table, patch, { id: `eq.${id}` })
  },

  async remove(api: ApiClient, id: string): Promise<void> {
    if ((await api.count('journal_entry_lines', { cost_center_id: `eq.${id}` })) > 0) {
      throw new ApiError('لا يمكن حذف مركز تكلفة عليه حركات — يمكنك تعطيله', 400, 'moves')
    }
    await api.delete(table, { id: `eq.${id}` })
  },

  /** By centre; one that nothing names in the period is missing. */
  async totals(api: ApiClient, { from, to }: ReportPeriod): Promise<Record<string, CostCenterTotals>> {
    const rows = await readTotals(api, { p_from: from, p_to: to })
    return Object.fromEntries(rows.map(({ cost_center_id: id, ...totals }) => [id, totals]))
  },

  /** Whether anything at all carries a centre. */
  taggedLinesCount: (api: ApiClient): Promise<number> =>
    api.count('journal_entry_lines', { cost_center_id: 'not.is.null' }),
}

/** What `useAction` refreshes after a change of the centres. */
export const costCenterQueries = [['cost_centers'], ['rpc', 'cost_center_totals']]

export function useCostCenterTotals(period: ReportPeriod) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('cost_center_totals', period),
    queryFn: () => costCenterAdminService.totals(api, period),
  })
}

export function useTaggedLinesCount() {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.list('journal_entry_lines', 'tagged_count'),
    queryFn: () => costCenterAdminService.taggedLinesCount(api),
  })
}
