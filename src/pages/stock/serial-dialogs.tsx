/*
 * Holds two dialogs for serial numbers: one marks a single number as defective, the other receives
 * a list of numbers for one product. Each keeps its fields in a form, sends them through
 * `useAction`, and on success refreshes the stock queries and closes. The receiving dialog uses
 * `parseSerialList` for the check, the live counter and the submission, so the three agree on what
 * counts as a number.
 */
import { withEnglish } from '#src/core/language/language.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import type { SerialRecord } from '#src/domain/catalogue/stock-records.ts'
import { parseSerialList, type SerialReceiveInput, serialNumbersApi } from '#src/domain/stock/serials.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { ChosenProduct } from './chosen-product.tsx'
import { ErrorLine } from './error-line.tsx'

export function MarkDefectiveDialog({ serial, onClose }: { serial: SerialRecord; onClose: () => void }) {
  const api = useApi()
  const form = useForm({ reason: '' })
  const mark = useAction({
    // The reason is optional: blank text is sent as null.
    call: (reason: string) => serialNumbersApi.markDefective(api, serial, reason.trim() || null),
    success: 'تم وسم الرقم كتالف',
    refresh: stockQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      danger
      size="sm"
      title={`وسم ${serial.serial} كتالف`}
      submitLabel="تأكيد"
      form={form}
      busy={mark.busy}
      onClose={onClose}
      onSubmit={() => mark.run(form.values.reason)}
    >
      <TextField autoFocus label="سبب العطل (اختياري)" {...form.field('reason')} />
      <p className="text-hint text-xs">سيُستبعد الرقم من البيع. يمكن إعادته للمخزون لاحقاً.</p>
    </FormDialog>
  )
}

/**
 * A product without a warranty gives an empty field rather than `0`; 12 months give `12`.
 */
const warrantyOf = (product: ProductRecord | null): string =>
  product && product.warranty_months > 0 ? String(product.warranty_months) : ''

export interface ReceiveSerialsDialogProps {
  /** The one that the page shows. */
  product: ProductRecord | null
  onClose: () => void
}

/**
 * `shown` just fills the form at the start. Another product can be chosen here without changing
 * the filter of the page.
 */
export function ReceiveSerialsDialog({ product: shown, onClose }: ReceiveSerialsDialogProps) {
  const api = useApi()
  // All three fields are checked at once, so several messages can show together. Each entry is
  // either a message or false for a field that passes.
  const form = useForm({ product: shown, serials: '', months: warrantyOf(shown) }, (values) => {
    // An empty field means no warranty: it is read as `0` and passes, while text that does not
    // parse gives null and is refused.
    const months = parseNumber(values.months || '0')
    return {
      product: !values.product && 'اختر صنفاً أولاً',
      serials: parseSerialList(values.serials).length === 0 && 'أدخل رقماً واحداً على الأقل',
      months: (months === null || months < 0) && 'أدخل عدد أشهر صحيح',
    }
  })
  const { product, serials, months } = form.values
  // `count` in the message is what the call returned, not the length of the list that was typed.
  const receive = useAction({
    call: (input: SerialReceiveInput) => serialNumbersApi.receive(api, input),
    success: (count) => `تم استلام ${count} رقماً تسلسلياً`,
    refresh: stockQueries,
    onDone: onClose,
  })
  // Picking a product fills in its warranty just where the months are still blank: with `6`
  // already there, a product of 12 months leaves `6`. On submit nothing is sent without a product,
  // and months that parse to null go out as 0. The counter below the list is parsed from the
  // current text on each render, so it follows the typing.
  return (
    <FormDialog
      title="استلام أرقام تسلسلية"
      submitLabel="استلام"
      form={form}
      busy={receive.busy}
      onClose={onClose}
      onSubmit={() =>
        product &&
        receive.run({
          productId: product.id,
          serials: parseSerialList(serials),
          warrantyMonths: parseNumber(months) ?? 0,
        })
      }
    >
      {product ? (
        <ChosenProduct product={product} clearLabel="تغيير" onClear={() => form.set({ product: null })} />
      ) : (
        <div className="flex flex-col gap-1">
          <ProductPickerField
            autoFocus
            label="الصنف"
            placeholder="الاسم أو الباركود"
            onPick={(picked) => form.set({ product: picked, months: months.trim() || warrantyOf(picked) })}
          />
          <ErrorLine>{form.errors.product}</ErrorLine>
        </div>
      )}
      <TextAreaField
        // Mounted anew with the product: the cursor goes on to the numbers.
        key={product?.id}
        autoFocus={product !== null}
        dir="ltr"
        rows={5}
        label="الأرقام التسلسلية — رقم في كل سطر"
        {...form.field('serials')}
      />
      <p className="text-secondary text-sm">
        {/* In the settings the same words count digits. */}
        {withEnglish('عدد الأرقام:', 'Numbers:')}{' '}
        <b className="num text-ink">{parseSerialList(serials).length}</b>
      </p>
      <QuantityField inputMode="numeric" label="مدة الضمان بالأشهر (اختياري)" {...form.field('months')} />
      <p className="text-hint text-xs">
        الاستلام اليدوي لا يغيّر رصيد الصنف الكلي — استعمل تعديل المخزون أو أمر الشراء لذلك.
      </p>
    </FormDialog>
  )
}
