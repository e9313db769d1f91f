import { lostOnTheWay, type PriceList } from '#src/domain/cart/measure.ts'
import { planRuleDiscounts } from '#src/domain/cart/rule-discounts.ts'
import { cartSubtotal } from '#src/domain/cart/totals.ts'
import { priceInPack } from '#src/domain/catalogue/packs.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import { computeRuleDiscounts } from '#src/domain/promotions/engine.ts'
import { type PromotionTerms, promotionTerms } from '#src/domain/promotions/promotion.ts'
import type { Db } from '../../database/connection.ts'
import { claimedRules, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import { featuresOf, type PricingStore } from './sale-pricing.ts'

export interface SalePromotions {
  terms: PromotionTerms
  /** Those that have become others since a queued sale was made: the till is believed what they gave. */
  changed: readonly string[]
}

/**
 * Reads what the promotions of a sale follow from; null for a sale that names none. One made online is measured against now,
 * whatever day it is booked on, and a queued one, made at `since`, against all that ran from then until now.
 */
export async function promotionsOfSale(
  db: Db,
  sale: SaleInput,
  items: readonly SaleItemInput[],
  since: string | null,
): Promise<SalePromotions | null> {
  const claimed = [sale, ...items].flatMap(claimedRules).map(({ rule_id }) => rule_id)
  if (claimed.length === 0) return null
  const products = items.flatMap((item) => item.product_id ?? [])
  const row = await db.row<{ changed: string[] }>`
    with days as (
      select app.today()::text as last, coalesce(app.local_date(${since}::timestamptz), app.today())::text as first
    )
    select (select coalesce(jsonb_agg(to_jsonb(p) order by p.created_at, p.id), '[]')
              from days join promotions p on p.is_active and (start_date = '' or start_date <= last)
               and (end_date = '' or end_date >= first)) as running,
           (select value from settings where key = 'promotions_stacking') as stacking,
           ${sale.customer_id}::uuid as customer_id,
           (select customer_type from customers where id = ${sale.customer_id}) as customer_type,
           (select coalesce(jsonb_object_agg(id, category_id), '{}') from products where id = any(${products}::uuid[])) as categories,
           array(select id from unnest(${claimed.filter(isUuid)}::uuid[]) c (id)
                  where exists (select from price_changes h where h.about in (c.id, ${sale.customer_id}, app.store_id())
                                   and h.changed_at > ${since})) as changed`
  return row ? { terms: promotionTerms.parse(row), changed: row.changed } : null
}

/** What the promotions that run give for the sale's own lines, worked out as the till does it. */
export function givenDiscounts(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  { promotions, prices }: { promotions?: SalePromotions | null; prices: PriceList },
): { lines: readonly number[]; invoice: number } {
  if (!promotions) return { lines: items.map(() => 0), invoice: 0 }
  const { terms, changed } = promotions
  const lines = items.map((item, place) => ({
    lineId: String(place),
    productId: item.product_id ?? '',
    quantity: item.quantity,
    unitPrice: exactPrice(item, prices),
    discount: Math.max(0, item.discount - sumOf(claimedRules(item))),
    ruleDiscounts: [],
  }))
  const entries = computeRuleDiscounts(
    terms.running.filter(({ id }) => !changed.includes(id)),
    {
      lines,
      // Each line travels with four decimals: a minimum that the till has seen reached is reached.
      subtotal: cartSubtotal(lines) + lines.length * lostOnTheWay,
      categoryOf: (id) => terms.categories[id] ?? null,
      customerType: terms.customer_type,
      stacking: terms.stacking,
      decimals: prices.decimals,
    },
  )
  const plan = planRuleDiscounts({ items: lines, invoiceRuleDiscounts: [] }, entries)
  const claims = [...items, sale].map(claimedRules)
  const given = [...lines.map((_, place) => plan?.items[place]?.ruleDiscounts), plan?.invoiceRuleDiscounts]
  const amounts = given.map((discounts = [], place) => {
    const claimed = claims[place] ?? []
    // It may have been in another category.
    if (prices.products.get(items[place]?.product_id ?? '')?.hasChanged) return sumOf(claimed)
    return sumOf(discounts) + sumOf(claimed.filter(({ rule_id }) => changed.includes(rule_id)))
  })
  const [invoice = 0, ...ofLines] = noMoreThan(claims.map(sumOf), amounts).reverse()
  return { lines: ofLines.reverse(), invoice }
}

/** A pack's price by the piece travels with four decimals, and half a coin may hang on the others. */
function exactPrice(item: SaleItemInput, { products }: PriceList): number {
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

/** In a store that has none, none run. */
export const withFeature = (promotions: SalePromotions | null, store: PricingStore): SalePromotions | null =>
  promotions && !featuresOf(store).promotions
    ? { ...promotions, terms: { ...promotions.terms, running: [] } }
    : promotions
