/** `منذ 5 د`; from a week on, the date that the time text begins with. */
export function relativeTimeText(time: string, now: number = Date.now()): string {
  const minutes = Math.floor((now - Date.parse(time)) / 60_000)
  if (minutes < 1) return 'الآن'
  if (minutes < 60) return `منذ ${minutes} د`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `منذ ${hours} س`
  const days = Math.floor(hours / 24)
  return days < 7 ? `منذ ${days} يوم` : time.slice(0, 10)
}
