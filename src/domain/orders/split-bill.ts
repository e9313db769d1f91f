import { round4 } from '#src/core/rounding.ts'
import type { DineOrder, DineOrderItem } from './records.ts'
import { crumb, type SoldDish } from './sold-dishes.ts'

/** What to invoice now: everything that is left, single dishes, or one of several equal parts. */
export type SplitChoice =
  | { mode: 'full' }
  | { mode: 'items'; itemIds: readonly string[] }
  | { mode: 'equal'; part: number; parts: number }

export type SplitLine = { item: DineOrderItem; quantity: number; share?: NonNullable<SoldDish['share']> }

/** What is left to pay of a dish. One without a product is on no invoice. */
export const openPieces = (item: Pick<DineOrderItem, 'product_id' | 'quantity' | 'paid_qty'>): number =>
  item.product_id ? Math.max(0, round4(item.quantity - item.paid_qty)) : 0

export const openItems = ({ order_items: items }: Pick<DineOrder, 'order_items'>): DineOrderItem[] =>
  items.filter((item) => openPieces(item) > crumb)

/** Three decimals, rounded down; the last part gets all the rest. */
export function splitShare(quantity: number, part: number, parts: number): number {
  const share = Math.floor(round4(quantity / parts) * 1000) / 1000
  return part >= parts ? Math.round((quantity - share * (parts - 1)) * 1000) / 1000 : share
}

/**
 * The pieces that this invoice sells. An equal split divides what stood on the order at its first invoice: what came since
 * is in none of its parts.
 */
export function splitBillQuantities(
  order: Pick<DineOrder, 'order_items'>,
  choice: SplitChoice,
  paidParts: readonly number[] = [],
): SplitLine[] {
  const items = openItems(order)
  if (choice.mode === 'full') return items.map((item) => ({ item, quantity: openPieces(item) }))
  if (choice.mode === 'items') {
    return items
      .filter((item) => choice.itemIds.includes(item.id))
      .map((item) => ({ item, quantity: openPieces(item) }))
  }
  const parts = Math.max(2, choice.parts)
  const part = Math.min(Math.max(1, choice.part), parts)
  const isUnderWay = items.some((item) => item.split_qty !== null) || paidParts.length > 0
  const isLast = new Set([...paidParts, part]).size >= parts
  return items.flatMap((item) => {
    const of = isUnderWay ? Math.min(item.split_qty ?? 0, item.quantity) : openPieces(item)
    const left = isUnderWay ? Math.min(of - item.paid_qty, openPieces(item)) : of
    const quantity = isLast ? round4(left) : Math.min(splitShare(of, part, parts), round4(left))
    return quantity > crumb ? { item, quantity, share: { part, parts, of } } : []
  })
}

/** The first part of an equal split that nobody has paid; null when all are. */
export function nextPart(paidParts: readonly number[], parts: number): number | null {
  for (let part = 1; part <= parts; part++) if (!paidParts.includes(part)) return part
  return null
}
