import { z } from 'zod'
import { createStore } from 'zustand'
import type { ApiClient } from '#src/core/api-client.ts'
import { anything, jsonList, optionalText } from '#src/core/record-fields.ts'
import { round4 } from '#src/core/rounding.ts'
import { validateRows } from '#src/core/rows.ts'
import { presentTime } from '#src/core/server-clock.ts'
import type { FoodOrderDraft } from '../cart/cart-state.ts'
import type { CartLine } from '../cart/line.ts'
import { isUuid } from '../is-uuid.ts'
import { orderHeader } from '../orders/order-header.ts'
import { type Handover, handover } from './handover.ts'
import { seenDish } from './seen-dishes.ts'

const textOrNull = z.string().nullable().catch(null)
const text = z.string().catch('')
const orderType = z.enum(['takeaway', 'dine_in', 'delivery']).catch('takeaway')

/** The restaurant order beside a parked cart, as it was written into its row. */
const heldFoodOrder: z.ZodType<FoodOrderDraft> = z.object({
  orderId: textOrNull,
  orderNumber: textOrNull,
  orderType,
  tableId: textOrNull,
  tableName: textOrNull,
  guests: z.number().catch(1),
  customerName: text,
  phone: text,
  address: text,
  deliveryFee: z.number().catch(0),
  driverName: text,
  notes: text,
  sentToKitchen: z.boolean().catch(false),
  seen: z
    .object({
      orderType,
      tableId: textOrNull,
      items: z.array(seenDish),
      dishes: text,
      headers: z.array(orderHeader).default([]).catch([]),
    })
    .nullable()
    .catch(null),
})

const heldSale = z.object({
  id: z.string(),
  invoice_number: optionalText,
  /** The name under which the cart was put aside. */
  notes: optionalText,
  held_items: anything.transform((value) => (value === undefined ? undefined : jsonList(value))),
  created_at: optionalText,
  user_id: optionalText,
  meta: z
    .object({
      sale_id: z.string(),
      customer_id: z.string().nullish(),
      food_order: heldFoodOrder.optional(),
      handover: handover.optional().catch(undefined),
    })
    .nullish()
    .catch(null),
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
  /** Whose prices it has. */
  customerId?: string | null
  foodOrder?: FoodOrderDraft
  handover?: Handover | undefined
  userId?: string | null
}

/** Carts that are put aside on the server, for any till of the store. */
export const heldSalesApi = {
  /** Oldest first, without those that are back in a till. */
  async list(api: ApiClient): Promise<HeldSaleRow[]> {
    const rows = await api.select('sales', {
      select: 'id,invoice_number,notes,held_items,created_at,user_id,meta',
      filters: { status: 'eq.held', 'meta->>taken_at': 'is.null' },
      order: 'created_at.asc',
    })
    return validateRows(heldSale, rows)
  },

  async hold(api: ApiClient, held: HeldCart): Promise<void> {
    const { id, subtotal, label, items, saleId, customerId, foodOrder, handover, userId } = held
    await api.insert('sales', {
      id,
      invoice_number: `HOLD-${id.slice(0, 8).toUpperCase()}`,
      status: 'held',
      subtotal: round4(subtotal),
      total: round4(subtotal),
      notes: label,
      held_items: items,
      meta: { sale_id: saleId, customer_id: customerId, food_order: foodOrder, handover },
      created_at: presentTime().toISOString(),
      ...(isUuid(userId) && { user_id: userId }),
    })
  },

  /**
   * For the one till that gets the cart: false when another one has it. The row itself goes with the sale, which names
   * it, since it grants the cart's prices. `till` makes a repeat after a lost answer the same till's.
   */
  async take(api: ApiClient, id: string, till: string): Promise<boolean> {
    return (await api.rpc('take_held_sale', { p_id: id, p_till: till })) === true
  },

  /** Never a completed sale, and none that another till has taken back. Answers how many went. */
  remove: (api: ApiClient, id: string): Promise<number> =>
    api.delete('sales', { id: `eq.${id}`, status: 'eq.held', 'meta->>taken_at': 'is.null' }),
}

export type HeldSale = {
  /** A temporary one until the server has the cart. */
  id: string
  label: string
  items: readonly CartLine[]
  /** Goes back into the cart with the lines. */
  saleId: string
  /** Whose prices the lines have. */
  customerId?: string | null
  foodOrder?: FoodOrderDraft
  /** The document that the cart belongs to, its customer, and what capabilities have noted of it. */
  handover?: Handover | undefined
  /**
   * While the id is a temporary one: the row that the cart was taken back from before, which still grants its prices, or
   * the one that was being written, which may be there without an answer.
   */
  backedBy?: string
  heldAt: Date
}

type HeldSalesState = {
  held: readonly HeldSale[]
  setHeld(held: readonly HeldSale[]): void
  add(entry: HeldSale): void
  assignId(oldId: string, newId: string): void
}

/** The held carts as this till shows them. */
export const heldSalesStore = createStore<HeldSalesState>()((set) => ({
  held: [],
  setHeld: (held) => set({ held: [...held] }),
  add: (entry) => set(({ held }) => ({ held: [...held, entry] })),
  assignId: (oldId, newId) =>
    set(({ held }) => ({
      held: held.map((entry) => (entry.id === oldId ? { ...entry, id: newId } : entry)),
    })),
}))
