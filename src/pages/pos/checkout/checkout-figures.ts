import { parseNumber } from '#src/core/numbers.ts'
import { roundMoney } from '#src/core/rounding.ts'
import type { CartState } from '#src/domain/cart/cart-state.ts'
import { cartCoupon } from '#src/domain/cart/coupon.ts'
import type { RuleDiscount } from '#src/domain/cart/line.ts'
import { cartSubtotal, computeCartTotals } from '#src/domain/cart/totals.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { serviceChargeAmount } from '#src/domain/orders/service-charge.ts'
import type { CheckoutForm } from './checkout-form.ts'
import type { CheckoutRules } from './checkout-rules.ts'

export type CheckoutCart = Pick<CartState, 'items' | 'invoiceRuleDiscounts' | 'coupon'>
export type CheckoutFigures = ReturnType<typeof checkoutFigures>

const typed = (text: string) => parseNumber(text) ?? 0

/** Every amount of the payment, for the screen and for the sale that is sent. */
export function checkoutFigures(
  cart: CheckoutCart,
  form: CheckoutForm,
  customer: Customer | null,
  { decimals, defaultTaxRate, pointValue }: Pick<CheckoutRules, 'decimals' | 'defaultTaxRate' | 'pointValue'>,
) {
  const money = (amount: number) => roundMoney(amount, decimals)
  const { coupon, discount: couponDiscount, refusal: couponRefusal } = cartCoupon(cart)
  const invoiceDiscount = Math.max(0, typed(form.invoiceDiscount))
  const subtotal = cartSubtotal(cart.items)
  const ruleDiscounts = withinSubtotal(cart.invoiceRuleDiscounts, subtotal)
  const promoDiscount = ruleDiscounts.reduce((sum, rule) => sum + rule.amount, 0)
  const left = subtotal - invoiceDiscount - promoDiscount - couponDiscount
  const redeemable = redeemablePoints(customer, left, pointValue)
  const redeemPoints = Math.min(form.redeemPoints, redeemable)
  const loyaltyDiscount = redeemPoints * pointValue
  const { service_charge_pct: pct, service_exempt: isExempt } = form.values
  const servicePct = isExempt === true ? 0 : Number(pct) || 0
  const serviceCharge = money(serviceChargeAmount(cart.items, servicePct))
  const fee = Math.max(0, typed(form.fee)) + serviceCharge
  const totals = computeCartTotals({
    items: cart.items,
    invoiceDiscount,
    promoDiscount,
    loyaltyDiscount,
    couponDiscount,
    extraFee: fee,
    defaultTaxRate,
    paid: typed(form.paid ?? ''),
    splitCash: typed(form.splitCash),
    decimals,
  })
  const { total } = totals
  const partyAmount = money(Math.min(Math.max(0, form.creditParty?.amount ?? 0), total))
  /** What the customer owes for this sale: all payments are measured against it. */
  const due = money(total - partyAmount)
  const splitCash = money(Math.min(Math.max(0, typed(form.splitCash)), due))
  return {
    totals,
    total,
    partyAmount,
    /** Of it, what the customer had paid in advance: it is used up, and their balance rises by it. */
    advance: customer && form.creditParty?.partyId === customer.id ? partyAmount : 0,
    due,
    /** With the service charge. */
    fee: money(fee),
    serviceCharge,
    servicePct,
    invoiceDiscount,
    /** Of the whole invoice. */
    ruleDiscounts,
    loyaltyDiscount,
    redeemable,
    redeemPoints,
    coupon,
    couponDiscount,
    couponRefusal,
    splitCash,
    /** What the card or the transfer brings of a split payment. */
    splitRest: money(due - splitCash),
    paid: paidAmount(form, due),
  }
}

/** Several offers together never save more than the goods cost. */
function withinSubtotal(discounts: readonly RuleDiscount[], subtotal: number): RuleDiscount[] {
  let left = subtotal
  return discounts.flatMap((discount) => {
    const amount = Math.min(discount.amount, left)
    left -= amount
    return amount > 0 ? { ...discount, amount } : []
  })
}

function paidAmount({ method, paid }: CheckoutForm, due: number): number {
  if (method === 'credit') return 0
  if (method === 'split' || paid === null || paid.trim() === '') return due
  return typed(paid)
}

/** Whole points, and no more than the other discounts leave to pay. */
function redeemablePoints(customer: Customer | null, left: number, pointValue: number): number {
  if (!customer || pointValue <= 0) return 0
  return Math.max(0, Math.min(Math.floor(customer.loyalty_points), Math.floor(left / pointValue + 1e-9)))
}

/** Money on its way from a bank account, of which the cashier has seen a notice. */
export const isTransferSale = (
  { method }: Pick<CheckoutForm, 'method'>,
  { splitRest }: Pick<CheckoutFigures, 'splitRest'>,
  isSudan: boolean,
): boolean => method === 'bankak' || (isSudan && method === 'split' && splitRest > 0)
