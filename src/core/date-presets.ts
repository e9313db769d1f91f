import { formatDate, localMidnight, todayIso } from '#src/core/dates.ts'
import { presentTime } from '#src/core/server-clock.ts'

export type DatePreset = 'all' | 'day' | 'range' | 'today' | 'yesterday' | 'week' | 'month'

/** A period in calendar days of the device. It holds its first day and ends before `end`. */
export type DateRange = {
  preset: DatePreset
  /** First day, as `YYYY-MM-DD`; without it the period is open to the past. */
  start?: string
  /** The day after the last one, as `YYYY-MM-DD`; without it the period is open to the future. */
  end?: string
}

/** No date limit. */
export const allDatesRange: DateRange = { preset: 'all' }

/** `week` is today and the seven days before it, `month` the current month up to today. */
export function dateRangePreset(preset: DatePreset, now: Date = presentTime()): DateRange {
  const from = (first: Date, days = 1) => ({
    preset,
    start: todayIso(first),
    end: todayIso(addDays(now, days)),
  })
  switch (preset) {
    case 'today':
      return from(now)
    case 'yesterday':
      return from(addDays(now, -1), 0)
    case 'week':
      return from(addDays(now, -7))
    case 'month':
      return from(new Date(now.getFullYear(), now.getMonth(), 1))
    default:
      return allDatesRange
  }
}

/** The same choice at a later time: `today` moves on with the day, what names its own days stays. */
export function movedOn(range: DateRange, now: Date = presentTime()): DateRange {
  if (range.preset === 'day' || range.preset === 'range') return range
  const moved = dateRangePreset(range.preset, now)
  return moved.start === range.start && moved.end === range.end ? range : moved
}

export function dayRange(date: Date | string): DateRange {
  return { preset: 'day', start: todayIso(addDays(date, 0)), end: todayIso(addDays(date, 1)) }
}

/** From the first to the last day, both included. */
export function customDateRange(first: string, last: string): DateRange {
  return { preset: 'range', start: first, end: todayIso(addDays(last, 1)) }
}

/** The local midnight so many calendar days after the date's day. Never add 24 hours: some days have 23 or 25. */
export function addDays(date: Date | string, days: number): Date {
  const day = typeof date === 'string' ? localMidnight(date) : date
  return new Date(day.getFullYear(), day.getMonth(), day.getDate() + days)
}

/** `+03:00` */
export function localUtcOffset(moment: Date): string {
  const minutes = -moment.getTimezoneOffset()
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  const size = Math.abs(minutes)
  return `${minutes < 0 ? '-' : '+'}${twoDigits(Math.floor(size / 60))}:${twoDigits(size % 60)}`
}

/** `2026-12-19T00:00:00+03:00` */
export function localDayStartIso(day: string): string {
  const start = localMidnight(day)
  // Where summer time begins at midnight (Egypt), 00:00 is skipped and the day starts at 01:00. That moment
  // is midnight by the offset that held just before it.
  const offsetAt = start.getHours() === 0 ? start : new Date(start.getTime() - 1)
  return `${day}T00:00:00${localUtcOffset(offsetAt)}`
}

/** The midnights between which the period lies; the second one is no longer part of it. */
export function dateFilterBounds({ preset, start, end }: DateRange): {
  from: string | null
  to: string | null
} {
  const bound = (day: string | undefined) => (preset !== 'all' && day ? localDayStartIso(day) : null)
  return { from: bound(start), to: bound(end) }
}

/** Keeps the rows whose moment in `column` lies in the period. */
export function dateRangeFilter(range: DateRange, column = 'created_at'): { and?: string } {
  if (range.preset === 'all') return {}
  const parts = [
    range.start && `${column}.gte.${localDayStartIso(range.start)}`,
    range.end && `${column}.lt.${localDayStartIso(range.end)}`,
  ].filter(Boolean)
  return parts.length > 0 ? { and: `(${parts.join(',')})` } : {}
}

/** The same for a column that holds a day without a time, as a due date: it has no midnight to be compared with. */
export function dayRangeFilter(range: DateRange, column: string): { and?: string } {
  const { p_from: first, p_to: last } = dateRangeParams(range)
  const parts = [first && `${column}.gte.${first}`, last && `${column}.lte.${last}`].filter(Boolean)
  return parts.length > 0 ? { and: `(${parts.join(',')})` } : {}
}

/** What server procedures take: the first and the last day, both included. */
export function dateRangeParams(range: DateRange): { p_from: string | null; p_to: string | null } {
  if (range.preset === 'all') return { p_from: null, p_to: null }
  return { p_from: range.start ?? null, p_to: lastDay(range) ?? null }
}

/** Without a limit every row is inside, also one without a date. */
export function inDateRange(range: DateRange, timestamp: Date | number | string | null | undefined): boolean {
  if (range.preset === 'all') return true
  if (timestamp === null || timestamp === undefined || timestamp === '') return false
  const isDay = typeof timestamp === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(timestamp)
  const moment = (isDay ? localMidnight(timestamp) : new Date(timestamp)).getTime()
  if (Number.isNaN(moment)) return false
  if (range.start && moment < localMidnight(range.start).getTime()) return false
  return !(range.end && moment >= localMidnight(range.end).getTime())
}

export const datePresetLabels = {
  all: 'كل الفترات',
  today: 'اليوم',
  yesterday: 'أمس',
  week: 'آخر أسبوع',
  month: 'هذا الشهر',
} as const

/** Names the period on screen, in exports and on prints: `هذا الشهر (2026/12/01 – 2026/12/19)`. */
export function dateRangeLabel(range: DateRange): string {
  const { preset, start } = range
  const last = lastDay(range)
  if (preset === 'all' || (!start && !last)) return datePresetLabels.all
  if (!last) return `بدءاً من ${formatDate(start)}`
  if (!start) return `حتى ${formatDate(last)}`
  const days = start === last ? formatDate(start) : `${formatDate(start)} – ${formatDate(last)}`
  return preset === 'day' || preset === 'range' ? days : `${datePresetLabels[preset]} (${days})`
}

/** For buttons and the labels of figures: `هذا الشهر`, `2026/12/01 – 2026/12/19`. */
export function dateRangeShortLabel(range: DateRange): string {
  const { preset } = range
  return preset === 'day' || preset === 'range' ? dateRangeLabel(range) : datePresetLabels[preset]
}

/** The last day that the period holds. */
export function lastDay({ end }: DateRange): string | undefined {
  return end && todayIso(addDays(end, -1))
}
