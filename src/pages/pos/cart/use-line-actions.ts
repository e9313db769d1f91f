/*
 * Turns presses on a cart line into changes of the cart store, with checks of permission and
 * approval on the way. Callers name a line by its id, and each action looks up its present place
 * just before using it, because the store itself works with places. Prompts pass through a
 * permission check before `openPrompt` is called. A discount that grows may have to wait for a
 * supervisor, and after that wait both the sale and the line's place are looked at again.
 */
import { useCallback, useMemo } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useSupervisorApproval } from '#src/auth/supervisor-pin.tsx'
import { useAppStore } from '#src/core/app-store.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { isDiscountApproved, noteApprovedDiscount, typedOff } from '#src/domain/cart/approved-discount.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { toast } from '#src/ui/toast.tsx'

export type PromptKind = 'qty' | 'price' | 'discount' | 'free' | 'serials' | 'batches' | 'note'

export type LineActions = {
  /** Selects the line, or ends its selection. */
  toggle: (lineId: string) => void
  step: (lineId: string, by: 1 | -1) => void
  remove: (lineId: string) => void
  /** Opens the prompt when the user may change this. */
  ask: (kind: PromptKind, line: CartLine) => void
  /** Takes so much off the line once a supervisor has allowed it, where the store asks for that. */
  takeOff: (lineId: string, amount: number) => Promise<void>
}

/** Lines are named by their ids: a scan may have moved them since the screen was drawn. */
export const placeOf = (lineId: string): number =>
  cartStore.getState().items.findIndex((line) => line.lineId === lineId)

export function useLineActions(openPrompt: (kind: PromptKind, lineId: string) => void) {
  const mayEditPrices = useHasPermission('price_edit')
  const { requestApproval, gateModal } = useSupervisorApproval()

  const mayAsk = useCallback(
    (kind: PromptKind): boolean => {
      // Quantity, serials, batches and notes leave the money alone and need no permission.
      if (kind !== 'price' && kind !== 'discount' && kind !== 'free') return true
      const { settings } = useAppStore.getState()
      // With this setting on, a discount prompt opens even without `price_edit`, as the approval
      // is then a matter for `takeOff`. Price and free quantity still need the permission.
      if (kind === 'discount' && storeSetting('require_supervisor_pin', settings)) return true
      if (!mayEditPrices) toast.error('ليس لديك صلاحية تعديل الأسعار والخصومات')
      return mayEditPrices
    },
    [mayEditPrices],
  )

  const actions = useMemo<LineActions>(() => {
    // Holds the getter, not a state, so each `cart()` below sees the cart as it is at that moment.
    const cart = cartStore.getState
    return {
      toggle(lineId) {
        const index = placeOf(lineId)
        // The selection is a place and not an id, so choosing the selected line again clears it.
        cart().select(cart().selectedRow === index ? null : index)
      },
      step(lineId, by) {
        const index = placeOf(lineId)
        const refusal = cart().updateQty(index, (cart().items[index]?.quantity ?? 0) + by)
        if (refusal) toast.error(refusal)
      },
      remove(lineId) {
        // Cleared first: the lines below move up on removal, and a place kept from before would
        // point to another line.
        cart().select(null)
        cart().removeItem(placeOf(lineId))
      },
      ask(kind, line) {
        if (mayAsk(kind)) openPrompt(kind, line.lineId)
      },
      async takeOff(lineId, amount) {
        const { saleId, items } = cart()
        const line = items[placeOf(lineId)]
        if (!line) return
        // Worked out as if the new amount already stood on this line. With discounts of 5 and 3,
        // raising the second to 4 hands 5 and 4 to `typedOff`.
        const total = typedOff(items.map((other) => (other === line ? { discount: amount } : other)))
        // A discount that shrinks or stays the same asks nobody, nor does a total that is already
        // approved.
        if (amount > line.discount && !isDiscountApproved(total)) {
          const { money } = useAppStore.getState()
          const price = money.format(line.unitPrice * line.quantity)
          const isApproved = await requestApproval({
            action: 'pos_line_discount',
            actionLabel: `اعتماد خصم على الصنف: ${line.productName}`,
            details: `الخصم: ${money.format(amount)} من ${price} — مجموع خصومات السلة: ${money.format(total)}`,
            sum: { documentId: saleId, amount: total },
          })
          // The cart may have gone on to another sale during the wait, and the approval must not
          // land there.
          if (!isApproved || cart().saleId !== saleId) return
          noteApprovedDiscount(total)
        }
        // The place is looked up again, since lines may have moved while the supervisor was asked.
        cart().updateDiscount(placeOf(lineId), amount)
      },
    }
  }, [mayAsk, openPrompt, requestApproval])
  return { actions, gateModal }
}
