import { round4, roundMoney } from '#src/core/rounding.ts'
import type { PriceTier, UnitPack } from './records.ts'

/**
 * The price times the factor, to the nearest multiple of the step with halves up. A step of 0, or one that would leave
 * nothing of the price, keeps the currency's decimals; what those would leave nothing of stays as it is reckoned.
 */
export function smartRoundPrice(price: number, factor: number, step: number, decimals = 2): number {
  const raw = round4(price * factor)
  const stepped = step > 0 ? Math.round(raw / step) * step : 0
  return stepped || roundMoney(raw, decimals) || raw
}

export interface Prices {
  sell_price: number
  wholesale_price: number | null
  price_tiers: PriceTier[] | null
  units_json: UnitPack[] | null
}

/** All prices of a product by one rule; what has no price gets none. */
export function revaluedPrices(prices: Prices, factor: number, step: number, decimals: number): Prices {
  const moved = (price: number) => (price > 0 ? smartRoundPrice(price, factor, step, decimals) : price)
  return {
    sell_price: moved(prices.sell_price),
    wholesale_price: prices.wholesale_price === null ? null : moved(prices.wholesale_price),
    price_tiers: prices.price_tiers?.map((tier) => ({ ...tier, price: moved(tier.price) })) ?? null,
    units_json:
      prices.units_json?.map((pack) => ({ ...pack, price: pack.price && moved(pack.price) })) ?? null,
  }
}
