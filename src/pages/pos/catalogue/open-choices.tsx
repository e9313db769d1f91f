import { useState } from 'react'
import { cartStore, useCart } from '#src/domain/cart/cart-store.ts'
import type { CartLine } from '#src/domain/cart/line.ts'
import { missingGroup, priceWithoutOptions, withChoices } from '#src/domain/catalogue/modifier-choices.ts'
import type { DishModifierMap } from '#src/domain/catalogue/modifiers.ts'
import { ModifiersDialog } from '#src/domain/catalogue/modifiers-dialog.tsx'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { toast } from '#src/ui/toast.tsx'

/**
 * Names the dish that still lacks a choice which it can't be made without. A scan and a quick key sell at once and ask
 * nothing, so that the next code isn't lost: the question waits here.
 */
export function OpenChoices() {
  const dishes = useDishModifiers()
  return dishes.size > 0 ? <FirstOpenChoice dishes={dishes} /> : null
}

function FirstOpenChoice({ dishes }: { dishes: DishModifierMap }) {
  const open = useCart((cart) => cart.items.find((line) => missingGroup(line, dishes)))
  const [asked, setAsked] = useState<CartLine | null>(null)
  const missing = open && missingGroup(open, dishes)
  return (
    <>
      {open && missing && (
        <div
          role="status"
          className="flex shrink-0 items-center gap-2 border-border border-t bg-warning-light px-2 py-1 text-sm"
        >
          <Icon name="tune" size={16} className="shrink-0 text-warning-ink" />
          <span className="flex min-w-0 flex-1 gap-1">
            <Name className="font-bold">{open.productName}</Name>
            <span className="shrink-0">— ينقصه:</span>
            <Name className="max-w-1/2 shrink-0">{missing.name}</Name>
          </span>
          <Button size="sm" onClick={() => setAsked(open)}>
            اختيار
          </Button>
        </div>
      )}
      {asked && (
        <ModifiersDialog
          product={{ name: asked.productName }}
          groups={dishes.get(asked.productId) ?? []}
          basePrice={priceWithoutOptions(asked)}
          line={asked}
          onClose={() => setAsked(null)}
          onConfirm={(choices, note) => {
            const patch = { ...withChoices(asked, choices), note }
            const refusal = cartStore.getState().patchLine(asked.lineId, patch)
            if (refusal) toast.error(refusal)
            setAsked(null)
          }}
        />
      )}
    </>
  )
}
