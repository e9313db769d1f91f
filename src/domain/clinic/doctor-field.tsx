import { useFeatures } from '#src/core/app-store.ts'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { doctorText, useActiveDoctors } from './doctors.ts'

/** A doctor of the store, or one who is only written down. */
export type DoctorOrName = { doctorId: string | null; doctorName: string }

export interface DoctorFieldProps extends DoctorOrName {
  onChange: (doctor: DoctorOrName) => void
  label?: string
  error?: string | undefined
}

/** Chooses one of the store's doctors; where it keeps none, their name is typed. */
export function DoctorField({ doctorId, doctorName, onChange, label = 'الطبيب', error }: DoctorFieldProps) {
  const { doctors: keepsDoctors = false } = useFeatures()
  const query = useActiveDoctors(keepsDoctors)
  if (!keepsDoctors) {
    return (
      <TextField
        label={label}
        error={error}
        value={doctorName}
        onChange={(event) => onChange({ doctorId: null, doctorName: event.target.value })}
      />
    )
  }
  const doctors = query.data ?? []
  // Who has left, or was never more than a name, stays until somebody else is chosen.
  const isOther = doctorName.trim() !== '' && !doctors.some(({ id }) => id === doctorId)
  const other = doctorId ?? 'named'
  return (
    <SelectField
      names
      label={label}
      error={error}
      placeholder={query.data?.length === 0 ? 'لا أطباء بعد — أضفهم من شاشة الأطباء' : 'اختر الطبيب'}
      options={[
        ...doctors.map((doctor) => ({ value: doctor.id, label: doctorText(doctor) })),
        ...(isOther ? [{ value: other, label: doctorName }] : []),
      ]}
      value={isOther ? other : (doctorId ?? '')}
      onChange={({ target: { value } }) => {
        const chosen = doctors.find(({ id }) => id === value)
        if (chosen) onChange({ doctorId: chosen.id, doctorName: chosen.name })
        else if (value === '') onChange({ doctorId: null, doctorName: '' })
      }}
    />
  )
}
