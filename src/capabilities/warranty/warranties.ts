import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { addDays } from '#src/core/date-presets.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { anything, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import { presentTime } from '#src/core/server-clock.ts'
import { addMonthsClamped } from '#src/domain/warranty/warranty-terms.ts'

export type WarrantyState = 'none' | 'active' | 'expired'

export const warrantyStateLabels: Readonly<Record<WarrantyState, string>> = {
  none: 'بلا ضمان',
  active: 'الضمان ساري',
  expired: 'الضمان منتهي',
}

/** The moment at which a warranty ends; null where there is none. */
export function warrantyEndIso(soldAt: string | null | undefined, months: number): string | null {
  if (!soldAt || !(months > 0)) return null
  const moment = new Date(soldAt)
  return Number.isNaN(moment.getTime()) ? null : addMonthsClamped(moment, months).toISOString()
}

/** The last moment of the day that stands on receipt and certificate. */
const endOfDay = (day: string) => new Date(addDays(day, 1).getTime() - 1).toISOString()

export function warrantyState(
  { warranty_months: months, warranty_end: end }: { warranty_months: number; warranty_end: string | null },
  now: Date = presentTime(),
): WarrantyState {
  if (months <= 0) return 'none'
  return end && new Date(end).getTime() >= now.getTime() ? 'active' : 'expired'
}

export function warrantyMonthsText(months: number): string {
  if (months <= 0) return 'بلا ضمان'
  if (months % 12 !== 0) return `${months} شهر`
  if (months === 12) return 'سنة'
  return months === 24 ? 'سنتان' : `${months / 12} سنوات`
}

/** The same on a screen. Paper is Arabic in every language. */
export function warrantyDuration(months: number): string {
  const [count, unit] = months > 0 && months % 12 === 0 ? [months / 12, 'year'] : [months, 'month']
  const english = months > 0 ? `${count} ${unit}${count === 1 ? '' : 's'}` : 'No warranty'
  return withEnglish(warrantyMonthsText(months), english)
}

/** As a field shows months: 12, or 1.5. */
export const monthsInField = (months: number): string => formatQtyCompact(months)

/** Serial numbers in any of the forms in which they have been stored: a list, its JSON, or a text with commas. */
export function parseSerials(value: unknown): string[] {
  if (Array.isArray(value)) return value.map((serial) => String(serial ?? '')).filter(Boolean)
  if (typeof value !== 'string') return []
  const list = readList(value)
  if (list) return parseSerials(list)
  return value
    .replace(/[[\]"]/g, '')
    .split(',')
    .map((serial) => serial.trim())
    .filter(Boolean)
}

function readList(text: string): unknown[] | null {
  try {
    const value: unknown = JSON.parse(text)
    return Array.isArray(value) ? value : null
  } catch {
    return null // Then it is a text with commas.
  }
}

const lookupRow = z
  .object({
    product_name: textOr(''),
    serials_json: anything,
    quantity: numberOrZero,
    invoice_number: textOr(''),
    created_at: z.string().nullable(),
    customer_id: optionalText,
    customer_name: optionalText,
    customer_phone: optionalText,
    warranty_months: numberOrZero,
    /** The day that the sale has noted. */
    warranty_until: optionalText,
  })
  .transform(({ warranty_until: until, ...row }) => ({
    ...row,
    serials: parseSerials(row.serials_json),
    warranty_end:
      until && row.warranty_months > 0
        ? endOfDay(until)
        : warrantyEndIso(row.created_at, row.warranty_months),
  }))
export type WarrantyLookupRow = z.output<typeof lookupRow>

const expiringRow = z.object({
  product_name: textOr(''),
  serials_json: anything,
  invoice_number: textOr(''),
  sold_at: optionalText,
  customer_name: optionalText,
  customer_phone: optionalText,
  warranty_months: numberOrZero,
  warranty_end: optionalText,
})
export type ExpiringWarranty = z.output<typeof expiringRow>

const claims = z.object({ total: numberOrZero, open: numberOrZero })
const report = z
  .object({
    active: numberOrZero,
    expiring: numberOrZero,
    expired: numberOrZero,
    days: z.number().default(30),
    expiring_list: z.array(expiringRow).default([]),
    claims: claims.default({ total: 0, open: 0 }),
  })
  .nullish()
  .transform(
    (answer) =>
      answer ?? {
        active: 0,
        expiring: 0,
        expired: 0,
        days: 30,
        expiring_list: [],
        claims: { total: 0, open: 0 },
      },
  )
export type WarrantyReport = z.output<typeof report>

const readLookup = rpcRows('warranty_lookup', lookupRow)
const readReport = rpcObject('report_warranty', report)

export const warrantyService = {
  /** By a serial number or a part of it, newest first; `to` is the first moment after the period. */
  lookup(
    api: ApiClient,
    serial: string,
    { from, to }: { from?: string | null; to?: string | null } = {},
    limit = 30,
  ): Promise<WarrantyLookupRow[]> {
    return readLookup(api, {
      p_serial: serial.trim(),
      p_from: from ?? null,
      p_to: to ?? null,
      p_limit: limit,
    })
  },

  /** `rows`: how many of those that end soon are listed; all when left out. */
  report(api: ApiClient, days: number, rows?: number): Promise<WarrantyReport> {
    return readReport(api, { p_days: days, ...(rows !== undefined && { p_rows: rows }) })
  },
}
