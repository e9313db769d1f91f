import { useQueryClient } from '@tanstack/react-query'
import { useEffect } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { whenIdle } from '#src/core/when-idle.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { tellInterrupted } from '#src/domain/interrupted/interrupted.ts'
import { handoffStore, loadCartHandoff } from '#src/domain/sales/cart-handoff.ts'
import { useRefreshAfterSale } from '#src/domain/sales/use-refresh-after-sale.ts'
import { usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { restoreCurrentShift } from '#src/domain/shifts/restore-shift.ts'
import { fetchTillSlots } from '#src/extensions/registry.ts'
import { preloadSalesPage, startOfflineSync } from '#src/offline/wiring.ts'
import { forgetQuestions } from '../catalogue/dish-questions.ts'
import { holdCart, loadHeldSales } from '../held/hold-cart.ts'
import { forgetSearch } from '../scan/search-store.ts'
import { forgetTill } from './till-store.ts'

/** Set when the till is left: whoever comes straight back finds the customer of the handed-over cart. */
let forgettingHandoff: ReturnType<typeof setTimeout> | undefined

/** What the till does when it opens and when it is left. The cart stays. */
export function useTillLife(): void {
  const api = useApi()
  const { tieredPricing } = usePosFeatures()
  const queries = useQueryClient()
  const refresh = useRefreshAfterSale()

  useEffect(() => cartStore.getState().setTieredPricing(tieredPricing), [tieredPricing])

  useEffect(
    () =>
      useSyncStatus.subscribe(({ counts, lastSnapshotAt }, before) => {
        // What the device took off the stock for them ends with their posting: the server's figures have to follow.
        if (before.counts.pending > 0 && counts.pending === 0) refresh()
        // Where nobody has sold since yesterday, a tap must not charge yesterday's prices.
        if (before.lastSnapshotAt === null || before.lastSnapshotAt === lastSnapshotAt) return
        for (const list of ['till-products', 'pos-categories']) {
          void queries.invalidateQueries({ queryKey: queryKeys.list(list) })
        }
      }),
    [queries, refresh],
  )

  useEffect(() => {
    clearTimeout(forgettingHandoff)
    const { shift, tenant, online } = useAppStore.getState()
    void loadHeldSales(api)
    // The till sells without a shift, too.
    if (!shift) void restoreCurrentShift(api).catch(() => undefined)
    const handedOver = loadCartHandoff(api, (lines) => void holdCart(api, lines))
    void startOfflineSync(api, tenant?.id)
      .catch((failure) => console.warn('The offline engine did not start', failure))
      // What is put back into the cart must not be cleared by a cart that another page has left.
      .then(() => handedOver)
      .then(() => tellInterrupted(api))
      .catch((failure) => console.warn('What was cut off could not be read', failure))
    // Fetched for the time when the network is gone; until then nobody misses it.
    if (online) {
      preloadSalesPage().catch(() => undefined)
      whenIdle(() => fetchTillSlots(useAppStore.getState()))
    }
    return () => {
      // A cart that stays keeps its document: that one grants its prices, and would else be sold once more.
      forgettingHandoff = setTimeout(() => {
        // An appointment's cart may have come without a line, and waits for one.
        const { origin, clear } = handoffStore.getState()
        if (cartStore.getState().items.length === 0 && !origin) clear()
      })
      forgetTill()
      forgetQuestions()
      forgetSearch()
    }
  }, [api])
}
