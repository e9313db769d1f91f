import { useMemo } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import {
  ProductSearchPicker,
  type ProductSearchPickerProps,
  type ProductSearchSource,
} from '#src/ui/product-picker.tsx'
import { productsApi } from './products.ts'
import type { ProductRecord, UnitPack } from './records.ts'

export type ProductPickerFieldProps = Omit<ProductSearchPickerProps<ProductRecord, UnitPack>, 'source'>

/** Finds products of the whole catalogue by name, scientific name, barcode or the barcode of a pack. */
export function ProductPickerField(props: ProductPickerFieldProps) {
  const api = useApi()
  const source = useMemo(
    (): ProductSearchSource<ProductRecord, UnitPack> => ({
      search: (text, limit) => productsApi.search(api, text, limit),
      byBarcode: (code) => productsApi.byBarcode(api, code),
      byUnitBarcode: (code) => productsApi.byUnitBarcode(api, code),
    }),
    [api],
  )
  return <ProductSearchPicker {...props} source={source} />
}
