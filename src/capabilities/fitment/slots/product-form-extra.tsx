/*
 * Edits a part's other numbers and the vehicles it fits, within the product form. Each half reads
 * its own value from the form and reports changes under its own name, `oem_numbers` or `fitment`.
 * The numbers are typed as free text but stored as a list, so that half keeps the text apart from
 * the list.
 */
import { useEffect, useRef, useState } from 'react'
import { withEnglish } from '#src/core/language/language.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { type VehicleColumn, VehicleRows } from '../vehicle-rows.tsx'
import { type FitmentRow, parseFitmentRows, parseOemNumbers, splitOemNumbers } from '../vehicles.ts'

const columns = (): VehicleColumn<keyof FitmentRow>[] => [
  { key: 'make', label: withEnglish('الماركة', 'Make') },
  { key: 'model', label: 'الموديل' },
  { key: 'year_from', label: 'من سنة', kind: 'year' },
  { key: 'year_to', label: 'إلى سنة', kind: 'year' },
  { key: 'engine', label: 'المحرّك', kind: 'code' },
]

/** By which numbers a part is known, and which vehicles it fits. */
export default function ProductFitmentSection({ ctx: { values, onChange } }: SlotProps<'product.formExtra'>) {
  // A fitment row needs a make or a model to be written; years or an engine alone stay on the
  // screen only.
  return (
    <div className="flex flex-col gap-4 border-border border-t pt-3">
      <OemNumbers stored={values.oem_numbers} write={(oem_numbers) => onChange({ oem_numbers })} />
      <VehicleRows
        title="التوافق مع المركبات"
        addLabel="إضافة توافق"
        removeLabel="حذف التوافق"
        hint="بلا توافق — القطعة لا تظهر في بحث «المركبة» بالكاشير"
        columns={columns()}
        stored={parseFitmentRows(values.fitment)}
        isKept={({ make, model }) => Boolean(make || model)}
        write={(fitment) => onChange({ fitment })}
      />
    </div>
  )
}

interface OemNumbersProps {
  stored: unknown
  /**
   * Gets null, not an empty list, when no number is left.
   */
  write: (numbers: string[] | null) => void
}

/** Stays as it is typed, while the form has the list. */
function OemNumbers({ stored, write }: OemNumbersProps) {
  // The list as one text, such as "A1, B2". It can be compared by value, whereas the parsed array
  // is a new one on each render.
  const present = parseOemNumbers(stored).join(', ')
  const [text, setText] = useState(present)
  // The list that this field last wrote or took from the form.
  const known = useRef(present)
  useEffect(() => {
    // What was just typed comes back from the form as `present`. Typing "A1;B2" stores two numbers
    // that come back as "A1, B2"; without this check the semicolon would be replaced while
    // somebody is still typing. Only a list from elsewhere, such as another record, replaces the
    // text.
    if (present === known.current) return
    known.current = present
    setText(present)
  }, [present])
  return (
    <TextAreaField
      rows={2}
      dir="ltr"
      data-takes-scans
      label="أرقام OEM / الأرقام البديلة (افصل بفاصلة أو سطر)"
      value={text}
      onChange={({ target }) => {
        const numbers = splitOemNumbers(target.value)
        setText(target.value)
        // Noted before `write`, so the effect already knows the list when the form returns it.
        known.current = numbers.join(', ')
        write(numbers.length > 0 ? numbers : null)
      }}
    />
  )
}
