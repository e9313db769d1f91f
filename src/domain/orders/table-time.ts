import { roundMoney } from '#src/core/rounding.ts'
import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

/** What an hour at a table costs; agreed when its session begins. */
export interface TablePrice {
  rate_per_hour: number
  min_minutes: number
  per_head: boolean
  guests: number
}

/** Every begun minute counts. */
export const sessionElapsedMinutes = (startedAt: string, now: number): number =>
  Math.max(0, Math.ceil((now - Date.parse(startedAt)) / 60_000))

export const billableMinutes = (minutes: number, least: number): number =>
  Math.max(minutes, Math.max(0, least))

/** What so much time comes to, before tax. The server bills what the screens have estimated. */
export function sessionAmount(price: TablePrice, minutes: number, decimals = 2): number {
  const heads = price.per_head ? Math.max(1, price.guests) : 1
  return roundMoney(
    (price.rate_per_hour * billableMinutes(minutes, price.min_minutes) * heads) / 60,
    decimals,
  )
}

const identifier = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i

/** The store's own terms, which a new session begins with, and the product that carries its price. */
export function sessionDefaults(settings: StoredSettings) {
  const figure = (text: string | null | undefined) => {
    const number = Number(text)
    return Number.isFinite(number) && number >= 0 ? number : 0
  }
  const product = settings.session_product_id ?? ''
  return {
    productId: identifier.test(product) ? product : null,
    ratePerHour: figure(settings.session_rate_per_hour),
    minMinutes: Math.round(figure(settings.session_min_minutes)),
    perHead: settings.session_per_head === '1',
  }
}
export type SessionDefaults = ReturnType<typeof sessionDefaults>
