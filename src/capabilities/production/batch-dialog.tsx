/*
 * Plans a production batch, or edits one, in a single form. `valuesOf` turns a batch into text for
 * the fields, `validateBatchForm` checks that text, and `inputOf` turns it into the input that is
 * saved. The reason for waste has a field of its own here but is stored inside the notes, so it is
 * split off on opening and joined again on saving. After a save the batch and product queries are
 * refreshed, warnings are shown and the dialog closes.
 */
import { useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { parseNumber, quantityText } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useProductFormOptions } from '#src/domain/catalogue/product-form-options.ts'
import { defaultUnit, type PickerProduct } from '#src/domain/catalogue/records.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { classNames } from '#src/ui/class-names.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { FieldFrame, SelectField, TextAreaField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  type BatchInput,
  type BatchStatus,
  batchStatusLabels,
  type ProductionBatch,
  productionService,
} from './batches.ts'
import { joinWasteReason, productionWasteReasons, splitWasteReason } from './waste.ts'

/**
 * Quantities are kept as text while they are edited, so an empty or half-typed figure can stand in
 * its field until it is parsed.
 */
interface Values {
  day: string
  productId: string
  productName: string
  unit: string
  planned: string
  produced: string
  waste: string
  reason: string
  notes: string
  status: string
}

/**
 * Products belong here too, since completing a batch takes its ingredients out of stock.
 */
export const batchQueries = [['production_batches'], ...productQueries]

export interface BatchDialogProps {
  /** Null plans a new one. */
  existing?: ProductionBatch | null | undefined
  onClose: () => void
}

/** Plans a batch, and counts what came of it. */
export const BatchDialog = openedAnew('existing', productionService.get, BatchForm)

function BatchForm({ existing = null, onClose }: BatchDialogProps) {
  const api = useApi()
  const products = usePickerProducts()
  const { units } = useProductFormOptions()
  // Kept as JSON text so that the selector's result compares by content; a newly built array would
  // count as changed even with the same reasons in it. It is parsed again where the options are
  // listed.
  const reasons = useAppStore(({ settings }) => JSON.stringify(productionWasteReasons(settings)))
  const [picking, setPicking] = useState(false)
  const form = useForm(() => valuesOf(existing), validateBatchForm)
  const { values, set } = form
  // Text that cannot be read as a number counts as 0, which hides the reason. A reason already
  // chosen stays in the form and comes back when the waste does.
  const isWasted = (parseNumber(values.waste) ?? 0) > 0

  const save = useAction({
    // An edit hands over the new input and the batch as it was opened, both made by the same
    // conversions. The two therefore differ only where the form was changed, and not in how blanks
    // or notes are written.
    call: (input: BatchInput, key) =>
      existing
        ? productionService.save(api, existing.id, input, inputOf(valuesOf(existing)))
        : productionService.create(api, key, input),
    success: existing ? 'تم تحديث الدفعة بنجاح' : 'تم إضافة الدفعة بنجاح',
    refresh: batchQueries,
    // Warnings come with a save that succeeded, so the dialog closes all the same.
    onDone: ({ warnings }) => {
      for (const warning of warnings) toast.warning(warning)
      onClose()
    },
  })

  return (
    <FormDialog
      title={existing ? withEnglish('تعديل دفعة إنتاج', 'Edit batch') : 'إضافة دفعة إنتاج'}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() => save.run(inputOf(values))}
    >
      <FieldFrame id="batch-product" label="الصنف" error={form.errors.productName || undefined}>
        <button
          type="button"
          id="batch-product"
          aria-invalid={form.errors.productName ? true : undefined}
          onClick={() => setPicking(true)}
          className={classNames(
            'field flex items-center gap-2 text-start',
            values.productName ? 'font-semibold' : 'text-hint',
          )}
        >
          <Icon name="inventory_2" size={16} className="shrink-0 text-secondary" />
          {values.productName ? <Name>{values.productName}</Name> : <span>اضغط لاختيار الصنف</span>}
        </button>
      </FieldFrame>
      <div className="grid grid-cols-2 items-start gap-3">
        <DateField
          required
          label={withEnglish('تاريخ الدفعة', 'Batch date')}
          value={values.day}
          onChange={(day) => set({ day })}
          error={form.errors.day}
        />
        <SelectField label="الحالة" options={batchStatusLabels.options} {...form.field('status')} />
        <QuantityField label="الكمية المخططة" {...form.field('planned')} />
        <SelectField
          label="الوحدة"
          options={listed([...units, values.unit], defaultUnit)}
          {...form.field('unit')}
        />
        <QuantityField label="الكمية المنتَجة" placeholder="0" {...form.field('produced')} />
        <QuantityField label="كمية الهالك" placeholder="0" {...form.field('waste')} />
      </div>
      {isWasted && (
        <SelectField
          names
          label="سبب الهالك"
          placeholder="اختر السبب"
          options={listed([...(JSON.parse(reasons) as string[]), values.reason])}
          {...form.field('reason')}
        />
      )}
      <TextAreaField rows={2} label="ملاحظات" placeholder="اختياري" {...form.field('notes')} />
      {values.status === 'done' && values.productId && (
        <NoticeBox>إكمال الدفعة يخصم مكوّنات وصفة الصنف (إن وُجدت) من المخزون ويحسب تكلفتها.</NoticeBox>
      )}
      <ProductPickDialog<PickerProduct>
        open={picking}
        products={products.data ?? []}
        loading={products.isPending}
        onClose={() => setPicking(false)}
        onPick={({ id, name, unit }) => {
          // Set together so that the id and the name belong to the same product. One without a
          // unit leaves the unit already in the form.
          set({ productId: id, productName: name, unit: unit || values.unit })
          setPicking(false)
        }}
      />
    </FormDialog>
  )
}

/**
 * Makes options without blanks or repeats, in the order given: 'kg', '' and 'kg' become a single
 * 'kg'. `least` is used only when nothing is left. The form adds its current value to the list, so
 * a unit or reason that is no longer offered can still be shown.
 */
const listed = (values: readonly string[], least = '') => {
  const all = [...new Set(values.filter(Boolean))]
  return (all.length > 0 ? all : [least].filter(Boolean)).map((value) => ({ value, label: value }))
}

function valuesOf(batch: ProductionBatch | null): Values {
  // The planned quantity starts blank and has to be filled in, while produced and waste may stay
  // blank and are saved as 0.
  if (!batch) {
    return {
      day: todayIso(),
      productId: '',
      productName: '',
      unit: defaultUnit,
      planned: '',
      produced: '',
      waste: '',
      reason: '',
      notes: '',
      status: 'planned',
    }
  }
  // The counterpart of `joinWasteReason` in `inputOf`. Showing the stored notes unsplit would put
  // the reason into the notes field, and saving would add it a second time.
  const { reason, notes } = splitWasteReason(batch.notes)
  // A batch without a product id carries '' through the form, which `inputOf` turns back into
  // null.
  return {
    day: batch.batch_date,
    productId: batch.product_id ?? '',
    productName: batch.product_name,
    unit: batch.unit,
    planned: quantityText(batch.planned_qty),
    produced: quantityText(batch.produced_qty),
    waste: quantityText(batch.waste_qty),
    reason: reason ?? '',
    notes,
    status: batch.status,
  }
}

/**
 * Each key holds a message, or false when the field is in order.
 */
export function validateBatchForm(values: Values) {
  // Blank text is not wrong in itself. Text that cannot be parsed becomes -1 and so fails together
  // with the negatives; the test is negated as a whole so that NaN fails too.
  const isWrong = (text: string) => text.trim() !== '' && !((parseNumber(text) ?? -1) >= 0)
  const wrong = (text: string) => isWrong(text) && 'أدخل كمية صحيحة'
  // The product is checked by its name and not its id, so a batch stored without an id can still
  // be edited. Only the planned quantity may not be blank, yet a 0 typed there is accepted.
  return {
    productName: !values.productName.trim() && 'الرجاء اختيار الصنف',
    day: !values.day && 'اختر التاريخ',
    planned: values.planned.trim() === '' ? 'الكمية مطلوبة' : wrong(values.planned),
    produced: wrong(values.produced),
    waste: wrong(values.waste),
  }
}

/**
 * Expects values that have passed `validateBatchForm`: a figure that cannot be parsed becomes 0
 * here without any message.
 */
function inputOf(values: Values): BatchInput {
  const quantity = (text: string) => parseNumber(text) ?? 0
  // Also decides whether the reason is kept. With '3' the chosen reason is joined to the notes;
  // with '0' or a blank it is dropped, even if the form still holds it.
  const waste = quantity(values.waste)
  return {
    batch_date: values.day,
    product_id: values.productId || null,
    product_name: values.productName.trim(),
    unit: values.unit.trim() || defaultUnit,
    planned_qty: quantity(values.planned),
    produced_qty: quantity(values.produced),
    waste_qty: waste,
    notes: joinWasteReason(waste > 0 ? values.reason : null, values.notes),
    status: values.status as BatchStatus,
  }
}
