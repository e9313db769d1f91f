/*
 * Turns a confirmed payment into the sale that is submitted. It only maps what the form, the
 * figures, the customer and the cart already hold, and reads no shared state, so the receipt can
 * call it again with the same checkout and get the same date, notes and meta. Food orders,
 * transfers and a paying third party each add their own part, and only where they apply.
 */
import { localMidnight } from '#src/core/dates.ts'
import type { CartState, FoodOrderDraft } from '#src/domain/cart/cart-state.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { serviceChargeLabel } from '#src/domain/orders/service-charge.ts'
import { foodOrderPayload } from '#src/domain/sales/food-order.ts'
import type { Handover } from '#src/domain/sales/handover.ts'
import { ruleDiscountsMeta, type SourceDocument } from '#src/domain/sales/sale-payload.ts'
import type { CartSale } from '#src/domain/sales/submit-sale.ts'
import { type CheckoutFigures, isTransferSale } from './checkout-figures.ts'
import type { CheckoutForm } from './checkout-form.ts'
import { type CheckoutRules, lastFourDigits } from './checkout-rules.ts'
import { dueDate } from './due-date.ts'

/** Everything that a confirmed payment is made of. */
export type ConfirmedCheckout = {
  form: CheckoutForm
  figures: CheckoutFigures
  customer: Customer | null
  rules: CheckoutRules
  /**
   * The sale takes its id from the cart, so a second try with the same cart is known as the same
   * sale.
   */
  cart: Pick<CartState, 'saleId' | 'foodOrder'>
  /** The document that the cart came from. */
  source: SourceDocument | null
  handover?: Handover | undefined
  /** The parked cart that this one was. */
  heldId: string | null
  /**
   * Kept from the payment: the receipt compares it with whoever is signed in when it is printed.
   */
  userId: string | null
  shiftId: string | null
  /**
   * One moment for both sale and receipt, passed in rather than read from the clock.
   */
  now: Date
}

/**
 * Points are earned on the total by the hundred: 92 at a rate of 1 earns 0.92, and without a
 * customer nothing. A due date exists for credit only. The food order is left out when another
 * page has already sent it, so the kitchen doesn't get it twice; an order that the cart itself
 * carries is still sent.
 */
export function saleOfCheckout(checkout: ConfirmedCheckout): CartSale {
  const { form, figures, customer, rules, cart, source } = checkout
  const { method } = form
  const { coupon, totals } = figures
  // A known customer decides by his own type, so a retail customer of a wholesale store makes a
  // retail sale. The store's mode counts only when nobody is chosen.
  const isWholesale = customer ? customer.customer_type === 'wholesale' : rules.isWholesale
  return {
    saleId: cart.saleId,
    items: totals.tax.items,
    userId: checkout.userId,
    shiftId: checkout.shiftId,
    customerId: customer?.id ?? null,
    paymentMethod: method,
    discount: totals.effectiveInvoiceDiscount,
    tax: totals.tax.totalTax,
    extraFee: figures.fee,
    paid: figures.paid,
    notes: form.notes.trim() || null,
    paymentDetails: paymentDetails(checkout),
    dueDate:
      method === 'credit'
        ? dueDate({ ...rules, written: form.dueDate, values: form.values, customer })
        : null,
    saleChannel: isWholesale ? 'wholesale' : 'retail',
    prevBalance: customer?.balance ?? null,
    saleDate: form.saleDate ? localMidnight(form.saleDate) : null,
    now: checkout.now,
    couponId: coupon?.id ?? null,
    couponCode: coupon?.code ?? null,
    loyaltyEarn: customer ? (figures.total / 100) * rules.earnRate : 0,
    loyaltyRedeem: figures.redeemPoints,
    storefrontOrderId: source?.kind === 'storefront' ? source.id : null,
    heldId: checkout.heldId,
    handover: checkout.handover,
    sourceDocument: source,
    foodOrder:
      rules.isFoodService && !isHandedOver(source, cart) ? foodOrderPayload(cart.foodOrder, customer) : null,
    creditParty:
      form.creditParty && figures.partyAmount > 0
        ? { partyId: form.creditParty.partyId, amount: figures.partyAmount }
        : null,
    meta: saleMeta(checkout),
  }
}

/** An order that its own page has sent to the till: the kitchen has it already. */
const isHandedOver = (source: SourceDocument | null, { foodOrder }: ConfirmedCheckout['cart']) =>
  source?.kind === 'preorder' || (source?.kind === 'order' && source.id !== foodOrder.orderId)

/** What stays with the sale for receipts, extensions and the back office. A later key replaces an earlier one. */
function saleMeta({ form, figures, rules, cart, source }: ConfirmedCheckout): Record<string, unknown> {
  const isTransfer = isTransferSale(form, figures, rules.isSudan)
  // The fee contains the service charge. With a fee of 20 and a charge of 15, both labels are
  // stored, joined by a plus; a fee alone without a label of its own stores none.
  const { fee, serviceCharge, servicePct } = figures
  // untranslated: stored with the sale
  const feeLabels = [
    ...(fee > serviceCharge && (form.feeLabel || serviceCharge > 0) ? [form.feeLabel ?? 'رسوم إضافية'] : []),
    ...(serviceCharge > 0 ? [serviceChargeLabel(servicePct)] : []),
  ]
  // The order matters: the cashier's values replace those of the food order, and the computed
  // service charge, labels and transfer data replace both. A condition that is false spreads
  // nothing, so its keys are absent rather than empty.
  return {
    ...(rules.isFoodService && !isHandedOver(source, cart) && foodOrderMeta(cart.foodOrder)),
    ...form.values,
    ...(form.values.service_charge_pct !== undefined && { service_charge: figures.serviceCharge }),
    ...(feeLabels.length > 0 && { extra_fee_label: feeLabels.join(' + ') }),
    ...ruleDiscountsMeta(figures.ruleDiscounts),
    ...(isTransfer && {
      trx_last4: lastFourDigits(form.transferDigits),
      reconciliation_status: 'pending',
    }),
  }
}

function foodOrderMeta(order: FoodOrderDraft): Record<string, unknown> {
  const { orderType } = order
  // Table and guests belong to eating in, the address to delivery. What was typed for another type
  // before stays out of the sale.
  return {
    order_type: orderType,
    ...(order.orderId && { order_id: order.orderId }),
    ...(order.orderNumber && { order_number: order.orderNumber }),
    ...(orderType === 'dine_in' && order.tableName && { table_name: order.tableName, guests: order.guests }),
    ...(orderType === 'delivery' && order.address.trim() && { delivery_address: order.address.trim() }),
    ...(order.phone.trim() && { customer_phone: order.phone.trim() }),
  }
}

/**
 * Null for methods that need no breakdown. Of 115 with 15 in cash, a split stores cash 15 and card
 * 100, or in Sudan bankak 100 with the last digits.
 */
function paymentDetails({ form, figures, rules }: ConfirmedCheckout): Record<string, unknown> | null {
  const digits = { trx_last4: lastFourDigits(form.transferDigits) }
  const { due, splitCash: cash, splitRest: rest } = figures
  if (form.method === 'bankak') return { ...digits, bankak: due }
  if (form.method !== 'split') return null
  if (!rules.isSudan) return { cash, card: rest }
  // When cash covered everything there was no transfer, so there are no digits to keep.
  return { cash, bankak: rest, ...(rest > 0 && digits) }
}
