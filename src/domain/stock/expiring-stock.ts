import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero, optionalText } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'

const expiringGoods = z.object({
  product_id: z.string(),
  product_name: z.string(),
  /** Null for goods that go by the date of their product. */
  batch_id: optionalText,
  batch_number: optionalText,
  expiry_date: z.string(),
  qty: numberOrZero,
  unit: optionalText,
  cost_value: numberOrZero,
  /** Below zero it has expired. */
  days_left: numberOrZero,
})
export type ExpiringGoods = z.output<typeof expiringGoods>

/** Sums and rows belong together: a row that can't be read fails the whole. */
const expiryReport = z.object({
  days: numberOrZero,
  expired_count: numberOrZero,
  expired_value: numberOrZero,
  soon_count: numberOrZero,
  soon_value: numberOrZero,
  within_30: numberOrZero,
  within_60: numberOrZero,
  within_90: numberOrZero,
  rows: z.array(expiringGoods).default([]),
})
export type ExpiryReport = z.output<typeof expiryReport>

const readReport = rpcObject('report_expiry', expiryReport, 'تعذّر تحميل الصلاحية')

export const fetchExpiryReport = (api: ApiClient, days: number): Promise<ExpiryReport> =>
  readReport(api, { p_days: days })

/** What has expired or will within so many days: pages, cards and reports read the same. */
export function useExpiryReport(days: number, { staleTime = 0, enabled = true } = {}) {
  const api = useApi()
  return useQuery({
    queryKey: queryKeys.rpc('report_expiry', { days }),
    queryFn: () => fetchExpiryReport(api, days),
    staleTime,
    enabled,
  })
}

/** Each batch has a row, and the goods outside of batches another. */
export const expiringGoodsKey = ({ product_id, batch_id }: ExpiringGoods): string => batch_id ?? product_id
