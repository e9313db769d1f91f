import { round4 } from '#src/core/rounding.ts'
import { priceWithModifiers, readModifierChoices } from '../catalogue/modifiers.ts'
import { fillsPack } from '../catalogue/packs.ts'
import type { PriceRequest } from '../catalogue/pricing.ts'
import { dishesOfMeta } from '../orders/sold-dishes.ts'
import { dishOfLine, isGranted } from './adding.ts'
import { type CartState, changedLine, type SpecialPrices, withLine } from './cart-state.ts'
import { type CartLine, effectiveUnitPrice, newLineId, tierPrice } from './line.ts'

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

/**
 * The lines with so many pieces of one, and which of them has changed. An order lends its price to its own pieces: further
 * ones are a line of their own, at what they cost now.
 */
export function withMore(
  items: readonly CartLine[],
  index: number,
  quantity: number,
  tieredPricing: boolean,
): { items: readonly CartLine[]; lineId: string } {
  const line = items[index] as CartLine
  const dishes = isGranted(line) ? dishesOfMeta(line.meta) : []
  const lent = dishes.length > 0 ? round4(dishes.reduce((sum, dish) => sum + dish.pieces, 0)) : quantity
  const own = withLine(items, index, withQuantity(line, Math.min(quantity, lent), tieredPricing))
  const more = round4(quantity - lent)
  if (more <= 0) return { items: own, lineId: line.lineId }
  const place = own.findIndex((other) => !isGranted(other) && dishOfLine(other) === dishOfLine(line))
  const alike = own[place]
  const grown = alike
    ? withQuantity(alike, round4(alike.quantity + more), tieredPricing)
    : furtherPieces(line, more, tieredPricing)
  return {
    items: alike ? withLine(own, place, grown) : own.toSpliced(index + 1, 0, grown),
    lineId: grown.lineId,
  }
}

/** So many more of a line that has a document's price: a line of their own, at what they cost now. */
export function furtherPieces(line: CartLine, quantity: number, tieredPricing: boolean): CartLine {
  const more = forNextCustomer({ ...line, quantity: line.quantity + quantity }, quantity, tieredPricing)
  const choices = readModifierChoices(more.meta)
  const base = startingPrice(line)
  return {
    ...more,
    lineId: newLineId(),
    ...(choices.length > 0 && {
      unitPrice: priceWithModifiers(base, choices),
      priceLabel: null,
      meta: { ...more.meta, modifiers_base: base },
    }),
  }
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
