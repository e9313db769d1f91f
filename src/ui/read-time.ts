import { normalizeDigits } from '#src/core/numbers.ts'

/** Said of a field whose text is no time. */
export const unreadTime = 'اكتب الوقت هكذا: 09:30'

/** `9`, `930`, `9:30` and `21.30` as `HH:mm`. */
export function readTime(text: string): string | null {
  const [, hours = '', minutes = '0'] =
    /^(\d{1,2})(?:[:.٫]?(\d{2}))?$/.exec(normalizeDigits(text).trim()) ?? []
  if (!hours || Number(hours) > 23 || Number(minutes) > 59) return null
  return `${twoDigits(Number(hours))}:${twoDigits(Number(minutes))}`
}

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** A moment as the field shows it, by the device's clock. */
export function dateTimeText(moment: Date | string | null | undefined): string {
  if (!moment) return ''
  const date = new Date(moment)
  if (Number.isNaN(date.getTime())) return ''
  const day = [date.getFullYear(), twoDigits(date.getMonth() + 1), twoDigits(date.getDate())].join('-')
  return `${day}T${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}
