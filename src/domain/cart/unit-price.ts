import { priceInPack } from '../catalogue/packs.ts'
import type { PosProduct, PriceTier } from '../catalogue/records.ts'
import { tierPrice } from './line.ts'

/** The till and the server ask these functions what a unit costs. */

export type PriceTerms = {
  /** The store sells wholesale: that price is then the product's own. */
  isWholesale: boolean
  /** Prices by quantity are in use. */
  isTiered: boolean
}

type Priced = Pick<PosProduct, 'sell_price' | 'wholesale_price' | 'price_tiers' | 'units_json'>
type Amount = { quantity: number; meta?: Readonly<Record<string, unknown>> | null | undefined }

/** Where the price of a product begins, before quantities, packs and customers. */
export const startingPrice = (
  { sell_price, wholesale_price }: Pick<Priced, 'sell_price' | 'wholesale_price'>,
  isWholesale: boolean,
): number => (isWholesale ? wholesale_price : null) ?? sell_price

/** What one unit costs everybody: in its pack, and by the piece at this quantity. */
export function ownPrices(product: Priced, line: Amount, { isWholesale, isTiered }: PriceTerms) {
  const start = startingPrice(product, isWholesale)
  return {
    inPack: priceInPack(product.units_json, line),
    byPiece: isTiered ? tierPrice(product.price_tiers, line.quantity, start) : start,
  }
}

/**
 * What one unit costs this customer. `offers` are the prices by quantity that he has, in the order in which they count:
 * his own, his list's, the store's default list's. Null when none of them has the product.
 */
export function customerPrice(
  offers: readonly (readonly PriceTier[] | null)[],
  quantity: number,
): number | null {
  for (const offer of offers) {
    const price = tierPrice(offer ?? [], quantity, 0)
    if (price > 0) return price
  }
  return null
}
