import { normalizeDigits, parseNumber } from '#src/core/numbers.ts'

/**
 * How a typed figure reads once the cursor has left it: `1250.5` becomes `1,250.50`. Decimals that were typed are
 * never hidden, since they are what is saved. A text that is no number stays as it is.
 */
export function figureAtRest(text: string, decimals = 0): string {
  const value = parseNumber(text)
  if (value === null) return text
  const typed = /[.٫](\d*)/.exec(normalizeDigits(text))?.[1]?.length ?? 0
  const [whole = '', fraction] = Math.abs(value)
    .toFixed(Math.min(Math.max(decimals, typed), 10))
    .split('.')
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',')
  return `${value < 0 ? '-' : ''}${grouped}${fraction ? `.${fraction}` : ''}`
}
