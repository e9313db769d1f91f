/*
 * Records a payment to one supplier after checking it against what is due to him. The due amount
 * is his balance plus the advances held for him; the form's check uses it, and the notice shows it
 * beside the balance once any advance is held. On submit the typed text is parsed again and goes
 * through `pay` with the method and the trimmed notes.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { validatePaymentAmount } from '#src/domain/accounting/payment-amount.ts'
import { useHeldAdvances } from '#src/domain/accounting/payments.ts'
import {
  type Supplier,
  type SupplierPaymentInput,
  supplierPaymentMethodLabels,
  supplierPaymentsApi,
} from '#src/domain/purchasing/suppliers.ts'
import { supplierQueries } from '#src/domain/purchasing/use-purchasing.ts'
import { SelectField, TextAreaField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface SupplierPaymentDialogProps {
  supplier: Supplier
  onClose: () => void
}

/**
 * The methods on offer, in the order shown. `cash` must stay among them, as the form starts with
 * it; a code without a label shows as itself.
 */
const methods = (['cash', 'bank_transfer', 'check'] as const).map((value) => ({
  value,
  label: supplierPaymentMethodLabels[value] ?? value,
}))

export function SupplierPaymentDialog({ supplier, onClose }: SupplierPaymentDialogProps) {
  const api = useApi()
  const money = useMoney()
  const held = useHeldAdvances(defaultAccountCodes.payables, supplier.id)
  // Held advances raise what may be paid: a balance of 500 with 120 held gives 620 due. The sum is
  // rounded because a raw float sum, such as 0.1 + 0.2, comes out slightly off and would upset the
  // comparison with the typed amount.
  const due = money.round(supplier.balance + held)
  // Stops at the first failure, from blank to unreadable to zero or less, so the check against
  // `due` only ever gets a positive number. Text such as "0" or "-5" ends at the second message.
  const form = useForm({ amount: '', method: 'cash', notes: '' }, ({ amount }) => {
    const value = parseNumber(amount)
    if (amount.trim() === '') return { amount: 'المبلغ مطلوب' }
    if (value === null || value <= 0) return { amount: 'أدخل مبلغ صحيح' }
    return {
      amount: validatePaymentAmount(value, due, false, money.format, () => 'المبلغ يزيد عن الرصيد المستحق'),
    }
  })
  // `key` comes from `useAction` and is passed through to `record` together with the input.
  const pay = useAction({
    call: (input: SupplierPaymentInput, key) => supplierPaymentsApi.record(api, input, key),
    // The message formats the amount that was submitted; the result of the call is ignored.
    success: (_paid, { amount }) => `تم تسجيل دفعة ${money.format(amount)} للمورد ${supplier.name}`,
    failure: 'حدث خطأ أثناء تسجيل الدفعة',
    refresh: supplierQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={<RecordTitle what="تسجيل دفعة —" name={supplier.name} />}
      submitLabel="تسجيل الدفعة"
      form={form}
      busy={pay.busy}
      onClose={onClose}
      onSubmit={() =>
        pay.run({
          supplierId: supplier.id,
          amount: parseNumber(form.values.amount) ?? 0,
          paymentMethod: form.values.method as SupplierPaymentInput['paymentMethod'],
          notes: form.values.notes.trim() || null,
        })
      }
    >
      <NoticeBox>
        الرصيد الحالي: <b className="num">{money.format(supplier.balance)}</b>
        {held > 0 && (
          <>
            {' — '}
            المستحق للسداد: <b className="num">{money.format(due)}</b>
          </>
        )}
      </NoticeBox>
      <AmountField autoFocus label="المبلغ *" {...form.field('amount')} />
      <SelectField label="طريقة الدفع" options={methods} {...form.field('method')} />
      <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
    </FormDialog>
  )
}
