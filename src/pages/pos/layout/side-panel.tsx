/*
 * Names and draws what extensions put beside the products, and gives them the cart together with
 * the means to add a product or set the customer.
 */
import { useMemo } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { AddProduct } from '#src/extensions/slots.ts'
import { useSlotProviders } from '#src/extensions/use-extensions.ts'
import { useSlotCart } from './slot-lines.ts'

/** The name of what extensions show beside the products; null when none does. */
export function useSidePanelLabel(): string | null {
  // Two providers are enough to know: one alone lends its own name, and from the second on a
  // common name stands for all.
  const [only, another] = useSlotProviders('pos.sidePanel')
  return another ? withEnglish('إضافات', 'Add-ons') : (only?.name ?? null)
}

export function SidePanel({ addById }: { addById: AddProduct }) {
  const cart = useSlotCart()
  const ctx = useMemo(
    () => ({
      cart,
      addProduct: addById,
      setCustomer(customerId: string | null) {
        handoffStore.getState().set({ customerId })
        // Parked with their prices, the cart would come back as theirs.
        const nobody = { customerId: null, listName: null, specials: new Map() }
        // Only a missing customer resets the price list here; with an id, just the handoff store
        // changes.
        if (!customerId) void cartStore.getState().applyPriceList(nobody)
      },
    }),
    [cart, addById],
  )
  return (
    <div className="card min-h-0 flex-1 overflow-y-auto p-2">
      <ExtensionSlot name="pos.sidePanel" ctx={ctx} />
    </div>
  )
}
