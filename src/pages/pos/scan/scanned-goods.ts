import type { ApiClient } from '#src/core/api-client.ts'
import { packLabel, packUnitPrice } from '#src/domain/catalogue/packs.ts'
import type { CodeLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct, UnitPack } from '#src/domain/catalogue/records.ts'
import { isWeightBarcode, type WeightBarcodeFormat } from '#src/domain/catalogue/weight-barcode.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import type { AddOptions } from '../layout/add-product.ts'
import { upcEanAlternates } from './scanned-codes.ts'

/** What a code stands for: so many units of a product, or the reason why it can't be sold. */
export type ScannedGoods =
  | {
      product: PosProduct
      qty: number
      pack?: UnitPack
      /** The label names what the customer pays, and the quantity follows from it. */
      isPriced?: boolean
    }
  | { refusal: string }

export type ScanRules = {
  features: Pick<PosFeatures, 'unitConversion' | 'weightBarcode'>
  weightFormat: WeightBarcodeFormat
  /** What the customer pays for one unit: a scale's label names its price with the tax. */
  priceWithTax: (product: PosProduct) => Promise<number>
}

/** Barcodes first, then packs, then the labels of scales. Null when the look-up knows none of them. */
export async function scannedGoods(
  api: ApiClient,
  lookup: CodeLookup,
  code: string,
  { features, weightFormat, priceWithTax }: ScanRules,
): Promise<ScannedGoods | null> {
  const same = [code, ...upcEanAlternates(code)].map((barcode) => lookup.byBarcode(api, barcode))
  const product = (await Promise.all(same)).find(Boolean)
  if (product) return { product, qty: 1 }

  const packed = features.unitConversion && (await lookup.byUnitBarcode(api, code))
  if (packed) return { product: packed.product, qty: packed.unit.factor, pack: packed.unit }

  if (!features.weightBarcode || !isWeightBarcode(code, weightFormat)) return null
  const weighed = await lookup.byWeightBarcode(api, code, weightFormat, priceWithTax)
  if (!weighed) return null
  const { parsed, product: onScale, qty } = weighed
  if (!onScale) return { refusal: `لم يُعثر على صنف الوزن (${parsed.itemCode})` }
  if (qty > 0) return { product: onScale, qty, isPriced: parsed.valueKind === 'price' }
  return { refusal: `سعر الصنف "${onScale.name}" صفر — لا يمكن حساب الكمية من باركود السعر` }
}

/** A pack with a price of its own stands on a line of its own: single pieces must not take over its price. */
export function packAddition(pack: UnitPack): AddOptions {
  const priceOverride = packUnitPrice(pack)
  const meta = priceOverride === null ? {} : { pack: packLabel(pack) }
  return { qty: pack.factor, priceOverride, meta }
}
