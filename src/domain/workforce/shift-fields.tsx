/*
 * Holds the hours of a shift as form texts and draws the controls that edit them. A pressed
 * template goes through `hoursOf` into the form's `set`, and typed changes reach the same `set`
 * one field at a time, so the values live in the caller's form. `hoursFault` is for that form to
 * check with; its messages come back through `errors` to the two time fields.
 */
import { FilterChip } from '#src/ui/chips.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import type { Form } from '#src/ui/form-dialog.tsx'
import { TimeField } from '#src/ui/time-field.tsx'
import { type ShiftPreset, shiftPresets } from './roster-writes.ts'

/** The hours of a shift, as texts. */
export interface ShiftHours {
  label: string
  start: string
  end: string
  /**
   * Stays text while typed. `graceMinutes` turns it into a number later, so an empty field is no
   * fault.
   */
  grace: string
}

export const hoursOf = ({ label, start, end, grace }: ShiftPreset): ShiftHours => ({
  label,
  start,
  end,
  grace: String(grace),
})

/**
 * False means no fault. Only presence is checked: an end before the start passes, as a night from
 * 22:00 to 06:00 needs.
 */
export const hoursFault = ({ start, end }: Pick<ShiftHours, 'start' | 'end'>) => ({
  start: !start && 'أدخل الوقت',
  end: !end && 'أدخل الوقت',
})

export interface ShiftFieldsProps {
  title: string
  labels: { start: string; end: string; grace: string }
  form: Pick<Form<ShiftHours>, 'values' | 'errors' | 'set'>
  /** Lets people name the shift; otherwise it is called as the template. */
  withLabel?: boolean
}

/** When a shift begins and ends: chosen by one press, or typed. */
export function ShiftFields({ title, labels, form, withLabel = false }: ShiftFieldsProps) {
  // A template is lit while label, start and end all match these values. Renaming the shift puts
  // it out; changing only the grace doesn't.
  const { values, errors, set } = form
  return (
    <>
      <fieldset className="min-w-0">
        <legend className="field-label mb-1.5">{title}</legend>
        <div className="flex flex-wrap gap-2">
          {shiftPresets.map((preset) => (
            <FilterChip
              key={preset.id}
              active={
                preset.label === values.label && preset.start === values.start && preset.end === values.end
              }
              onClick={() => set(hoursOf(preset))}
              label={
                <>
                  <span>{preset.label}</span>
                  <span className="num font-normal">{`${preset.start}–${preset.end}`}</span>
                </>
              }
            />
          ))}
        </div>
      </fieldset>
      <div className="grid gap-4 sm:grid-cols-2">
        <TimeField
          label={labels.start}
          value={values.start}
          error={errors.start}
          onChange={(start) => set({ start })}
        />
        <TimeField
          label={labels.end}
          value={values.end}
          error={errors.end}
          onChange={(end) => set({ end })}
        />
        {withLabel && (
          <TextField
            label="مسمى الوردية"
            placeholder="مثال: وردية صباحية"
            maxLength={80}
            value={values.label}
            onChange={(event) => set({ label: event.target.value })}
          />
        )}
        <QuantityField
          label={labels.grace}
          value={values.grace}
          onChange={(event) => set({ grace: event.target.value })}
        />
      </div>
    </>
  )
}
