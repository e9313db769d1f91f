import { needsSupervisorApproval } from '#src/auth/supervisor-pin.tsx'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { round4 } from '#src/core/rounding.ts'
import { cartStore } from './cart-store.ts'
import type { CartLine } from './line.ts'

/** The most that a supervisor has allowed to be taken off one cart. */
let approved = { saleId: '', amount: 0 }

/** What was typed off the lines; promotions need nobody's word. */
export const typedOff = (lines: readonly Pick<CartLine, 'discount'>[]): number =>
  round4(lines.reduce((sum, line) => sum + line.discount, 0))

export const isDiscountApproved = (amount: number): boolean =>
  amount <= (approved.saleId === cartStore.getState().saleId ? approved.amount : 0)

/** The server asks for the same word when the cart is sold, and takes no higher sum. */
export function noteApprovedDiscount(amount: number): void {
  approved = { saleId: cartStore.getState().saleId, amount }
}

/** The server works out itself what a sale or document gives away, and says when it is more than a supervisor has allowed. */
export function sumToApprove(error: unknown): number | null {
  const { settings, session } = useAppStore.getState()
  if (!(error instanceof ApiError) || !needsSupervisorApproval(settings, session)) return null
  const given = (error.details as { needs_approval?: unknown } | null | undefined)?.needs_approval
  return typeof given === 'number' ? given : null
}
