import { type KeyboardEvent, type ReactNode, useId, useRef, useState } from 'react'
import { addDays } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import { classNames } from './class-names.ts'
import { FieldFrame, fieldWiring } from './fields.tsx'
import { Icon } from './icon.tsx'
import { readDate } from './read-date.ts'

export interface DateFieldProps {
  label?: ReactNode
  /** `YYYY-MM-DD`, or empty. */
  value: string
  /** Gets `YYYY-MM-DD`; an empty text when the field was emptied or can't be read. */
  onChange: (day: string) => void
  error?: ReactNode
  hint?: ReactNode
  min?: string
  max?: string
  required?: boolean
  disabled?: boolean
  className?: string
  'aria-label'?: string
}

/**
 * A day, written as everywhere else (`2026/03/04`) whatever the browser's language. Typed in any usual order, moved
 * by the up and down arrows, or chosen from the device's own calendar, which a phone opens at once.
 */
export function DateField({ label, value, onChange, error, hint, className, ...rest }: DateFieldProps) {
  const id = useId()
  const calendarRef = useRef<HTMLInputElement>(null)
  /** What is being typed; null shows the value. */
  const [typed, setTyped] = useState<string | null>(null)
  const unread = typed?.trim() && !readDate(typed) ? 'اكتب التاريخ هكذا: 2026/03/04' : undefined
  const [left, setLeft] = useState(false)
  const problem = error || (left && unread)

  function type(text: string): void {
    setTyped(text)
    setLeft(false)
    onChange(readDate(text) ?? '')
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Enter') setLeft(true)
    const by = { ArrowUp: 1, ArrowDown: -1 }[event.key]
    if (!by || event.altKey) return
    event.preventDefault()
    setTyped(null)
    onChange(value ? todayIso(addDays(value, by)) : todayIso())
  }

  return (
    <FieldFrame id={id} label={label} hint={hint} error={problem} className={className}>
      <span className="relative block">
        <input
          {...rest}
          {...fieldWiring(id, { ...rest, label, hint, error: problem })}
          type="text"
          dir="ltr"
          // A form must not be sent with a day that nobody could read.
          data-unchosen={unread ? true : undefined}
          inputMode="numeric"
          data-figure="day"
          autoComplete="off"
          placeholder="____/__/__"
          value={typed ?? (value ? formatDate(value) : '')}
          onChange={(event) => type(event.target.value)}
          onFocus={(event) => event.target.select()}
          onBlur={() => {
            if (unread) setLeft(true)
            else setTyped(null)
          }}
          onKeyDown={onKeyDown}
          className="field pe-10 text-left rtl:text-right"
        />
        <Icon
          name="calendar"
          size={16}
          className="pointer-events-none absolute top-1/2 right-3 -translate-y-1/2 text-secondary"
        />
        <input
          ref={calendarRef}
          type="date"
          aria-hidden
          tabIndex={-1}
          min={rest.min}
          max={rest.max}
          disabled={rest.disabled}
          value={value}
          onClick={() => calendarRef.current?.showPicker?.()}
          onChange={(event) => {
            setTyped(null)
            onChange(event.target.value)
          }}
          // Under a finger the whole field opens the calendar; with a mouse only its sign does, and the rest is typed in.
          className={classNames(
            'absolute inset-y-0 right-0 w-10 cursor-pointer opacity-0 pointer-coarse:w-full',
            rest.disabled && 'pointer-events-none',
          )}
        />
      </span>
    </FieldFrame>
  )
}
