import { useCallback, useMemo } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useSupervisorApproval } from '#src/auth/supervisor-pin.tsx'
import { useAppStore } from '#src/core/app-store.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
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
}

/** Lines are named by their ids: a scan may have moved them since the screen was drawn. */
export const placeOf = (lineId: string): number =>
  cartStore.getState().items.findIndex((line) => line.lineId === lineId)

export function useLineActions(openPrompt: (kind: PromptKind, lineId: string) => void) {
  const mayEditPrices = useHasPermission('price_edit')
  const { requestApproval, gateModal } = useSupervisorApproval()

  const mayAsk = useCallback(
    async (kind: PromptKind, line: CartLine): Promise<boolean> => {
      if (kind !== 'price' && kind !== 'discount' && kind !== 'free') return true
      const { settings, money } = useAppStore.getState()
      if (kind === 'discount' && storeSetting('require_supervisor_pin', settings)) {
        return requestApproval({
          action: 'pos_line_discount',
          actionLabel: `اعتماد خصم على الصنف: ${line.productName}`,
          details: `السعر قبل الخصم: ${money.format(line.unitPrice * line.quantity)}`,
        })
      }
      if (!mayEditPrices) toast.error('ليس لديك صلاحية تعديل الأسعار والخصومات')
      return mayEditPrices
    },
    [mayEditPrices, requestApproval],
  )

  const actions = useMemo<LineActions>(() => {
    const cart = cartStore.getState
    return {
      toggle(lineId) {
        const index = placeOf(lineId)
        cart().select(cart().selectedRow === index ? null : index)
      },
      step(lineId, by) {
        const index = placeOf(lineId)
        const refusal = cart().updateQty(index, (cart().items[index]?.quantity ?? 0) + by)
        if (refusal) toast.error(refusal)
      },
      remove(lineId) {
        cart().select(null)
        cart().removeItem(placeOf(lineId))
      },
      ask(kind, line) {
        void mayAsk(kind, line).then((may) => may && openPrompt(kind, line.lineId))
      },
    }
  }, [mayAsk, openPrompt])
  return { actions, gateModal }
}
