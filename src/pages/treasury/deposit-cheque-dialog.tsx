/*
 * Deposits a cheque into one of the store's bank accounts, on a day not before its receipt. The
 * account is worked out on each render and so follows the options as they load, while the date
 * lives in the form and is checked against the lock read for that same date. Submitting sends both
 * with an idempotency key, then refreshes the cheque queries.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { todayIso } from '#src/core/dates.ts'
import { useApi } from '#src/core/runtime.tsx'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { LoadingBlock } from '#src/ui/states.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Cheque, chequesService } from './cheques.ts'
import { chequeQueries, useBankAccountOptions } from './use-cheque-banks.ts'

export function DepositChequeDialog({ cheque, onClose }: { cheque: Cheque; onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const banks = useBankAccountOptions()
  /** Null as long as nobody has chosen: the expected account, else the store's usual one. */
  const [chosen, setChosen] = useState<string | null>(null)
  // The cheque's own account counts only if it is among the options, since the select could not
  // show it otherwise.
  const isKnown = banks.options.some(({ value }) => value === cheque.bank_account_code)
  // A choice made by hand wins over both proposals. While this is empty, the dialog's submit is
  // disabled.
  const account = chosen ?? (isKnown ? (cheque.bank_account_code ?? '') : banks.proposed)
  // The check reads `isLocked`, which is declared below because it needs the form's date. It must
  // therefore not run before this render has passed that line. ISO dates compare correctly as
  // text: `2026-03-09` sorts before `2026-03-10`.
  const form = useForm({ date: todayIso() }, ({ date }) => ({
    date:
      bookingDateFault(date, isLocked) ||
      (date < cheque.received_date && 'تاريخ الإيداع يسبق تاريخ استلام الشيك'),
  }))
  const isLocked = useIsDateLocked(form.values.date)
  const deposit = useAction({
    call: ({ code, date }: { code: string; date: string }, key) =>
      chequesService.deposit(api, cheque.id, code, date, key),
    success: 'تم إيداع الشيك',
    refresh: chequeQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="إيداع الشيك"
      submitLabel="إيداع"
      form={form}
      busy={deposit.busy}
      disabled={!account}
      onSubmit={() => deposit.run({ code: account, date: form.values.date })}
      onClose={onClose}
    >
      <p className="font-semibold">{`الشيك ${cheque.cheque_number} — ${money.format(cheque.amount)}`}</p>
      {banks.isPending ? (
        <LoadingBlock />
      ) : banks.options.length === 0 ? (
        <Notice kind="danger">لا توجد حسابات نقدية أو بنكية</Notice>
      ) : (
        <SelectField
          label="الحساب البنكي"
          names
          placeholder="اختر الحساب البنكي"
          options={banks.options}
          value={account}
          onChange={(event) => setChosen(event.target.value)}
        />
      )}
      <DateField
        label="تاريخ الإيداع"
        min={cheque.received_date}
        max={todayIso()}
        value={form.values.date}
        onChange={(date) => form.set({ date })}
        error={form.errors.date}
      />
    </FormDialog>
  )
}
