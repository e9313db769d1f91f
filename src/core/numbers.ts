import { round4 } from './rounding.ts'

/** An amount or a quantity as data carries it. */
export type NumberInput = number | string | null | undefined

/** Beyond it a number no longer holds the four decimals that travel. A barcode scanned into an amount lies there too. */
export const largestAmount = 99_999_999_999

/** What is missing or not a finite number counts as 0. */
export function toNumber(value: NumberInput): number {
  const number = Number(value ?? 0)
  return Number.isFinite(number) ? number : 0
}

/** A whole quantity as it is, any other with three decimals: `2`, `2.500`. */
export function formatQty(quantity: NumberInput): string {
  const value = toNumber(quantity)
  return Number.isInteger(value) ? String(value) : value.toFixed(3)
}

/** The same for a field, of which nothing may be lost: `2.500`, but `0.3333`. */
export function quantityText(quantity: number): string {
  const exact = round4(quantity)
  const shown = formatQty(exact)
  return Number(shown) === exact ? shown : String(exact)
}

/** At most two decimals, without trailing zeros or grouping: `2`, `2.5`, `0.33`. */
export function formatQtyCompact(quantity: NumberInput): string {
  const value = toNumber(quantity)
  return String(Number.isInteger(value) ? value : Math.round(value * 100) / 100)
}

/** Arabic-Indic and Persian digits become ASCII digits; nothing else changes. */
export function normalizeDigits(text: string): string {
  return text.replace(/[\u0660-\u0669\u06F0-\u06F9]/g, (digit) => String(digit.charCodeAt(0) & 0xf))
}

/** `500` as `٥٠٠` */
export const arabicDigits = (text: string): string =>
  text.replace(/\d/g, (digit) => String.fromCharCode(0x660 + Number(digit)))

/** Digits in which a code that was scanned may come; no amount has so many, and no quantity so many as the shortest. */
const shortestCode = 8
const surelyCode = 12
const tooLong = /^[+-]?\d{12}/

/**
 * The number that a person typed, with Arabic or Latin digits and separators: `5,50` is 5.5 and `1,250` is 1250. Null
 * when it is none, or a code that was scanned.
 */
export function parseNumber(text: string): number | null {
  const plain = plainFigure(text)
  if (!/^[+-]?(\d+(\.\d*)?|\.\d+)(e[+-]?\d+)?$/i.test(plain)) return null
  const value = Number(plain)
  return Number.isFinite(value) && !tooLong.test(plain) ? value : null
}

/** The same text as a program writes it: ASCII digits, a point before the decimals, no groups. */
export function plainFigure(text: string): string {
  const plain = withCommas(text)
  if (hasDecimalComma(plain)) return plain.replaceAll('.', '').replace(',', '.')
  // Commas that group no thousands stay, and make the figure unreadable: `1,250,50` may be 1,250.50 as well as 125,050.
  return plain.replace(/^[+-]?\d{1,3}(,\d{3})+(?![\d,])/, (whole) => whole.replaceAll(',', ''))
}

const withCommas = (text: string): string =>
  normalizeDigits(text).replace(/\s/g, '').replaceAll('،', ',').replace('٫', '.')

/** `1,5`, `0,250` and `1.234,50`: this comma groups no thousands, which have three digits behind another figure. */
export const hasDecimalComma = (plain: string): boolean =>
  /^[+-]?(\d*,(?!\d{3}$)|0*,|\d{1,3}(\.\d{3})+,)\d+$/.test(plain)

/** Where money has three decimals, `1,250` is as likely little more than one. */
export const mayBeEither = (amount: string): boolean => {
  const plain = withCommas(amount)
  return /^[+-]?\d{1,3},\d{3}$/.test(plain) && !hasDecimalComma(plain)
}

/**
 * A product scanned while the cursor stands in a field of figures ends with Enter: 6281000000001 pieces must not be
 * sold, nor 30.5 and a code behind it be paid. The shortest codes have 8 digits, which an amount may have too.
 */
export const isScannedCode = (text: string, shortest = surelyCode): boolean =>
  normalizeDigits(text)
    .split(/\D/)
    .some((digits, place) => digits.length >= (place === 0 ? shortest : shortestCode))

/** The quantity that a person typed; a code that was scanned there is none. */
export const parseQuantity = (text: string): number | null =>
  isScannedCode(text, shortestCode) ? null : parseNumber(text)
