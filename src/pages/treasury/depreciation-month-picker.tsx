/*
 * Asks for a year and a month, opening on the current ones, and hands them on as one text. Nothing
 * is saved or closed here on submit: what follows is up to the caller's `onPick`.
 */
import { presentTime } from '#src/core/server-clock.ts'
import { SelectField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'

interface DepreciationMonthPickerProps {
  title: string
  /** Gets `2027-03`. */
  onPick: (period: string) => void
  onClose: () => void
}

/**
 * Padded to two digits, as the period needs: March is `03`. The places match `getMonth()`, which
 * counts from 0.
 */
const months = Array.from({ length: 12 }, (_, place) => String(place + 1).padStart(2, '0'))
const options = (values: readonly string[]) => values.map((value) => ({ value, label: value }))

export function DepreciationMonthPicker({ title, onPick, onClose }: DepreciationMonthPickerProps) {
  const now = presentTime()
  const form = useForm({ year: String(now.getFullYear()), month: months[now.getMonth()] ?? '01' })
  // Six years, from four back to the next one: in 2027 they run from 2023 to 2028.
  const years = Array.from({ length: 6 }, (_, place) => String(now.getFullYear() - 4 + place))
  return (
    <FormDialog
      size="sm"
      title={title}
      submitLabel="متابعة"
      onSubmit={() => onPick(`${form.values.year}-${form.values.month}`)}
      onClose={onClose}
    >
      <div className="grid grid-cols-2 gap-4">
        <SelectField label="السنة" names options={options(years)} {...form.field('year')} />
        <SelectField label="الشهر" names options={options(months)} {...form.field('month')} />
      </div>
    </FormDialog>
  )
}
