import { type ReactNode, useState } from 'react'
import { TextField } from './fields.tsx'
import { readTime, unreadTime } from './read-time.ts'

export interface TimeFieldProps {
  label: string
  /** `HH:MM`, or empty. */
  value: string
  /** Gets `HH:MM`; an empty text when the field was emptied or can't be read. */
  onChange: (time: string) => void
  hint?: ReactNode
  error?: ReactNode
  autoFocus?: boolean
  className?: string
}

/** A time of day, written as everywhere else (`18:00`) whatever the browser's language: `9`, `930` and `9:30` will do. */
export function TimeField({ value, onChange, error, ...rest }: TimeFieldProps) {
  /** What is being typed; null shows the value. */
  const [typed, setTyped] = useState<string | null>(null)
  const [left, setLeft] = useState(false)
  const unread = typed?.trim() && !readTime(typed) ? unreadTime : undefined
  return (
    <TextField
      {...rest}
      ltr
      inputMode="numeric"
      autoComplete="off"
      placeholder="--:--"
      // A form must not be sent with a time that nobody could read.
      data-unchosen={unread ? true : undefined}
      error={error || (left && unread)}
      inputClassName="num"
      value={typed ?? value}
      onFocus={(event) => event.target.select()}
      onChange={(event) => {
        setTyped(event.target.value)
        setLeft(false)
        onChange(readTime(event.target.value) ?? '')
      }}
      onKeyDown={(event) => {
        if (event.key === 'Enter') setLeft(true)
      }}
      onBlur={() => {
        if (unread) setLeft(true)
        else setTyped(null)
      }}
    />
  )
}
