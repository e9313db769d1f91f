/*
 * Words the age of a moment in minutes, hours or days, and as a formatted date once seven days
 * have passed.
 */
import { formatDate } from '#src/core/dates.ts'

/** `منذ 5 د`; from a week on, the date. */
export function relativeTimeText(time: string, now: number = Date.now()): string {
  // Every step rounds down: 1800 minutes make 30 hours, which read as 1 day. A time in the future
  // gives a negative number and reads as now.
  const minutes = Math.floor((now - Date.parse(time)) / 60_000)
  if (minutes < 1) return 'الآن'
  if (minutes < 60) return `منذ ${minutes} د`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `منذ ${hours} س`
  const days = Math.floor(hours / 24)
  return days < 7 ? `منذ ${days} يوم` : formatDate(time)
}
