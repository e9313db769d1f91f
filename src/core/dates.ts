import { presentTime } from './server-clock.ts'

/** A moment: a date, milliseconds, an ISO time text, or a calendar day `YYYY-MM-DD`. */
export type DateInput = Date | number | string | null | undefined

const none = '—'

/** `2026/03/31`, in the device's time zone. A plain calendar day is that day everywhere. */
export function formatDate(value: DateInput): string {
  if (value === null || value === undefined || value === '') return none
  const date = typeof value === 'string' && isCalendarDay(value) ? localMidnight(value) : new Date(value)
  if (Number.isNaN(date.getTime())) return none
  return `${fourDigits(date.getFullYear())}/${twoDigits(date.getMonth() + 1)}/${twoDigits(date.getDate())}`
}

/** `09:05`, in the device's time zone. */
export function formatTime(value: DateInput): string {
  if (value === null || value === undefined || value === '') return none
  const date = new Date(value)
  if (Number.isNaN(date.getTime())) return none
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`
}

/** `2026/03/31 09:05` */
export function formatDateTime(value: DateInput): string {
  const date = formatDate(value)
  return date === none ? none : `${date} ${formatTime(value)}`
}

/** The calendar day, in the device's time zone, as `YYYY-MM-DD`. */
export function todayIso(date: Date = presentTime()): string {
  return `${fourDigits(date.getFullYear())}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
}

/** The midnight, on this device, with which a calendar day `YYYY-MM-DD` begins. */
export function localMidnight(day: string): Date {
  return new Date(`${day}T00:00:00`)
}

const isCalendarDay = (text: string) => /^\d{4}-\d{2}-\d{2}$/.test(text)

const twoDigits = (value: number) => String(value).padStart(2, '0')
const fourDigits = (value: number) => String(value).padStart(4, '0')
