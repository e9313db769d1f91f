import type { ReactNode } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { FilterChip } from './chips.tsx'

export interface FilterChipsProps<Value extends string> {
  options: readonly { value: Value; label: ReactNode; icon?: IconName }[]
  value: Value
  onChange: (value: Value) => void
  /** What is chosen, for screen readers. */
  label?: string
}

/** One choice of several, as the states that a list is filtered by. */
export function FilterChips<Value extends string>({
  options,
  value,
  onChange,
  label,
}: FilterChipsProps<Value>) {
  return (
    <fieldset
      aria-label={label}
      className="scroll-hidden -m-1 flex min-w-0 max-w-full gap-2 overflow-x-auto p-1 sm:flex-wrap"
    >
      {options.map((option) => (
        <FilterChip
          key={option.value}
          label={option.label}
          icon={option.icon}
          active={option.value === value}
          onClick={() => onChange(option.value)}
        />
      ))}
    </fieldset>
  )
}
