/*
 * Two dialogs for the batches of a product: one adds a batch, the other corrects the quantity of
 * an existing one. Both keep their fields as text, check them with the same parsers that the
 * submit uses, and send the parsed input through an action that refreshes the stock queries and
 * then closes the dialog.
 */
import { formatQtyCompact, parseNumber, parseQuantity } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import type { BatchRecord } from '#src/domain/catalogue/stock-records.ts'
import { type BatchInput, type BatchQtyChange, productBatchesApi } from '#src/domain/stock/batches.ts'
import { stockQueries } from '#src/domain/stock/use-stock.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'

export function NewBatchDialog({ product, onClose }: { product: ProductRecord; onClose: () => void }) {
  const api = useApi()
  // The unit cost starts from the product's own cost price, and the other fields start empty. The
  // expiry date has no check because it is optional; left empty, it is sent as null.
  const form = useForm({ number: '', qty: '', cost: String(product.cost_price), expiry: '' }, (values) => {
    // Null and zero both fail, so a new batch has to hold something: "0" gets the message and
    // "0.5" passes this test if it parses to 0.5.
    const qty = parseQuantity(values.qty)
    // An emptied cost is checked as "0" and passes; the submit likewise ends at 0 for it. A
    // negative cost is turned down.
    const cost = parseNumber(values.cost || '0')
    return {
      number: !values.number.trim() && 'رقم الدفعة مطلوب',
      qty: (qty === null || qty <= 0) && 'أدخل كمية صحيحة أكبر من صفر',
      cost: (cost === null || cost < 0) && 'أدخل تكلفة صحيحة',
    }
  })
  // `run` is given the input alone; `useAction` supplies `key` as the second argument, and it goes
  // on to the API with the batch.
  const add = useAction({
    call: (input: BatchInput, key) => productBatchesApi.add(api, input, key),
    success: 'تم حفظ الدفعة',
    refresh: stockQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={`دفعة جديدة — ${product.name}`}
      form={form}
      busy={add.busy}
      onClose={onClose}
      onSubmit={() =>
        add.run({
          productId: product.id,
          batchNumber: form.values.number.trim(),
          expiryDate: form.values.expiry || null,
          qty: parseQuantity(form.values.qty) ?? 0,
          costPrice: parseNumber(form.values.cost) ?? 0,
        })
      }
    >
      <TextField ltr autoFocus label="رقم الدفعة" {...form.field('number')} />
      <div className="grid grid-cols-2 gap-3">
        <QuantityField label="الكمية" unit={product.unit} {...form.field('qty')} />
        <AmountField label="تكلفة الوحدة" {...form.field('cost')} />
      </div>
      <DateField
        label="تاريخ الانتهاء (اختياري)"
        value={form.values.expiry}
        onChange={(expiry) => form.set({ expiry })}
      />
      <p className="text-hint text-xs">
        الدفعة اليدوية لا تغيّر رصيد الصنف الكلي — استعمل تعديل المخزون لذلك.
      </p>
    </FormDialog>
  )
}

export function BatchQtyDialog({ batch, onClose }: { batch: BatchRecord; onClose: () => void }) {
  const api = useApi()
  // Starts from the current quantity, so that the form can tell whether anything was changed.
  const form = useForm({ qty: String(batch.qty) }, (values) => {
    // Zero is accepted here, unlike in a new batch, so an existing batch can be set to empty. Null
    // and negative amounts are turned down.
    const qty = parseQuantity(values.qty)
    return { qty: (qty === null || qty < 0) && 'أدخل رصيداً صحيحاً' }
  })
  // The input carries `shown`, the quantity this dialog was opened with, beside the new one:
  // correcting 12 to 10 sends `shown` 12 and `qty` 10. The new quantity replaces the old one and
  // is not an amount to add.
  const change = useAction({
    call: (input: BatchQtyChange) => productBatchesApi.setQty(api, input),
    success: 'تم تعديل الدفعة',
    refresh: stockQueries,
    onDone: onClose,
  })
  // Submitting an unchanged form just closes the dialog, with no call to the API, no success
  // message and no refresh.
  return (
    <FormDialog
      size="sm"
      title={`تعديل الدفعة ${batch.batch_number}`}
      form={form}
      busy={change.busy}
      onClose={onClose}
      onSubmit={() =>
        form.changed
          ? change.run({ id: batch.id, shown: batch.qty, qty: parseQuantity(form.values.qty) ?? 0 })
          : onClose()
      }
    >
      <p className="text-secondary text-sm">
        الرصيد الحالي: <b className="num text-ink">{formatQtyCompact(batch.qty)}</b>
      </p>
      <QuantityField autoFocus label="الرصيد الجديد" {...form.field('qty')} />
    </FormDialog>
  )
}
