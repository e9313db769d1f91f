/*
 * Creates or edits a cost center through one form. The `center` prop chooses the mode: with it the
 * code is shown but locked and the edit goes out as a patch against the stored row, without it the
 * form goes out as a new row. `useForm` holds the values and the required checks, `save` takes
 * those values on submit, and `onDone` closes the dialog.
 */
import { changedFields } from '#src/core/changed-fields.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CostCenter } from '#src/domain/accounting/accounts.ts'
import { costCenterAdminService, costCenterQueries } from '#src/domain/accounting/cost-centers.ts'
import { TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** Without a centre a new one is made. */
export function CostCenterDialog({ center, onClose }: { center?: CostCenter; onClose: () => void }) {
  const api = useApi()
  const form = useForm(
    {
      code: center?.code ?? '',
      name: center?.name ?? '',
      notes: center?.notes ?? '',
      is_active: center?.is_active ?? true,
    },
    ({ code, name }) => ({ code: !code.trim() && 'مطلوب', name: !name.trim() && 'مطلوب' }),
  )
  const save = useAction({
    call: async ({ code, is_active, ...texts }: typeof form.values, key) => {
      // Text is trimmed before it is compared or sent, and notes of nothing but spaces become
      // null, so blank notes have one stored form.
      const fields = { name: texts.name.trim(), notes: texts.notes.trim() || null }
      if (center) {
        // `code` stays out of the patch because its field is disabled while editing.
        const patch = changedFields({ ...fields, is_active }, center)
        await costCenterAdminService.update(api, center.id, patch)
      } else {
        // `is_active` isn't sent for a new center, as its switch is shown only while editing.
        await costCenterAdminService.create(api, { code, ...fields }, key)
      }
    },
    success: center ? 'تم تحديث المركز' : 'تمت إضافة المركز',
    failure: 'تعذّر حفظ المركز',
    refresh: costCenterQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title={center ? 'تعديل مركز التكلفة' : 'مركز تكلفة جديد'}
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(form.values)}
      onClose={onClose}
    >
      <TextField ltr label="الكود *" autoFocus={!center} disabled={Boolean(center)} {...form.field('code')} />
      <TextField label="الاسم *" autoFocus={Boolean(center)} {...form.field('name')} />
      <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
      {center && <ToggleSwitch label="مركز نشط" {...form.toggle('is_active')} />}
    </FormDialog>
  )
}
