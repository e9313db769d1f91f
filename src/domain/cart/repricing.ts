import { priceWithModifiers, readModifierChoices } from '../catalogue/modifiers.ts'
import { fillsPack } from '../catalogue/packs.ts'
import type { PriceRequest } from '../catalogue/pricing.ts'
import { type CartState, changedLine, type SpecialPrices } from './cart-state.ts'
import { type CartLine, effectiveUnitPrice, tierPrice } from './line.ts'

const startingPrice = (line: CartLine) => (line.basePrice > 0 ? line.basePrice : line.unitPrice)

/** The line with another quantity and what that costs. Which pieces it is made of has to be said again. */
export function withQuantity(line: CartLine, quantity: number, tieredPricing: boolean): CartLine {
  const pieces = fillsPack({ quantity, meta: line.meta }) ? line : bySinglePiece(line)
  return changedLine(pieces, {
    quantity,
    unitPrice: pieces.manualPrice ? pieces.unitPrice : effectiveUnitPrice(pieces, quantity, tieredPricing),
    batchPicks: [],
    serialIds: [],
  })
}

/** A pack that was opened: what is left of it costs what single pieces do. */
function bySinglePiece(line: CartLine): CartLine {
  const { pack: _, ...meta } = line.meta
  const choices = readModifierChoices(meta)
  const isPlain = choices.length === 0
  const unitPrice = isPlain ? startingPrice(line) : priceWithModifiers(startingPrice(line), choices)
  const base = isPlain ? {} : { modifiers_base: startingPrice(line) }
  return { ...line, unitPrice, manualPrice: !isPlain, meta: { ...meta, ...base } }
}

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

/** Pieces of a line for the next customer, with nothing that this one was given. Packs and options keep their prices. */
export function forNextCustomer(line: CartLine, quantity: number, tieredPricing: boolean): CartLine {
  // The dishes of a table's order were its own guests'.
  const { dishes: _, ...meta } = line.meta
  const { pack, modifiers } = meta
  const pieces =
    quantity === line.quantity
      ? line
      : {
          ...line,
          quantity,
          meta,
          manualPrice: line.manualPrice && Boolean(pack ?? modifiers),
          discount: 0,
          ruleDiscounts: [],
          freeQty: 0,
          serials: [],
          serialIds: [],
          batchPicks: [],
        }
  return withSpecialPrice(pieces, new Map(), tieredPricing)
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
