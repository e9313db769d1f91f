import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import { formatDateTime } from '#src/core/dates.ts'

const week = 7 * 24 * 60 * 60_000

/** How long ago a moment in milliseconds was, as "منذ 5 دقائق"; from a week on, its date and time. */
export function formatAgo(at: number, now: number = Date.now()): string {
  const age = Math.max(0, now - at)
  if (age >= week) return formatDateTime(at)
  const minutes = Math.floor(age / 60_000)
  if (minutes < 1) return 'منذ لحظات'
  if (minutes < 60) return `منذ ${arabicCountPhrase(minutes, 'دقيقة', 'دقيقتين', 'دقائق')}`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `منذ ${arabicCountPhrase(hours, 'ساعة', 'ساعتين', 'ساعات')}`
  return `منذ ${arabicCountPhrase(Math.floor(hours / 24), 'يوم', 'يومين', 'أيام')}`
}
