/*
 * Asks the server for parts by vehicle or by part number, for the vehicles most sold for, and for
 * customers with their vehicles. Answers pass through the schemas here, which fill in defaults, so
 * callers need not handle missing figures. The three searches answer blank input with an empty
 * list and send no request.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { anything, numberOrZero, optionalText, textOr } from '#src/core/record-fields.ts'
import { validateRows } from '#src/core/rows.ts'
import { rpcFigures, rpcRows } from '#src/core/rpc.ts'
import { searchFilter } from '#src/core/search-filter.ts'
import { type CustomerVehicle, fitmentYear, parseCustomerVehicles, partNumberKey } from './vehicles.ts'

/**
 * `attrs` comes out as an object even where the row has null or nothing, so a caller can read a
 * key from it directly.
 */
const fitmentProductHit = z.object({
  id: z.string(),
  name: z.string(),
  barcode: optionalText,
  sell_price: numberOrZero,
  wholesale_price: z.number().nullable().default(null),
  stock_qty: numberOrZero,
  unit: optionalText,
  is_service: z.boolean().default(false),
  attrs: z
    .record(z.string(), z.unknown())
    .nullish()
    .transform((attrs) => attrs ?? {}),
})
export type FitmentProductHit = z.output<typeof fitmentProductHit>

const fitmentTopRow = z.object({
  make: textOr(''),
  model: textOr(''),
  invoices: numberOrZero,
  qty: numberOrZero,
  total: numberOrZero,
})
export type FitmentTopRow = z.output<typeof fitmentTopRow>

const customerRow = z.object({ id: z.string(), name: z.string(), phone: optionalText, attrs: anything })

export interface CustomerWithVehicles {
  id: string
  name: string
  phone: string | null
  vehicles: CustomerVehicle[]
}

const readByVehicle = rpcRows('products_by_fitment', fitmentProductHit)
const readByNumber = rpcRows('products_by_part_number', fitmentProductHit)
const readTop = rpcFigures('report_fitment_top', fitmentTopRow)

export const fitmentService = {
  async byVehicle(
    api: ApiClient,
    { make, model, year }: Pick<CustomerVehicle, 'make' | 'model' | 'year'>,
  ): Promise<FitmentProductHit[]> {
    // A year alone is no search. Make or model is enough, and the blank one is sent as null.
    if (!make.trim() && !model.trim()) return []
    return readByVehicle(api, {
      p_make: make.trim() || null,
      p_model: model.trim() || null,
      p_year: fitmentYear(year),
    })
  },

  async byPartNumber(api: ApiClient, text: string): Promise<FitmentProductHit[]> {
    // The key only decides whether there is anything to look for; what is sent is the trimmed
    // text, not the key.
    return partNumberKey(text) ? readByNumber(api, { p_q: text.trim() }) : []
  },

  /** First and last day, both included. */
  topByVehicle: (api: ApiClient, { from, to }: { from: string | null; to: string | null }) =>
    readTop(api, { p_from: from, p_to: to }),

  /** By name, phone, or anything that is written down of a vehicle. */
  async customersWithVehicles(api: ApiClient, text: string): Promise<CustomerWithVehicles[]> {
    const filters = searchFilter(text, ['name', 'phone', 'attrs->>vehicles'])
    // Without this, a blank search would list the first ten customers by name.
    if (!filters.or) return []
    const rows = await api.select('customers', {
      select: 'id,name,phone,attrs',
      filters,
      order: 'name.asc',
      limit: 10,
    })
    // `Object(null)` is an empty object, so a customer without attributes goes through the parser
    // like the others. `attrs` itself is left out of the result.
    return validateRows(customerRow, rows).map(({ attrs, ...customer }) => ({
      ...customer,
      vehicles: parseCustomerVehicles((Object(attrs) as Record<string, unknown>).vehicles),
    }))
  },
}
