/*
 * Builds the commands behind the buttons and function keys of the till. Most of them first ask
 * isBusy, so that no cart is changed under an open dialog, and those that pay or park also need
 * lines and a readable order. State is read from the stores at the moment of the call and not
 * captured, which lets the memoised object stay the same while the cart changes. Opening a dialog
 * means writing its name to the till store.
 */
import { useMemo } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { hasTypedSince } from '#src/domain/sales/food-order.ts'
import { heldSalesStore } from '#src/domain/sales/held-sales.ts'
import type { PaymentMethod } from '#src/domain/sales/sale-payload.ts'
import { useRefreshAfterSale } from '#src/domain/sales/use-refresh-after-sale.ts'
import { type PosDialogName, posDialogNames } from '#src/extensions/slots.ts'
import { toast } from '#src/ui/toast.tsx'
import { emptyCart, giveUpOrder, isOnlyInTill, leaveOrder, lostOrders } from '../food/food-orders.ts'
import { isOrderReadable } from '../food/unread-order.ts'
import { holdCart, loadHeldSales } from '../held/hold-cart.ts'
import type { CodeEntry } from '../scan/code-entry.ts'
import { isBusy, tillStore } from './till-store.ts'

/** What the buttons and the function keys of the till do. */
export type TillActions = {
  /** Also for extensions, which may ask for a dialog that isn't there. */
  openDialog: (name: PosDialogName) => void
  payAtOnce: (method: PaymentMethod) => void
  hold: () => void
  clear: () => void
  newInvoice: () => void
  refresh: () => void
  focusSearch: () => void
  isFullscreen: () => boolean
  toggleFullscreen: () => void
}

const hasLines = () => cartStore.getState().items.length > 0

export function useTillActions(entry: CodeEntry, focusSearch: () => void): TillActions {
  const api = useApi()
  const mayEnquire = useHasPermission('item_enquiry')
  const mayRefund = useHasPermission('refunds')
  const refresh = useRefreshAfterSale()
  return useMemo(() => {
    const open = tillStore.setState

    // openDialog has already asked isBusy before any of these runs; the record must have an opener
    // for each dialog name.
    const openers: Record<PosDialogName, () => unknown> = {
      checkout() {
        if (hasLines() && isOrderReadable())
          open({ dialog: 'checkout', checkout: { initialMethod: 'cash', autoConfirm: false } })
      },
      async recall() {
        // A function and not a value, because the list may fill during each of the waits below.
        const isNone = () => heldSalesStore.getState().held.length === 0
        // Another till may have parked one meanwhile.
        if (isNone()) await loadHeldSales(api)
        // Lost orders are looked for only if nothing is held. A failed search counts as none, so
        // the cashier gets the warning and not an error.
        const lost = isNone() ? await lostOrders(api).catch(() => []) : []
        if (isNone() && lost.length === 0) toast.warning('لا توجد طلبات معلقة')
        else if (!isBusy()) open({ dialog: 'recall' })
      },
      enquiry() {
        if (mayEnquire) open({ dialog: 'enquiry' })
        else toast.error('لا تملك صلاحية استعلام الأسعار')
      },
      refund() {
        if (mayRefund) open({ dialog: 'refund' })
        else toast.error('ليس لديك صلاحية إجراء المرتجعات')
      },
      connection: () => open({ dialog: 'connection' }),
    }

    // Three ways to an empty cart: an order that is only in the till is given up first, one with
    // lines typed since is left, and any other cart is emptied at once.
    function clear(): void {
      if (isBusy()) return
      const { saleId, foodOrder, items } = cartStore.getState()
      // Giving up takes time, and another sale may have begun by then: only the cart with the same
      // saleId is emptied. If giving up fails, the cart stays and the error is shown.
      const empty = () => cartStore.getState().saleId === saleId && emptyCart(items)
      if (isOnlyInTill(foodOrder)) void giveUpOrder(api, foodOrder).then(empty, toast.error)
      else if (hasTypedSince(foodOrder)) void leaveOrder(api).catch(toast.error)
      else empty()
    }

    /** Answers whether the next customer can be served. */
    function hold(): boolean {
      if (isBusy()) return false
      const { items } = cartStore.getState()
      if (items.length === 0) {
        toast.warning('السلة فارغة — لا يوجد شيء للتعليق')
        return false
      }
      if (!isOrderReadable()) return false
      // The next customer is served at once: the list has the lines before the server does.
      void holdCart(api, items)
      emptyCart()
      // The parked cart is the last in the list. `items` was read before the cart was emptied, so
      // its length still tells how many lines were parked.
      const label = heldSalesStore.getState().held.at(-1)?.label
      toast.info(`تم تعليق "${label}" (${items.length} عنصر)`)
      return true
    }

    return {
      openDialog(name) {
        // Extensions can pass a name that the type forbids; it is ignored, where the lookup would
        // else call undefined.
        if (posDialogNames.includes(name) && !isBusy()) openers[name]()
      },
      payAtOnce(method) {
        // A bank transfer is confirmed with the digits of its notice, which somebody has to type.
        if (hasLines() && !isBusy() && isOrderReadable())
          open({ dialog: 'checkout', checkout: { initialMethod: method, autoConfirm: method !== 'bankak' } })
      },
      hold,
      clear,
      newInvoice() {
        // The kitchen cooks it, and no other page would find it again.
        const { foodOrder } = cartStore.getState()
        if (foodOrder.orderId && !isOrderReadable()) return
        // Lines of an order that is only in the till are parked, and anything else is cleared.
        const isKept = hasLines() && isOnlyInTill(foodOrder)
        // A refused hold ends it here, so the cart and the typed code both stay.
        if (isKept && !hold()) return
        if (!isKept) clear()
        entry.reset()
      },
      refresh,
      focusSearch,
      isFullscreen: () => useAppStore.getState().posFullscreen,
      toggleFullscreen() {
        const { posFullscreen, setPosFullscreen } = useAppStore.getState()
        // posFullscreen is the value from before the press, so its negation is the new state in
        // each line here.
        setPosFullscreen(!posFullscreen)
        setDocumentFullscreen(!posFullscreen)
        if (!posFullscreen) toast.info('وضع الكاشير الكامل — للخروج: F11 أو Esc')
        focusSearch()
      },
    }
  }, [api, entry, focusSearch, mayEnquire, mayRefund, refresh])
}

/** A browser may refuse: the till then fills its window alone. */
function setDocumentFullscreen(on: boolean): void {
  // Nothing to do if the document is already as wanted; exitFullscreen would reject without a
  // fullscreen element.
  if (on === (document.fullscreenElement !== null)) return
  // Where requestFullscreen doesn't exist, `change` is undefined and nothing is awaited.
  const change = on ? document.documentElement.requestFullscreen?.() : document.exitFullscreen()
  change?.catch(() => undefined)
}
