/*
 * Form controls for choosing how labels look and how many are printed. `LabelLook` holds no state
 * and passes changes to the options of `useLabels`. `CopiesField` hands its parent whole numbers
 * within the limits, whatever is typed.
 */
import { useState } from 'react'
import { parseNumber } from '#src/core/numbers.ts'
import { IconButton } from '#src/ui/button.tsx'
import { FilterChip, ScrollRow } from '#src/ui/chips.tsx'
import { FigureInput } from '#src/ui/figure-field.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { type LabelSize, labelSizes } from './label-html.ts'
import type { Labels } from './label-options.ts'

/** Size and content, the same for one product and for many. */
export function LabelLook({ labels: { options, set } }: { labels: Labels }) {
  // Each control sends a patch with the one option it changes, and `set` leaves the others alone.
  return (
    <>
      <fieldset className="min-w-0">
        <legend className="field-label mb-1.5">مقاس الملصق</legend>
        <ScrollRow>
          {(Object.keys(labelSizes) as LabelSize[]).map((size) => (
            <FilterChip
              key={size}
              label={labelSizes[size].label}
              active={size === options.size}
              onClick={() => set({ size })}
            />
          ))}
        </ScrollRow>
      </fieldset>
      <fieldset className="min-w-0">
        <legend className="field-label">محتوى الملصق</legend>
        <div className="flex flex-wrap gap-x-6">
          <CheckRow
            label="اسم المنتج"
            checked={options.showName}
            onChange={(showName) => set({ showName })}
          />
          <CheckRow
            label="السعر والعملة"
            checked={options.showPrice}
            onChange={(showPrice) => set({ showPrice })}
          />
          <CheckRow
            label="اسم المتجر"
            checked={options.showStore}
            onChange={(showStore) => set({ showStore })}
          />
        </div>
      </fieldset>
    </>
  )
}

/** A code scanned into the field by mistake must not ask for a million labels. */
const mostCopies = 1000

/**
 * Rounds down, then keeps the result from 1 to `mostCopies`: 2.7 gives 2, 0 gives 1 and 5000 gives
 * 1000. Text without a number counts as 1.
 */
const readCopies = (text: string) => Math.min(mostCopies, Math.max(1, Math.floor(parseNumber(text) ?? 1)))

export interface CopiesFieldProps {
  label: string
  value: number
  onChange: (copies: number) => void
}

/**
 * The typed text is kept apart from `value`, so a field that has been emptied stays empty while
 * the parent already has 1. Leaving the field drops the text and shows the number that counts.
 */
export function CopiesField({ label, value, onChange }: CopiesFieldProps) {
  /** What is being typed; null shows the value. */
  const [typed, setTyped] = useState<string | null>(null)
  // Goes through `readCopies` as typing does, so the buttons can't leave the range either.
  const step = (by: number) => onChange(readCopies(String(value + by)))
  return (
    <span className="inline-flex items-center gap-1">
      <IconButton icon="remove" title="أقل" disabled={value <= 1} onClick={() => step(-1)} />
      <FigureInput
        aria-label={label}
        value={typed ?? String(value)}
        onChange={({ target }) => {
          // The text is kept raw but the parent gets the limited number at each change: typing
          // 5000 reports 5, 50, 500 and then 1000.
          setTyped(target.value)
          onChange(readCopies(target.value))
        }}
        onBlur={() => setTyped(null)}
        className="w-20 text-center"
      />
      <IconButton icon="add" title="أكثر" disabled={value >= mostCopies} onClick={() => step(1)} />
    </span>
  )
}
