/*
 * Adds a dish with its chosen modifiers to the cart, at a price that includes them. An ordinary
 * dish goes straight to `addItem`; a bundle is first checked against what its parts allow,
 * counting what the cart already holds.
 */
import type { ApiClient } from '#src/core/api-client.ts'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { type ModifierChoice, priceWithModifiers } from '#src/domain/catalogue/modifiers.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import type { PosFeatures } from '#src/domain/settings/pos-settings.ts'
import { bundleAvailability, checkBundleQuantity } from '../held/bundle-availability.ts'
import type { AddOptions } from '../layout/add-product.ts'
import { displayPrice } from './product-face.ts'

/** The dish with what was chosen; one of it, unless said otherwise. Answers why it was not added, or null. */
export async function addDishWithModifiers(
  api: ApiClient,
  dish: PosProduct,
  choices: readonly ModifierChoice[],
  note: string,
  features: Pick<PosFeatures, 'wholesale'>,
  { qty = 1, priceOverride = null, meta = {} }: AddOptions = {},
): Promise<string | null> {
  // A given price replaces the displayed one as the base, and the modifiers are added on top of
  // it.
  const base = priceOverride ?? displayPrice(dish, features)
  const price = priceWithModifiers(base, choices)
  const { addItem } = cartStore.getState()
  const options = {
    qty,
    useWholesale: features.wholesale,
    // Options that change nothing leave the line to the price lists.
    priceOverride: price === base ? priceOverride : price,
    meta: { ...meta, ...(choices.length > 0 && { modifiers: choices, modifiers_base: base }) },
    note,
  }
  const bundle = await bundleAvailability(api, dish)
  if (!bundle) return addItem(dish, options)
  // Read after the wait, so lines added in the meantime count too.
  const inCart = cartStore.getState().items.filter((line) => line.productId === dish.id)
  // Lines of this dish count together whatever their choices: 2 with cheese and 1 plain in the
  // cart, with `qty` 1, make 4 wanted.
  const wanted = inCart.reduce((sum, line) => sum + line.quantity, qty)
  const checked = checkBundleQuantity(bundle, wanted, dish.name)
  if (typeof checked === 'string') return checked
  // `checked` wins over the options, but `meta` is merged by hand, as the spread alone would drop
  // the modifiers.
  return addItem(dish, { ...options, ...checked, meta: { ...options.meta, ...checked.meta } })
}
