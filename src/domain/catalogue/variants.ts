import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { type DateRange, dateRangeParams } from '#src/core/date-presets.ts'
import { numberOrZero, textOr } from '#src/core/record-fields.ts'
import { rpcRows } from '#src/core/rpc.ts'
import type { ProductRecord } from './records.ts'

type Variant = Pick<ProductRecord, 'name' | 'color' | 'size'>

/** What all variants of an article are called: "قميص" of "قميص - أحمر - L". */
export function variantBaseName({ name, color, size }: Variant): string {
  const without = (text: string, part: string | null) =>
    part && text.endsWith(` - ${part}`) ? text.slice(0, -part.length - 3) : text
  return without(without(name, size), color).trim()
}

export const variantName = (base: string, color: string | null, size: string | null): string =>
  [base, color, size].filter(Boolean).join(' - ')

/** The same for a name that may say already, as a word of its own, which colour or size it is. */
export function fullVariantName({ name, color, size }: Variant): string {
  const isSaid = (part: string | null) => part && ` ${name} `.includes(` ${part} `)
  return variantName(name, isSaid(color) ? null : color, isSaid(size) ? null : size)
}

export type VariantGrid<Product> = {
  /** In the order in which they first appear. */
  sizes: string[]
  colors: string[]
  cell: (size: string, color: string) => Product | null
  products: Product[]
}

const none = '—'

type GridProduct = Pick<ProductRecord, 'color' | 'size'> & { is_active?: boolean }

export function buildVariantGrid<Product extends GridProduct>(
  products: readonly Product[],
): VariantGrid<Product> {
  const sizeOf = ({ size }: Product) => size?.trim() || none
  const colorOf = ({ color }: Product) => color?.trim() || none
  const key = (size: string, color: string) => JSON.stringify([size, color])
  // The last one has the cell: a variant that was taken out of sale must not hide the one that was made in its place.
  const byPlace = products.toSorted(
    (one, other) => Number(one.is_active ?? true) - Number(other.is_active ?? true),
  )
  const cells = new Map(byPlace.map((product) => [key(sizeOf(product), colorOf(product)), product]))
  return {
    sizes: [...new Set(products.map(sizeOf))],
    colors: [...new Set(products.map(colorOf))],
    cell: (size, color) => cells.get(key(size, color)) ?? null,
    products: [...products],
  }
}

export const variantGroupLabels = {
  size: 'المقاس',
  color: 'اللون',
  color_size: 'اللون / المقاس',
  season: 'الموسم',
  brand: 'الماركة',
} as const
export type VariantGroup = keyof typeof variantGroupLabels

const variantSalesRow = z.object({
  key: textOr(''),
  label: textOr(''),
  invoices: numberOrZero,
  qty: numberOrZero,
  total: numberOrZero,
  discount: numberOrZero,
})
export type VariantSalesRow = z.output<typeof variantSalesRow>

const readVariantSales = rpcRows('report_variant_sales', variantSalesRow)

export const fetchVariantSales = (
  api: ApiClient,
  range: DateRange,
  group: VariantGroup,
): Promise<VariantSalesRow[]> => readVariantSales(api, { ...dateRangeParams(range), p_group: group })

export function attrText(attrs: Readonly<Record<string, unknown>>, key: 'season' | 'brand'): string {
  const value = attrs[key]
  return typeof value === 'string' ? value.trim() : ''
}
