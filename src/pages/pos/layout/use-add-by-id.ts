/*
 * Lets extensions add a product by its id: looks it up, hands it to the till's own addProduct, and
 * offers the same function through a bridge for as long as the till is mounted.
 */
import { useCallback, useEffect } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { AddProduct as AddById } from '#src/extensions/slots.ts'
import { toast } from '#src/ui/toast.tsx'
import type { AddProduct } from './add-product.ts'
import { posAddProductBridge } from './add-product-bridge.ts'

/** How extensions add products, which know them by their ids only. */
export function useAddById(addProduct: AddProduct): AddById {
  const api = useApi()
  const addById = useCallback<AddById>(
    (productId, quantity = 1) => {
      posProductLookup
        .byIds(api, [productId])
        .then(([product]) => {
          if (product?.is_active) return addProduct(product, { qty: quantity })
          toast.error('الصنف غير موجود أو غير فعّال')
          return null
        })
        .catch(toast.error)
    },
    [api, addProduct],
  )
  // When addById changes, the clean-up sets null before the new one is registered; after leaving,
  // the bridge holds null.
  useEffect(() => {
    const { register } = posAddProductBridge.getState()
    register(addById)
    return () => register(null)
  }, [addById])
  return addById
}
