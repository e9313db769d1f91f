import { round4 } from '#src/core/rounding.ts'
import type { FoodOrderDraft } from '#src/domain/cart/cart-state.ts'
import { deliveryFeeLabel, servicePercent } from '#src/domain/orders/service-charge.ts'
import type { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import type { CheckoutExtraValues } from '#src/extensions/slots.ts'
import type { CheckoutRules } from './checkout-rules.ts'
import { methodHere } from './payment-methods.ts'

/** What the payment dialog holds; amounts are texts as typed. */
export type CheckoutForm = {
  method: PaymentMethod
  /** The last four of a bank transfer's notice. */
  transferDigits: string
  /** Null while it follows what is due. */
  paid: string | null
  notes: string
  invoiceDiscount: string
  splitCash: string
  fee: string
  feeLabel: string | null
  redeemPoints: number
  /** YYYY-MM-DD; empty is the usual term. */
  dueDate: string
  /** YYYY-MM-DD; empty is today. */
  saleDate: string
  /** By extensions; each has its own keys. */
  values: CheckoutExtraValues
  /** Another party that pays a share, such as an insurer. */
  creditParty: { partyId: string; amount: number } | null
}

type Beginning = {
  initialMethod: PaymentMethod
  /** Pays at once: the cashier has said how. */
  autoConfirm: boolean
  preselectedCustomerId: string | null
  handoff: ReturnType<typeof handoffStore.getState>
  foodOrder: FoodOrderDraft
  rules: Pick<CheckoutRules, 'isSudan' | 'isFoodService' | 'service'>
}

export function openingForm(beginning: Beginning): CheckoutForm {
  const { initialMethod, autoConfirm, handoff, rules } = beginning
  const order = rules.isFoodService ? beginning.foodOrder : null
  const deliveryFee = order?.orderType === 'delivery' ? Math.max(0, order.deliveryFee) : 0
  const { advance } = handoff
  const fee = round4(handoff.extraFee > 0 ? handoff.extraFee : deliveryFee)
  const servicePct = servicePercent(rules.service, orderTypeOf(handoff, order))
  return {
    method: methodHere((!autoConfirm && handoff.paymentMethod) || initialMethod, rules.isSudan),
    transferDigits: '',
    paid: null,
    notes: openingNotes(beginning),
    invoiceDiscount: '',
    splitCash: '',
    fee: fee > 0 ? String(fee) : '',
    feeLabel: handoff.extraFee > 0 ? handoff.extraFeeLabel : deliveryFee > 0 ? deliveryFeeLabel : null,
    redeemPoints: 0,
    dueDate: '',
    saleDate: '',
    // Also a payment with one press has it: the cashier can exempt the guests in the dialog.
    values: servicePct > 0 ? { service_charge_pct: servicePct } : {},
    // Of somebody else's sale it pays nothing.
    creditParty:
      advance && advance.customerId === handoff.customerId
        ? { partyId: advance.customerId, amount: advance.amount }
        : null,
  }
}

/** What kind of order the cart is, wherever it came from; null for goods over a counter. */
function orderTypeOf(handoff: Beginning['handoff'], order: FoodOrderDraft | null): string | null {
  const { origin, noted } = handoff
  const handedOver = (noted.order as { order_type?: string } | undefined)?.order_type
  const isOther = origin !== null && origin.source !== 'order'
  return handedOver ?? (isOther ? null : (order?.orderType ?? null))
}

// untranslated: stored with the sale
const kindsOfOrder: Record<string, string> = { prescription: 'وصفة', appointment: 'موعد' }

/** Whom and what the sale is for, as far as it stands in no field of its own. */
function openingNotes({ preselectedCustomerId, handoff, foodOrder, rules }: Beginning): string {
  const order = rules.isFoodService ? foodOrder : null
  const isNamed = !preselectedCustomerId && !handoff.customerId && handoff.customerName
  const number = handoff.origin?.refLabel || order?.orderNumber
  // untranslated: stored with the sale
  return [
    number && `${kindsOfOrder[handoff.origin?.source ?? ''] ?? 'طلب'} ${number}`,
    isNamed
      ? withPhone(handoff.customerName ?? '', handoff.customerPhone)
      : order && withPhone(order.customerName, order.phone),
    order?.orderType === 'delivery' && order.address.trim() && `العنوان: ${order.address.trim()}`,
    handoff.notes || order?.notes.trim(),
  ]
    .filter(Boolean)
    .join(' — ')
}

const withPhone = (name: string, phone: string | null) =>
  [name.trim(), phone?.trim() && `(${phone.trim()})`].filter(Boolean).join(' ')
