import { useSyncExternalStore } from 'react'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'

type ShownCart = {
  items: readonly CartLine[]
  /** The line that last became more or less: where the cashier's eye goes after a scan. */
  lastId: string | null
}

let shown: ShownCart = { items: [], lastId: null }

function readCart(): ShownCart {
  const { items } = cartStore.getState()
  if (items !== shown.items) shown = { items, lastId: changedLast(shown, items) }
  return shown
}

function changedLast(before: ShownCart, items: readonly CartLine[]): string | null {
  const known = new Map(before.items.map((line) => [line.lineId, line.quantity]))
  const changed = items.findLast((line) => known.get(line.lineId) !== line.quantity)
  // After a line has gone nothing is new, and the mark stays where it was.
  return changed?.lineId ?? before.lastId
}

export const useShownCart = (): ShownCart => useSyncExternalStore(cartStore.subscribe, readCart)
