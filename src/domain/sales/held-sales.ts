import { z } from 'zod'
import { createStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import type { CartLine } from '../cart/line.ts'
import { round4 } from '../cart/rounding.ts'
import { anything, jsonList, optionalText } from '../catalogue/record-fields.ts'
import { isUuid } from '../is-uuid.ts'

const heldSale = z.object({
  id: z.string(),
  invoice_number: optionalText,
  /** The name under which the cart was put aside. */
  notes: optionalText,
  held_items: anything.transform((value) => (value === undefined ? undefined : jsonList(value))),
  created_at: optionalText,
  user_id: optionalText,
  meta: z.object({ sale_id: z.string() }).nullish().catch(null),
})
export type HeldSaleRow = z.output<typeof heldSale>

export type HeldCart = {
  id: string
  subtotal: number
  label: string
  /** As `cartLineToJson` writes them. */
  items: readonly Record<string, unknown>[]
  /** Of the cart. Two tills that take the same cart back sell it once. */
  saleId: string
  userId?: string | null
}

/** Carts that are put aside on the server, for any till of the store. */
export const heldSalesApi = {
  /** Oldest first. */
  async list(api: ApiClient): Promise<HeldSaleRow[]> {
    const rows = await api.select('sales', {
      select: 'id,invoice_number,notes,held_items,created_at,user_id,meta',
      filters: { status: 'eq.held' },
      order: 'created_at.asc',
    })
    return validateRows(heldSale, rows)
  },

  async hold(api: ApiClient, { id, subtotal, label, items, saleId, userId }: HeldCart): Promise<void> {
    await api.insert('sales', {
      id,
      invoice_number: `HOLD-${id.slice(0, 8).toUpperCase()}`,
      status: 'held',
      subtotal: round4(subtotal),
      total: round4(subtotal),
      notes: label,
      held_items: items,
      meta: { sale_id: saleId },
      created_at: new Date().toISOString(),
      ...(isUuid(userId) && { user_id: userId }),
    })
  },

  /** Never a completed sale. */
  async remove(api: ApiClient, id: string): Promise<void> {
    await api.delete('sales', { id: `eq.${id}`, status: 'eq.held' })
  },
}

export type HeldSale = {
  /** A temporary one until the server has the cart. */
  id: string
  label: string
  items: readonly CartLine[]
  /** Goes back into the cart with the lines. */
  saleId: string
  heldAt: Date
}

type HeldSalesState = {
  held: readonly HeldSale[]
  setHeld(held: readonly HeldSale[]): void
  add(entry: HeldSale): void
  assignId(oldId: string, newId: string): void
  /** Takes the entry out and answers it. */
  removeAt(index: number): HeldSale | null
}

/** The held carts as this till shows them. */
export const heldSalesStore = createStore<HeldSalesState>()((set, get) => ({
  held: [],
  setHeld: (held) => set({ held: [...held] }),
  add: (entry) => set(({ held }) => ({ held: [...held, entry] })),
  assignId: (oldId, newId) =>
    set(({ held }) => ({
      held: held.map((entry) => (entry.id === oldId ? { ...entry, id: newId } : entry)),
    })),
  removeAt(index) {
    const { held } = get()
    const taken = held[index]
    if (!taken) return null
    set({ held: held.toSpliced(index, 1) })
    return taken
  },
}))
