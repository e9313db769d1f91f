import { type DateRange, localDayStartIso } from '#src/ui/date-presets.ts'

/** `page` counts from 0. */
export type ListPage = { page: number; pageSize: number }

/** The rows of one page, as `api.page` takes them. */
export const windowOf = ({ page, pageSize }: ListPage): { from: number; to: number } => ({
  from: page * pageSize,
  to: (page + 1) * pageSize - 1,
})

/** The period as the stock procedures take it: from its first moment until just before the last. */
export const periodMoments = ({
  preset,
  start,
  end,
}: DateRange): { p_from: string | null; p_to: string | null } => ({
  p_from: preset !== 'all' && start ? localDayStartIso(start) : null,
  p_to: preset !== 'all' && end ? localDayStartIso(end) : null,
})
