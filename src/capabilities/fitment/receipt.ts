/*
 * Turns the vehicle kept in a sale's `meta` into one receipt line below the header.
 */
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'
import { vehicleLabel } from './vehicles.ts'

const words = (value: unknown): string =>
  typeof value === 'string' ? value.trim() : typeof value === 'number' ? String(value) : ''

// untranslated: receipts are Arabic
const fitmentReceiptLines: ReceiptFunction = ({ meta }) => {
  // Object() makes an empty object of null or undefined, so a sale without a vehicle gives four
  // empty words.
  const noted = Object(meta.vehicle) as Record<string, unknown>
  const [make, model, year, plate] = [noted.make, noted.model, noted.year, noted.plate].map(words)
  // A year alone names no vehicle: { year: '2015' } prints nothing.
  if (!make && !model && !plate) return []
  return [{ place: 'afterHeader', lines: [`المركبة: ${vehicleLabel({ make, model, year, plate })}`] }]
}

export default fitmentReceiptLines
