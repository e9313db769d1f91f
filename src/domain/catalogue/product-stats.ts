/*
 * Asks for the figures of the products added within a date range through the product_figures call
 * and renames its snake_case fields to camelCase. An open end of the range goes out as null, a
 * given day as the start of that local day.
 */
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, localDayStartIso } from '#src/core/date-presets.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'

/**
 * Only the two compound names are rewritten. The others pass through the spread, so a further
 * field would reach ProductStats under its own name.
 */
const productStats = z
  .object({
    total: numberOrZero,
    low: numberOrZero,
    out: numberOrZero,
    no_barcode: numberOrZero,
    stock_value: numberOrZero,
  })
  .transform(({ no_barcode, stock_value, ...counts }) => ({
    ...counts,
    noBarcode: no_barcode,
    stockValue: stock_value,
  }))
export type ProductStats = z.output<typeof productStats>

const readFigures = rpcObject('product_figures', productStats)

/** The figures of the products that were added in the period. */
export const fetchProductStats = (api: ApiClient, { start, end }: DateRange): Promise<ProductStats> =>
  readFigures(api, {
    p_from: start ? localDayStartIso(start) : null,
    p_before: end ? localDayStartIso(end) : null,
  })
