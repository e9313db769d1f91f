import type { ApiClient } from '#src/core/api-client.ts'
import { batchAvailabilityApi, serialAvailabilityApi } from '#src/domain/catalogue/availability.ts'
import { itemEnquiriesApi } from '#src/domain/catalogue/item-enquiries.ts'
import { posProductsApi } from '#src/domain/catalogue/pos-catalogue.ts'
import { pricingApi } from '#src/domain/catalogue/pricing.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import { displayPrice } from './catalogue/product-face.ts'

export type PriceEnquiry = {
  product: PosProduct
  /** What the customer of the cart would pay for one. */
  price: number
  /** In all its batches, expired ones too. */
  batchQty: number
  nearestExpiry: string | null
  serialCount: number
}

export type Enquirer = {
  customerId: string | null
  userId: string | null
  features: Pick<PosFeatures, 'wholesale'>
  /** False once something else has been asked: a half-typed word that matches nothing is no enquiry. */
  isLatest: () => boolean
}

/** Looks up what a customer asks for, and notes that it was asked. Null when there is no such product. */
export async function enquirePrice(
  api: ApiClient,
  text: string,
  { customerId, userId, features, isLatest }: Enquirer,
): Promise<PriceEnquiry | null> {
  const product =
    (await posProductsApi.byBarcode(api, text)) ?? (await posProductsApi.search(api, text, 1))[0]
  if (!isLatest()) return null
  if (!product) {
    void itemEnquiriesApi.log(api, { barcode: text, userId })
    return null
  }
  const { id: productId, stock_qty: stockShown } = product
  const basePrice = displayPrice(product, features)
  const [price, batches, serials] = await Promise.all([
    pricingApi.resolvePrice(api, { productId, customerId, qty: 1, basePrice }).catch(() => basePrice),
    product.track_batch ? batchAvailabilityApi.forProduct(api, productId) : [],
    product.track_serial ? serialAvailabilityApi.available(api, productId) : [],
  ])
  const barcode = product.barcode ?? text
  void itemEnquiriesApi.log(api, { productId, barcode, userId, priceShown: price, stockShown })
  return {
    product,
    price,
    batchQty: batches.reduce((sum, batch) => sum + batch.qty, 0),
    nearestExpiry: batches.flatMap((batch) => batch.expiry_date || []).sort()[0] ?? null,
    serialCount: serials.length,
  }
}
