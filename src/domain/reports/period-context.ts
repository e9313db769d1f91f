import { type DateRange, dateRangeLabel, dateRangeParams } from '#src/core/date-presets.ts'

/** What extensions learn of the period that a screen shows. */
export const periodContext = (range: DateRange, compact: boolean) => ({
  range: { start: range.start ?? null, end: range.end ?? null, label: dateRangeLabel(range) },
  compact,
})

/** The period of a slot's context as report procedures take it: first and last day, both included. */
export function rangeToRpc({ start, end }: { start: string | null; end: string | null }): {
  from: string | null
  to: string | null
} {
  const range: DateRange = {
    preset: start || end ? 'range' : 'all',
    ...(start && { start }),
    ...(end && { end }),
  }
  const { p_from: from, p_to: to } = dateRangeParams(range)
  return { from, to }
}
