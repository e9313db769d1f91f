import { round4 } from '#src/core/rounding.ts'
import { isAlwaysThere, type PosProduct } from '../catalogue/records.ts'
import { type CartState, changedLine, wholeNumbers, withLine } from './cart-state.ts'
import { type CartLine, newCartLine } from './line.ts'
import { ownPrices, startingPrice } from './unit-price.ts'

export type AddItemOptions = {
  qty?: number
  priceOverride?: number | null
  useWholesale?: boolean
  meta?: Readonly<Record<string, unknown>>
  note?: string | null
  /** Only for a bundle: how many complete sets its parts allow. */
  bundleSets?: number
}

/** Lines with one key are one line: the same product with the same modifiers and note, by the piece, in one pack or by its price label. */
export function lineMergeKey(productId: string, meta: CartLine['meta'], note: string | null): string {
  const chosen = Array.isArray(meta.modifiers) ? meta.modifiers : []
  const modifiers = chosen
    .map((modifier) => String(modifier?.option_id ?? modifier?.name ?? ''))
    .filter(Boolean)
    .sort()
    .join(',')
  const words = note?.trim() ?? ''
  const unit = meta.by_price === true ? 'by-price' : meta.pack
  const product = typeof unit === 'string' ? `${productId}::u=${unit}` : productId
  return modifiers || words ? `${product}::m=${modifiers}::n=${words}` : product
}

/** The note that a line of this key has. */
export const noteInKey = (key: string): string => key.split(/::n=(.*)/s)[1] ?? ''

export const dishOfLine = ({ productId, meta, note }: CartLine): string => lineMergeKey(productId, meta, note)

/** What a document grants its own pieces, no other piece gets. */
export const isGranted = ({ manualPrice, priceLabel }: CartLine): boolean =>
  manualPrice && priceLabel !== null

type Priced = Pick<CartState, 'items' | 'customerPrices' | 'tieredPricingEnabled'>

export type Addition = { refusal: string } | { refusal: null; items: readonly CartLine[]; lineId: string }

/** The cart with the product in it, on a line of its own or on the one that it belongs to; or why not. */
export function planAddition(cart: Priced, product: PosProduct, options: AddItemOptions = {}): Addition {
  const { qty = 1, priceOverride = null, useWholesale = false, meta = {}, note = null, bundleSets } = options
  const key = lineMergeKey(product.id, meta, note)
  let index = -1
  let total = qty
  for (const [place, line] of cart.items.entries()) {
    if (line.productId !== product.id) continue
    total += line.quantity
    if (index < 0 && !isGranted(line) && dishOfLine(line) === key) index = place
  }
  // Weights add up to a hair more or less than the shelf has.
  const refusal = stockRefusal(product, round4(total), bundleSets)
  if (refusal) return { refusal }

  const found = cart.items[index]
  const quantity = round4((found?.quantity ?? 0) + qty)
  const base = startingPrice(product, useWholesale)
  const special = cart.customerPrices.get(product.id) ?? null
  const terms = { isWholesale: useWholesale, isTiered: cart.tieredPricingEnabled }
  const { byPiece } = ownPrices(product, { quantity, meta }, terms)
  const automatic = special !== null && special > 0 ? special : byPiece
  const isForced = priceOverride !== null
  const words = note?.trim() || null
  const isBundle = bundleSets !== undefined
  const sets = isBundle && { stockQty: Number.isFinite(bundleSets) ? bundleSets : 0 }

  if (found) {
    const merged = changedLine(found, {
      quantity,
      unitPrice: priceOverride ?? (found.manualPrice ? found.unitPrice : automatic),
      manualPrice: found.manualPrice || isForced,
      meta: { ...found.meta, ...meta },
      note: words ?? found.note,
      ...sets,
    })
    return { refusal: null, items: withLine(cart.items, index, merged), lineId: found.lineId }
  }
  const line: CartLine = {
    ...newCartLine(product, {
      price: priceOverride ?? automatic,
      qty: quantity,
      base,
      manual: isForced,
      special,
    }),
    meta: { ...meta },
    note: words,
    isService: isBundle || product.is_service,
    ...sets,
  }
  return { refusal: null, items: [...cart.items, line], lineId: line.lineId }
}

/** `total` counts every line of the product. */
function stockRefusal(product: PosProduct, total: number, bundleSets: number | undefined): string | null {
  const { name, stock_qty: stock } = product
  if (bundleSets !== undefined) {
    if (bundleSets <= 0) return `الطقم "${name}" غير متوفر — أحد مكوّناته نفد من المخزون`
    if (total <= bundleSets) return null
    const [wanted, left] = wholeNumbers(total, bundleSets)
    return `الكمية المطلوبة (${wanted}) تتجاوز المتاح من الطقم "${name}" (${left})`
  }
  if (isAlwaysThere(product)) return null
  if (stock <= 0) return `المنتج "${name}" غير متوفر في المخزون`
  if (total <= stock) return null
  const [wanted, left] = wholeNumbers(total, stock)
  return `الكمية المطلوبة (${wanted}) تتجاوز المخزون المتاح (${left})`
}
