import { notifyManager, useQueryClient } from '@tanstack/react-query'
import { useState, useSyncExternalStore } from 'react'
import { ApiError } from '#src/core/api-error.ts'
import { newId } from '#src/core/new-id.ts'
import { formatQty, parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { presentTime } from '#src/core/server-clock.ts'
import { type CountEntry, type InventoryCountItemRow, inventoryCountsApi } from '#src/domain/stock/counts.ts'
import { countItemsKey } from '#src/domain/stock/use-stock-documents.ts'
import { toast } from '#src/ui/toast.tsx'

/** A quantity that the server doesn't have yet. */
export interface UnsavedCount {
  /** As it was shown to whoever entered the quantity. */
  item: InventoryCountItemRow
  /** As the fields show it. */
  text: string
  entry: Omit<CountEntry, 'actual' | 'at'>
  /** Null where the text can't be read. */
  actual: number | null
  /** When somebody entered it. */
  at: string
  /** It is not sent at that moment, so the server is told. */
  isLate: boolean
  /** Why it was not saved. */
  failure?: unknown
  /** So much has somebody else counted there: only people know what both places hold together. */
  other: number | null
}

/** A quantity that somebody has seen in the sheet, and that is another by now. */
export interface ReplacedCount {
  item: InventoryCountItemRow
  before: number
}

export interface CountEntries {
  /** `item` as it was shown when the quantity was written. Answers whether the server has it, or what was entered after it. */
  enter: (item: InventoryCountItemRow, quantity: string) => Promise<boolean>
  /** The quantity that could not be saved is given up. */
  forget: (item: InventoryCountItemRow) => void
  /** Waits for what is on its way and tries again what failed; answers what still isn't saved. */
  settle: () => Promise<UnsavedCount[]>
  /** Reads all items again: others may be counting too. */
  readAgain: () => Promise<{ items: readonly InventoryCountItemRow[]; replaced: ReplacedCount[] }>
  unsavedOf: (itemId: string) => UnsavedCount | undefined
  subscribe: (listener: () => void) => () => void
}

export const badQuantity = 'الكمية الفعلية لا يمكن أن تكون سالبة'

export const useUnsavedCount = (
  { subscribe, unsavedOf }: Pick<CountEntries, 'subscribe' | 'unsavedOf'>,
  itemId: string,
): UnsavedCount | undefined => useSyncExternalStore(subscribe, () => unsavedOf(itemId))

/**
 * The quantities entered into a count. Nobody who walks along a shelf waits for the one before to arrive. Those of one
 * item go one behind the other, so that the last one holds whatever becomes of the others.
 */
export function useCountEntries(countId: string): CountEntries {
  const api = useApi()
  const queries = useQueryClient()
  const [entries] = useState((): CountEntries => {
    const unsaved = new Map<string, UnsavedCount>()
    const listeners = new Set<() => void>()
    const sending = new Map<string, Promise<boolean>>()
    /** All that were ever sent, by item: the network may deliver one long after it was given up. */
    const sent = new Map<string, string[]>()
    /** What was saved from here, by item, until the sheet was compared with the server's. */
    const saved = new Map<string, number>()
    const queryKey = countItemsKey(countId)
    const itemsNow = () => queries.getQueryData<InventoryCountItemRow[]>(queryKey) ?? []

    function keep(itemId: string, next: UnsavedCount | null): void {
      if (next) unsaved.set(itemId, next)
      else unsaved.delete(itemId)
      for (const listener of listeners) listener()
    }

    /** Answers what somebody else has counted there meanwhile, or null. */
    async function write({ entry, actual, at, isLate }: UnsavedCount): Promise<number | null> {
      if (actual === null) throw new Error(badQuantity)
      const { id, itemId } = entry
      sent.set(itemId, [...(sent.get(itemId) ?? []), id])
      const counted = await inventoryCountsApi.setActual(api, {
        ...entry,
        actual,
        at: isLate ? at : undefined,
      })
      const isMine = counted.entry_id === id
      if (isMine) saved.set(itemId, actual)
      // Thousands of items are not read again for one; a reading that began before would bring back the old one.
      await queries.cancelQueries({ queryKey })
      queries.setQueryData<InventoryCountItemRow[]>(queryKey, (items) =>
        items?.map((each) => (each.id === itemId ? { ...each, ...counted } : each)),
      )
      // The field shows its row again after this: the row must have been told by then, or the old quantity comes back
      // under the cursor of whoever is typing the next one.
      await new Promise<void>((resolve) => notifyManager.schedule(resolve))
      return isMine ? null : (counted.actual_qty ?? 0)
    }

    async function sendLast(itemId: string): Promise<boolean> {
      for (let next = unsaved.get(itemId); next; next = unsaved.get(itemId)) {
        const { entry, item } = next
        const isLast = () => unsaved.get(itemId)?.entry === entry
        try {
          const other = await write(next)
          // Another was entered meanwhile, and goes next.
          if (!isLast()) continue
          keep(itemId, other === null ? null : { ...next, other, failure: undefined })
          if (other === null) {
            sendCutOff()
            continue
          }
          toast.warning(`«${item.product_name}» — عدّه شخص آخر: ${formatQty(other)}. أدخل ما في المكانين معاً`)
        } catch (failure) {
          if (!isLast()) continue
          keep(itemId, { ...next, isLate: true, failure })
          const reason = failure instanceof Error ? failure.message : ''
          toast.error(`لم تُحفظ كمية «${item.product_name}»: ${reason}`)
        }
        // Somebody else may have completed or deleted the count.
        void queries.invalidateQueries({ queryKey: [inventoryCountsApi.table], exact: true })
        return false
      }
      return true
    }

    function send(itemId: string): Promise<boolean> {
      const running = sending.get(itemId) ?? sendLast(itemId).finally(() => sending.delete(itemId))
      sending.set(itemId, running)
      return running
    }

    /** The line is back: nobody has to pass those rows again. */
    function sendCutOff(): void {
      for (const { item, failure } of unsaved.values()) {
        if (failure instanceof ApiError && failure.isNetwork) void send(item.id)
      }
    }

    return {
      enter(item, quantity) {
        const number = parseNumber(quantity)
        const actual = number !== null && number >= 0 ? number : null
        const text = actual === null ? quantity : String(actual)
        const last = unsaved.get(item.id)
        // The same quantity again before the server has it: it was found when it was entered first. Once somebody has read
        // what another has counted, it is an answer.
        if (last?.text !== text || last.other !== null) {
          const known = [item.entry_id, ...(sent.get(item.id) ?? [])]
          keep(item.id, {
            item,
            text,
            entry: { id: newId(), itemId: item.id, known },
            actual,
            at: presentTime().toISOString(),
            isLate: sending.has(item.id),
            other: null,
          })
        }
        return send(item.id)
      },
      forget({ id }) {
        if (!sending.has(id)) keep(id, null)
      },
      async settle() {
        await Promise.all(sending.values())
        const failed = [...unsaved.values()].filter(({ other }) => other === null)
        await Promise.all(failed.map(({ item }) => send(item.id)))
        return [...unsaved.values()]
      },
      async readAgain() {
        // The list may have been read anew behind somebody's back, as when the connection returned.
        const shown = new Map(itemsNow().map((item) => [item.id, saved.get(item.id) ?? item.actual_qty]))
        await queries.refetchQueries({ queryKey, exact: true }, { throwOnError: true })
        const replaced = itemsNow().flatMap((item) => {
          const before = shown.get(item.id) ?? null
          return before === null || before === item.actual_qty ? [] : [{ item, before }]
        })
        saved.clear()
        return { items: itemsNow(), replaced }
      },
      unsavedOf: (itemId) => unsaved.get(itemId),
      subscribe(listener) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    }
  })
  return entries
}
