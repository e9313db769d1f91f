import { lostOnTheWay, type TillPrices } from '#src/domain/cart/measure.ts'
import { planRuleDiscounts } from '#src/domain/cart/rule-discounts.ts'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { priceInPack } from '#src/domain/catalogue/packs.ts'
import { computeRuleDiscounts } from '#src/domain/promotions/engine.ts'
import { isPromotionActiveOn, type PromotionTerms, promotionTerms } from '#src/domain/promotions/promotion.ts'
import { claimedRules, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import { featuresOf, type PriceRows } from './sale-pricing.ts'

/** What the promotions of a sale followed from at one time. */
export function promotionsIn(rows: PriceRows, sale: SaleInput): PromotionTerms {
  const [store] = rows.stores
  const terms = promotionTerms.parse({
    // In a store that has none, none run.
    running: store && featuresOf(store).promotions ? rows.promotions : [],
    stacking: rows.settings.find(({ id }) => id === 'promotions_stacking')?.value,
    customer_id: sale.customer_id,
    customer_type: rows.customers[0]?.customer_type,
    categories: Object.fromEntries(rows.products.map((product) => [product.id, product.category_id])),
  })
  const day = store?.day ?? ''
  return { ...terms, running: terms.running.filter((promotion) => isPromotionActiveOn(promotion, day)) }
}

export const namesPromotions = (sale: SaleInput, items: readonly SaleItemInput[]): boolean =>
  [sale, ...items].some((part) => claimedRules(part).length > 0)

/** In the order of the sale's lines, and off the whole invoice. */
export interface GivenDiscounts {
  lines: readonly number[]
  invoice: number
}

/** What the promotions that run give for the sale's own lines, worked out as the till does it. */
export function givenDiscounts(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  { promotions: terms, prices }: { promotions?: PromotionTerms | null; prices: TillPrices },
): GivenDiscounts {
  if (!terms) return { lines: items.map(() => 0), invoice: 0 }
  const lines = items.map((item, place) => ({
    lineId: String(place),
    productId: item.product_id ?? '',
    quantity: item.quantity,
    unitPrice: exactPrice(item, prices),
    discount: Math.max(0, item.discount - sumOf(claimedRules(item))),
    ruleDiscounts: [],
  }))
  const entries = computeRuleDiscounts(terms.running, {
    lines,
    // Each line travels with four decimals: a minimum that the till has seen reached is reached.
    subtotal: cartSubtotal(lines) + lines.length * lostOnTheWay,
    categoryOf: (id) => terms.categories[id] ?? null,
    customerType: terms.customer_type,
    stacking: terms.stacking,
    decimals: prices.decimals,
  })
  const plan = planRuleDiscounts({ items: lines, invoiceRuleDiscounts: [] }, entries)
  const claims = [...items, sale].map(claimedRules)
  const given = [...lines.map((_, place) => plan?.items[place]?.ruleDiscounts), plan?.invoiceRuleDiscounts]
  const amounts = given.map((discounts = []) => sumOf(discounts))
  const [invoice = 0, ...ofLines] = noMoreThan(claims.map(sumOf), amounts).reverse()
  return { lines: ofLines.reverse(), invoice }
}

/** A pack's price by the piece travels with four decimals, and half a coin may hang on the others. */
function exactPrice(item: SaleItemInput, { products }: TillPrices): number {
  const exact = priceInPack(products.get(item.product_id ?? '')?.units_json ?? [], item)
  return exact !== null && Math.abs(exact - item.unit_price) <= lostOnTheWay ? exact : item.unit_price
}

/**
 * What was claimed somewhere else than it was given counts there. What nobody has claimed is left out: it is no allowance
 * for a discount by hand.
 */
function noMoreThan(claimed: readonly number[], given: readonly number[]): number[] {
  const met = given.map((amount, place) => Math.min(amount, claimed[place] ?? 0))
  const left = given.reduce((sum, amount, place) => sum + amount - (met[place] ?? 0), 0)
  const open = claimed.reduce((sum, amount, place) => sum + amount - (met[place] ?? 0), 0)
  const share = left > 0 ? Math.min(1, open / left) : 0
  return given.map((amount, place) => {
    const own = met[place] ?? 0
    return own + (amount - own) * share
  })
}

export const sumOf = (discounts: readonly { amount: number }[]) =>
  discounts.reduce((sum, { amount }) => sum + amount, 0)
