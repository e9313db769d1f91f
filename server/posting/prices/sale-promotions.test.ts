/*
 * Plays 3000 random carts through the till's own calculation and then through the server's check,
 * which must not object to any of them. Each round draws promotions, products and lines, lets the
 * engine and the cart plan the discounts, and turns the totals into the payload that a till sends.
 * `measureSale` then gets that payload with the same products and terms. What differs between the
 * two sides is the precision that prices lose on the way.
 */
import { expect, it } from 'vitest'
import { newCartLine } from '#src/domain/cart/line.ts'
import type { KnownProduct } from '#src/domain/cart/measure.ts'
import { planRuleDiscounts } from '#src/domain/cart/rule-discounts.ts'
import { cartSubtotal, computeCartTotals } from '#src/domain/cart/totals.ts'
import { packLabel, packUnitPrice } from '#src/domain/catalogue/packs.ts'
import { type PosProduct, posProduct } from '#src/domain/catalogue/records.ts'
import { computeRuleDiscounts } from '#src/domain/promotions/engine.ts'
import { promotionTerms } from '#src/domain/promotions/promotion.ts'
import { buildSaleItemsPayload, ruleDiscountsMeta } from '#src/domain/sales/sale-payload.ts'
import { randomPromotion } from '#tests/harness/promotions-by-hand.ts'
import { seeded } from '#tests/harness/seeded.ts'
import { saleInput, saleItemInput } from '../sale-input.ts'
import { measureSale } from './sale-measure.ts'

const products = Array.from({ length: 6 }, (_, place) => `00000000-0000-4000-8000-00000000000${place}`)

/** At a price with two or three decimals, or in packs whose pieces have endless ones. */
function productOf(id: string, random: () => number) {
  // From 1 up to and including `most`, never 0.
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  const isPacked = random() < 0.3
  // 2 to 12 pieces for 1 to 50: a pack of 3 for 10 comes to 3.333… a piece, which four decimals
  // can't hold.
  const packs = isPacked ? [{ name: 'كرتون', factor: 1 + upTo(11), price: upTo(50) }] : []
  // A piece of a packed product costs 100 by itself but at most 25 in its pack, so taking one
  // price for the other would show at once. The rest cost quarters up to 100 or thousandths up to
  // 4.
  const sell_price = isPacked ? 100 : random() < 0.5 ? upTo(400) / 4 : upTo(4000) / 1000
  const product = posProduct.parse({ id, name: 'صنف', sell_price, units_json: packs })
  return { ...product, parts: [], hasRecipe: false, offers: [] }
}

it('prices that travel with four decimals never take a discount from a customer', () => {
  // A fixed seed repeats the same carts on each run, so a failing round can be found again.
  const random = seeded(5)
  const upTo = (most: number) => 1 + Math.floor(random() * most)
  for (let round = 0; round < 3000; round += 1) {
    // 0, 1 or 2.
    const decimals = upTo(3) - 1
    // One to three promotions at once. Products at odd places are in category `x` and the others
    // in none.
    const terms = promotionTerms.parse({
      running: Array.from({ length: upTo(3) }, (_, place) => ({
        id: `p${place}`,
        name: 'عرض',
        ...randomPromotion(random, products, ['x']),
      })),
      stacking: random() < 0.3 ? 'best' : 'all',
      categories: Object.fromEntries(products.map((id, place) => [id, place % 2 ? 'x' : null])),
    })
    const known = new Map(products.map((id) => [id, productOf(id, random)]))
    const items = Array.from({ length: upTo(8) }, () => {
      const product = known.get(products[upTo(6) - 1] as string) as KnownProduct & PosProduct
      const [pack] = product.units_json
      // Packs are sold whole, as one to three times their factor. Loose goods have 1 to 20 pieces
      // or, in three cases of ten, a weight-like quantity with up to four decimals.
      const qty = pack ? pack.factor * upTo(3) : random() < 0.3 ? upTo(50_000) / 10_000 : upTo(20)
      const price = (pack && packUnitPrice(pack)) ?? product.sell_price
      // Price and base are the same and nothing is manual, so no line carries a change by hand.
      const line = newCartLine(product, { price, qty, base: price, manual: false, special: null })
      return { ...line, taxRate: upTo(2) * 5, meta: pack ? { pack: packLabel(pack) } : {} }
    })
    const entries = computeRuleDiscounts(terms.running, {
      lines: items,
      subtotal: cartSubtotal(items),
      categoryOf: (id) => terms.categories[id] ?? null,
      customerType: null,
      stacking: terms.stacking,
      decimals,
    })
    // Without a plan the cart stays as it was.
    const cart = planRuleDiscounts({ items, invoiceRuleDiscounts: [] }, entries) ?? {
      items,
      invoiceRuleDiscounts: [],
    }
    // Only what is off the whole invoice; discounts on single lines are already in `cart.items`.
    const promoDiscount = cart.invoiceRuleDiscounts.reduce((sum, { amount }) => sum + amount, 0)
    const totals = computeCartTotals({
      items: cart.items,
      promoDiscount,
      decimals,
      invoiceDiscount: 0,
      loyaltyDiscount: 0,
      couponDiscount: 0,
      extraFee: 0,
      defaultTaxRate: 0,
      paid: 0,
      splitCash: 0,
    })
    // From here on only what a till sends is used, while the totals below still come from the
    // exact prices.
    const lines = buildSaleItemsPayload(totals.tax.items).map((item) => saleItemInput.parse(item))
    const sale = saleInput.parse({
      id: products[0],
      subtotal: totals.subtotal,
      discount: totals.effectiveInvoiceDiscount,
      tax: totals.tax.totalTax,
      total: totals.total,
      paid: totals.total,
      meta: ruleDiscountsMeta(cart.invoiceRuleDiscounts),
    })
    const prices = {
      products: known,
      options: new Map(),
      isWholesale: false,
      isTiered: false,
      taxRates: [],
      defaultTaxRate: 0,
      decimals,
    }
    // A seller without the right to discounts, with no coupon, approval or source document:
    // promotions alone can justify what is missing from the full price.
    const facts = {
      settings: {},
      prices,
      coupon: null,
      source: null,
      approved: null,
      smallChange: 1,
      mayDiscount: false,
      isAdmin: false,
      promotions: terms,
    }
    const { objection } = measureSale(sale, lines, facts)
    // A failure shows how far the sum due is from the total, and in which round; the message holds
    // the whole input to replay it.
    expect(
      objection && { objection: objection.due - sale.total, round },
      JSON.stringify({ sale, lines, terms, decimals }),
    ).toBeNull()
  }
})
