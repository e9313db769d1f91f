/*
 * Passes the cart, the customer and a subtotal to the extensions in the 'pos.pricing' slot, along
 * with the cart store's function through which they give discounts back.
 */
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import { handoffStore } from '#src/domain/sales/cart-handoff.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { PricingContext } from '#src/extensions/slots.ts'
import { useHasSlot } from '#src/extensions/use-extensions.ts'
import { slotLineDetail } from './slot-lines.ts'
import { useTill } from './till-store.ts'

/** Where promotions watch the cart and give their discounts. Nothing of it is seen. */
export function PricingSlot() {
  return useHasSlot('pos.pricing') && <FilledPricingSlot />
}

function FilledPricingSlot() {
  const items = useCart((cart) => cart.items)
  const customerId = useStore(handoffStore, (handoff) => handoff.customerId)
  // Travels beside the context and not in it, so a change of readiness doesn't rebuild the cart
  // data.
  const readiness = useTill((till) => till.paymentReadiness) ?? undefined
  // Rebuilt only for new items or another customer. In the subtotal, 3 pieces at 10 with a line
  // discount of 5 add 25.
  const ctx = useMemo<PricingContext>(
    () => ({
      cart: items.map(slotLineDetail),
      customerId,
      // Without what rules take off: they would otherwise answer to themselves.
      subtotal: items.reduce((sum, line) => sum + line.unitPrice * line.quantity - line.discount, 0),
      applyDiscounts: cartStore.getState().applyRuleDiscounts,
    }),
    [items, customerId],
  )
  return (
    <div hidden>
      <ExtensionSlot name="pos.pricing" ctx={ctx} readiness={readiness} />
    </div>
  )
}
