/*
 * Opens a new cash box or bank account, with subtype deciding the wording, the fields shown and
 * the kind of account sent to cashBankService. On success the cash and bank queries are refreshed
 * and the dialog closes.
 */
import { useApi } from '#src/core/runtime.tsx'
import { cashBankQueries, cashBankService, type NewCashAccount } from '#src/domain/accounting/cash-bank.ts'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'

interface NewCashAccountDialogProps {
  /**
   * Fixed by whoever opens the dialog; the user cannot change it in the form.
   */
  subtype: 'cash' | 'bank'
  onClose: () => void
}

export function NewCashAccountDialog({ subtype, onClose }: NewCashAccountDialogProps) {
  const api = useApi()
  const isBank = subtype === 'bank'
  // The name is the one required field. The three bank fields exist for a cash box too, but are
  // not shown, so they are sent as the empty strings set here.
  const form = useForm({ name: '', bankName: '', accountNumber: '', iban: '' }, ({ name }) => ({
    name: !name.trim() && 'الاسم مطلوب',
  }))
  const create = useAction({
    call: (account: NewCashAccount, key) => cashBankService.create(api, account, key),
    // Code and name are read from the service's answer, as the form has no field for the code.
    success: ({ code, name }) => `${isBank ? 'حساب بنكي' : 'صندوق'} جديد: ${code} ${name}`,
    failure: 'تعذّر فتح الحساب',
    refresh: cashBankQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={isBank ? 'حساب بنكي جديد' : 'صندوق جديد'}
      form={form}
      busy={create.busy}
      onSubmit={() => create.run({ subtype, ...form.values })}
      onClose={onClose}
    >
      <TextField autoFocus label={isBank ? 'اسم الحساب *' : 'اسم الصندوق *'} {...form.field('name')} />
      {isBank && (
        <>
          <TextField label="اسم البنك" {...form.field('bankName')} />
          <TextField ltr label="رقم الحساب" data-takes-scans {...form.field('accountNumber')} />
          <TextField ltr label="الآيبان" data-takes-scans {...form.field('iban')} />
        </>
      )}
      <p className="text-hint text-xs">
        {isBank
          ? 'يُفتح حساب في شجرة الحسابات ضمن 1110–1199 ويُربط ببيانات التحويل التي تُطبع على الإيصال.'
          : 'يُفتح صندوق في شجرة الحسابات ضمن 1110–1199.'}
      </p>
    </FormDialog>
  )
}
