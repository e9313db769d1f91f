import { useEffect } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { handoffStore, loadCartHandoff } from '#src/domain/sales/cart-handoff.ts'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { toCurrentShift } from '#src/domain/shifts/shift.ts'
import { posShiftApi } from '#src/domain/shifts/shifts.ts'
import { preloadSalesPage, startOfflineSync } from '#src/offline/wiring.ts'
import { loadHeldSales } from '../held/hold-cart.ts'
import { forgetSearch } from '../scan/search-store.ts'
import { forgetTill } from './till-store.ts'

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
    startOfflineSync(api, tenant?.id).catch((failure) =>
      console.warn('The offline engine did not start', failure),
    )
    void loadCartHandoff(api)
    // Fetched for the time when the network is gone; until then nobody misses it.
    if (online) preloadSalesPage().catch(() => undefined)
    return () => {
      forgettingHandoff = setTimeout(() => handoffStore.getState().clear())
      forgetTill()
      forgetSearch()
    }
  }, [api])
}
