import type { PosLayout } from '#src/access/business-types.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ModifierChoice } from '#src/domain/catalogue/modifiers.ts'
import { ModifiersDialog } from '#src/domain/catalogue/modifiers-dialog.tsx'
import type { PosProduct, UnitPack } from '#src/domain/catalogue/records.ts'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { packAddition } from '../scan/scanned-goods.ts'
import { addDishWithModifiers } from './add-dish.ts'
import { AlternativesDialog } from './alternatives.tsx'
import type { AddProduct, CatalogueLook } from './catalogue-look.ts'
import { displayPrice } from './product-face.ts'
import { QuantityPrompt } from './quantity-prompt.tsx'
import { UnitPickerDialog } from './unit-picker.tsx'
import type { CatalogueDialog } from './use-press.ts'
import { VariantPickerDialog } from './variant-picker.tsx'

interface CatalogueDialogsProps {
  dialog: CatalogueDialog
  look: CatalogueLook
  layout: PosLayout | undefined
  addProduct: AddProduct
  onPickVariant: (variant: PosProduct) => Promise<void>
  onClose: () => void
}

/** Whatever the catalogue asks after a press. */
export function CatalogueDialogs(props: CatalogueDialogsProps) {
  const { dialog, look, layout, addProduct, onPickVariant, onClose } = props
  const { features, business } = look
  switch (dialog.kind) {
    case 'quantity':
      return (
        <QuantityPrompt product={dialog.product} layout={layout} addProduct={addProduct} onClose={onClose} />
      )
    case 'units':
      return (
        <UnitPickerDialog
          product={dialog.product}
          wholesale={features.wholesale}
          onClose={onClose}
          onPick={(product, unit) => void addUnit(addProduct, product, unit).catch(toast.error)}
        />
      )
    case 'variants':
      return (
        <VariantPickerDialog
          group={dialog.group}
          features={features}
          business={business}
          onClose={onClose}
          onPick={(variant) => void onPickVariant(variant).catch(toast.error)}
        />
      )
    case 'alternatives':
      return (
        <AlternativesDialog
          product={dialog.product}
          alternatives={dialog.alternatives}
          features={features}
          onClose={onClose}
          onPick={(product) => void addProduct(product).catch(toast.error)}
        />
      )
    case 'modifiers':
      return <DishDialog dialog={dialog} look={look} onClose={onClose} />
  }
}

async function addUnit(addProduct: AddProduct, product: PosProduct, unit: UnitPack | null): Promise<void> {
  const refusal = await addProduct(product, unit ? packAddition(unit) : {})
  if (refusal === null && unit && unit.factor !== 1) {
    toast.success(`تمت إضافة ${unit.name} (${formatQtyCompact(unit.factor)} ${product.unit})`)
  }
}

interface DishDialogProps {
  dialog: CatalogueDialog & { kind: 'modifiers' }
  look: CatalogueLook
  onClose: () => void
}

function DishDialog({ dialog: { product, groups }, look: { features }, onClose }: DishDialogProps) {
  const api = useApi()
  const add = useAction({
    call: async ({ choices, note }: { choices: readonly ModifierChoice[]; note: string }) => {
      const refusal = await addDishWithModifiers(api, product, choices, note, features)
      if (refusal) throw new Error(refusal)
    },
    onDone: onClose,
  })
  return (
    <ModifiersDialog
      product={product}
      groups={groups}
      basePrice={displayPrice(product, features)}
      busy={add.busy}
      onClose={onClose}
      onConfirm={(choices, note) => void add.run({ choices, note })}
    />
  )
}
