import type { ApiClient } from '#src/core/api-client.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { heldSalesApi, heldSalesStore } from '#src/domain/sales/held-sales.ts'
import { holdCart } from './hold-cart.ts'

/** Puts the held sale into the cart, whose own lines are held first. Answers whether it did. */
export async function recallHeldSale(api: ApiClient, index: number): Promise<boolean> {
  const { items, setItems } = cartStore.getState()
  if (items.length > 0) await holdCart(api, items)
  handoffStore.getState().clear()
  const sale = heldSalesStore.getState().removeAt(index)
  if (sale) setItems(sale.items)
  return sale !== null
}

export async function removeHeldSale(api: ApiClient, index: number): Promise<void> {
  const sale = heldSalesStore.getState().removeAt(index)
  if (sale && !sale.id.startsWith('pending-')) await heldSalesApi.remove(api, sale.id)
}
