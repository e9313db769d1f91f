/*
 * Shows a short form for a product the till has no record of, creates it and hands it to the sale
 * in one go. The outer component keeps only the last chosen category and mounts the inner one
 * while the dialog is open, so each opening starts with fresh form values. On submit, the values
 * become a product input, the barcode is looked up, and only a free one leads to creation, a
 * refresh of the product lists and the handover to the caller. A barcode already in use stops this
 * and leaves the dialog open with the message on its field.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { useBusinessType, useProductWord } from '#src/access/use-access.ts'
import { useFeatures } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CategoryField } from './category-field.tsx'
import { GenerateBarcode } from './generate-barcode.tsx'
import { useProductFormOptions } from './product-form-options.ts'
import { productsApi } from './products.ts'
import { type QuickProduct, quickProductErrors, quickProductInput } from './quick-product.ts'
import { defaultUnit, type PosProduct, posProduct } from './records.ts'
import { invalidateProductQueries } from './refresh-products.ts'
import { useTaxWords } from './use-tax-words.ts'

export type QuickProductDialogProps = {
  open: boolean
  initialBarcode?: string
  initialName?: string
  onClose: () => void
  /** Puts the new product into the sale; the dialog closes once that is done. */
  onCreatedAndAdd: (product: PosProduct) => unknown
}

/** Trades that sell services and dishes more often than pieces from a shelf. */
const serviceTrades = ['hospital', 'restaurant', 'cafe', 'shisha_lounge']

/** Defines a product that the till does not know, and sells it at once. */
export function QuickProductDialog({ open, ...rest }: QuickProductDialogProps) {
  // The next product is often of the same kind.
  const [categoryId, setCategoryId] = useState('')
  // Unmounting on close throws away the form and the barcode message, while the category survives
  // because its state lives here.
  return open ? <OpenDialog {...rest} categoryId={categoryId} onCategory={setCategoryId} /> : null
}

type OpenDialogProps = Omit<QuickProductDialogProps, 'open'> & {
  categoryId: string
  onCategory: (id: string) => void
}

function OpenDialog({
  initialBarcode = '',
  initialName = '',
  onClose,
  onCreatedAndAdd,
  categoryId,
  onCategory,
}: OpenDialogProps) {
  const api = useApi()
  const queries = useQueryClient()
  const options = useProductFormOptions()
  // Only an explicit `false` hides the barcode field; a feature that is not set counts as on.
  const hasBarcodes = useFeatures().barcode !== false
  const { beforeTax } = useTaxWords()
  const term = useProductWord()
  const sellsServices = serviceTrades.includes(useBusinessType().id)

  // These values are the starting point of one opening. In a cafe with service items enabled the
  // product starts as a service with quantity 0; with them disabled it starts as stock, still with
  // 0. Other trades start with 20 pieces.
  const form = useForm<QuickProduct>(
    () => ({
      name: initialName,
      sellPrice: '',
      cost: '',
      barcode: initialBarcode,
      isService: sellsServices && options.serviceItems,
      quantity: sellsServices ? '0' : '20',
      categoryId,
    }),
    quickProductErrors,
  )
  const { values } = form
  // Holds the refused barcode itself, not a flag, because the message quotes it; null means no
  // refusal.
  const [takenBarcode, setTakenBarcode] = useState<string | null>(null)

  const save = useAction({
    async call(_, id) {
      // The first unit of the product options is taken, or `defaultUnit` when that list is empty.
      const input = { id, ...quickProductInput(values, options.units[0] ?? defaultUnit) }
      // The lookup has to come before the creation, and a product without a barcode skips it.
      // Returning null is what tells `onDone` that nothing was created.
      if (input.barcode && (await productsApi.barcodeExists(api, input.barcode, id))) {
        setTakenBarcode(input.barcode)
        return null
      }
      const created = await productsApi.create(api, input)
      // Not awaited, so the sale does not wait for lists to load again. The two category roots are
      // added because `productInvalidationKeys` has none.
      void invalidateProductQueries(queries, ['categories', 'pos-categories'])
      toast.success(`تم تعريف «${created.name}» وإضافته للفاتورة`)
      // The created row is read through `posProduct`, so the sale gets the same shape and defaults
      // as other products at the till. Awaiting the caller keeps the dialog from closing before
      // the sale has the product.
      await onCreatedAndAdd(posProduct.parse(created))
      return created
    },
    // Closes only after a creation; null from a taken barcode leaves the form as it was typed.
    onDone: (created) => created && onClose(),
  })

  // Taken out of the markup so that its `onChange` can be wrapped below while the field keeps its
  // other props.
  const barcode = form.field('barcode')
  return (
    <FormDialog
      size="md"
      title={
        <span className="flex items-center gap-2">
          <Icon name="add_box" />
          {`تعريف ${term} سريع وإضافته للفاتورة`}
        </span>
      }
      form={form}
      busy={save.busy}
      onSubmit={() => save.run()}
      onClose={() => !save.busy && onClose()}
      submitLabel="حفظ وإضافة للفاتورة"
    >
      <TextField
        autoFocus
        label={`اسم الـ${term}`}
        placeholder={`اكتب اسم الـ${term}...`}
        {...form.field('name')}
      />
      <div className="field-row grid-cols-2 gap-3">
        <AmountField label="سعر البيع" hint={beforeTax} placeholder="0.00" {...form.field('sellPrice')} />
        <AmountField label="سعر التكلفة (اختياري)" placeholder="0.00" {...form.field('cost')} />
      </div>
      {hasBarcodes && (
        <div className="flex items-start gap-2">
          <TextField
            ltr
            className="flex-1"
            label="الباركود (اختياري)"
            {...barcode}
            error={takenBarcode !== null && `الباركود "${takenBarcode}" مستخدم لصنف آخر`}
            onChange={(event) => {
              // The refusal concerns the old text, so it goes as soon as the text changes;
              // otherwise the message would stay beside a new barcode.
              setTakenBarcode(null)
              barcode.onChange(event)
            }}
          />
          <GenerateBarcode
            onCode={(code) => {
              setTakenBarcode(null)
              form.set({ barcode: code })
            }}
          />
        </div>
      )}
      {options.serviceItems && (
        <ToggleSwitch label={options.serviceLabel} hint={options.serviceHint} {...form.toggle('isService')} />
      )}
      {!values.isService && <QuantityField label="الكمية المتوفرة حالياً" {...form.field('quantity')} />}
      <CategoryField
        label="القسم (اختياري)"
        newLabel="قسم"
        value={values.categoryId}
        onChange={(id) => {
          // The choice goes to two places: the outer component, for the next opening, and the
          // form, for this save.
          onCategory(id)
          form.set({ categoryId: id })
        }}
      />
    </FormDialog>
  )
}
