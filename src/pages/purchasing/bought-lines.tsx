/*
 * Shows the lines of a purchasing document together with the two ways of adding to them, a product
 * search and a barcode lookup. Both end in `onPick`, so the owner of the lines decides what a
 * picked product becomes.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { useApi } from '#src/core/runtime.tsx'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import {
  ProductPickerField,
  type ProductPickerFieldProps,
} from '#src/domain/catalogue/product-picker-field.tsx'
import type { UnitPack } from '#src/domain/catalogue/records.ts'
import { ScannedLines, type ScannedLinesProps } from '#src/ui/scanned-lines.tsx'
import type { BoughtProduct } from './order-lines.ts'

export interface BoughtLinesProps<Line extends object>
  extends Omit<ScannedLinesProps<Line>, 'search' | 'byCode' | 'numbered'> {
  /** The pack comes with a pack's barcode only. */
  onPick: (product: BoughtProduct, pack?: UnitPack) => void
  picker?: Pick<ProductPickerFieldProps, 'label' | 'placeholder'>
}

/** Lines of products from the whole catalogue; no services, which nobody delivers. */
export function BoughtLines<Line extends object>({ onPick, picker, ...lines }: BoughtLinesProps<Line>) {
  const api = useApi()
  return (
    <ScannedLines
      {...lines}
      numbered
      search={<ProductPickerField {...picker} autoFocus excludeServices onPick={onPick} />}
      byCode={async (code) => {
        // Nothing is added here: the answer is a function that does it. A service gives null, just
        // as an unknown code does.
        const found = await findByCode(api, code)
        return found && !found.product.is_service ? () => onPick(found.product, found.unit) : null
      }}
    />
  )
}

async function findByCode(
  api: ApiClient,
  code: string,
): Promise<{ product: BoughtProduct; unit?: UnitPack } | null> {
  // The product's own barcode goes first, and packs are asked only when no product has the code. A
  // code found on both therefore counts as the product, without a pack.
  const product = await posProductsApi.byBarcode(api, code)
  return product ? { product } : posProductsApi.byUnitBarcode(api, code)
}
