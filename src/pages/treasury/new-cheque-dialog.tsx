/*
 * Records a cheque received from a customer or issued to a supplier, with direction choosing the
 * party list, the wording, the account rule and the service call. The dialog makes one cheque id
 * when it opens and sends it with every attempt, so a repeated submit refers to the same cheque.
 * The answer is then compared with what was sent, and tell reports either a new cheque or one that
 * had been recorded before. The received date is the booking date and must lie in an open period,
 * while the due date just has to be filled in.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ChequeDirection } from '#src/domain/accounting/cheque-rules.ts'
import { PartyPicker } from '#src/domain/accounting/party-picker.tsx'
import { useCustomerNames, useSupplierNames } from '#src/domain/accounting/use-accounts.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Cheque, type ChequeInput, chequesService } from './cheques.ts'
import { chequeQueries, useBankAccountOptions } from './use-cheque-banks.ts'

interface NewChequeDialogProps {
  /**
   * 'in' is a cheque received from a customer; the other direction is one issued to a supplier.
   */
  direction: ChequeDirection
  onClose: () => void
}

export function NewChequeDialog({ direction, onClose }: NewChequeDialogProps) {
  const api = useApi()
  const money = useMoney()
  const isIncoming = direction === 'in'
  const banks = useBankAccountOptions()
  // Both hooks run on each render because React needs the same hooks in the same order. The flag
  // marks which of the two lists this direction uses.
  const customers = useCustomerNames(isIncoming)
  const suppliers = useSupplierNames(!isIncoming)
  // True once the list has loaded and is empty. While it is loading, data is undefined and the
  // comparison is false, so the message does not flash up early.
  const hasNobody = (isIncoming ? customers : suppliers).data?.length === 0
  // Made once a dialog: an answer that was lost must not lead to a second cheque, whatever is typed meanwhile.
  const [chequeId] = useState(newId)
  /** As long as nobody has chosen, an issued cheque is drawn on the store's usual account. */
  const accountOf = (chosen: string | null) => chosen ?? (isIncoming ? '' : banks.proposed)
  // The account starts as null, meaning not chosen, which differs from the empty string of a
  // cleared choice. For an issued cheque null takes the proposed account, while an empty string
  // stays empty and is refused; a received cheque may go without. The check reads isLocked,
  // declared below from the form's own values, so it must not run before that line has been
  // reached.
  const form = useForm(
    {
      party: '',
      number: '',
      amount: '',
      bankName: '',
      due: todayIso(),
      received: todayIso(),
      account: null as string | null,
      notes: '',
    },
    ({ party, number, amount, due, received, account }) => ({
      party: !party && (isIncoming ? 'اختر العميل' : 'اختر المورد'),
      number: !number.trim() && 'رقم الشيك مطلوب',
      amount: !((parseNumber(amount) ?? 0) > 0) && 'أدخل مبلغاً موجباً',
      due: !due && 'اختر التاريخ',
      received: bookingDateFault(received, isLocked),
      account: !isIncoming && !accountOf(account) && 'اختر الحساب البنكي',
    }),
  )
  const { values } = form
  // Follows the received date, so picking another day asks again whether its period is locked.
  const isLocked = useIsDateLocked(values.received)
  // The value shown in the select and the one submitted, so a proposed account is saved even if
  // the user has not touched the field.
  const account = accountOf(values.account)
  // No success text is given here, because which message fits is known only from the answer. The
  // call passes chequeId in place of a key from useAction.
  const save = useAction({
    call: (input: ChequeInput) =>
      isIncoming ? chequesService.receive(api, input, chequeId) : chequesService.issue(api, input, chequeId),
    refresh: chequeQueries,
    // Gets the answer together with the input of that very call, so the comparison in tell does
    // not depend on what the form holds by then.
    onDone: (cheque, input) => {
      tell(cheque, input)
      onClose()
    },
  })

  // Detects that the answer describes an earlier attempt. Say 500 was saved but the answer got
  // lost, and the user changes the amount to 700 and submits again under the same id: a returned
  // cheque of 500 brings the warning, with the recorded number and sum, in place of the success
  // text.
  function tell(cheque: Cheque, { amount, chequeNumber }: ChequeInput): void {
    // The input is rounded and trimmed before comparing, so such differences do not count as
    // another cheque. With two decimals, 10.004 matches a recorded 10, and a number typed with a
    // trailing space matches the one without.
    if (cheque.amount !== money.round(amount) || cheque.cheque_number !== chequeNumber.trim()) {
      const sum = money.format(cheque.amount)
      toast.warning(`سُجّل من قبل الشيك ${cheque.cheque_number} بمبلغ ${sum} — لم يُسجَّل غيره`)
    } else toast.success(isIncoming ? 'تم تسجيل الشيك المقبوض' : 'تم تسجيل الشيك الصادر')
  }

  // The account field has three states: a loading text, a notice when an issued cheque has no bank
  // account to be drawn on, and the select. A received cheque gets the select even with no
  // accounts, as its account is optional. In the first two states an issued cheque without an
  // account is held back by the form's check.
  return (
    <FormDialog
      title={isIncoming ? 'شيك مقبوض جديد' : 'شيك صادر جديد'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() =>
        save.run({
          partyId: values.party,
          chequeNumber: values.number,
          amount: parseNumber(values.amount) ?? 0,
          bankName: values.bankName,
          bankAccountCode: account,
          chequeDate: values.due,
          receivedDate: values.received,
          notes: values.notes,
        })
      }
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <div className="flex flex-col gap-1 sm:col-span-2">
          <PartyPicker
            autoFocus
            type={isIncoming ? 'customer' : 'supplier'}
            label={isIncoming ? 'العميل' : 'المورد'}
            value={values.party}
            onChange={(party) => form.set({ party })}
            error={form.errors.party || undefined}
          />
          {hasNobody && (
            <span className="font-semibold text-danger text-xs">
              {isIncoming ? 'لا يوجد عملاء' : 'لا يوجد موردون'}
            </span>
          )}
        </div>
        <TextField ltr label="رقم الشيك" {...form.field('number')} />
        <AmountField label="المبلغ" {...form.field('amount')} />
        <DateField
          label="تاريخ استحقاق الشيك"
          value={values.due}
          onChange={(due) => form.set({ due })}
          error={form.errors.due}
        />
        <DateField
          label={isIncoming ? 'تاريخ الاستلام' : 'تاريخ الإصدار'}
          max={todayIso()}
          value={values.received}
          onChange={(received) => form.set({ received })}
          error={form.errors.received}
        />
        <TextField label="اسم البنك (اختياري)" {...form.field('bankName')} />
        {banks.isPending ? (
          <p className="self-center text-secondary text-sm">تحميل الحسابات البنكية…</p>
        ) : !isIncoming && banks.options.length === 0 ? (
          <Notice kind="danger">لا توجد حسابات بنكية</Notice>
        ) : (
          <SelectField
            names
            label={isIncoming ? 'حساب الإيداع المتوقع (اختياري)' : 'الحساب البنكي المسحوب عليه'}
            placeholder={isIncoming ? 'بدون' : 'اختر الحساب البنكي'}
            options={banks.options}
            value={account}
            onChange={(event) => form.set({ account: event.target.value })}
            error={form.errors.account}
          />
        )}
      </div>
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
