export type Frequency = 'daily' | 'weekly' | 'monthly' | 'quarterly' | 'yearly'

export interface Schedule {
  /** The first due day, which all others are counted from. */
  start_date: string
  frequency: Frequency
  interval_count: number
}

const steps: Record<Frequency, { days: number } | { months: number }> = {
  daily: { days: 1 },
  weekly: { days: 7 },
  monthly: { months: 1 },
  quarterly: { months: 3 },
  yearly: { months: 12 },
}

const oneDay = 86_400_000

/**
 * The first due day after `day`. Days are counted from the start, so that what began on the 31st comes on the last day of a
 * short month and goes back to the 31st.
 */
export function dueDayAfter(schedule: Schedule, day: string): string {
  const { start_date: start, frequency, interval_count: interval } = schedule
  if (start > day) return start
  const step = steps[frequency]
  const from = Date.parse(start)
  if ('days' in step) {
    const length = step.days * interval * oneDay
    const passed = Math.floor((Date.parse(day) - from) / length)
    return isoDay(from + (passed + 1) * length)
  }
  const months = monthOf(day) - monthOf(start)
  const length = step.months * interval
  const passed = Math.floor(months / length)
  const due = inMonth(start, passed * length)
  return due > day ? due : inMonth(start, (passed + 1) * length)
}

const isoDay = (at: number) => new Date(at).toISOString().slice(0, 10)
const monthOf = (day: string) => Number(day.slice(0, 4)) * 12 + Number(day.slice(5, 7)) - 1

function inMonth(start: string, months: number): string {
  const month = monthOf(start) + months
  const lastDay = new Date(Date.UTC(Math.floor(month / 12), (month % 12) + 1, 0)).getUTCDate()
  return isoDay(Date.UTC(Math.floor(month / 12), month % 12, Math.min(Number(start.slice(8)), lastDay)))
}
