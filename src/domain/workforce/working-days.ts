import { formatDate } from '#src/core/dates.ts'

/** The names of the days of a week, which begins on Sunday. */
export const weekdayNames = ['الأحد', 'الاثنين', 'الثلاثاء', 'الأربعاء', 'الخميس', 'الجمعة', 'السبت'] as const

export const weekdayName = (day: number): string => weekdayNames[day] ?? ''

/** So many days later, or earlier; `YYYY-MM-DD` both. */
export function addDaysIso(date: string, days: number): string {
  const day = new Date(`${date}T00:00:00Z`)
  day.setUTCDate(day.getUTCDate() + days)
  return day.toISOString().slice(0, 10)
}

/** `الاثنين 2027/01/04`: with hyphens Arabic would turn the date round. */
export const dayLabel = (date: string): string => {
  const weekday = weekdayOf(date)
  return weekday ? `${weekday} ${formatDate(date)}` : date
}

/** Empty for what is no date. */
export const weekdayOf = (date: string): string => weekdayName(new Date(`${date}T00:00:00Z`).getUTCDay())

type Moment = Date | number | string | null | undefined

/** `09:05` by the clocks of a time zone; by the device's own without one, or with one that it doesn't know. */
export const timeInZone = (moment: Moment, timeZone?: string | null): string =>
  partsInZone(moment, timeZone, { hour: '2-digit', minute: '2-digit', hourCycle: 'h23' }, 'en-GB')

/** The calendar day, as `YYYY-MM-DD`, that a moment has there. */
export const dayInZone = (moment: Moment, timeZone?: string | null): string =>
  partsInZone(moment, timeZone, { year: 'numeric', month: '2-digit', day: '2-digit' }, 'sv-SE')

function partsInZone(
  moment: Moment,
  timeZone: string | null | undefined,
  parts: Intl.DateTimeFormatOptions,
  locale: string,
): string {
  const date = new Date(moment || Number.NaN)
  if (Number.isNaN(date.getTime())) return ''
  const format = (zone: string | undefined) => new Intl.DateTimeFormat(locale, { ...parts, timeZone: zone })
  try {
    return format(timeZone ?? undefined).format(date)
  } catch {
    return format(undefined).format(date) // An older browser may not know the zone.
  }
}
