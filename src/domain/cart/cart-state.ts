import { newId } from '#src/core/new-id.ts'
import { formatQty } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import type { PriceRequest } from '../catalogue/pricing.ts'
import type { OrderHeader } from '../orders/order-header.ts'
import type { PromotionTerms } from '../promotions/promotion.ts'
import type { SeenDish } from '../sales/seen-dishes.ts'
import type { CartCoupon } from './coupon.ts'
import type { CartLine, RuleDiscount } from './line.ts'

/** Product id → the chosen customer's own price. */
export type SpecialPrices = ReadonlyMap<string, number>

export type PriceResolver = (request: PriceRequest) => Promise<number>

/** The restaurant order that is being built with the cart. */
export type FoodOrderDraft = {
  orderId: string | null
  orderNumber: string | null
  orderType: 'takeaway' | 'dine_in' | 'delivery'
  tableId: string | null
  tableName: string | null
  guests: number
  customerName: string
  phone: string
  address: string
  deliveryFee: number
  driverName: string
  notes: string
  /** It has been there; `isInKitchen` says whether the cart is still as it was then. */
  sentToKitchen: boolean
  seen: SeenFoodOrder | null
}

/**
 * The order as the server last showed it to this till: what differs later is another waiter's doing. Without an order yet
 * it says that the table was free.
 */
export type SeenFoodOrder = {
  orderType: FoodOrderDraft['orderType']
  tableId: string | null
  items: readonly SeenDish[]
  /** The cart's dishes at that time, as `dishesOf` writes them. */
  dishes: string
  /** What stood on it beside its dishes, and then what this till has tried to write there without an answer. */
  headers?: readonly OrderHeader[]
}

export const newFoodOrder = (): FoodOrderDraft => ({
  orderId: null,
  orderNumber: null,
  orderType: 'takeaway',
  tableId: null,
  tableName: null,
  guests: 1,
  customerName: '',
  phone: '',
  address: '',
  deliveryFee: 0,
  driverName: '',
  notes: '',
  sentToKitchen: false,
  seen: null,
})

/** Somebody has typed something for it, or the kitchen has it. */
export const isBegun = (order: FoodOrderDraft): boolean =>
  JSON.stringify(order) !== JSON.stringify(newFoodOrder())

export type CartState = {
  /**
   * The sale that this cart becomes, however often it is sent. It belongs to the cart and not to what is in it: the
   * next customer may buy the same.
   */
  saleId: string
  /** A line that did not change stays the same object, so that the screen draws only the one that did. */
  items: readonly CartLine[]
  selectedRow: number | null
  customerPrices: SpecialPrices
  tieredPricingEnabled: boolean
  /** The customer whose price list is in force. */
  priceCustomerId: string | null
  priceListName: string | null
  resolver: PriceResolver | null
  invoiceRuleDiscounts: readonly RuleDiscount[]
  /** What the server has said of the promotions when it refused this cart: it counts before all that the till knows. */
  promotionTerms: PromotionTerms | null
  /** Kept by its terms: `cartCoupon` says what it takes off. */
  coupon: CartCoupon | null
  foodOrder: FoodOrderDraft
}

export const newCart = (): CartState => ({
  saleId: newId(),
  items: [],
  selectedRow: null,
  customerPrices: new Map(),
  tieredPricingEnabled: true,
  priceCustomerId: null,
  priceListName: null,
  resolver: null,
  invoiceRuleDiscounts: [],
  promotionTerms: null,
  coupon: null,
  foodOrder: newFoodOrder(),
})

/** The line with the patch, or the line itself where the patch changes nothing. */
export function changedLine(line: CartLine, patch: Partial<CartLine>): CartLine {
  const differs = (Object.keys(patch) as (keyof CartLine)[]).some((key) => !Object.is(line[key], patch[key]))
  if (!differs) return line
  const changed = { ...line, ...patch }
  const worth = changed.unitPrice * changed.quantity
  if (patch.discount !== undefined || changed.discount <= worth) return changed
  // Fewer or cheaper goods are worth less than was taken off them: their part of it stays, and no line falls below nothing.
  const before = Math.max(line.discount, line.unitPrice * line.quantity)
  return { ...changed, discount: round4((line.discount * worth) / before) }
}

/** The list with one line replaced. */
export const withLine = (items: readonly CartLine[], index: number, line: CartLine): readonly CartLine[] =>
  items[index] === line ? items : items.with(index, line)

/** The list itself where no line became another. */
export function changedLines(
  items: readonly CartLine[],
  change: (line: CartLine) => CartLine,
): readonly CartLine[] {
  const changed = items.map(change)
  return changed.every((line, index) => line === items[index]) ? items : changed
}

/** A wanted quantity and what there is, as refusals say them: in whole numbers, unless these are the same. */
export function wholeNumbers(wanted: number, stock: number): [string, string] {
  const whole = [wanted.toFixed(0), stock.toFixed(0)] as const
  return whole[0] === whole[1] ? [formatQty(wanted), formatQty(stock)] : [...whole]
}
