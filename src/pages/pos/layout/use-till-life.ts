import { useEffect } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { handoffStore, loadCartHandoff } from '#src/domain/sales/cart-handoff.ts'
import { takeInterruptedSales } from '#src/domain/sales/interrupted-sales.ts'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { toCurrentShift } from '#src/domain/shifts/shift.ts'
import { posShiftApi } from '#src/domain/shifts/shifts.ts'
import { preloadSalesPage, startOfflineSync } from '#src/offline/wiring.ts'
import { loadHeldSales } from '../held/hold-cart.ts'
import { forgetSearch } from '../scan/search-store.ts'
import { forgetTill, tillStore } from './till-store.ts'

/** Set when the till is left: whoever comes straight back finds the customer of the handed-over cart. */
let forgettingHandoff: ReturnType<typeof setTimeout> | undefined

/** What the till does when it opens and when it is left. The cart stays. */
export function useTillLife(): void {
  const api = useApi()
  const { tieredPricing } = usePosFeatures()

  useEffect(() => cartStore.getState().setTieredPricing(tieredPricing), [tieredPricing])

  useEffect(() => {
    clearTimeout(forgettingHandoff)
    const { shift, setShift, tenant, online } = useAppStore.getState()
    void loadHeldSales(api)
    if (!shift) {
      posShiftApi.current(api).then(
        (open) => open && setShift(toCurrentShift(open)),
        () => undefined, // The till sells without a shift, too.
      )
    }
    const handedOver = loadCartHandoff(api)
    void startOfflineSync(api, tenant?.id)
      .catch((failure) => console.warn('The offline engine did not start', failure))
      // What is put back into the cart must not be cleared by a cart that another page has left.
      .then(() => handedOver)
      .then(() => tellInterruptedSales(api))
    const unsubscribe = useSyncStatus.subscribe(({ status }, before) => {
      if (before.status === 'offline' && status !== 'offline') void tellInterruptedSales(api)
    })
    // Fetched for the time when the network is gone; until then nobody misses it.
    if (online) preloadSalesPage().catch(() => undefined)
    return () => {
      unsubscribe()
      // A cart that stays keeps its document: that one grants its prices, and would else be sold once more.
      forgettingHandoff = setTimeout(() => {
        if (cartStore.getState().items.length === 0) handoffStore.getState().clear()
      })
      forgetTill()
      forgetSearch()
    }
  }, [api])
}

/** Before somebody rings them up again. */
async function tellInterruptedSales(api: ApiClient): Promise<void> {
  try {
    const sales = await takeInterruptedSales(api)
    if (sales.length > 0) tillStore.setState({ interrupted: sales.map(({ message }) => message) })
  } catch (failure) {
    console.warn('The sales that were cut off could not be read', failure)
  }
}
