import type { ApiClient } from '#src/core/api-client.ts'
import { round4 } from '#src/core/rounding.ts'
import type { BundleComponent } from '#src/domain/catalogue/bundles.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { defaultUnit } from '#src/domain/catalogue/records.ts'

/** A part of a kit with its product's present figures; 0 where the product is gone. */
export type KitComponentView = {
  product_id: string
  qty: number
  name: string
  cost_price: number
  sell_price: number
  stock_qty: number
  is_service: boolean
  unit: string
}

export const bundleComponentsService = {
  async enrich(api: ApiClient, components: readonly BundleComponent[]): Promise<KitComponentView[]> {
    const products = await productsApi.byIds(
      api,
      components.map((part) => part.product_id),
    )
    return components.map(({ product_id, qty, name }) => {
      const product = products.find(({ id }) => id === product_id)
      return {
        product_id,
        qty,
        name: product?.name || name || '',
        cost_price: product?.cost_price ?? 0,
        sell_price: product?.sell_price ?? 0,
        stock_qty: product?.stock_qty ?? 0,
        is_service: product?.is_service ?? false,
        unit: product?.unit || defaultUnit,
      }
    })
  },
}

/** What the parts of one kit cost the store, and what they would sell for one by one. */
export function kitTotals(views: readonly KitComponentView[]): { cost: number; retail: number } {
  const sum = (amount: (view: KitComponentView) => number) =>
    round4(views.reduce((total, view) => total + amount(view) * view.qty, 0))
  return {
    cost: sum((view) => (view.is_service ? 0 : view.cost_price)),
    retail: sum((view) => view.sell_price),
  }
}

/** What the product's form has to write for these parts. A kit has no stock of its own; without parts it keeps none either. */
export const kitPatch = (components: readonly BundleComponent[]) =>
  components.length === 0
    ? { bundle_components: null }
    : {
        bundle_components: components,
        is_service: true,
        stock_qty: 0,
        track_serial: false,
        track_batch: false,
      }
