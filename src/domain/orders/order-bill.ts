/*
 * Works out what an order comes to if it is paid under the given rules, and changes neither dishes
 * nor rules. Dishes become cart lines, offers are computed for them and planned onto lines and
 * invoice, and only then follow subtotal, serving, tax and the sum due. That order matters:
 * serving is reckoned on the planned lines before the invoice discount, while the tax needs both
 * that discount and the fees.
 */
import { roundMoney } from '#src/core/rounding.ts'
import { planRuleDiscounts } from '../cart/rule-discounts.ts'
import { cartSubtotal, splitTaxByRate, totalDue } from '../cart/totals.ts'
import { resolveTaxRate } from '../catalogue/tax.ts'
import { computeRuleDiscounts, type PromotionContext } from '../promotions/engine.ts'
import type { Promotion } from '../promotions/promotion.ts'
import { type ServiceCharge, serviceChargeAmount, servicePercent } from './service-charge.ts'

export type BilledLine = {
  item: {
    product_id?: string | null
    unit_price: number
    products?: { tax_rate_id: string | null; category_id?: string | null } | null | undefined
  }
  quantity: number
}

/** What bills of a store depend on beside their dishes. */
export interface BillRules {
  rates: Parameters<typeof resolveTaxRate>[0]
  /** Where the store has no rates of its own. */
  taxRate: number
  service: ServiceCharge
  decimals: number
  /** Those that run on the day on which the bill is paid. */
  promotions: readonly Promotion[]
  stacking?: PromotionContext['stacking']
}

export interface OrderBill {
  due: number
  /** Of it. */
  tax: number
  service: number
}

/** What the till will ask for dishes of an order: with offers, tax and fees, by the till's own arithmetic. */
export function orderBill(
  {
    orderType,
    customerType = null,
    deliveryFee = 0,
  }: { orderType: string; customerType?: string | null; deliveryFee?: number | undefined },
  dishes: readonly BilledLine[],
  { rates, taxRate, service, decimals, promotions, stacking = 'all' }: BillRules,
): OrderBill {
  // The position serves as line id, so a product ordered twice stays two lines.
  const ordered = dishes.map(({ item, quantity }, place) => ({
    lineId: String(place),
    productId: item.product_id ?? '',
    unitPrice: item.unit_price,
    quantity,
    discount: 0,
    ruleDiscounts: [],
    taxRate: resolveTaxRate(rates, item.products?.tax_rate_id ?? null, taxRate),
  }))
  // A dish without a product or a category ends up with null, which `categoryOf` also returns for
  // an unknown id.
  const categories = new Map(dishes.map(({ item }) => [item.product_id, item.products?.category_id ?? null]))
  const discounts = computeRuleDiscounts(promotions, {
    lines: ordered,
    subtotal: cartSubtotal(ordered),
    categoryOf: (productId) => categories.get(productId) ?? null,
    customerType,
    stacking,
    decimals,
  })
  const cart = { items: ordered, invoiceRuleDiscounts: [] }
  // Without a plan the cart stays as built, with nothing off the invoice.
  const { items: lines, invoiceRuleDiscounts } = planRuleDiscounts(cart, discounts) ?? cart
  const subtotal = cartSubtotal(lines)
  const offInvoice = invoiceRuleDiscounts.reduce((sum, { amount }) => sum + amount, 0)
  // Offers on the invoice can't take off more than the dishes cost: 70 and 60 off a subtotal of
  // 100 make 100, not 130.
  const discount = roundMoney(Math.min(subtotal, offInvoice), decimals)
  const serviceCharge = roundMoney(serviceChargeAmount(lines, servicePercent(service, orderType)), decimals)
  // Delivery and serving are taxed and added as one fee; the result still names serving by itself.
  const fee = roundMoney(deliveryFee + serviceCharge, decimals)
  const { totalTax: tax } = splitTaxByRate(lines, discount, fee, taxRate, decimals)
  return { due: totalDue(subtotal, { discount, tax, fee }, decimals), tax, service: serviceCharge }
}
