/*
 * Form for adding a patient or changing one already on file. `PatientForm` keeps every field as
 * text, and on submit turns the blank optional ones into `null` before the save action passes them
 * to `patientsService`. When the save is done, the patient queries are refreshed and the dialog
 * closes.
 */
import { useApi } from '#src/core/runtime.tsx'
import { genderLabels } from '#src/domain/clinic/patients.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { bloodTypes, type Patient, type PatientInput, patientsService } from './patients.ts'
import { patientQueries } from './use-patients.ts'

export interface PatientDialogProps {
  /**
   * Without it the form starts empty and saving creates a patient.
   */
  existing?: Patient | undefined
  onClose: () => void
}

/**
 * The value is the key that is stored, the label what people read.
 */
const genders = Object.entries(genderLabels).map(([value, label]) => ({ value, label }))
const bloodGroups = bloodTypes.map((type) => ({ value: type, label: type }))
/**
 * For free text: mere spaces become `null`, and ` abc ` becomes `abc`. Gender, blood type and
 * birth date come from pickers and get a plain `|| null` instead.
 */
const orNull = (text: string) => text.trim() || null

export const PatientDialog = openedAnew('existing', patientsService.get, PatientForm)

function PatientForm({ existing, onClose }: PatientDialogProps) {
  const api = useApi()
  // The birth date is cut to ten characters, which leaves the day when a time follows it:
  // `YYYY-MM-DDT00:00` gives `YYYY-MM-DD`. Only the name is required, and one of mere spaces is
  // refused.
  const form = useForm(
    {
      name: existing?.name ?? '',
      phone: existing?.phone ?? '',
      gender: existing?.gender ?? '',
      birthDate: (existing?.birth_date ?? '').slice(0, 10),
      bloodType: existing?.blood_type ?? '',
      allergies: existing?.allergies ?? '',
      notes: existing?.notes ?? '',
    },
    ({ name }) => ({ name: !name.trim() && 'الاسم مطلوب' }),
  )
  const save = useAction({
    // An update is given the record the form was opened with next to the new values; `id` is used
    // just for a new patient.
    call: (input: PatientInput, id) =>
      existing ? patientsService.update(api, existing, input) : patientsService.create(api, input, id),
    failure: 'تعذّر حفظ المريض',
    refresh: patientQueries,
    onDone: onClose,
  })
  const { values, set } = form
  return (
    <FormDialog
      title={existing ? 'تعديل بيانات المريض' : 'إضافة مريض'}
      form={form}
      busy={save.busy}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      onClose={onClose}
      onSubmit={() =>
        save.run({
          name: values.name.trim(),
          phone: orNull(values.phone),
          gender: values.gender || null,
          birth_date: values.birthDate || null,
          blood_type: values.bloodType || null,
          allergies: orNull(values.allergies),
          notes: orNull(values.notes),
        })
      }
    >
      <TextField autoFocus label="الاسم *" {...form.field('name')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField ltr type="tel" label="الهاتف" {...form.field('phone')} />
        <SelectField label="الجنس" placeholder="اختر" options={genders} {...form.field('gender')} />
        <DateField
          label="تاريخ الميلاد"
          value={values.birthDate}
          onChange={(birthDate) => set({ birthDate })}
        />
        <SelectField
          names
          label="فصيلة الدم"
          placeholder="اضغط للاختيار"
          options={bloodGroups}
          {...form.field('bloodType')}
        />
      </div>
      <TextField label="الحساسية" {...form.field('allergies')} />
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}
