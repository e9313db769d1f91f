import { formatQtyCompact } from '#src/core/numbers.ts'
import {
  buildWeightBarcode,
  parseWeightBarcode,
  type WeightBarcodeFormat,
  weightValueDigits,
} from '#src/domain/catalogue/weight-barcode.ts'

export interface WeightBarcodePreview {
  valueDigits: number
  /** As it stands on the product. */
  itemCode: string
  /** As a scale would print it; a dash when the sample value does not fit. */
  barcode: string
  /** What the till reads from it. */
  decoded: string
}

/** A sample label of 1.25 kg, or of 12.5 in the store's currency. */
export function weightBarcodePreview(format: WeightBarcodeFormat): WeightBarcodePreview {
  const { prefix, pluDigits, valueKind } = format
  const itemCode = prefix + '12345'.slice(0, pluDigits).padStart(pluDigits, '0')
  const sample = { valueDigits: weightValueDigits(format), itemCode }
  let barcode: string
  try {
    barcode = buildWeightBarcode(itemCode, valueKind === 'weight' ? 1.25 : 12.5, format)
  } catch {
    return { ...sample, barcode: '—', decoded: 'القيمة لا تتّسع في الحقل' }
  }
  const read = parseWeightBarcode(barcode, format)
  const amount = read?.amount ?? null
  const weight = read?.weight ?? null
  const decoded =
    weight !== null
      ? `${formatQtyCompact(weight)} كجم`
      : amount !== null
        ? `مبلغ ${formatQtyCompact(amount)}`
        : '—'
  return { ...sample, barcode, decoded }
}
