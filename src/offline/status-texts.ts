/*
 * Turns sync state, timestamps and clock lag into the short Arabic texts and icons by which the
 * connection is shown. The functions keep no state, and those that measure elapsed time accept
 * `now`, so a caller can hold several texts to the same moment.
 */
import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import type { IconName } from '#src/core/icon-names.ts'
import type { SyncStatus } from '#src/core/sync-status.ts'

export const offlineQueueRoute = '/sales/offline-queue'

/**
 * Keyed by the status type, so a new status does not compile until it has a label here and an icon
 * below.
 */
export const connectionStatusLabels: Record<SyncStatus['status'], string> = {
  online: 'متصل',
  offline: 'غير متصل',
  syncing: 'يرحّل الفواتير…',
}

export const connectionStatusIcons: Record<
  SyncStatus['status'],
  { icon: IconName; tone: 'success' | 'danger' | 'warning' }
> = {
  online: { icon: 'wifi', tone: 'success' },
  offline: { icon: 'wifiOff', tone: 'danger' },
  syncing: { icon: 'repeat', tone: 'warning' },
}

/** Past a week the moment itself, as 2025-03-14 09:05. */
export function formatTimeSince(time: string | number | null | undefined, now: number = Date.now()): string {
  // Zero and an empty string count as no time too.
  if (!time) return 'لم يتم بعد'
  const moment = new Date(time)
  // Each unit is rounded down: 150 minutes read as 2 hours. A time in the future gives a negative
  // number and reads as "now".
  const minutes = Math.floor((now - moment.getTime()) / 60_000)
  if (minutes < 1) return 'الآن'
  if (minutes < 60) return `منذ ${minutes} دقيقة`
  const hours = Math.floor(minutes / 60)
  if (hours < 24) return `منذ ${hours} ساعة`
  const days = Math.floor(hours / 24)
  if (days < 7) return `منذ ${days} يوم`
  const two = (part: number) => String(part).padStart(2, '0')
  const date = [moment.getFullYear(), two(moment.getMonth() + 1), two(moment.getDate())].join('-')
  return `${date} ${two(moment.getHours())}:${two(moment.getMinutes())}`
}

/** Says how far the device's clock is off; `lag` in milliseconds, above zero when it is behind. */
export function clockText(lag: number): string {
  // Rounds to the nearest unit: 89 minutes stay minutes, 90 become 2 hours, and 36 hours become 2
  // days.
  const minutes = Math.round(Math.abs(lag) / 60_000)
  const hours = Math.round(minutes / 60)
  const apart =
    minutes < 90
      ? arabicCountPhrase(minutes, 'دقيقة', 'دقيقتين', 'دقائق')
      : hours < 36
        ? arabicCountPhrase(hours, 'ساعة', 'ساعتين', 'ساعات')
        : arabicCountPhrase(Math.round(hours / 24), 'يوم', 'يومين', 'أيام')
  return lag > 0 ? `متأخرة ${apart}` : `متقدمة ${apart}`
}

export function lastServerContactText(
  status: Pick<SyncStatus, 'status' | 'wentOfflineAt' | 'lastOnlineAt'>,
  now: number = Date.now(),
): string {
  if (status.status !== 'offline') return 'الآن'
  // The moment of the loss comes first; the last time online stands in when that is not known.
  const last = status.wentOfflineAt ?? status.lastOnlineAt
  return last ? formatTimeSince(last, now) : 'غير معروف — لم يُرَ الخادم في هذه الجلسة'
}

export function connectionStatusLine({ status, counts }: Pick<SyncStatus, 'status' | 'counts'>): string {
  if (status === 'online') return 'متصل'
  if (status === 'syncing') return 'يرحّل…'
  return counts.pending > 0 ? `غير متصل · ${counts.pending} معلّقة` : 'غير متصل'
}
