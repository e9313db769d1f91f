import { useId, useState } from 'react'
import { classNames } from './class-names.ts'
import { DateField, type DateFieldProps } from './date-field.tsx'
import { FieldFrame } from './fields.tsx'
import { readTime, unreadTime } from './read-time.ts'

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
  error,
  ...rest
}: DateTimeFieldProps) {
  const id = useId()
  const [day = '', time = ''] = value.split('T')
  /** What is being typed; null shows the value. */
  const [typed, setTyped] = useState<string | null>(null)
  const unread = typed?.trim() && !readTime(typed) ? unreadTime : undefined
  const [left, setLeft] = useState(false)
  return (
    <div className={classNames('flex items-start gap-2', className)}>
      <DateField
        {...rest}
        error={error || (left && unread)}
        className="min-w-0 flex-1"
        value={day}
        onChange={(next) => {
          if (!next) setTyped(null)
          onChange(next && `${next}T${time || usualTime}`)
        }}
      />
      <FieldFrame id={id} label={rest.label && '\u00A0'} className="w-20 shrink-0">
        <input
          id={id}
          type="text"
          inputMode="numeric"
          dir="ltr"
          autoComplete="off"
          aria-label="الساعة"
          placeholder={usualTime}
          disabled={!day}
          // A form must not be sent with a time that nobody could read.
          data-unchosen={unread ? true : undefined}
          aria-invalid={unread && left ? true : undefined}
          value={typed ?? time}
          onFocus={(event) => event.target.select()}
          onChange={(event) => {
            setTyped(event.target.value)
            setLeft(false)
            const read = readTime(event.target.value)
            if (read) onChange(`${day}T${read}`)
          }}
          onKeyDown={(event) => {
            if (event.key === 'Enter') setLeft(true)
          }}
          onBlur={() => {
            if (unread) setLeft(true)
            else setTyped(null)
          }}
          className="field text-center"
        />
      </FieldFrame>
    </div>
  )
}
