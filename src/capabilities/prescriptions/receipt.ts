/*
 * Adds a prescription's number below the receipt's header and a list of dosages after its items,
 * leaving out whichever of the two would be empty.
 */
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/**
 * Anything but a string becomes empty text, so missing metadata and mere spaces are dropped alike.
 */
const words = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** The prescription's number, and how each medicine is taken. */
// untranslated: receipts are Arabic
const prescriptionReceiptLines: ReceiptFunction = ({ meta, items }) => {
  const number = words(meta.rx_number)
  const dosages = items.flatMap((item) => {
    const dosage = words(item.meta?.dosage)
    return dosage ? [`${item.name}: ${dosage}`] : []
  })
  return [
    ...(number ? [{ place: 'afterHeader' as const, lines: [`رقم الوصفة: ${number}`] }] : []),
    ...(dosages.length > 0 ? [{ place: 'afterItems' as const, lines: ['الجرعات:', ...dosages] }] : []),
  ]
}

export default prescriptionReceiptLines
