import { useState } from 'react'
import { classNames } from './class-names.ts'
import { DateField, type DateFieldProps } from './date-field.tsx'
import { readTime } from './read-time.ts'

export interface DateTimeFieldProps extends Pick<DateFieldProps, 'label' | 'hint' | 'error' | 'className'> {
  /** `YYYY-MM-DDTHH:mm` by the device's clock, or empty. */
  value: string
  onChange: (moment: string) => void
  /** What a day without an hour gets. */
  usualTime?: string
}

/**
 * A day and an hour, written as everywhere else (`18:00`) whatever the browser's language: when something is promised or
 * due. Emptying the day takes the hour along.
 */
export function DateTimeField({
  value,
  onChange,
  usualTime = '18:00',
  className,
  ...rest
}: DateTimeFieldProps) {
  const [day = '', time = ''] = value.split('T')
  /** What is being typed; null shows the value. */
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <div className={classNames('flex items-end gap-2', className)}>
      <DateField
        {...rest}
        className="min-w-0 flex-1"
        value={day}
        onChange={(next) => onChange(next && `${next}T${time || usualTime}`)}
      />
      <input
        type="text"
        inputMode="numeric"
        dir="ltr"
        autoComplete="off"
        aria-label="الساعة"
        placeholder={usualTime}
        disabled={!day}
        value={typed ?? time}
        onFocus={(event) => event.target.select()}
        onChange={(event) => {
          setTyped(event.target.value)
          const read = readTime(event.target.value)
          if (read) onChange(`${day}T${read}`)
        }}
        // What could not be read gives way to what holds.
        onBlur={() => setTyped(null)}
        className="field w-20 shrink-0 text-center"
      />
    </div>
  )
}
