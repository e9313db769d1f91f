import { round4 } from '#src/core/rounding.ts'
import { agreedPrice, type CartLine, newCartLine, tierPrice } from '../cart/line.ts'
import { bundleAvailableSets, parseBundleComponents } from '../catalogue/bundles.ts'
import { type PosProduct, posProduct, type TaxRate } from '../catalogue/records.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import type { CartHandoffItem } from './handoff-record.ts'

export type HandoffLineOptions = {
  pricesIncludeTax: boolean
  /** The order has taken its goods from the stock already. */
  isStorefrontOrder: boolean
  /**
   * `agreed` with the customer: no list of theirs replaces them. `present` are those of the product, and the customer's own
   * count. `handed` begin with what the page has sent, and follow the customer.
   */
  prices: 'agreed' | 'present' | 'handed'
  useWholesale: boolean
  taxRates: readonly TaxRate[]
  defaultTaxRate: number
}

/** An amount that holds its tax, without it: cart prices are before tax. */
export const withoutTax = (amount: number, taxRate: number): number => round4(amount / (1 + taxRate / 100))

/** `products` are those of the whole cart and the parts of its bundles; the item's own may be missing. */
export function buildHandoffLine(
  item: CartHandoffItem,
  products: ReadonlyMap<string, PosProduct>,
  options: HandoffLineOptions,
): CartLine {
  const { pricesIncludeTax, isStorefrontOrder, prices, useWholesale, taxRates, defaultTaxRate } = options
  const { quantity } = item
  const known = products.get(item.productId)
  const product = known ?? posProduct.parse({ id: item.productId, name: item.productName })
  const taxRate = resolveTaxRate(taxRates, product.tax_rate_id, defaultTaxRate)
  const net = (amount: number) => (pricesIncludeTax && taxRate > 0 ? withoutTax(amount, taxRate) : amount)
  const base = (useWholesale ? product.wholesale_price : null) ?? product.sell_price
  const price = tierPrice(product.price_tiers, quantity, base)
  const line = newCartLine(product, { price, qty: quantity, base, manual: false, special: null })
  const isAgreed = prices === 'agreed' || pricesIncludeTax
  const handed = {
    unitPrice: net(item.unitPrice),
    // Further pieces cost what the product does.
    ...(!(known && isAgreed) && { basePrice: net(item.unitPrice), priceTiers: [] }),
    manualPrice: isAgreed,
    priceLabel: isAgreed ? agreedPrice : null,
  }
  const bundle = known && partsOf(known, products)
  const stock = bundle ? bundle.sets : line.stockQty
  return {
    ...line,
    ...((!known || isAgreed || prices === 'handed') && handed),
    productName: item.productName,
    discount: item.discount > 0 ? net(item.discount) : item.discount,
    stockQty: isStorefrontOrder && !product.has_recipe ? stock + quantity : known ? stock : item.stockQty,
    isService: bundle !== undefined || product.is_service,
    minOrderQty: 0,
    unitName: known?.unit || null,
    taxRate,
    meta: { ...(bundle && { bundle_components: bundle.components }), ...item.meta },
    attrs: known?.attrs,
    categoryId: known?.category_id,
    note: item.note?.trim() || null,
  }
}

/** What a bundle takes from the shelf, and how many of it there are; 0 where only services are in it. */
function partsOf(product: PosProduct, products: ReadonlyMap<string, PosProduct>) {
  const components = parseBundleComponents(product.attrs)
  if (components.length === 0) return undefined
  const sets = bundleAvailableSets(components, (id) => products.get(id))
  return {
    components: components.map((part) => ({
      ...part,
      name: products.get(part.product_id)?.name ?? part.name ?? '',
    })),
    sets: Number.isFinite(sets) ? sets : 0,
  }
}
