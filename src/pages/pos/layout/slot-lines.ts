/*
 * Copies cart lines field by field into the shapes that extensions get, so a field added to
 * CartLine stays inside until it is listed here.
 */
import { useMemo } from 'react'
import { useCart } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import type { SlotCartLine, SlotLineDetail } from '#src/extensions/slots.ts'

const slotCartLine = (line: CartLine): SlotCartLine => ({
  productId: line.productId,
  productName: line.productName,
  quantity: line.quantity,
  unitPrice: line.unitPrice,
  isService: line.isService,
  attrs: line.attrs,
})

export const slotLineDetail = (line: CartLine): SlotLineDetail => ({
  ...slotCartLine(line),
  lineId: line.lineId,
  categoryId: line.categoryId,
  meta: line.meta,
})

/** The cart as extensions see it. */
export function useSlotCart(): readonly SlotCartLine[] {
  const items = useCart((cart) => cart.items)
  // map makes a new array each time; the memo keeps one until the items change.
  return useMemo(() => items.map(slotCartLine), [items])
}
