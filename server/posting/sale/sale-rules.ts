import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { type CouponTerms, couponRefusal } from '#src/domain/cart/coupon.ts'
import { isHeld } from '#src/domain/customers/credit-terms.ts'
import type { InsurancePolicy } from '#src/domain/customers/insurance-policy.ts'
import { type PriceFacts, pointValue, wrongSums } from '../prices/sale-measure.ts'
import { isOwnAccount, type SaleInput, type SaleItemInput } from '../sale-input.ts'
import { payerObjections } from './sale-payers.ts'

export interface SaleProduct {
  id: string
  name: string
  cost_price: number
  is_service: boolean
  is_active: boolean
  track_batch: boolean
  expiry_date: string | null
  warranty_months: number
  stock_qty: number
  is_controlled: boolean
  needs_prescription: boolean
}

/** What the store knows about a sale before it is posted. */
export interface SaleFacts extends PriceFacts {
  customer: {
    name: string
    balance: number
    credit_limit: number
    loyalty_points: number
    /** Of the oldest unpaid invoice. */
    days_late: number | null
  } | null
  /** What of the sale a deposit pays. */
  paidInAdvance: number
  /** The other party that owes a part is an insurer. */
  isInsured: boolean
  /** The customer's with that insurer, if it holds on the sale's day. */
  policy: InsurancePolicy | null
  coupon: (CouponTerms & { id: string }) | null
  /** How many days before the store's today the sale is dated. */
  daysOff: number
  /** The store's wall clock. */
  now: Date
}

/** Sums of many lines, each of which travels with four decimals, may be that much off. */
const tolerance = (items: readonly SaleItemInput[], { prices }: SaleFacts) =>
  1.1 * 10 ** -prices.decimals + items.length * 0.0001

/** Price and quantity travel with four decimals: the more pieces, or the dearer, the more that leaves open. */
const lineTolerance = ({ quantity, unit_price }: SaleItemInput) => 0.011 + (quantity + unit_price) * 0.00006

export interface SaleObjection {
  reason: string
  /** For the till, such as the sum that a supervisor has to allow. */
  details?: unknown
}

/** What speaks against the sale beside its prices, in the order in which a cashier should hear it. */
export function saleObjections(
  sale: SaleInput,
  items: readonly SaleItemInput[],
  facts: SaleFacts,
): SaleObjection[] {
  const withReason = (reason: string): SaleObjection => ({ reason })
  return [
    ...sumObjections(sale, items, facts).map(withReason),
    ...dateObjections(facts).map(withReason),
    ...couponObjections(sale, facts).map(withReason),
    ...payerObjections(sale, facts),
    ...creditObjections(sale, facts).map(withReason),
    ...loyaltyObjections(sale, facts).map(withReason),
  ]
}

function sumObjections(sale: SaleInput, items: readonly SaleItemInput[], facts: SaleFacts): string[] {
  const close = (a: number, b: number) => Math.abs(a - b) <= tolerance(items, facts)
  // The tax of each line is rounded by itself.
  const taxTolerance = tolerance(items, facts) + (items.length * 10 ** -facts.prices.decimals) / 2
  const subtotal = items.reduce((sum, item) => sum + item.total, 0)
  const lineTaxes = items.reduce((sum, item) => sum + item.tax_amount, 0)
  const kept = subtotal > 0 ? 1 - Math.min(1, sale.discount / subtotal) : 1
  const addsUp =
    // Nothing else needs to be looked for below zero: no such amount gets past the input.
    items.every((item) => item.quantity > 0) &&
    items.every(
      (item) => Math.abs(item.unit_price * item.quantity - item.discount - item.total) <= lineTolerance(item),
    ) &&
    // The VAT return tells them by their rates.
    items.every((item) => close((item.total * kept * item.tax_rate) / 100, item.tax_amount)) &&
    close(subtotal, sale.subtotal) &&
    close(sale.subtotal - sale.discount + sale.tax + sale.extra_fee, sale.total) &&
    // The fee may be taxed too, never the other way round.
    sale.tax >= lineTaxes - taxTolerance &&
    sale.tax <= lineTaxes + sale.extra_fee + taxTolerance &&
    sale.credit_party_amount <= (sale.credit_party_id ? sale.total : 0)
  return addsUp ? [] : [wrongSums]
}

/** A device's clock may be a day off; more than that is a sale of another day, which the store must allow. */
function dateObjections(facts: SaleFacts): string[] {
  const isAllowed = Math.abs(facts.daysOff) <= 1 || storeSetting('backdate_sales_enabled', facts.settings)
  return isAllowed ? [] : ['تاريخ الفاتورة غير مسموح به — إن لم تختره فصحّح ساعة هذا الجهاز ثم أعد المحاولة']
}

function couponObjections(sale: SaleInput, { coupon, now }: SaleFacts): string[] {
  const refusal = sale.coupon_code ? couponRefusal(coupon, sale.subtotal, now) : null
  return refusal ? [refusal] : []
}

function creditObjections(sale: SaleInput, facts: SaleFacts): string[] {
  if (sale.payment_method === 'credit' && !sale.customer_id) return ['يجب اختيار العميل للبيع الآجل']
  // Whatever the method is called: what is not paid goes on the customer's account.
  const due = sale.total - (isOwnAccount(sale) ? 0 : sale.credit_party_amount) - sale.paid
  // The balance holds the deposit still.
  if (!facts.customer || due - facts.paidInAdvance < 0.011) return []
  const { balance, credit_limit: limit, days_late: late } = facts.customer
  const hold = facts.prices.isWholesale ? storeSetting('credit_hold_days', facts.settings) : 0
  if (isHeld(late, hold)) {
    return [
      `ائتمان محجوز: على العميل متأخّرات منذ ${late} يوماً (تتجاوز ${hold} يوماً المسموحة) — حصّل المتأخّر قبل بيع آجل جديد`,
    ]
  }
  const warns = storeSetting('credit_limit_mode', facts.settings) === 'warn'
  if (limit <= 0 || warns || balance + due <= limit + 0.005) return []
  const figure = (amount: number) => amount.toFixed(2)
  return [
    `تجاوز سقف الدين: ${figure(balance)} + ${figure(due)} = ${figure(balance + due)} > الحد ${figure(limit)}`,
  ]
}

function loyaltyObjections(sale: SaleInput, facts: SaleFacts): string[] {
  if (sale.loyalty_redeem <= 0) return []
  const enough = facts.customer && facts.customer.loyalty_points + 0.0001 >= sale.loyalty_redeem
  return enough && pointValue(facts.settings) > 0 ? [] : ['رصيد نقاط الولاء لا يكفي']
}

/** Points that the sale earns: so many for each hundred of its total. */
export const earnedPoints = (sale: SaleInput, facts: SaleFacts): number =>
  sale.loyalty_earn > 0 && storeSetting('loyalty_enabled', facts.settings)
    ? (sale.total / 100) * storeSetting('loyalty_earn_rate', facts.settings)
    : 0
