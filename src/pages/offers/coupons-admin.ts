/*
 * Gives the coupon pages their table operations and the one rule that decides whether a coupon can
 * be used. Reads and writes pass through a shared crud object that checks rows against
 * couponRecord. Usability and the status label both come from whyUnusable, so the two cannot
 * disagree.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { tableCrud } from '#src/core/table-crud.ts'
import { type CouponRecord, couponRecord } from '#src/domain/sales/coupons.ts'

export type CouponFields = Pick<
  CouponRecord,
  'code' | 'discount_type' | 'discount_value' | 'min_amount' | 'max_uses' | 'expires_at' | 'is_active'
>

const crud = tableCrud('coupons', couponRecord)

export const couponsAdminApi = {
  table: crud.table,

  /** Newest first. */
  list: (api: ApiClient): Promise<CouponRecord[]> => crud.list(api),

  async codeExists(api: ApiClient, code: string, exceptId?: string): Promise<boolean> {
    // A missing exceptId spreads nothing, and then every row with the code counts.
    const filters = { code: `eq.${code}`, ...(exceptId && { id: `neq.${exceptId}` }) }
    return (await api.count(crud.table, filters)) > 0
  },

  create: (api: ApiClient, fields: CouponFields & { id?: string }): Promise<CouponRecord> =>
    crud.create(api, fields),

  get: crud.get,

  /** Writes what has changed since the form was opened. */
  save: (api: ApiClient, opened: CouponRecord, fields: Partial<CouponFields>): Promise<CouponRecord> =>
    crud.save(api, opened, fields),

  remove: (api: ApiClient, id: string): Promise<void> => crud.remove(api, id),
}

type CouponState = Pick<CouponRecord, 'is_active' | 'expires_at' | 'max_uses' | 'used_count'>

/** In the words of the list; null when nothing stands in the way of its use. */
function whyUnusable(coupon: CouponState, now: Date): string | null {
  // The order decides which word is shown: a coupon both switched off and expired reads as
  // switched off.
  if (!coupon.is_active) return 'معطّل'
  // The comparison is strict, so an expiry of 23:59:59 still holds at that very second and fails
  // at midnight. Without an expiry the check is skipped.
  if (coupon.expires_at && new Date(coupon.expires_at) < now) return 'منتهٍ'
  // With max_uses 5, a used_count of 4 passes and 5 does not; with max_uses 0, even 900 passes.
  return coupon.max_uses > 0 && coupon.used_count >= coupon.max_uses ? 'مستنفد' : null
}

export const isCouponUsable = (coupon: CouponState, now = new Date()): boolean =>
  whyUnusable(coupon, now) === null

export const couponStatusLabel = (coupon: CouponState, now = new Date()): string =>
  whyUnusable(coupon, now) ?? 'صالح'

export const isPercentage = ({ discount_type }: Pick<CouponRecord, 'discount_type'>) =>
  discount_type === 'percentage'

export const mostUses = ({ max_uses }: Pick<CouponRecord, 'max_uses'>): string =>
  max_uses > 0 ? formatQtyCompact(max_uses) : 'بلا حد'
