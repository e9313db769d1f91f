/*
 * Records money received from a customer, either against the debt or as a deposit to be held. The
 * amount due is worked out first, fills the amount field and is then the measure for checking what
 * is typed. The chosen type steers the labels, the check and the flag sent with the payment. A
 * successful payment refreshes the customer queries and closes the dialog.
 */
import { useMoney } from '#src/core/app-store.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { defaultAccountCodes } from '#src/domain/accounting/account-codes.ts'
import { validatePaymentAmount } from '#src/domain/accounting/payment-amount.ts'
import { useHeldAdvances } from '#src/domain/accounting/payments.ts'
import { type CustomerPaymentInput, customerPaymentsApi } from '#src/domain/customers/customer-payments.ts'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { customerQueries } from '#src/domain/customers/use-customers.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface CustomerPaymentDialogProps {
  customer: CustomerRecord
  onClose: () => void
}

/**
 * The amount stays text while it is typed, and is parsed once for the check and again on submit.
 */
type PaymentForm = { amount: string; type: 'payment' | 'deposit'; method: 'cash' | 'card'; notes: string }

/** Money from a customer who owes some: against the debt, or more than that to be held for him. */
export function CustomerPaymentDialog({ customer, onClose }: CustomerPaymentDialogProps) {
  const api = useApi()
  const money = useMoney()
  const held = useHeldAdvances(defaultAccountCodes.receivables, customer.id)
  // Held deposits already lower the balance, so adding them back gives what is really open: a
  // balance of 20 with 80 held means 100 due. Rounding to the currency keeps the figure shown and
  // the figure checked the same.
  const due = money.round(customer.balance + held)
  // Starts with the full debt filled in, so 100 reads '100.00' in a currency of two decimals. With
  // nothing due the field starts blank.
  const form = useForm<PaymentForm>(
    {
      amount: due > 0 ? due.toFixed(money.decimals) : '',
      type: 'payment',
      method: 'cash',
      notes: '',
    },
    ({ amount, type }) => ({ amount: amountRefusal(amount, type, due, money) }),
  )
  const { type } = form.values
  const pay = useAction({
    // The id comes from the action and is handed on beside the input, not as part of it.
    call: (input: CustomerPaymentInput, id) => customerPaymentsApi.record(api, input, id),
    // Worded from the input that was sent, so it matches the recorded payment and not whatever the
    // form holds by then.
    success: (_paid, input) =>
      input.type === 'deposit'
        ? `تم تسجيل أمانة ${money.format(input.amount)} بنجاح`
        : `تم تسجيل سداد ${money.format(input.amount)} بنجاح`,
    failure: 'حدث خطأ أثناء تسجيل السداد',
    refresh: customerQueries,
    onDone: onClose,
  })
  // The flag upToDebt is true for a payment and false for a deposit, which may exceed what is
  // owed. The fallback to 0 satisfies the type; the form's check already refuses text that gives
  // no number.
  return (
    <FormDialog
      size="sm"
      title="تسجيل سداد"
      submitLabel="تأكيد السداد"
      form={form}
      busy={pay.busy}
      onClose={onClose}
      onSubmit={() =>
        pay.run({
          customerId: customer.id,
          amount: parseNumber(form.values.amount) ?? 0,
          paymentMethod: form.values.method,
          type,
          notes: form.values.notes.trim() || null,
          upToDebt: type === 'payment',
        })
      }
    >
      <SummaryRow bold tone="danger" label="المديونية الحالية:" value={money.format(due)} />
      {held > 0 && <SummaryRow label="أمانات محفوظة:" value={money.format(held)} />}
      <SegmentedControl
        label="نوع السداد"
        className="w-full"
        value={type}
        onChange={(chosen) => form.set({ type: chosen })}
        options={[
          { value: 'payment', label: 'سداد دين' },
          { value: 'deposit', label: 'أمانة / دفعة مقدمة' },
        ]}
      />
      {type === 'deposit' && (
        <NoticeBox>الأمانة تُسجَّل رصيداً دائناً للعميل ويمكن استخدامها في مشترياته القادمة</NoticeBox>
      )}
      <AmountField
        autoFocus
        label={type === 'deposit' ? 'مبلغ الأمانة *' : 'مبلغ السداد *'}
        {...form.field('amount')}
      />
      <div className="flex flex-col gap-1">
        <span className="field-label">طريقة الدفع</span>
        <SegmentedControl
          label="طريقة الدفع"
          className="w-full"
          value={form.values.method}
          onChange={(method) => form.set({ method })}
          options={[
            { value: 'cash', label: 'نقدي' },
            { value: 'card', label: 'شبكة' },
          ]}
        />
      </div>
      <TextAreaField rows={2} label="ملاحظات (اختياري)" {...form.field('notes')} />
    </FormDialog>
  )
}

/**
 * Gives the message to show, or null when the amount is acceptable. The tests go from blank to
 * unreadable to too large, so the comparison with the debt gets a positive number.
 */
function amountRefusal(
  text: string,
  type: PaymentForm['type'],
  due: number,
  money: MoneyFormatter,
): string | null {
  if (text.trim() === '') return 'أدخل المبلغ'
  const amount = parseNumber(text)
  // Zero and negative amounts are refused for deposits as well as for payments.
  if (amount === null || amount <= 0) return 'أدخل مبلغ صحيح'
  // The last argument words the refusal of an amount above the debt. With 100 due and 150 typed as
  // a payment, it points the user to the deposit type for the excess.
  return validatePaymentAmount(
    amount,
    due,
    type === 'deposit',
    money.format,
    () => 'المبلغ أكبر من المديونية — اختر «أمانة» لتسجيل الزائد رصيداً',
  )
}
