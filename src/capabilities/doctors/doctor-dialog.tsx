/*
 * Adds a doctor or edits one, in the same form. The fields hold text and choices; inputOf turns
 * them into the record's shape both for checking and for saving, so what is sent has the form that
 * was validated. With an existing doctor the values start from that record and saving updates it;
 * without one, the commission fields start from the store's settings and saving creates a doctor.
 */
import { withEnglish } from '#src/core/language/language.ts'
import { plainFigure } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type Doctor, type DoctorInput, doctorsService, validateDoctorInput } from './doctors.ts'
import {
  commissionBases,
  commissionScopes,
  normalizeCommissionBase,
  normalizeCommissionScope,
} from './settings.ts'
import { doctorQueries, useDoctorSettings } from './use-doctors.ts'

export interface DoctorDialogProps {
  existing?: Doctor | undefined
  onClose: () => void
}

/** The activity log says with the same words that somebody has done it. */
export const addDoctorText = () => withEnglish('إضافة طبيب', 'Add doctor')

/**
 * Spaces alone count as nothing, so an optional field left blank is sent as null.
 */
const orNull = (text: string) => text.trim() || null

/**
 * DoctorForm is a function declaration and so hoisted, which is why it can be named here above its
 * body.
 */
export const DoctorDialog = openedAnew('existing', doctorsService.get, DoctorForm)

function DoctorForm({ existing, onClose }: DoctorDialogProps) {
  const api = useApi()
  const { defaultBase, defaultScope, defaultPct } = useDoctorSettings()
  const form = useForm(
    () => ({
      name: existing?.name ?? '',
      specialty: existing?.specialty ?? '',
      phone: existing?.phone ?? '',
      percent: String(existing?.commission_pct ?? defaultPct),
      base: existing?.commission_base ?? defaultBase,
      scope: existing?.commission_scope ?? defaultScope,
      isActive: existing?.is_active ?? true,
      notes: existing?.notes ?? '',
    }),
    (values) => {
      // One message comes back, and the name is checked first: with a blank name and 500 percent
      // the name field shows the fault, with a name and 100.5 the percent field does. A null means
      // that neither is at fault.
      const fault = validateDoctorInput(inputOf(values))
      return values.name.trim() ? { percent: fault } : { name: fault }
    },
  )
  const save = useAction({
    // The id serves creation alone. An update also gets the doctor as opened, since what has
    // changed is found by comparing with it.
    call: (input: DoctorInput, id) =>
      existing ? doctorsService.update(api, existing, input) : doctorsService.create(api, input, id),
    failure: 'تعذّر حفظ الطبيب',
    refresh: doctorQueries,
    onDone: onClose,
  })
  // The two selects write through set, because an option's value arrives as a plain string and has
  // to be narrowed to a known base or scope.
  const { set, values } = form
  return (
    <FormDialog
      title={existing ? 'تعديل بيانات الطبيب' : addDoctorText()}
      form={form}
      busy={save.busy}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      onClose={onClose}
      onSubmit={() => save.run(inputOf(values))}
    >
      <TextField autoFocus label="اسم الطبيب *" {...form.field('name')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField label="التخصص" {...form.field('specialty')} />
        <TextField ltr type="tel" label="الهاتف" {...form.field('phone')} />
      </div>
      <TextField
        ltr
        inputMode="decimal"
        className="max-w-40"
        label="نسبة العمولة %"
        {...form.field('percent')}
      />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          label="أساس العمولة"
          options={commissionBases}
          value={values.base}
          onChange={({ target }) => set({ base: normalizeCommissionBase(target.value) })}
        />
        <SelectField
          label="نطاق العمولة"
          options={commissionScopes}
          value={values.scope}
          onChange={({ target }) => set({ scope: normalizeCommissionScope(target.value) })}
        />
      </div>
      <ToggleSwitch
        label="نشط"
        hint="غير النشط لا يظهر في منتقي الطبيب بالكاشير والمواعيد"
        {...form.toggle('isActive')}
      />
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
    </FormDialog>
  )
}

/**
 * A percent that doesn't begin with a number parses to NaN, which fails both range comparisons in
 * validateDoctorInput and is refused just as 100.5 is.
 */
const inputOf = (values: {
  name: string
  specialty: string
  phone: string
  percent: string
  base: DoctorInput['commission_base']
  scope: DoctorInput['commission_scope']
  isActive: boolean
  notes: string
}): DoctorInput => ({
  name: values.name.trim(),
  specialty: orNull(values.specialty),
  phone: orNull(values.phone),
  commission_pct: Number.parseFloat(plainFigure(values.percent)),
  commission_base: values.base,
  commission_scope: values.scope,
  is_active: values.isActive,
  notes: orNull(values.notes),
})
