import { useAppStore } from '#src/core/app-store.ts'
import { newId } from '#src/core/new-id.ts'
import { round4, roundMoney } from '#src/core/rounding.ts'
import { clockBehind, presentTime } from '#src/core/server-clock.ts'
import type { CartLine, RuleDiscount } from '../cart/line.ts'
import { cartSubtotal, lineDiscount, lineNet, totalDue } from '../cart/totals.ts'
import { isUuid } from '../is-uuid.ts'
import type { FoodOrderPayload } from './food-order.ts'
import type { Handover } from './handover.ts'

export type PaymentMethod = 'cash' | 'card' | 'bankak' | 'credit' | 'split' | 'wallet'

type Meta = Readonly<Record<string, unknown>>

export type SubmitSaleInput = {
  /** With their tax already on them: the lines of the tax split. */
  items: readonly CartLine[]
  discount: number
  tax: number
  extraFee: number
  /** Left out: nothing for a credit sale, else the total. */
  paid?: number | null
  paymentMethod: PaymentMethod
  /** A day in the past that the sale is booked on. */
  saleDate?: Date | null
  now?: Date
  /** Somebody else who owes a part, such as an insurer. */
  creditParty?: { partyId: string; amount: number } | null
  paymentDetails?: Record<string, unknown> | null
  customerId?: string | null
  notes?: string | null
  saleChannel: string
  branchId?: string | null
  shiftId?: string | null
  userId?: string | null
  dueDate?: string | null
  prevBalance?: number | null
  couponId?: string | null
  couponCode?: string | null
  /** The parked cart that this is. Its row stays until the sale is posted, which takes it away: it grants the prices. */
  heldId?: string | null
  loyaltyEarn: number
  loyaltyRedeem: number
  storefrontOrderId?: string | null
  /** The stored document whose lines the cart has taken over, with their prices and discounts. */
  sourceDocument?: SourceDocument | null
  /** Stays here, for the cart that comes back when a sale that was cut off turns out to be refused. */
  handover?: Handover | undefined
  /** The restaurant order that the sale pays, or makes for the kitchen. */
  foodOrder?: FoodOrderPayload | null
  /** The refund whose goods this sale replaces. */
  exchangeRefundId?: string | null
  meta?: Meta | null
}

/** `kind` as the hand-over names its source: quotation, order, preorder, repair … or `held`. */
export type SourceDocument = { kind: string; id: string; seen?: string[] }

export type SalePayload = Record<string, unknown> & { id: string }
export type SaleItemPayload = Record<string, unknown> & { id: string }

const uuidOrNull = (value: unknown) => (isUuid(value) ? value : null)

/** Without empty values and nameless keys; undefined when nothing remains. */
export function compactMeta(meta: Meta | null | undefined): Record<string, unknown> | undefined {
  const entries = Object.entries(meta ?? {}).filter(
    ([key, value]) => value !== null && value !== undefined && key.trim() !== '',
  )
  return entries.length > 0 ? Object.fromEntries(entries) : undefined
}

/** The header of a sale as `post_sale` takes it. */
export function buildSalePayload(input: SubmitSaleInput & { id: string }): SalePayload {
  const { paymentMethod, creditParty, userId, storefrontOrderId, heldId } = input
  const source = input.sourceDocument ?? (heldId ? { kind: 'held', id: heldId } : null)
  const { decimals } = useAppStore.getState().currency
  const subtotal = cartSubtotal(input.items)
  const total = totalDue(
    subtotal,
    { discount: input.discount, tax: input.tax, fee: input.extraFee },
    decimals,
  )
  const paid = input.paid ?? (paymentMethod === 'credit' ? 0 : total)
  const party = creditParty && isUuid(creditParty.partyId) && creditParty.amount > 0 ? creditParty : null
  const partyShare = party && round4(Math.min(party.amount, total))
  const meta = compactMeta(input.meta)
  return {
    id: input.id,
    customer_id: input.customerId ?? null,
    subtotal: round4(subtotal),
    discount: round4(input.discount),
    tax: round4(input.tax),
    total,
    paid: round4(paid),
    change_amount: roundMoney(Math.max(0, paid - total + (partyShare ?? 0)), decimals),
    payment_method: paymentMethod,
    status: 'completed',
    notes: input.notes ?? null,
    sale_channel: input.saleChannel,
    extra_fee: round4(input.extraFee),
    branch_id: uuidOrNull(input.branchId),
    shift_id: uuidOrNull(input.shiftId),
    payment_details: party
      ? { ...input.paymentDetails, credit: partyShare, party_id: party.partyId }
      : (input.paymentDetails ?? null),
    due_date: input.dueDate ?? null,
    prev_balance: input.prevBalance ?? null,
    coupon_id: uuidOrNull(input.couponId),
    coupon_code: input.couponCode?.trim().toUpperCase() || null,
    held_id: uuidOrNull(heldId),
    created_at: saleTime(input.saleDate, input.now ?? presentTime()).toISOString(),
    rung_at: (input.now ?? presentTime()).toISOString(),
    clock_behind: clockBehind(),
    ...(isUuid(userId) && { user_id: userId }),
    ...(input.loyaltyEarn > 0 && { loyalty_earn: round4(input.loyaltyEarn) }),
    ...(input.loyaltyRedeem > 0 && { loyalty_redeem: round4(input.loyaltyRedeem) }),
    ...(source && isUuid(source.id) && { source_document: source }),
    ...(isUuid(input.exchangeRefundId) && { exchange_refund_id: input.exchangeRefundId }),
    ...(input.foodOrder && { food_order: input.foodOrder }),
    ...(isUuid(storefrontOrderId) && { storefront_order_id: storefrontOrderId }),
    ...(meta && { meta }),
    ...(party && { credit_party_id: party.partyId, credit_party_amount: partyShare }),
  }
}

/** A back-dated sale keeps the time of day, so that the sales of that day stay in order. */
export function saleTime(day: Date | null | undefined, now: Date): Date {
  if (!day) return now
  const moment = new Date(now)
  moment.setFullYear(day.getFullYear(), day.getMonth(), day.getDate())
  return moment
}

/** What stays with a sold line for receipts, extensions and the back office. */
export const soldLineMeta = (line: CartLine): Record<string, unknown> | undefined =>
  compactMeta({ ...line.meta, note: line.note?.trim() || null, ...ruleDiscountsMeta(line.ruleDiscounts) })

export const ruleDiscountsMeta = (discounts: readonly RuleDiscount[]): Record<string, unknown> =>
  discounts.length === 0
    ? {}
    : {
        rule_discounts: discounts.map(({ ruleId, amount, label }) => ({
          rule_id: ruleId,
          amount: round4(amount),
          label,
        })),
      }

export const buildSaleItemsPayload = (lines: readonly CartLine[], makeId = newId): SaleItemPayload[] =>
  lines.map((line) => {
    const meta = soldLineMeta(line)
    return {
      id: makeId(),
      product_id: line.productId,
      product_name: line.productName,
      quantity: round4(line.quantity),
      unit_price: round4(line.unitPrice),
      discount: round4(lineDiscount(line)),
      total: round4(lineNet(line)),
      unit_name: line.unitName,
      free_qty: round4(line.freeQty),
      tax_rate_id: uuidOrNull(line.taxRateId),
      tax_rate: round4(line.taxRate),
      tax_amount: round4(line.taxAmount),
      ...(line.serials.length > 0 && { serials_json: [...line.serials] }),
      ...(line.serialIds.length > 0 && { serial_ids: [...line.serialIds] }),
      ...(line.batchPicks.length > 0 && {
        batch_picks: line.batchPicks.map(({ batchId, qty }) => ({ batch_id: batchId, qty: round4(qty) })),
      }),
      ...(meta && { meta }),
    }
  })
