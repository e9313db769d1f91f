import type { BusinessGroup } from '#src/access/business-types.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { startingPrice } from '#src/domain/cart/unit-price.ts'
import { isBundleProduct, isTesterProduct } from '#src/domain/catalogue/bundles.ts'
import { isAlwaysThere, isLowStock, type PosProduct } from '#src/domain/catalogue/records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'

/** A bundle is there as long as its parts are: that is looked up when it is sold. */
export const isOut = (product: PosProduct): boolean =>
  !isAlwaysThere(product) && !isBundleProduct(product) && product.stock_qty <= 0

/** None of it is on the shelf, and it is sold all the same. */
export const isMadeNow = (product: PosProduct): boolean =>
  product.is_service || (product.has_recipe && product.stock_qty <= 0)

export const isUnavailable = (product: PosProduct): boolean => isTesterProduct(product) || isOut(product)

export const isLow = (product: PosProduct): boolean => !isBundleProduct(product) && isLowStock(product)

/** Something else can be offered in its place: products that it names, or others with the same active ingredient. */
export const hasAlternatives = (
  product: PosProduct,
  features: Pick<PosFeatures, 'scientificName'>,
): boolean =>
  product.alternatives_json.length > 0 ||
  (features.scientificName && Boolean(product.scientific_name?.trim()))

/** What a press on the product does. */
export function pressEffect(
  product: PosProduct,
  features: Pick<PosFeatures, 'scientificName'>,
): 'add' | 'alternatives' | null {
  if (!isUnavailable(product)) return 'add'
  return product.stock_qty <= 0 && hasAlternatives(product, features) ? 'alternatives' : null
}

export function catalogStockText(product: PosProduct): string {
  if (isTesterProduct(product)) return 'تستر'
  if (isBundleProduct(product)) return 'طقم'
  if (isMadeNow(product)) return '—'
  return isOut(product) ? outText() : wholeStock(product.stock_qty)
}

/** The English that other screens use is too long for a tile. */
export const outText = (): string => withEnglish('نفد', 'Out')

/** 0.4 kg are left, and not none. */
export const wholeStock = (quantity: number): string =>
  quantity > 0 && quantity < 1 ? String(Math.round(quantity * 100) / 100) : quantity.toFixed(0)

export const displayPrice = (product: PosProduct, features: Pick<PosFeatures, 'wholesale'>): number =>
  startingPrice(product, features.wholesale)

export function pictureOf({ image_url, image_path }: PosProduct): string | null {
  return image_url || (image_path?.startsWith('data:') ? image_path : null)
}

/** "خدمة", or "يُحضَّر" where the services are dishes. */
export const serviceText = (group: BusinessGroup): string => (group === 'food' ? 'يُحضَّر' : 'خدمة')

/** One that is oversold must not hide another that is there. */
export const isGroupOut = (variants: readonly PosProduct[]): boolean => variants.every(isUnavailable)

/** Also when all are out, as long as something can be offered for one of them. */
export const canOpenGroup = (
  variants: readonly PosProduct[],
  features: Pick<PosFeatures, 'scientificName'>,
): boolean => variants.some((variant) => pressEffect(variant, features) !== null)

export function groupStockText(variants: readonly PosProduct[], group: BusinessGroup): string {
  if (isGroupOut(variants)) return outText()
  if (variants.some(isMadeNow)) return serviceText(group)
  return wholeStock(variants.reduce((sum, variant) => sum + Math.max(0, variant.stock_qty), 0))
}

export function groupPriceText(
  variants: readonly PosProduct[],
  features: Pick<PosFeatures, 'wholesale'>,
  format: (price: number) => string,
): string {
  const prices = variants.map((variant) => displayPrice(variant, features))
  const lowest = Math.min(...prices)
  return lowest === Math.max(...prices) ? format(lowest) : `من ${format(lowest)}`
}
