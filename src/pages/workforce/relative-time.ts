import { formatDate } from '#src/core/dates.ts'

/** How long ago something was, as short as it can be said; from thirty days on, its date. */
export function relativeTimeShort(timestamp: string | null | undefined, now: number = Date.now()): string {
  const at = Date.parse(timestamp ?? '')
  if (Number.isNaN(at)) return '—'
  const minutes = Math.max(0, Math.floor((now - at) / 60_000))
  if (minutes < 1) return 'الآن'
  if (minutes < 60) return `منذ ${minutes} د`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `منذ ${hours} س`
  const days = Math.floor(hours / 24)
  if (days === 1) return 'أمس'
  return days < 30 ? `منذ ${days} يوم` : formatDate(at)
}
