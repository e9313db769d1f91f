import { z } from 'zod'
import { normalizeDigits } from '#src/core/numbers.ts'

/** How the store's scales write their 13-digit labels: prefix, item number, value, check digit. */
export type WeightBarcodeFormat = {
  prefix: string
  pluDigits: number
  valueKind: 'weight' | 'price'
  /** 3 turns grams into kilograms. */
  decimals: number
  /** Labels with a wrong check digit are refused. */
  checkDigit: boolean
}

export const defaultWeightBarcodeFormat: Readonly<WeightBarcodeFormat> = {
  prefix: '2',
  pluDigits: 6,
  valueKind: 'weight',
  decimals: 3,
  checkDigit: false,
}

export const weightBarcodeFormatKey = 'weight_barcode_format'

/** Below 1 for a format that leaves no room for a value. */
export const weightValueDigits = ({ prefix, pluDigits }: Pick<WeightBarcodeFormat, 'prefix' | 'pluDigits'>) =>
  13 - prefix.length - pluDigits - 1

const savedFormat = z.record(z.string(), z.unknown())

/** The store's setting; what cannot be read of it takes its usual value, so that the till goes on scanning. */
export function parseWeightBarcodeFormat(setting: string | null | undefined): WeightBarcodeFormat {
  const saved = readSaved(setting)
  if (!saved) return { ...defaultWeightBarcodeFormat }
  const whole = (value: unknown, fallback: number, least: number, most: number) => {
    const number = Number.parseInt(String(value ?? ''), 10)
    return Math.min(most, Math.max(least, Number.isNaN(number) ? fallback : number))
  }
  const digits = normalizeDigits(String(saved.prefix ?? defaultWeightBarcodeFormat.prefix)).replace(/\D/g, '')
  const format: WeightBarcodeFormat = {
    prefix: digits.slice(0, 3) || defaultWeightBarcodeFormat.prefix,
    pluDigits: whole(saved.pluDigits, defaultWeightBarcodeFormat.pluDigits, 1, 9),
    valueKind: saved.valueKind === 'price' ? 'price' : 'weight',
    decimals: whole(saved.decimals, defaultWeightBarcodeFormat.decimals, 0, 4),
    checkDigit: saved.checkDigit === true || saved.checkDigit === '1' || saved.checkDigit === 'true',
  }
  return weightValueDigits(format) < 1 ? { ...defaultWeightBarcodeFormat } : format
}

function readSaved(setting: string | null | undefined): Record<string, unknown> | null {
  if (!setting?.trim()) return null
  try {
    return savedFormat.safeParse(JSON.parse(setting)).data ?? null
  } catch {
    return null
  }
}

export const serializeWeightBarcodeFormat = (format: WeightBarcodeFormat): string => {
  const { prefix, pluDigits, valueKind, decimals, checkDigit } = format
  return JSON.stringify({ prefix, pluDigits, valueKind, decimals, checkDigit })
}

export function ean13CheckDigit(code: string): number {
  const sum = [...code.slice(0, 12)].reduce(
    (total, digit, place) => total + Number(digit) * (place % 2 === 0 ? 1 : 3),
    0,
  )
  return (10 - (sum % 10)) % 10
}

export function isWeightBarcode(code: string, { prefix } = defaultWeightBarcodeFormat): boolean {
  const digits = normalizeDigits(code.trim())
  return /^\d{13}$/.test(digits) && digits.startsWith(prefix)
}

export type ParsedWeightBarcode = {
  /** Prefix and item number: the barcode of the product. */
  itemCode: string
  valueKind: WeightBarcodeFormat['valueKind']
  weight: number | null
  amount: number | null
  checkDigitOk: boolean
}

/** What a label says; null for every other code. */
export function parseWeightBarcode(
  code: string,
  format: WeightBarcodeFormat = defaultWeightBarcodeFormat,
): ParsedWeightBarcode | null {
  const digits = normalizeDigits(code.trim())
  if (!isWeightBarcode(digits, format) || weightValueDigits(format) < 1) return null
  const itemLength = format.prefix.length + format.pluDigits
  const value = Number(digits.slice(itemLength, 12)) / 10 ** format.decimals
  const checkDigitOk = ean13CheckDigit(digits) === Number(digits[12])
  if (value === 0 || (format.checkDigit && !checkDigitOk)) return null
  const isWeight = format.valueKind === 'weight'
  return {
    itemCode: digits.slice(0, itemLength),
    valueKind: format.valueKind,
    weight: isWeight ? value : null,
    amount: isWeight ? null : value,
    checkDigitOk,
  }
}

/** The quantity to sell: the weight itself, or what the amount buys at the unit price. */
export function weightBarcodeQty(parsed: ParsedWeightBarcode, unitPrice: number): number {
  const bought = unitPrice > 0 ? (parsed.amount ?? 0) / unitPrice : 0
  const quantity = parsed.valueKind === 'weight' ? (parsed.weight ?? 0) : bought
  return Math.round(quantity * 1000) / 1000
}

/** A label as a scale would print it, to show and test a format. */
export function buildWeightBarcode(
  itemCode: string,
  value: number,
  format: WeightBarcodeFormat = defaultWeightBarcodeFormat,
): string {
  const item = normalizeDigits(itemCode.trim())
  const length = format.prefix.length + format.pluDigits
  if (!/^\d+$/.test(item) || item.length !== length || !item.startsWith(format.prefix)) {
    throw new Error(`كود الصنف يجب أن يكون ${length} رقماً يبدأ بـ ${format.prefix}`)
  }
  const digits = weightValueDigits(format)
  const field = Math.round(value * 10 ** format.decimals)
  if (!(field > 0) || String(field).length > digits) throw new Error(`القيمة لا تتّسع في ${digits} أرقام`)
  const code = item + String(field).padStart(digits, '0')
  return code + ean13CheckDigit(code)
}
