import type { PosProduct, PriceTier } from '../catalogue/records.ts'

export type BatchPick = { batchId: string; batchNumber: string; qty: number; expiryDate: string | null }

export type RuleDiscount = { ruleId: string; amount: number; label: string }

/** One line of the cart. Prices are before tax; tax is added on top of the discounted amounts. */
export type CartLine = {
  lineId: string
  productId: string
  productName: string
  unitPrice: number
  quantity: number
  /** Money off the whole line, not off each unit. */
  discount: number
  /** Stock known when the line was added; 0 leaves later quantities unlimited. For a bundle: complete sets. */
  stockQty: number
  isService: boolean
  /** The price before customer, tier or list pricing. */
  basePrice: number
  priceTiers: readonly PriceTier[]
  minOrderQty: number
  /** Typed or forced: automatic pricing leaves the line alone. */
  manualPrice: boolean
  unitName: string | null
  customerPrice: number | null
  /** Given on top of `quantity`, never charged. */
  freeQty: number
  serials: readonly string[]
  taxRateId: string | null
  taxRate: number
  taxAmount: number
  trackSerial: boolean
  trackBatch: boolean
  serialIds: readonly string[]
  batchPicks: readonly BatchPick[]
  /** Why the price differs from the base. */
  priceLabel: string | null
  meta: Readonly<Record<string, unknown>>
  /** The product's attributes, for the rules of extensions; left out where this device doesn't know the product. */
  attrs?: PosProduct['attrs'] | undefined
  /** For promotions; left out like `attrs`. */
  categoryId?: string | null | undefined
  note: string | null
  ruleDiscounts: readonly RuleDiscount[]
}

/** Why a line that came from a document has a price that no other piece gets. */
export const agreedPrice = 'سعر متفق عليه'

export type LineChoice = { price: number; qty: number; base: number; manual: boolean; special: number | null }

export function newCartLine(product: PosProduct, choice: LineChoice): CartLine {
  return {
    lineId: newLineId(),
    productId: product.id,
    productName: product.name,
    unitPrice: choice.price,
    quantity: choice.qty,
    discount: 0,
    stockQty: product.has_recipe ? 0 : product.stock_qty,
    isService: product.is_service,
    basePrice: choice.base,
    priceTiers: product.price_tiers,
    minOrderQty: product.min_order_qty,
    manualPrice: choice.manual,
    unitName: product.unit || null,
    customerPrice: choice.special,
    freeQty: 0,
    serials: [],
    taxRateId: product.tax_rate_id,
    taxRate: 0,
    taxAmount: 0,
    trackSerial: product.track_serial,
    trackBatch: product.track_batch,
    serialIds: [],
    batchPicks: [],
    priceLabel: null,
    meta: {},
    attrs: product.attrs,
    categoryId: product.category_id,
    note: null,
    ruleDiscounts: [],
  }
}

/** The price of the highest tier that the quantity reaches, else `start`. */
export function tierPrice(tiers: readonly PriceTier[], quantity: number, start: number): number {
  return tiers.reduce((price, tier) => (tier.qty <= quantity ? tier.price : price), start)
}

/** What the line costs by itself for a quantity: a customer's price, else the tiers, else its own price. */
export function effectiveUnitPrice(line: CartLine, quantity: number, tieredPricing = true): number {
  if (line.customerPrice !== null && line.customerPrice > 0) return line.customerPrice
  if (!tieredPricing || line.priceTiers.length === 0) return line.unitPrice
  return tierPrice(line.priceTiers, quantity, line.basePrice > 0 ? line.basePrice : line.unitPrice)
}

let lineCount = 0

export function newLineId(): string {
  // Browsers offer random identifiers on secure pages only; a till may run on plain http in its own network.
  if (typeof crypto !== 'undefined' && 'randomUUID' in crypto) return crypto.randomUUID()
  lineCount += 1
  return `line-${Date.now().toString(36)}-${lineCount}`
}
