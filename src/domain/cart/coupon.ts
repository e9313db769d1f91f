import { presentTime } from '#src/core/server-clock.ts'
import type { CartLine } from './line.ts'
import { cartSubtotal } from './totals.ts'

/** What the rule reads of a coupon; the server asks the same question before it counts a use. */
export type CouponTerms = {
  discount_type: string
  discount_value: number
  min_amount: number
  max_uses: number
  used_count: number
  is_active: boolean
  /** The store's wall clock, without a zone. */
  expires_at: string | null
}

/** Why the coupon does not count for this subtotal, or null. `now` is the store's wall clock. */
export function couponRefusal(coupon: CouponTerms | null, subtotal: number, now: Date): string | null {
  if (!coupon) return 'كوبون غير موجود'
  if (!coupon.is_active) return 'الكوبون معطّل'
  if (coupon.expires_at && new Date(coupon.expires_at) < now) return 'انتهت صلاحية الكوبون'
  if (coupon.min_amount > 0 && subtotal < coupon.min_amount) {
    return `الحد الأدنى للفاتورة ${Number.isInteger(coupon.min_amount) ? coupon.min_amount : coupon.min_amount.toFixed(2)}`
  }
  if (coupon.max_uses > 0 && coupon.used_count >= coupon.max_uses) return 'استُنفد عدد مرات استخدام الكوبون'
  if (!(couponDiscount(coupon, subtotal) > 0)) return 'قيمة الخصم غير صالحة'
  return null
}

// untranslated: how the refusal above begins. It speaks of the goods before tax, and the cashier looks at a sum with it.
export const isBelowMinimum = (refusal: string): boolean => refusal.startsWith('الحد الأدنى للفاتورة')

export function couponDiscount(coupon: CouponTerms, subtotal: number): number {
  if (subtotal <= 0 || coupon.discount_value <= 0) return 0
  const amount =
    coupon.discount_type === 'percentage' ? (subtotal * coupon.discount_value) / 100 : coupon.discount_value
  return Math.min(amount, subtotal)
}

export type CartCoupon = CouponTerms & { id: string; code: string }

/**
 * What the cart's coupon takes off as the cart stands: ask it at every drawing, and once more for the sale that is sent.
 * Choosing a customer changes prices, and with them a coupon's percentage or its minimum. Refused, it takes off nothing
 * and is not sent.
 */
export function cartCoupon(
  { items, coupon }: { items: readonly CartLine[]; coupon: CartCoupon | null },
  now = presentTime(),
): { coupon: CartCoupon | null; discount: number; refusal: string | null } {
  if (!coupon) return { coupon, discount: 0, refusal: null }
  const subtotal = cartSubtotal(items)
  const refusal = couponRefusal(coupon, subtotal, now)
  return refusal
    ? { coupon: null, discount: 0, refusal }
    : { coupon, discount: couponDiscount(coupon, subtotal), refusal }
}
