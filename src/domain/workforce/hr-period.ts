import { create } from 'zustand'
import { type DateRange, dateRangePreset } from '#src/core/date-presets.ts'
import { todayIso } from '#src/core/dates.ts'
import { monthNames } from '#src/core/month-names.ts'
import { presentTime } from '#src/core/server-clock.ts'

/** The one period of attendance, staff dashboard, payroll and staff audit, until the application loads again. */
export const hrFilterStore = create<{ filter: DateRange; setFilter: (filter: DateRange) => void }>()(
  (set) => ({
    filter: dateRangePreset('month'),
    setFilter: (filter) => set({ filter }),
  }),
)

/** The month, as `YYYY-MM`, whose pay a period stands for: the one in which it begins. */
export const hrPeriodKey = (range: DateRange, now: Date = presentTime()): string =>
  ((range.preset !== 'all' && range.start) || todayIso(now)).slice(0, 7)

/** `2027-01` → `يناير 2027` */
export function monthLabel(key: string): string {
  const [year = '', month = ''] = key.split('-')
  const index = Math.min(Math.max((Number.parseInt(month, 10) || 1) - 1, 0), 11)
  return `${monthNames[index]} ${year}`.trim()
}
