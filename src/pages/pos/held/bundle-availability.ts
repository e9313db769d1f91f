// untranslated file: a place-holder that people never see
import type { ApiClient } from '#src/core/api-client.ts'
import {
  type BundleComponent,
  bundleAvailableSets,
  parseBundleComponents,
} from '#src/domain/catalogue/bundles.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import type { PosProduct } from '#src/domain/catalogue/records.ts'

export type BundleAvailability = { components: BundleComponent[]; sets: number }

export async function bundleAvailability(
  api: ApiClient,
  product: PosProduct,
): Promise<BundleAvailability | null> {
  const components = parseBundleComponents(product.attrs)
  if (components.length === 0) return null
  const parts = await posProductLookup.byIds(
    api,
    components.map((part) => part.product_id),
  )
  return { components, sets: bundleAvailableSets(components, (id) => parts.find((part) => part.id === id)) }
}

export function checkBundleQuantity(
  { components, sets }: BundleAvailability,
  requested: number,
  bundleName: string,
): string | { meta: Record<string, unknown>; bundleSets: number } {
  if (sets <= 0) return `الطقم "${bundleName}" غير متوفر`
  if (requested > sets) return `المتاح من الطقم "${bundleName}" ${Math.floor(sets)} فقط`
  return { meta: { bundle_components: components }, bundleSets: sets }
}
