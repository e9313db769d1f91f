import type { PriceRequest } from '../catalogue/pricing.ts'
import { type CartState, changedLine, type SpecialPrices } from './cart-state.ts'
import { type CartLine, effectiveUnitPrice, tierPrice } from './line.ts'

const startingPrice = (line: CartLine) => (line.basePrice > 0 ? line.basePrice : line.unitPrice)

/** The line at the chosen customer's own price, else at what it costs by itself. A typed price stays. */
export function withSpecialPrice(line: CartLine, prices: SpecialPrices, tieredPricing: boolean): CartLine {
  const customerPrice = prices.get(line.productId) ?? null
  if (line.manualPrice) return changedLine(line, { customerPrice })
  const unitPrice = startingPrice(line)
  return changedLine(line, {
    customerPrice,
    unitPrice: effectiveUnitPrice({ ...line, customerPrice, unitPrice }, line.quantity, tieredPricing),
    priceLabel: customerPrice !== null && customerPrice > 0 ? 'سعر خاص' : null,
  })
}

/** What to ask for a line; the price without any list is the one that its quantity has reached. */
export function priceRequest(
  line: CartLine,
  { priceCustomerId, tieredPricingEnabled }: Pick<CartState, 'priceCustomerId' | 'tieredPricingEnabled'>,
): PriceRequest {
  const start = startingPrice(line)
  return {
    productId: line.productId,
    customerId: priceCustomerId,
    qty: line.quantity,
    basePrice: tieredPricingEnabled ? tierPrice(line.priceTiers, line.quantity, start) : start,
  }
}

type Customer = Pick<CartState, 'priceCustomerId' | 'priceListName' | 'customerPrices'>

/**
 * Puts an answered price on its line. By now the cashier may have typed a price, changed the quantity or chosen somebody
 * else: then the answer is to a question that nobody asks any more.
 */
export function withResolvedPrice(
  line: CartLine,
  asked: PriceRequest,
  price: number,
  { priceCustomerId, priceListName, customerPrices }: Customer,
): CartLine {
  if (line.manualPrice || line.quantity !== asked.qty || priceCustomerId !== asked.customerId) return line
  const special = customerPrices.get(line.productId) ?? 0
  if (special > 0) {
    return changedLine(line, { unitPrice: price, customerPrice: special, priceLabel: 'سعر خاص' })
  }
  const isListed = Math.abs(price - asked.basePrice) > 0.0001
  return changedLine(line, {
    unitPrice: price,
    customerPrice: null,
    priceLabel: isListed ? `قائمة: ${priceListName || 'أسعار'}` : null,
  })
}
