import { useCallback } from 'react'
import type { ApiClient } from '#src/core/api-client.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type AddItemOptions, planAddition } from '#src/domain/cart/adding.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { isBundleProduct, isTesterProduct } from '#src/domain/catalogue/bundles.ts'
import { expiryRefusal } from '#src/domain/catalogue/expiry.ts'
import { missingGroup } from '#src/domain/catalogue/modifier-choices.ts'
import type { DishModifierMap } from '#src/domain/catalogue/modifiers.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import { type PosFeatures, usePosFeatures } from '#src/domain/settings/pos-settings.ts'
import { toast } from '#src/ui/toast.tsx'
import { askAndAdd } from '../catalogue/dish-questions.ts'
import { bundleAvailability, checkBundleQuantity } from '../held/bundle-availability.ts'

export type AddOptions = Pick<AddItemOptions, 'qty' | 'priceOverride' | 'meta'>

/** Answers why the product was not added, or null; an empty text where the cashier has taken it back. */
export type AddProduct = (product: PosProduct, options?: AddOptions) => Promise<string | null>

/** The till's one way into the cart. A refusal is shown by itself; `quietly` leaves that to the caller. */
export function useAddProduct(): { addProduct: AddProduct; quietly: AddProduct } {
  const api = useApi()
  const features = usePosFeatures()
  const dishes = useDishModifiers()
  const quietly = useCallback<AddProduct>(
    (product, options) => addToCart({ api, features, dishes }, product, options),
    [api, features, dishes],
  )
  const addProduct = useCallback<AddProduct>(
    async (product, options) => {
      const refusal = await quietly(product, options)
      if (refusal) toast.error(refusal)
      return refusal
    },
    [quietly],
  )
  return { addProduct, quietly }
}

type Till = { api: ApiClient; features: PosFeatures; dishes: DishModifierMap }

/**
 * Whatever is no bundle, and no dish that can't be made without a choice, is in the cart before this returns: the line is
 * drawn with the scan itself.
 */
async function addToCart(
  { api, features, dishes }: Till,
  product: PosProduct,
  { qty = 1, priceOverride = null, meta = {} }: AddOptions = {},
): Promise<string | null> {
  const { name } = product
  if (isTesterProduct(product)) return `"${name}" عيّنة عرض (تستر) — لا تُباع`
  const expired = features.expiry ? expiryRefusal(product) : null
  if (expired) return expired
  const { addItem, items } = cartStore.getState()
  const options = { qty, priceOverride, meta, useWholesale: features.wholesale }
  const isBundle = isBundleProduct(product)
  if (missingGroup({ productId: product.id, meta }, dishes)) {
    // Nobody is asked about a dish that has run out.
    const { refusal } = isBundle ? { refusal: null } : planAddition(cartStore.getState(), product, options)
    return refusal ?? askAndAdd({ api, features }, product, dishes.get(product.id) ?? [], options)
  }
  if (!isBundle) return addItem(product, options)
  try {
    const inCart = items.find((line) => line.productId === product.id)?.quantity ?? 0
    const available = await bundleAvailability(api, product)
    if (!available) return addItem(product, options)
    if (features.expiry && available.expired) return available.expired
    const checked = checkBundleQuantity(available, inCart + qty, name)
    return typeof checked === 'string'
      ? checked
      : addItem(product, { ...options, ...checked, meta: { ...meta, ...checked.meta } })
  } catch (error) {
    return error instanceof Error ? error.message : String(error)
  }
}
