/*
 * Puts a button on a cart line of the till that shows how many options the line carries and opens
 * the picker for them. The choices are read from the line's `meta` on each render and go back
 * through `patchLine`, so this component keeps no copy of them, just whether the picker is open.
 */
import { useState } from 'react'
import { priceWithoutOptions, withChoices } from '#src/domain/catalogue/modifier-choices.ts'
import { readModifierChoices } from '#src/domain/catalogue/modifiers.ts'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { LineTool } from '#src/ui/line-tool.tsx'
import { ModifierPickerDialog } from '../picker-dialog.tsx'

/** Opens the options of a line; its price follows from them. */
export default function CartLineModifiersButton({ ctx }: SlotProps<'pos.cartLine'>) {
  const { line, compact, patchLine } = ctx
  const [open, setOpen] = useState(false)
  const dishes = useDishModifiers()
  const choices = readModifierChoices(line.meta)
  return (
    <>
      <LineTool
        icon="tune"
        label={choices.length > 0 ? `إضافات (${choices.length})` : 'إضافات'}
        tone={choices.length > 0 ? 'success' : undefined}
        touch={compact}
        onClick={() => setOpen(true)}
      />
      {open && (
        <ModifierPickerDialog
          productName={line.productName}
          groups={dishes.get(line.productId) ?? []}
          basePrice={priceWithoutOptions(line)}
          initial={choices}
          onClose={() => setOpen(false)}
          onApply={(chosen) => {
            // The patch is built from the line as rendered now, and the picker closes right after
            // handing it over.
            patchLine(withChoices(line, chosen))
            setOpen(false)
          }}
        />
      )}
    </>
  )
}
