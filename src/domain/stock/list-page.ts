import { type DateRange, dateFilterBounds } from '#src/core/date-presets.ts'

/** `page` counts from 0. */
export type ListPage = { page: number; pageSize: number }

/** The rows of one page, as `api.page` takes them. */
export const windowOf = ({ page, pageSize }: ListPage): { from: number; to: number } => ({
  from: page * pageSize,
  to: (page + 1) * pageSize - 1,
})

/** The period as the stock procedures take it: from its first moment until just before the last. */
export function periodMoments(range: DateRange): { p_from: string | null; p_to: string | null } {
  const { from, to } = dateFilterBounds(range)
  return { p_from: from, p_to: to }
}
