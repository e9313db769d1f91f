import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { type InventoryCountItemRow, inventoryCountsApi } from '#src/domain/stock/counts.ts'
import { countItemsKey } from '#src/domain/stock/use-stock-documents.ts'
import { toast } from '#src/ui/toast.tsx'

export interface CountEntries {
  /** Answers whether the server has it. */
  enter: (item: InventoryCountItemRow, actual: number) => Promise<boolean>
  /** The quantity that could not be saved is given up. */
  forget: (item: InventoryCountItemRow) => void
  /** Waits for what is on its way and tries again what failed; answers how much still isn't saved. */
  settle: () => Promise<number>
}

/** The quantities entered into a count. Nobody who walks along a shelf waits for the one before to arrive. */
export function useCountEntries(countId: string): CountEntries {
  const api = useApi()
  const queries = useQueryClient()
  const [entries] = useState((): CountEntries => {
    const running = new Set<Promise<boolean>>()
    const failed = new Map<string, { item: InventoryCountItemRow; actual: number; at: string }>()
    const queryKey = countItemsKey(countId)

    async function write(item: InventoryCountItemRow, actual: number): Promise<boolean> {
      const before = failed.get(item.id)
      const earlier = before?.actual === actual ? before.at : undefined
      const at = earlier ?? presentTime().toISOString()
      try {
        const counted = await inventoryCountsApi.setActual(api, item.id, actual, earlier)
        // Thousands of items are not read again for one; a reading that began before would bring back the old one.
        await queries.cancelQueries({ queryKey })
        queries.setQueryData<InventoryCountItemRow[]>(queryKey, (items) =>
          items?.map((each) => (each.id === item.id ? { ...each, ...counted } : each)),
        )
        failed.delete(item.id)
        return true
      } catch (failure) {
        failed.set(item.id, { item, actual, at })
        const reason = failure instanceof Error ? failure.message : ''
        toast.error(`لم تُحفظ كمية «${item.product_name}»: ${reason}`)
        // Somebody else may have completed or deleted the count.
        void queries.invalidateQueries({ queryKey: [inventoryCountsApi.table], exact: true })
        return false
      }
    }

    function enter(item: InventoryCountItemRow, actual: number): Promise<boolean> {
      const entry = write(item, actual).finally(() => running.delete(entry))
      running.add(entry)
      return entry
    }

    return {
      enter,
      forget: (item) => failed.delete(item.id),
      async settle() {
        await Promise.all(running)
        await Promise.all([...failed.values()].map(({ item, actual }) => enter(item, actual)))
        return failed.size
      },
    }
  })
  return entries
}
