import { hasDecimalComma, normalizeDigits, parseNumber } from './numbers.ts'

const plainNumber = (text: string): string => normalizeDigits(text).replace(/[%٬\s]/g, '')

/** `2.5`, `0.250` and `1,234.50` */
const hasDecimalPoint = (plain: string): boolean =>
  hasDecimalComma(plain.replace(/[.,]/g, (mark) => (mark === '.' ? ',' : '.')))

/** In a file that `writesDecimalCommas`, `1,250` is little more than one. */
export function parseImportNumber(text: string, decimalCommas = false): number | null {
  const plain = plainNumber(text)
  const isSwapped = decimalCommas && !hasDecimalPoint(plain)
  return parseNumber(isSwapped ? plain.replaceAll('.', '').replace(',', '.') : plain)
}

/**
 * Whether the computer that wrote these numbers parts decimals with commas. The semicolons of its file don't say so:
 * Arabic computers write them too, beside decimal points.
 */
export function writesDecimalCommas(numbers: readonly string[]): boolean {
  const plain = numbers.map(plainNumber)
  return plain.some(hasDecimalComma) && !plain.some(hasDecimalPoint)
}
