import { type ChangeEvent, useRef, useState } from 'react'
import { parseNumber } from '#src/core/numbers.ts'
import { type FigureKind, figureFault } from '#src/ui/figure-at-rest.ts'

interface OrderFigure {
  value: number
  onChange: (value: number) => void
  /** What an empty field means. */
  empty: number
  kind?: FigureKind
  decimals?: number
}

/** The order holds numbers, and a field texts: one that can't be read leaves the number as it was. */
export function useOrderFigure({ value, onChange, empty, kind = 'quantity', decimals }: OrderFigure) {
  const before = useRef(value)
  const [typed, setTyped] = useState<{ text: string; value: number } | null>(null)
  return {
    // Another order has come into the cart: what was typed belonged to the last one.
    value: typed?.value === value ? typed.text : value === 0 ? '' : String(value),
    onFocus() {
      before.current = value
    },
    onChange({ target: { value: text } }: ChangeEvent<HTMLInputElement>) {
      const read = text.trim() === '' ? empty : figureFault(text, kind, decimals) ? null : parseNumber(text)
      const next = read === null ? before.current : Math.max(empty, read)
      setTyped({ text, value: next })
      onChange(next)
    },
    onBlur: () => setTyped((now) => (now && figureFault(now.text, kind, decimals) ? now : null)),
  }
}
