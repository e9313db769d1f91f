/*
 * Decides what follows a press on a product and carries it out. `press` notes it in the search
 * store, asks `pressEffect`, and then either sells the product or looks for alternatives. Selling
 * may stop at a refusal, or first open a dialog for packs or the questions of a dish.
 * `pickVariant` does the same for a choice in the variants dialog, and sells directly where
 * nothing has to be asked.
 */
import { useCallback, useRef } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { cartStore } from '#src/domain/cart/cart-store.ts'
import { expiryRefusal } from '#src/domain/catalogue/expiry.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'
import { useDishModifiers } from '#src/domain/catalogue/use-dish-modifiers.ts'
import { toast } from '#src/ui/toast.tsx'
import { searchStore } from '../scan/search-store.ts'
import { findAlternatives } from './alternatives.tsx'
import type { VariantGroup } from './catalog-entries.ts'
import type { AddProduct, CatalogueLook } from './catalogue-look.ts'
import { askAndAdd } from './dish-questions.ts'
import { isUnavailable, pressEffect } from './product-face.ts'

export type CatalogueDialog =
  | { kind: 'quantity'; product: PosProduct }
  | { kind: 'units'; product: PosProduct }
  | { kind: 'alternatives'; product: PosProduct; alternatives: readonly PosProduct[] }
  | { kind: 'variants'; group: VariantGroup }

/**
 * Null closes the dialog that is open.
 */
export type OpenDialog = (dialog: CatalogueDialog | null) => void

/** What a press in the catalogue does: it sells the product, asks what it has to know first, or offers others. */
export function usePress(look: CatalogueLook, addProduct: AddProduct, open: OpenDialog) {
  const api = useApi()
  const modifiers = useDishModifiers()
  const { features } = look
  // Counts the presses, so that a slow answer can tell whether it is still wanted. A ref, because
  // a change must not draw anything again.
  const presses = useRef(0)

  const addFromCatalog = useCallback(
    async (product: PosProduct) => {
      // The order matters: an expired product is refused before anything is asked about it, and a
      // choice of pack comes before the questions of a dish.
      const expired = features.expiry ? expiryRefusal(product) : null
      if (expired) return toast.error(expired)
      if (features.unitConversion && product.units_json.length > 0) return open({ kind: 'units', product })
      const groups = modifiers.get(product.id)
      if (groups) return askAndAdd({ api, features }, product, groups)
      // Null means that it was added. The minimum is compared only now, because the line in the
      // cart then holds the new quantity.
      if ((await addProduct(product)) === null && features.wholesale) warnBelowMinimum(product)
    },
    [api, features, modifiers, addProduct, open],
  )

  const offerAlternatives = useCallback(
    async (product: PosProduct) => {
      // If press 4 starts a lookup and press 5 comes before its answer, 4 is no longer the current
      // number and the answer is dropped.
      const press = presses.current
      const alternatives = await findAlternatives(api, product, features)
      // The cashier may have gone on meanwhile: nothing opens over what came after.
      if (press !== presses.current || document.querySelector('[role="dialog"]')) return
      if (alternatives.length > 0) open({ kind: 'alternatives', product, alternatives })
      else toast.error(`المنتج "${product.name}" غير متوفر في المخزون`)
    },
    [api, features, open],
  )

  const press = useCallback(
    (product: PosProduct) => {
      presses.current += 1
      searchStore.setState({ isUsed: true })
      const effect = pressEffect(product, features)
      if (effect === 'add') void addFromCatalog(product).catch(toast.error)
      if (effect === 'alternatives') void offerAlternatives(product).catch(toast.error)
    },
    [features, addFromCatalog, offerAlternatives],
  )

  async function pickVariant(variant: PosProduct): Promise<void> {
    searchStore.setState({ isUsed: true })
    // These need a message or a dialog of their own, so the variants are closed first:
    // `offerAlternatives` gives up while a dialog is in the page.
    if (isUnavailable(variant) || modifiers.has(variant.id)) {
      open(null)
      press(variant)
    } else if ((await addProduct(variant)) === null) {
      toast.success(`أُضيف: ${variant.name}`)
    }
  }

  return { press, pickVariant }
}

/**
 * Only a warning, the sale stands: with a minimum of 12, a line of 1 is told so and stays in the
 * cart.
 */
function warnBelowMinimum({ id, min_order_qty: least }: PosProduct): void {
  const line = cartStore.getState().items.find(({ productId }) => productId === id)
  if (line && line.quantity < least) toast.warning(`أدنى كمية للجملة: ${least.toFixed(0)}`)
}
