/*
 * Adds a supplier or edits one through the same form; the presence of `existing` decides the
 * starting values, the wording and the API call. The form holds plain text and checks it, then
 * `submit` trims that text into the input which `save` sends. `save` also names the supplier
 * queries to refresh and gets `onClose` as its `onDone`.
 */
import { useApi } from '#src/core/runtime.tsx'
import { validatePhone } from '#src/domain/customers/records.ts'
import { type Supplier, type SupplierInput, suppliersApi } from '#src/domain/purchasing/suppliers.ts'
import { supplierQueries } from '#src/domain/purchasing/use-purchasing.ts'
import { TextAreaField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface SupplierFormDialogProps {
  existing?: Supplier
  onClose: () => void
}

const emailPattern = /^[\w.-]+@[\w.-]+\.\w{2,}$/

/**
 * Works above the definition only because `SupplierForm` is a function declaration and therefore
 * hoisted; as a `const` arrow it would not be initialised yet when this line runs.
 */
export const SupplierFormDialog = openedAnew('existing', suppliersApi.get, SupplierForm)

function SupplierForm({ existing, onClose }: SupplierFormDialogProps) {
  const api = useApi()
  // A missing record or a null field starts as empty text, so the inputs have a string from the
  // start. Name is the one field that must be filled; a blank email skips the pattern.
  const form = useForm(
    {
      name: existing?.name ?? '',
      phone: existing?.phone ?? '',
      email: existing?.email ?? '',
      address: existing?.address ?? '',
      notes: existing?.notes ?? '',
    },
    ({ name, phone, email }) => ({
      name: !name.trim() && 'هذا الحقل مطلوب',
      phone: validatePhone(phone),
      email: email.trim() !== '' && !emailPattern.test(email.trim()) && 'البريد الإلكتروني غير صحيح',
    }),
  )
  // `key` goes to `create` alone; an edit passes the existing record next to the new input
  // instead.
  const save = useAction({
    call: (input: SupplierInput, key) =>
      existing ? suppliersApi.save(api, existing, input) : suppliersApi.create(api, input, key),
    failure: 'تعذّر حفظ المورد، حاول مجددًا',
    refresh: supplierQueries,
    onDone: onClose,
  })

  // Blank optional fields are sent as `null`: a phone of two spaces trims to nothing, and `||`
  // then swaps it for `null`, which `??` would not do.
  function submit(): void {
    const { name, phone, email, address, notes } = form.values
    void save.run({
      name: name.trim(),
      phone: phone.trim() || null,
      email: email.trim() || null,
      address: address.trim() || null,
      notes: notes.trim() || null,
    })
  }

  return (
    <FormDialog
      title={existing ? 'تعديل المورد' : 'إضافة مورد'}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
    >
      <TextField autoFocus label="اسم المورد *" {...form.field('name')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField ltr type="tel" label="الهاتف" {...form.field('phone')} />
        <TextField ltr type="email" label="البريد الإلكتروني" {...form.field('email')} />
      </div>
      <TextField label="العنوان" {...form.field('address')} />
      <TextAreaField label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
