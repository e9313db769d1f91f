import { type DateRange, dateRangeLabel } from '#src/core/date-presets.ts'

/** What extensions learn of the period that a screen shows. */
export const periodContext = (range: DateRange, compact: boolean) => ({
  range: { start: range.start ?? null, end: range.end ?? null, label: dateRangeLabel(range) },
  compact,
})
