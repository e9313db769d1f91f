import { type ComponentProps, type KeyboardEvent, useEffect, useRef, useState } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { classNames } from './class-names.ts'
import { Icon } from './icon.tsx'

export interface SearchBoxProps extends ComponentProps<'input'> {
  icon?: IconName
  /** Shows the button that empties the box. */
  onClear?: () => void
  clearLabel?: string
}

/** The one drawing of fields that search: an icon at the start, a clear button at the end. */
export function SearchBox({
  icon = 'search',
  onClear,
  clearLabel = 'مسح البحث',
  className,
  ...rest
}: SearchBoxProps) {
  return (
    <span className={classNames('relative block min-w-0', className)}>
      <Icon
        name={icon}
        size={16}
        className="pointer-events-none absolute start-3 top-1/2 -translate-y-1/2 text-secondary"
      />
      <input
        type="text"
        autoComplete="off"
        spellCheck={false}
        enterKeyHint="search"
        {...rest}
        className="field truncate ps-9 pe-9 [&::-webkit-search-cancel-button]:hidden"
      />
      {onClear && (
        <button
          type="button"
          aria-label={clearLabel}
          title={clearLabel}
          onMouseDown={(event) => event.preventDefault()}
          onClick={onClear}
          className="touch-target absolute! end-1.5 top-1/2 inline-flex size-7 -translate-y-1/2 items-center justify-center rounded-md text-secondary hover:bg-surface-variant hover:text-primary"
        >
          <Icon name="close" size={14} />
        </button>
      )}
    </span>
  )
}

export interface SearchInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'ref'> {
  /** The text that the screen searches by. */
  value: string
  onChange: (text: string) => void
  /** Rest after the last key before the screen hears of it. */
  delay?: number
  /** Reports the text without the spaces round it. */
  trim?: boolean
  /** Given where a list of suggestions belongs to the box. */
  popup?: { open: boolean; id?: string }
  /** Enter, with the text in the box, which `onChange` has just reported. Pick hits with a `Combobox`. */
  onEnter?: (text: string) => void
  ref?: ComponentProps<'input'>['ref']
}

/** The search of a list. It keeps what is typed to itself until the typing rests, so that the page draws once. */
export function SearchInput({
  value,
  onChange,
  delay = 300,
  trim = true,
  popup,
  onEnter,
  onKeyDown,
  placeholder,
  ...rest
}: SearchInputProps) {
  const [text, setText] = useState(value)
  const reported = useRef(value)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => {
    // Our own report coming back: the box may already hold more than it, or a space that was cut off.
    if (value === reported.current) return
    clearTimeout(timer.current)
    reported.current = value
    setText(value)
  }, [value])

  useEffect(() => () => clearTimeout(timer.current), [])

  // The timer calls the screen's function of now, not the one of the moment when the key was pressed.
  const latest = useRef(onChange)
  useEffect(() => {
    latest.current = onChange
  })

  function report(typed: string): void {
    clearTimeout(timer.current)
    const next = trim ? typed.trim() : typed
    if (next === reported.current) return
    reported.current = next
    latest.current(next)
  }

  function onKey(event: KeyboardEvent<HTMLInputElement>): void {
    onKeyDown?.(event)
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.defaultPrevented) return
    event.preventDefault()
    report(text)
    onEnter?.(trim ? text.trim() : text)
  }

  return (
    <SearchBox
      type="search"
      aria-label={placeholder}
      aria-haspopup={popup && 'listbox'}
      aria-expanded={popup?.open}
      aria-controls={popup?.open ? popup.id : undefined}
      role={popup && 'combobox'}
      placeholder={placeholder}
      {...rest}
      value={text}
      onChange={(event) => {
        const typed = event.target.value
        setText(typed)
        clearTimeout(timer.current)
        timer.current = setTimeout(() => report(typed), delay)
      }}
      onKeyDown={onKey}
      onClear={
        text
          ? () => {
              setText('')
              report('')
            }
          : undefined
      }
    />
  )
}

/** A `SearchInput` for screens that want the text exactly as typed. */
export function DebouncedSearch({ placeholder = 'بحث…', ...rest }: Omit<SearchInputProps, 'trim'>) {
  return <SearchInput trim={false} placeholder={placeholder} {...rest} />
}
