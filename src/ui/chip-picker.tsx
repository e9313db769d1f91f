/*
 * Draws a wrapping row of toggle chips for a set of strings that the caller owns. A click or an
 * added text hands `onChange` a whole new array, and the chips change once the caller passes that
 * array back as `value`. The only state kept here is the text being typed for a value of one's
 * own.
 */
import { type ReactNode, useState } from 'react'
import { IconButton } from './button.tsx'
import { FilterChip } from './chips.tsx'
import { Name } from './name.tsx'

export interface ChipPickerProps {
  label: string
  /** What is offered. Chosen values that are not among them follow. */
  options: readonly (string | { value: string; label: ReactNode })[]
  value: readonly string[]
  onChange: (value: string[]) => void
  /** A colour beside the text, as any CSS colour; nothing draws none. */
  swatch?: (value: string) => string | undefined
  /** Lets people add values of their own, and says what they add: "إضافة لون". */
  addLabel?: string
}

/** Several of a few short things: colours, sizes, weekdays. */
export function ChipPicker({ label, options, value, onChange, swatch, addLabel }: ChipPickerProps) {
  const [own, setOwn] = useState('')
  // Both forms of option become value and label. The value is also the React key, so two options
  // must not share one.
  const offered = options.map((option) =>
    typeof option === 'string' ? { value: option, label: <Name>{option}</Name> } : option,
  )
  // With options S and M and the value [M, XL], the row reads S, M, XL. Such an extra chip
  // vanishes once it is switched off, because only `value` held it.
  const others = value
    .filter((chosen) => !offered.some((option) => option.value === chosen))
    .map((chosen) => ({ value: chosen, label: <Name>{chosen}</Name> }))

  function add(): void {
    const text = own.trim()
    // The comparison is with the trimmed text, so " XL " adds nothing when XL is chosen. Typing an
    // offered value that is not chosen switches its chip on.
    if (text && !value.includes(text)) onChange([...value, text])
    // Empties the field after a duplicate too.
    setOwn('')
  }

  return (
    <fieldset className="min-w-0">
      <legend className="field-label mb-1.5">{label}</legend>
      <div className="flex flex-wrap items-center gap-2">
        {[...offered, ...others].map((option) => {
          // Switching on appends, so `value` keeps the order of choosing and not that of the
          // chips.
          const chosen = value.includes(option.value)
          const colour = swatch?.(option.value)
          return (
            <FilterChip
              key={option.value}
              active={chosen}
              onClick={() =>
                onChange(chosen ? value.filter((one) => one !== option.value) : [...value, option.value])
              }
              label={
                <>
                  {colour && (
                    <span
                      className="size-3.5 rounded-full border border-border-strong"
                      style={{ background: colour }}
                    />
                  )}
                  {option.label}
                </>
              }
            />
          )
        })}
        {addLabel && (
          <span className="inline-flex items-center gap-1">
            <input
              value={own}
              aria-label={addLabel}
              placeholder={addLabel}
              onChange={(event) => setOwn(event.target.value)}
              onKeyDown={(event) => {
                // Enter that ends an input method's composition belongs to that input method and
                // must not add a half-written word.
                if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
                // Otherwise Enter could submit a form round the picker.
                event.preventDefault()
                add()
              }}
              className="field w-40 py-1 text-sm sm:min-h-8"
            />
            <IconButton icon="add" title="إضافة" tone="primary" disabled={!own.trim()} onClick={add} />
          </span>
        )}
      </div>
    </fieldset>
  )
}
