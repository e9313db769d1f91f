import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { lenientFlag, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { couponDiscount, couponRefusal } from '../cart/coupon.ts'

/** A coupon as the till reads it; any type but `percentage` is a fixed amount. */
export const coupon = z.object({
  id: z.string(),
  code: z.string(),
  discount_type: textOr('percentage'),
  discount_value: numberOrZero,
  /** 0 is no minimum. */
  min_amount: numberOrZero,
  /** 0 is no limit. */
  max_uses: numberOrZero,
  used_count: numberOrZero,
  is_active: lenientFlag,
  expires_at: optionalText,
})
export type Coupon = z.output<typeof coupon>

export const couponRecord = coupon.extend({
  discount_type: z.string().default('percentage'),
  is_active: z.boolean().default(true),
  created_at: z.string(),
  updated_at: optionalText,
})
export type CouponRecord = z.output<typeof couponRecord>

export type CouponCheck = {
  ok: boolean
  coupon: Coupon | null
  discountAmount: number
  /** Empty when it counts. */
  reasonAr: string
}

/** Whether the coupon counts for this subtotal, and how much it takes off, not rounded yet. */
export function validateCoupon(found: Coupon | null, subtotal: number, now: Date = new Date()): CouponCheck {
  const reasonAr = couponRefusal(found, subtotal, now) ?? ''
  if (!found || reasonAr) return { ok: false, coupon: null, discountAmount: 0, reasonAr }
  return { ok: true, coupon: found, discountAmount: couponDiscount(found, subtotal), reasonAr }
}

export const couponsApi = {
  /** By its whole code, whatever the case of the letters: codes are stored in upper case. */
  async byCode(api: ApiClient, code: string): Promise<Coupon | null> {
    const wanted = code.trim().toUpperCase()
    if (wanted === '') return null
    const rows = await api.select('coupons', { filters: { code: `eq.${wanted}` }, limit: 1 })
    return validateRows(coupon, rows)[0] ?? null
  },

  async validate(api: ApiClient, code: string, subtotal: number): Promise<CouponCheck> {
    return validateCoupon(await this.byCode(api, code), subtotal)
  },
}
