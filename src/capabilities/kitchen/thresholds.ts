import { arabicCountPhrase } from '#src/core/arabic-count.ts'
import type { DineOrder } from '#src/domain/orders/records.ts'

/** When a card says that its guests have waited long, and how often the queue is read. */
export type KitchenThresholds = { warnMin: number; lateMin: number; refreshSec: number; sound: boolean }

export function kitchenThresholds(
  settings: Readonly<Record<string, string | null | undefined>>,
): KitchenThresholds {
  const read = (key: string, usual: number, least: number, most: number) => {
    const text = settings[key]?.trim()
    const number = text ? Number(text) : Number.NaN
    return number >= least && number <= most ? number : usual
  }
  const warnMin = read('kitchen_warn_min', 10, 1, 240)
  return {
    warnMin,
    lateMin: Math.max(warnMin, read('kitchen_late_min', 20, 1, 480)),
    refreshSec: read('kitchen_refresh_sec', 10, 3, 120),
    sound: settings.kitchen_sound !== '0',
  }
}

export type KitchenTone = 'normal' | 'warn' | 'late'

export const kitchenTone = (
  minutes: number,
  { warnMin, lateMin }: Pick<KitchenThresholds, 'warnMin' | 'lateMin'>,
): KitchenTone => (minutes >= lateMin ? 'late' : minutes >= warnMin ? 'warn' : 'normal')

/** Since when the kitchen has had the first of these dishes; null while none was sent. */
export const queueAge = ({ order_items: items }: Pick<DineOrder, 'order_items'>): string | null =>
  items
    .flatMap((item) => item.sent_at ?? [])
    .sort()
    .at(0) ?? null

export const minutesSince = (time: string | null, now: number): number =>
  time ? Math.max(0, Math.floor((now - Date.parse(time)) / 60_000)) : 0

export function kitchenAgeText(minutes: number): string {
  if (minutes < 1) return 'الآن'
  return minutes < 60
    ? `منذ ${arabicCountPhrase(minutes, 'دقيقة', 'دقيقتين', 'دقائق')}`
    : `منذ ${arabicCountPhrase(Math.floor(minutes / 60), 'ساعة', 'ساعتين', 'ساعات')}`
}

/** Only the dishes of one station; orders without any are left out. */
export const filterByStation = <Order extends Pick<DineOrder, 'order_items'>>(
  orders: readonly Order[],
  stationId: string | null,
): Order[] =>
  stationId === null
    ? [...orders]
    : orders.flatMap((order) => {
        const items = order.order_items.filter((item) => item.products?.category_id === stationId)
        return items.length > 0 ? { ...order, order_items: items } : []
      })
