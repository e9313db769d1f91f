/*
 * Shows the form that adds an insurer or edits one, depending on whether an existing record is
 * passed in. Field values are held as text while the form is open. On submit they are trimmed and
 * turned into the stored shape, then sent through the insurers service, after which the insurer
 * queries are refreshed and the dialog closes.
 */
import { withEnglish } from '#src/core/language/language.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { customersApi } from '#src/domain/customers/customers.ts'
import { type CustomerRecord, validatePhone } from '#src/domain/customers/records.ts'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type InsurerInput, insurersService } from './insurers.ts'
import { insurerQueries } from './use-insurance.ts'

/**
 * `InsurerForm` can be named before its declaration because function declarations are hoisted. As
 * a `const` it would throw here when the module loads.
 */
export const InsurerDialog = openedAnew('existing', customersApi.get, InsurerForm)

function InsurerForm({ existing, onClose }: { existing?: CustomerRecord; onClose: () => void }) {
  const api = useApi()
  // Absent values start as '' because the inputs hold text; submit turns blank ones back into
  // null. The name check yields `false`, meaning no message, once something other than spaces is
  // entered.
  const form = useForm(
    {
      name: existing?.name ?? '',
      phone: existing?.phone ?? '',
      email: existing?.email ?? '',
      vatNumber: existing?.vat_number ?? '',
      limit: String(existing?.credit_limit ?? 0),
      address: existing?.address ?? '',
      notes: existing?.notes ?? '',
    },
    ({ name, phone }) => ({
      name: name.trim() === '' && 'هذا الحقل مطلوب',
      phone: validatePhone(phone),
    }),
  )
  // An update needs the record as it was opened beside the new input, since the service compares
  // the two to write what changed.
  const save = useAction({
    call: (input: InsurerInput) =>
      existing ? insurersService.update(api, existing, input) : insurersService.create(api, input),
    failure: 'تعذّر حفظ شركة التأمين',
    refresh: insurerQueries,
    onDone: onClose,
  })

  function submit(): void {
    const { values } = form
    // Optional texts of nothing but spaces are stored as null. The limit cannot go below zero: -5
    // is sent as 0, and so is a text that yields no number.
    void save.run({
      name: values.name.trim(),
      phone: values.phone.trim() || null,
      email: values.email.trim() || null,
      address: values.address.trim() || null,
      vat_number: values.vatNumber.trim() || null,
      notes: values.notes.trim() || null,
      credit_limit: Math.max(0, parseNumber(values.limit) ?? 0),
    })
  }

  return (
    <FormDialog
      title={existing ? 'تعديل شركة التأمين' : withEnglish('إضافة شركة تأمين', 'Add insurance company')}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
    >
      <TextField autoFocus label="اسم الشركة *" {...form.field('name')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField ltr type="tel" label="الهاتف" {...form.field('phone')} />
        <TextField ltr type="email" label="البريد" {...form.field('email')} />
        <TextField ltr inputMode="numeric" label="الرقم الضريبي" {...form.field('vatNumber')} />
        <AmountField label="سقف الذمم (0 = بلا حد)" {...form.field('limit')} />
      </div>
      <TextField label="العنوان" {...form.field('address')} />
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
