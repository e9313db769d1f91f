/*
 * Connects the general search picker to the product table. The source it builds has three ways to
 * search, and they share one query helper that keeps to active products and validates the rows.
 * Each search asks the server directly.
 */
import { useMemo } from 'react'
import type { ApiClient, SelectOptions } from '#src/core/api-client.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searchFilter } from '#src/core/search-filter.ts'
import {
  ProductSearchPicker,
  type ProductSearchPickerProps,
  type ProductSearchSource,
} from '#src/ui/product-picker.tsx'
import { cleanCode } from './pos-catalogue.ts'
import { type ProductRecord, productRecord, type UnitPack } from './records.ts'

export type ProductPickerFieldProps = Omit<ProductSearchPickerProps<ProductRecord, UnitPack>, 'source'>

/** Finds products of the whole catalogue by name, scientific name, barcode or the barcode of a pack. */
export function ProductPickerField(props: ProductPickerFieldProps) {
  const api = useApi()
  // Keeps the picker's source the same object between renders.
  const source = useMemo(() => catalogueSource(api), [api])
  return <ProductSearchPicker {...props} source={source} />
}

function catalogueSource(api: ApiClient): ProductSearchSource<ProductRecord, UnitPack> {
  // Filters of the caller come last and would win over is_active; none below sets it.
  const sold = async ({ filters, ...options }: SelectOptions) =>
    validateRows(
      productRecord,
      await api.select('products', { filters: { is_active: 'is.true', ...filters }, ...options }),
    )
  return {
    search: (text, limit) =>
      sold({
        filters: searchFilter(cleanCode(text), ['name', 'scientific_name'], ['barcode']),
        order: 'name.asc',
        limit,
      }),
    byBarcode: async (code) =>
      (await sold({ filters: { barcode: `eq.${cleanCode(code)}` }, limit: 1 }))[0] ?? null,
    async byUnitBarcode(code) {
      const barcode = cleanCode(code)
      // The server only narrows the choice: this pattern matches anywhere in the packs' text, so
      // '12' also brings a pack with barcode '112'. The exact comparison below picks the right
      // pack, and the first match wins.
      const products = await sold({ filters: { units_json: `ilike.*${barcode}*` } })
      return (
        products.flatMap((product) =>
          product.units_json.filter((unit) => unit.barcode === barcode).map((unit) => ({ product, unit })),
        )[0] ?? null
      )
    },
  }
}
