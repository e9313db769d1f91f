import type { ApprovalRequest } from '#src/auth/supervisor-pin.tsx'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { isScannedCode, parseNumber } from '#src/core/numbers.ts'
import { round4 } from '#src/core/rounding.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { getSyncEngine } from '#src/core/sync-status.ts'
import {
  isDiscountApproved,
  noteApprovedDiscount,
  sumToApprove,
  typedOff,
} from '#src/domain/cart/approved-discount.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { forNextCustomer } from '#src/domain/cart/repricing.ts'
import { posCustomersApi } from '#src/domain/customers/pos-customers.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import {
  cartSource,
  finishCartHandoff,
  handoffStore,
  presentHandover,
} from '#src/domain/sales/cart-handoff.ts'
import { paidElsewhere, takeOutPaid } from '#src/domain/sales/paid-elsewhere.ts'
import {
  type CartSale,
  isUndecided,
  type SubmitSaleResult,
  submitSale,
} from '#src/domain/sales/submit-sale.ts'
import type { CheckoutExtraValues } from '#src/extensions/slots.ts'
import { withinTime } from '#src/offline/failures.ts'
import { browserHost } from '#src/offline/host.ts'
import type { ConfirmRequest } from '#src/ui/confirm.tsx'
import { figureFault } from '#src/ui/figure-at-rest.ts'
import { type CheckoutFigures, checkoutFigures, isTransferSale } from './checkout-figures.ts'
import type { CheckoutForm } from './checkout-form.ts'
import { type CheckoutRules, lastFourDigits } from './checkout-rules.ts'
import { type ConfirmedCheckout, saleOfCheckout } from './sale-of-checkout.ts'
import { type PickSerials, validateTrackedLines } from './tracked-lines.ts'

export type CheckoutOutcome = SubmitSaleResult & {
  total: number
  customerId: string | null
  customerName: string | null
  customerPhone: string | null
}

/** A finished sale with all that its notices and its receipt are made of. */
export type SoldCheckout = ConfirmedCheckout & { outcome: CheckoutOutcome }

export type Checkout = {
  api: ApiClient
  form: CheckoutForm
  customer: Customer | null
  rules: CheckoutRules
  /** The questions that may stand between the press and the sale. */
  ask: {
    confirm: (question: ConfirmRequest) => Promise<boolean>
    approval: (request: ApprovalRequest) => Promise<boolean>
    serials: PickSerials
  }
  /** Together with the emptying of the cart, so that the screen is drawn once. */
  onSold: (sold: SoldCheckout) => void
  /** A document that was sold elsewhere has left the cart: the payment begins anew with the rest. */
  onTakenOut?: () => void
}

/** Why nothing was sold, in words for the cashier. */
export class CheckoutRefusal extends Error {}

/** Nobody on this side knows whether the server has the sale. Sent again, it is sold once. */
export class UnsureSale extends Error {
  constructor(cause: unknown) {
    super('لم يصل رد على هذه الفاتورة، وقد تكون سُجّلت — أكّد مرة أخرى ليُعرف مصيرها، ولن تُسجَّل مرتين', { cause })
  }
}

/**
 * Checks the payment, then sells the cart and empties it. False when the cashier answered one of the questions with no, or
 * has to see the sum anew; everything else that speaks against the sale is thrown, and the cart stays as it is.
 */
export async function sellCart({
  api,
  form,
  customer,
  rules,
  ask,
  onSold,
  onTakenOut,
}: Checkout): Promise<boolean> {
  const { money, session, shift } = useAppStore.getState()
  const rungUp = cartStore.getState().items
  const figures = () => checkoutFigures(cartStore.getState(), form, customer, rules)
  const refusal = checkoutRefusal(form, figures(), customer, rules)
  if (refusal) throw new CheckoutRefusal(refusal)

  const overLimit = creditLimitProblem(form, figures(), customer, (amount) => money.format(amount))
  if (overLimit && !rules.warnsOverLimit) throw new CheckoutRefusal(overLimit)
  if (overLimit && !(await ask.confirm(overLimitQuestion(overLimit)))) return false

  const small = rules.isWholesale && cartStore.getState().items.find(isBelowMinimum)
  if (small) throw new CheckoutRefusal(minimumRefusal(small))

  const approve = async (amount: number, reason?: string): Promise<boolean> => {
    if (isDiscountApproved(amount)) return true
    const isApproved = await ask.approval({
      action: 'pos_invoice_discount',
      actionLabel: 'اعتماد خصم على الفاتورة',
      details: `خصم فاتورة بقيمة ${money.format(amount)}`,
      reason,
      sum: { documentId: cartStore.getState().saleId, amount },
    })
    if (isApproved) noteApprovedDiscount(amount)
    return isApproved
  }
  const { invoiceDiscount } = figures()
  const typed = round4(invoiceDiscount + typedOff(cartStore.getState().items))
  if (invoiceDiscount > 0 && !(await approve(typed))) return false
  const balance = customer && presentBalance(api, customer)
  const untracked = await validateTrackedLines(api, ask.serials)
  if (untracked) throw new CheckoutRefusal(untracked)

  const cart = cartStore.getState()
  // Scanned meanwhile: nobody has agreed to pay for it. What comes from here on stays for the next customer.
  if (linesAddedSince(rungUp, cart.items).length > 0) return false
  const confirmed: ConfirmedCheckout = {
    form,
    figures: figures(),
    customer,
    rules,
    cart,
    source: cartSource(),
    handover: presentHandover(),
    heldId: handoffStore.getState().heldId,
    userId: session?.user.id ?? null,
    shiftId: shift?.id ?? null,
    now: presentTime(),
  }
  if (customer && balance) confirmed.customer = { ...customer, balance: await balance }
  const sale = saleOfCheckout(confirmed)
  const sold = await send(api, sale).catch(async (error) => {
    const given = sumToApprove(error)
    if (given !== null) return (await approve(given, error.message)) ? send(api, sale) : null
    const documents = paidElsewhere(error)
    if (documents.length === 0) throw error
    if (await ask.confirm(takeOutQuestion(error.message))) {
      takeOutPaid(cart.saleId, documents)
      onTakenOut?.()
    }
    return null
  })
  if (!sold) return false
  const { id = null, name = null, phone = null } = customer ?? {}
  const outcome = {
    ...sold,
    total: confirmed.figures.total,
    customerId: id,
    customerName: name,
    customerPhone: phone,
  }
  finishCartHandoff(sold)
  leaveOnly(linesAddedSince(cart.items, cartStore.getState().items))
  onSold({ ...confirmed, outcome })
  return true
}

async function send(api: ApiClient, sale: CartSale): Promise<SubmitSaleResult> {
  const wasOffline = getSyncEngine()?.isOffline === true
  try {
    return await submitSale(api, sale)
  } catch (error) {
    // The device could not keep a sale that had no answer.
    const isRefused = error instanceof ApiError && error.code !== 'storage' && !isUndecided(error)
    throw isRefused || wasOffline ? error : new UnsureSale(error)
  }
}

const takeOutQuestion = (problem: string): ConfirmRequest => ({
  title: 'مستند أُغلق من مكان آخر',
  body: `${problem}\n\nهل تريد إخراجه مع أصنافه من السلة وبيع الباقي؟`,
  confirmLabel: 'إخراجه وبيع الباقي',
})

/** What an extension has against the sale. `isShort`: a part of it stays unpaid, whatever the method is called. */
export function checkoutBlockReason(
  values: CheckoutExtraValues,
  method: CheckoutForm['method'],
  isShort: boolean,
): string | null {
  const words = (value: unknown) => (typeof value === 'string' && value.trim()) || null
  const blocked = words(values.block_reason)
  const isCredit = method === 'credit'
  if (blocked || !(isCredit || isShort) || values.credit_hold !== true) return blocked
  const usual = isCredit
    ? 'البيع الآجل غير مسموح لهذا العميل (حجز ائتماني) — اختر طريقة دفع أخرى'
    : 'البيع الآجل غير مسموح لهذا العميل (حجز ائتماني) — حصّل المبلغ كاملاً'
  return words(values.credit_hold_reason) ?? usual
}

function checkoutRefusal(
  form: CheckoutForm,
  figures: CheckoutFigures,
  customer: Customer | null,
  { isSudan, decimals }: CheckoutRules,
): string | null {
  const isShort = figures.due - figures.paid > 0.0001
  const blocked = checkoutBlockReason(form.values, form.method, isShort)
  if (blocked) return blocked
  if (form.method === 'credit' && !customer) return 'يجب اختيار العميل للبيع الآجل'
  if (isTransferSale(form, figures, isSudan) && lastFourDigits(form.transferDigits).length !== 4) {
    return 'يرجى إدخال آخر 4 أرقام من رقم العملية (رقم الإشعار) لعملية بنكك'
  }
  if ([form.paid ?? '', form.splitCash].some((text) => isCodeForAmount(text, figures.due)))
    return 'المبلغ المدفوع يشبه رمز صنف — صحّحه أولاً'
  const received = form.method === 'split' ? form.splitCash : (form.paid ?? '')
  const unread = [form.invoiceDiscount, form.fee, received].find((text) =>
    figureFault(text, 'amount', decimals),
  )
  if (unread) return `المبلغ «${unread}» غير مقروء — صحّحه أولاً`
  return null
}

/** From a scanner too slow to be told from fingers. Nobody hands over thousands of times what a sale costs. */
const isCodeForAmount = (text: string, due: number) =>
  isScannedCode(text) || (isScannedCode(text, 8) && (parseNumber(text) ?? 0) > 1_000 * due)

function creditLimitProblem(
  { method }: CheckoutForm,
  figures: CheckoutFigures,
  customer: Customer | null,
  money: (amount: number) => string,
): string | null {
  if (method !== 'credit' || !customer || customer.credit_limit <= 0) return null
  const { balance, credit_limit: limit } = customer
  const due = figures.due + figures.advance
  // Sums of coins are stored a hair off.
  if (balance + due <= limit + 0.0001) return null
  return `تجاوز سقف الدين: ${money(balance)} + ${money(due)} = ${money(balance + due)} > الحد ${money(limit)}`
}

const overLimitQuestion = (problem: string): ConfirmRequest => ({
  title: 'تحذير: تجاوز سقف الدين',
  body: `${problem}\n\nهل تريد المتابعة رغم التجاوز؟`,
  confirmLabel: 'متابعة رغم التجاوز',
  danger: true,
})

const isBelowMinimum = ({ minOrderQty, quantity }: CartLine) => minOrderQty > 0 && quantity < minOrderQty

const minimumRefusal = ({ productName, minOrderQty }: CartLine) =>
  `الكمية أقل من الحد الأدنى للجملة للمنتج "${productName}" (المطلوب على الأقل: ${minOrderQty.toFixed(0)})`

/** Milliseconds: the balance is for the receipt alone, and the queue is waiting. */
const balancePatience = 1_500

/** What the customer owes by now; what the till knew while nobody answers. */
async function presentBalance(api: ApiClient, { id, balance }: Customer): Promise<number> {
  const reading = posCustomersApi.byId(api, id)
  const read = await withinTime(browserHost, reading, balancePatience).catch(() => null)
  return read?.balance ?? balance
}

/** Scanned while the sale was on its way: the goods of the next customer. */
export function linesAddedSince(sold: readonly CartLine[], items: readonly CartLine[]): CartLine[] {
  const soldPieces = new Map(sold.map((line) => [line.lineId, line.quantity]))
  const { tieredPricingEnabled } = cartStore.getState()
  return items.flatMap((line) => {
    const quantity = round4(line.quantity - (soldPieces.get(line.lineId) ?? 0))
    return quantity > 0 ? forNextCustomer(line, quantity, tieredPricingEnabled) : []
  })
}

function leaveOnly(lines: readonly CartLine[]): void {
  const cart = cartStore.getState()
  cart.clear()
  if (lines.length > 0) cart.setItems(lines)
}
