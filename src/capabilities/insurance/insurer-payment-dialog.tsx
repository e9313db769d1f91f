/*
 * Records a payment by an insurer against what it owes. The amount due is worked out from the
 * insurer's balance and the advances held for it, then used three times: to prefill the amount, to
 * cap it and to show the current debt. A successful save refreshes the insurer queries and closes
 * the dialog.
 */
import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { validatePaymentAmount } from '#src/domain/accounting/payment-amount.ts'
import { useHeldAdvances } from '#src/domain/accounting/payments.ts'
import { type CustomerPaymentInput, customerPaymentsApi } from '#src/domain/customers/customer-payments.ts'
import type { Customer } from '#src/domain/customers/records.ts'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { insurerQueries } from './use-insurance.ts'

/**
 * `value` is what is sent as the payment method and `label` is what the cashier reads. The form
 * starts on 'bank_transfer', so that entry has to stay in the list.
 */
const methods = [
  { value: 'bank_transfer', label: 'تحويل بنكي' },
  { value: 'cash', label: 'نقدي' },
  { value: 'card', label: 'شبكة' },
  { value: 'check', label: 'شيك' },
]

/** What an insurer pays of the shares that it owes. */
export function InsurerPaymentDialog({ insurer, onClose }: { insurer: Customer; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const held = useHeldAdvances(defaultAccountCodes.receivables, insurer.id)
  // Held advances are added to the balance before rounding: a balance of 300 with 50 held gives
  // 350 due.
  const due = money.round(insurer.balance + held)
  // With 350 due and two decimals the field starts as '350.00'; with nothing due it starts empty.
  // The check for zero or less runs first, so the comparison with the amount due sees positive
  // input. That comparison uses the rounded amount, to the same precision as `due`.
  const form = useForm(
    { amount: due > 0 ? due.toFixed(money.decimals) : '', method: 'bank_transfer', notes: '' },
    ({ amount }) => ({
      amount:
        (parseNumber(amount) ?? 0) <= 0
          ? 'المبلغ يجب أن يكون أكبر من صفر'
          : validatePaymentAmount(
              money.round(parseNumber(amount) ?? 0),
              due,
              false,
              money.format,
              (open) => `المبلغ يتجاوز ذمم الشركة (${open})`,
            ),
    }),
  )
  // The `id` comes from `useAction` and is handed on with the payment. The balance in the message
  // is the one in the answer, not `due` minus the amount typed here.
  const pay = useAction({
    call: (input: CustomerPaymentInput, id) => customerPaymentsApi.record(api, input, id),
    // Of a payment that waits on this device the cashier has been told.
    success: ({ isQueued, balance_after: left }) =>
      isQueued ? null : `تم تسجيل السداد — رصيد الشركة بعده ${money.format(left)}`,
    failure: 'حدث خطأ أثناء تسجيل السداد',
    refresh: insurerQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={<RecordTitle what="سداد من" name={insurer.name} />}
      submitLabel="تسجيل السداد"
      form={form}
      busy={pay.busy}
      onClose={onClose}
      onSubmit={() =>
        pay.run({
          customerId: insurer.id,
          amount: parseNumber(form.values.amount) ?? 0,
          paymentMethod: form.values.method,
          type: 'payment',
          notes: form.values.notes.trim() || null,
          upToDebt: true,
        })
      }
    >
      <SummaryRow bold tone="danger" label="الذمم الحالية" value={money.format(due)} />
      <AmountField autoFocus label="المبلغ *" {...form.field('amount')} />
      <SelectField label="طريقة السداد" options={methods} {...form.field('method')} />
      <TextField label="مرجع / ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
