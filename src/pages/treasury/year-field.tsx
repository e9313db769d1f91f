/*
 * A text field for a year that lets unfinished typing stand without passing it on to the page.
 */
import { useState } from 'react'
import { parseNumber } from '#src/core/numbers.ts'
import { TextField } from '#src/ui/fields.tsx'

/** A year is four figures: until they are there, the page keeps the one that it shows. */
export const yearOf = (text: string): number | null => {
  // Unreadable text counts as 0 and fractions are cut off: 2024.7 gives 2024, while 202 and 20245
  // give null.
  const year = Math.trunc(parseNumber(text) ?? 0)
  return year >= 1000 && year <= 9999 ? year : null
}

export function YearField({ year, onChange }: { year: number; onChange: (year: number) => void }) {
  // Null means that nothing is being typed and the year prop is shown. From 2024, typing 202 shows
  // 202 but reports 2024; 2025 then reports 2025. Leaving the field drops unfinished text.
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <TextField
      ltr
      aria-label="السنة"
      inputMode="numeric"
      autoComplete="off"
      className="w-20"
      inputClassName="text-center"
      value={typed ?? String(year)}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange(yearOf(target.value) ?? year)
      }}
      onFocus={(event) => event.target.select()}
      onBlur={() => setTyped(null)}
    />
  )
}
