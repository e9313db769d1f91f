import { isScannedCode, mayBeEither, parseNumber, plainFigure } from '#src/core/numbers.ts'

/**
 * How a typed figure reads once the cursor has left it: `1250,5` becomes `1,250.50`. Decimals that were typed are
 * never hidden, since they are what is saved. A text that is no number stays as it is.
 */
export function figureAtRest(text: string, decimals = 0): string {
  const value = parseNumber(text)
  if (value === null) return text
  const typed = plainFigure(text).split('.')[1]?.length ?? 0
  const [whole = '', fraction] = Math.abs(value)
    .toFixed(Math.min(Math.max(decimals, typed), 10))
    .split('.')
  const grouped = whole.replace(/\B(?=(\d{3})+$)/g, ',')
  return `${value < 0 ? '-' : ''}${grouped}${fraction ? `.${fraction}` : ''}`
}

/** What a field counts. In a sum of money a code is known by 12 digits, among quantities by 8. */
export type FigureKind = 'amount' | 'quantity'

/**
 * Why a text in a field of figures can't be taken; nothing for an empty one. What the program wrote there is no code,
 * however long a division has made its decimals.
 */
export function figureFault(
  text: string,
  kind: FigureKind,
  decimals = 0,
  isTyped = true,
): string | undefined {
  if (text.trim() === '') return undefined
  if (kind === 'amount' && decimals === 3 && mayBeEither(text)) {
    const whole = text.trim().replace(/[,،]/, '')
    return `أهو ${whole} أم ${text.trim().replace(/[,،]/, '.')}؟ اكتبه بلا فاصلة`
  }
  const isCode = isTyped && isScannedCode(text, kind === 'quantity' ? 8 : 12)
  return isCode || parseNumber(text) === null ? 'أدخل رقماً صحيحاً' : undefined
}
