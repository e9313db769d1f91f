import { useState } from 'react'
import { type DateRange, dateRangeLabel, dateRangePreset } from '#src/core/date-presets.ts'
import { useNow } from '#src/core/use-now.ts'

/** The period of a report, at first today. On a screen that stays open over midnight, today moves on with the day. */
export function usePeriod(): [DateRange, (range: DateRange) => void] {
  const [chosen, choose] = useState(() => dateRangePreset('today'))
  const now = useNow(60_000)
  const hasOwnDays = chosen.preset === 'day' || chosen.preset === 'range'
  return [hasOwnDays ? chosen : dateRangePreset(chosen.preset, new Date(now)), choose]
}

/** What extensions learn of the period that a screen shows. */
export const periodContext = (range: DateRange, compact: boolean) => ({
  range: { start: range.start ?? null, end: range.end ?? null, label: dateRangeLabel(range) },
  compact,
})
