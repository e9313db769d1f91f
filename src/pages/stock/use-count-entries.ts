import { notifyManager, useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { type InventoryCountItemRow, inventoryCountsApi } from '#src/domain/stock/counts.ts'
import { countItemsKey } from '#src/domain/stock/use-stock-documents.ts'
import { toast } from '#src/ui/toast.tsx'

export interface CountEntries {
  /** Answers whether the server has it, or what was entered after it. Null is a quantity that can't be read. */
  enter: (item: InventoryCountItemRow, actual: number | null) => Promise<boolean>
  /** The quantity that could not be saved is given up. */
  forget: (item: InventoryCountItemRow) => void
  /** Waits for what is on its way and tries again what failed; answers how much still isn't saved. */
  settle: () => Promise<number>
}

export const badQuantity = 'الكمية الفعلية لا يمكن أن تكون سالبة'

interface Entry {
  item: InventoryCountItemRow
  actual: number | null
  /** When somebody entered it. */
  at: string
  /** It is not sent at that moment, so the server is told. */
  isLate: boolean
}

/**
 * The quantities entered into a count. Nobody who walks along a shelf waits for the one before to arrive. Those of one
 * item go one behind the other, so that the last one holds whatever becomes of the others.
 */
export function useCountEntries(countId: string): CountEntries {
  const api = useApi()
  const queries = useQueryClient()
  const [entries] = useState((): CountEntries => {
    /** What the server doesn't have yet, by item. */
    const unsaved = new Map<string, Entry>()
    const sending = new Map<string, Promise<boolean>>()
    const queryKey = countItemsKey(countId)

    async function write({ item, actual, at, isLate }: Entry): Promise<void> {
      if (actual === null) throw new Error(badQuantity)
      const counted = await inventoryCountsApi.setActual(api, item.id, actual, isLate ? at : undefined)
      // Thousands of items are not read again for one; a reading that began before would bring back the old one.
      await queries.cancelQueries({ queryKey })
      queries.setQueryData<InventoryCountItemRow[]>(queryKey, (items) =>
        items?.map((each) => (each.id === item.id ? { ...each, ...counted } : each)),
      )
      // The field shows its row again after this: the row must have been told by then, or the old quantity comes back
      // under the cursor of whoever is typing the next one.
      await new Promise<void>((resolve) => notifyManager.schedule(resolve))
    }

    async function sendLast(id: string): Promise<boolean> {
      for (let entry = unsaved.get(id); entry; entry = unsaved.get(id)) {
        try {
          await write(entry)
          if (unsaved.get(id) === entry) unsaved.delete(id)
        } catch (failure) {
          if (unsaved.get(id) !== entry) continue // Another was entered meanwhile, and goes next.
          entry.isLate = true
          const reason = failure instanceof Error ? failure.message : ''
          toast.error(`لم تُحفظ كمية «${entry.item.product_name}»: ${reason}`)
          // Somebody else may have completed or deleted the count.
          void queries.invalidateQueries({ queryKey: [inventoryCountsApi.table], exact: true })
          return false
        }
      }
      return true
    }

    function send(id: string): Promise<boolean> {
      const running = sending.get(id) ?? sendLast(id).finally(() => sending.delete(id))
      sending.set(id, running)
      return running
    }

    return {
      enter(item, actual) {
        // The same quantity again before the server has it, as of a field that was only passed: it was found when it was
        // entered first.
        if (unsaved.get(item.id)?.actual !== actual) {
          const isLate = sending.has(item.id)
          unsaved.set(item.id, { item, actual, at: presentTime().toISOString(), isLate })
        }
        return send(item.id)
      },
      forget({ id }) {
        if (!sending.has(id)) unsaved.delete(id)
      },
      async settle() {
        await Promise.all(sending.values())
        await Promise.all([...unsaved.keys()].map(send))
        return unsaved.size
      },
    }
  })
  return entries
}
