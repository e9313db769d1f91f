/*
 * Moves money between two of the given accounts. The form holds account codes and the amount as
 * text; each render looks up the accounts and puts them through validateTransfer, and the
 * resulting fault both marks the amount field and stops submit. The date is checked apart from
 * that, by the form's own validator. Once the transfer is booked, the cash and bank queries are
 * refreshed and the dialog closes.
 */
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  type CashBankAccount,
  cashBankQueries,
  cashBankService,
  type TransferInput,
  validateTransfer,
} from '#src/domain/accounting/cash-bank.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { shippedName } from '#src/ui/name.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { OpenDrawerNotice } from './open-drawer-notice.tsx'

interface TransferDialogProps {
  accounts: readonly CashBankAccount[]
  from: string
  onClose: () => void
}

export function TransferDialog({ accounts, from, onClose }: TransferDialogProps) {
  const api = useApi()
  const money = useMoney()
  // The target starts as the first account that is not the source: with accounts A, B, C and from
  // A it is B. If there is no other account it is '', and the select starts without a choice.
  const form = useForm(
    {
      from,
      to: accounts.find(({ code }) => code !== from)?.code ?? '',
      amount: '',
      date: todayIso(),
      note: '',
    },
    ({ date }) => ({ date: bookingDateFault(date, isLocked) }),
  )
  const { values } = form
  // Needs the form's current date, so it follows useForm. The validator above closes over this
  // constant and may be called only after this line has run.
  const isLocked = useIsDateLocked(values.date)
  const byCode = (code: string) => accounts.find((account) => account.code === code)
  // An empty or unreadable amount is checked as 0, and a code without an account as undefined.
  const fault = validateTransfer(
    parseNumber(values.amount) ?? 0,
    byCode(values.from),
    byCode(values.to),
    money,
  )
  const transfer = useAction({
    call: (input: TransferInput, key) => cashBankService.transfer(api, input, key),
    success: ({ entryNumber }) => `تم التحويل — القيد ${entryNumber}`,
    failure: 'تعذّر تنفيذ التحويل',
    refresh: cashBankQueries,
    onDone: onClose,
  })
  const options = accounts.map(({ code, name, balance }) => ({
    value: code,
    label: `${code} ${shippedName(name)} — ${money.format(balance)}`,
  }))

  // The fault stays hidden in the field while the amount is empty, so the toast is what tells the
  // user why nothing was sent.
  function submit(): void {
    if (fault) return void toast.error(fault)
    void transfer.run({
      fromCode: values.from,
      toCode: values.to,
      amount: parseNumber(values.amount) ?? 0,
      date: values.date,
      note: values.note,
    })
  }

  return (
    <FormDialog
      size="sm"
      title="تحويل بين الحسابات"
      form={form}
      busy={transfer.busy}
      submitLabel="تنفيذ التحويل"
      onSubmit={submit}
      onClose={onClose}
    >
      <SelectField label="من حساب *" names options={options} {...form.field('from')} />
      <SelectField label="إلى حساب *" names options={options} {...form.field('to')} />
      <AmountField
        label="المبلغ *"
        autoFocus
        {...form.field('amount')}
        error={form.errors.amount || (values.amount !== '' && fault)}
      />
      <DateField
        label="تاريخ التحويل"
        max={todayIso()}
        value={values.date}
        onChange={(date) => form.set({ date })}
        error={form.errors.date}
      />
      <TextField label="ملاحظة" {...form.field('note')} />
      <OpenDrawerNotice />
    </FormDialog>
  )
}
