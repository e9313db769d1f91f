/*
 * Posts one manual stock change, an addition, a removal or damage, for one product in one branch.
 * Product and branch together decide which balance is read; that balance is shown beside the
 * product and is what the validator holds a removal or damage against. An empty `branchId` stands
 * for the main branch throughout: in the balance that is read, in the check and, as null, in what
 * is sent. A successful post refreshes the stock queries and closes the dialog.
 */
import { formatQtyCompact, parseQuantity } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import {
  adjustmentTypeLabel,
  adjustmentTypes,
  type StockAdjustmentInput,
  stockAdjustmentsApi,
} from '#src/domain/stock/adjustments.ts'
import { BranchField } from '#src/domain/stock/branch-field.tsx'
import { placeRefusal } from '#src/domain/stock/place-rules.ts'
import { stockQueries, useBranchBalances, useBranches } from '#src/domain/stock/use-stock.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { type Form, FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { ChosenProduct } from './chosen-product.tsx'
import { ErrorLine } from './error-line.tsx'

type PostedType = StockAdjustmentInput['type']

/**
 * The adjustment types that can be posted by hand here; the labels come from the shared list, so
 * the wording stays the same elsewhere.
 */
const postedTypes = (['add', 'remove', 'damage'] as const).map((value) => ({
  value,
  label: adjustmentTypes.label(value),
}))

interface Values {
  product: ProductRecord | null
  type: PostedType
  /**
   * Kept as typed and parsed by the validator and again on submit, so half-written text stays in
   * the field.
   */
  quantity: string
  /**
   * Empty means the default, the main branch.
   */
  branchId: string
  reason: string
}

export function NewAdjustmentDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const branches = useBranches().data ?? []
  // The validator closes over `inPlace` and `inMainStock`, which are declared further down. That
  // works because it runs after the render has passed them; calling it during `useForm` itself
  // would throw a ReferenceError.
  const form: Form<Values> = useForm<Values>(
    { product: null, type: 'add', quantity: '', branchId: '', reason: '' },
    ({ product, type, quantity: typed }) => {
      const quantity = parseQuantity(typed)
      if (!product) return { product: 'اختر منتجاً أولاً' }
      // Text that does not parse gives null and is refused with the same message as zero or a
      // negative figure.
      if (quantity === null || quantity <= 0) return { quantity: 'أدخل كمية صحيحة أكبر من صفر' }
      // An addition needs no stock to draw on, and a balance that has not been read gives nothing
      // to compare with, so both skip the check.
      if (type === 'add' || inPlace === undefined) return null
      // The refusal gets both the balance of the place and the total over all places, as the two
      // can differ.
      return { quantity: placeRefusal(quantity, { inPlace, total: product.stock_qty, isMain: inMainStock }) }
    },
  )
  const { product, type, branchId } = form.values

  // Empty until the branches are loaded; `inMainStock` still holds then, because no branch has
  // been chosen.
  const mainId = branches.find((branch) => branch.is_main)?.id ?? ''
  const inMainStock = !branchId || branchId === mainId
  // With no product chosen the list of ids is empty. Changing the branch or the product changes
  // the arguments, and with them the balance that is checked and shown.
  const balances = useBranchBalances(branchId || mainId, product ? [product.id] : [])
  /** Absent while it is read: the server looks again in any case. */
  const inPlace = product ? balances.data?.get(product.id) : undefined

  const post = useAction({
    call: (input: StockAdjustmentInput, key) => stockAdjustmentsApi.post(api, input, key),
    success: ({ stock_after }, input) =>
      `${adjustmentTypeLabel(input.type)} ${formatQtyCompact(input.quantity)} ${product?.unit ?? ''} — الرصيد بعده ${formatQtyCompact(stock_after)}`,
    refresh: stockQueries,
    onDone: onClose,
  })

  // In the main stock one figure is enough while the place holds the whole total: 10 of 10 shows
  // just 10. With 7 of 10 in the main branch, or with another branch chosen, the place and the
  // total are both shown, and `…` stands for a balance still being read. On submit nothing is
  // posted without a product, and a blank reason goes out as null.
  return (
    <FormDialog
      title="تعديل مخزون جديد"
      form={form}
      busy={post.busy}
      onClose={onClose}
      onSubmit={() =>
        product &&
        post.run({
          productId: product.id,
          type,
          quantity: parseQuantity(form.values.quantity) ?? 0,
          reason: form.values.reason.trim() || null,
          branchId: branchId || null,
        })
      }
    >
      {product ? (
        <ChosenProduct product={product} clearLabel="تغيير" onClear={() => form.set({ product: null })}>
          {inMainStock && (inPlace === undefined || inPlace === product.stock_qty) ? (
            <>
              المخزون الحالي: <span className="num">{formatQtyCompact(product.stock_qty)}</span>{' '}
              {product.unit}
            </>
          ) : (
            <>
              رصيد الفرع:{' '}
              <span className="num">{inPlace === undefined ? '…' : formatQtyCompact(inPlace)}</span>{' '}
              {product.unit} • الإجمالي: <span className="num">{formatQtyCompact(product.stock_qty)}</span>
            </>
          )}
        </ChosenProduct>
      ) : (
        <div className="flex flex-col gap-1">
          <ProductPickerField
            autoFocus
            excludeServices
            label="ابحث عن منتج"
            placeholder="اكتب اسم المنتج أو الباركود"
            onPick={(picked) => form.set({ product: picked })}
          />
          <ErrorLine>{form.errors.product}</ErrorLine>
        </div>
      )}
      <SegmentedControl
        label="النوع"
        value={type}
        options={postedTypes}
        // What was too much to take away is not too much to add: the quantity loses its message.
        onChange={(next) => form.set({ type: next, quantity: form.values.quantity })}
        className="w-full"
      />
      <QuantityField
        // Mounted anew with the product: the cursor goes on to the quantity.
        key={product?.id}
        autoFocus={product !== null}
        label="الكمية"
        unit={product?.unit}
        {...form.field('quantity')}
      />
      {branches.length > 1 && (
        <BranchField
          label="الفرع"
          placeholder="الافتراضي (الفرع الرئيسي)"
          {...form.field('branchId')}
          // Another branch may hold enough.
          onChange={(event) => form.set({ branchId: event.target.value, quantity: form.values.quantity })}
        />
      )}
      <TextAreaField label="السبب (اختياري)" rows={2} {...form.field('reason')} />
    </FormDialog>
  )
}
