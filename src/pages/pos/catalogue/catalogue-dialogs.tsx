/*
 * Shows the one dialog that `dialog.kind` calls for and turns its answer into an addition to the
 * cart. Units and alternatives go through `addProduct`, a variant goes back to `onPickVariant`,
 * and the quantity prompt is handed `addProduct` to call itself. The pick handlers start their
 * promise without waiting, so each catches a rejection and shows it as a toast. They don't close
 * anything: that is left to the dialogs, through `onClose`.
 */
import type { PosLayout } from '#src/access/business-types.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import type { PosProduct, UnitPack } from '#src/domain/catalogue/records.ts'
import { toast } from '#src/ui/toast.tsx'
import { packAddition } from '../scan/scanned-goods.ts'
import { AlternativesDialog } from './alternatives.tsx'
import type { AddProduct, CatalogueLook } from './catalogue-look.ts'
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
  // There is no default, so a new kind of dialog needs a case of its own here.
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
  }
}

/**
 * Adds the product by the pack picked; a `null` unit adds it with no options.
 */
async function addUnit(addProduct: AddProduct, product: PosProduct, unit: UnitPack | null): Promise<void> {
  const refusal = await addProduct(product, unit ? packAddition(unit) : {})
  // Only `null` means added, so any string keeps the success toast away. A pack with factor 12 is
  // confirmed with its name, the 12 and the product's own unit; with factor 1 there is no
  // conversion to tell, and nothing is said.
  if (refusal === null && unit && unit.factor !== 1) {
    toast.success(`تمت إضافة ${unit.name} (${formatQtyCompact(unit.factor)} ${product.unit})`)
  }
}
