import { z } from 'zod'
import { normalizeDigits } from '#src/core/numbers.ts'
import { validateRows } from '#src/core/rows.ts'

const typed = z.string().default('')

/** Vehicles that a part fits. Years are texts, empty where that side is open. */
const fitmentRow = z.object({ make: typed, model: typed, year_from: typed, year_to: typed, engine: typed })
export type FitmentRow = z.output<typeof fitmentRow>

const customerVehicle = z.object({ plate: typed, make: typed, model: typed, year: typed, vin: typed })
export type CustomerVehicle = z.output<typeof customerVehicle>

/** The vehicle that the customer at the till is buying for; a sale keeps it in `meta.vehicle`. */
export type FitmentVehicle = Pick<CustomerVehicle, 'make' | 'model' | 'year' | 'plate'>

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const parseFitmentRows = (value: unknown): FitmentRow[] => validateRows(fitmentRow, listOf(value))
export const parseCustomerVehicles = (value: unknown): CustomerVehicle[] =>
  validateRows(customerVehicle, listOf(value))

/** Part numbers as people write them into one field; each once. */
export const splitOemNumbers = (text: string): string[] => [
  ...new Set(
    text
      .split(/[,;،؛\r\n]/)
      .map((number) => number.trim())
      .filter(Boolean),
  ),
]

export function parseOemNumbers(value: unknown): string[] {
  if (typeof value === 'string') return splitOemNumbers(value)
  return listOf(value)
    .map((number) => String(number ?? '').trim())
    .filter(Boolean)
}

/** What two ways to write a part number have in common. */
export const partNumberKey = (text: string): string => text.toUpperCase().replace(/[^A-Z0-9]/g, '')

export function fitmentYear(value: string | number | null | undefined): number | null {
  const digits = String(value ?? '').replace(/\D/g, '')
  return digits ? Number(digits) : null
}

/** What a year's field keeps of what is typed: it is searched by its digits. */
export const yearTyped = (text: string): string => normalizeDigits(text)

export function vehicleLabel({ make, model, year, plate }: Partial<FitmentVehicle>): string {
  const words = [make, model, year].map((word) => word?.trim()).filter(Boolean)
  return [words.join(' '), plate?.trim()].filter(Boolean).join(' — ') || 'مركبة'
}
