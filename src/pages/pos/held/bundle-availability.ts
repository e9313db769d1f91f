import type { ApiClient } from '#src/core/api-client.ts'
import {
  type BundleComponent,
  bundleAvailableSets,
  parseBundleComponents,
} from '#src/domain/catalogue/bundles.ts'
import { expiryRefusal } from '#src/domain/catalogue/expiry.ts'
import { posProductLookup } from '#src/domain/catalogue/product-lookup.ts'
import { isAlwaysThere, type PosProduct } from '#src/domain/catalogue/records.ts'

export type BundleAvailability = {
  /** Named as their products are by now. */
  components: BundleComponent[]
  /** Whole bundles that the stock allows; without end when all parts are services. */
  sets: number
  /** The part that sets the limit, and how many bundles it is enough for. */
  limiting: { name: string; available: number } | null
  /** Why one of its parts can't be sold any more. */
  expired: string | null
}

/** Null for a product without parts. */
export async function bundleAvailability(
  api: ApiClient,
  product: Pick<PosProduct, 'attrs'>,
): Promise<BundleAvailability | null> {
  const components = parseBundleComponents(product.attrs)
  if (components.length === 0) return null
  const parts = await posProductLookup.byIds(api, [...new Set(components.map((part) => part.product_id))])
  return availabilityOf(components, parts)
}

export function availabilityOf(
  components: readonly BundleComponent[],
  parts: readonly PosProduct[],
): BundleAvailability {
  const products = new Map(parts.map((part) => [part.id, part]))
  const sets = bundleAvailableSets(components, (id) => products.get(id))
  return {
    components: components.map((component) => {
      const name = products.get(component.product_id)?.name ?? component.name
      return { ...component, ...(name && { name }) }
    }),
    sets,
    limiting: limitingPart(components, products, sets),
    expired: parts.map((part) => expiryRefusal(part)).find(Boolean) ?? null,
  }
}

function limitingPart(
  components: readonly BundleComponent[],
  products: ReadonlyMap<string, PosProduct>,
  sets: number,
): BundleAvailability['limiting'] {
  let limiting: BundleAvailability['limiting'] = null
  for (const component of components) {
    const product = products.get(component.product_id)
    if (!product) return { name: component.name ?? 'صنف', available: 0 }
    const available = Math.max(
      0,
      bundleAvailableSets([component], () => product),
    )
    if (!isAlwaysThere(product) && available === sets) limiting = { name: product.name, available }
  }
  return limiting
}

/** What the cart keeps with the line, or why so many can't be sold. `requested` counts those in the cart. */
export function checkBundleQuantity(
  { components, sets, limiting }: BundleAvailability,
  requested: number,
  bundleName: string,
): string | { meta: { bundle_components: BundleComponent[] }; bundleSets: number } {
  const part = limiting?.name ?? '؟'
  if (sets <= 0) return `الطقم "${bundleName}" غير متوفر — المكوّن «${part}» نفد من المخزون`
  if (requested > sets) {
    return `المتاح من الطقم "${bundleName}" ${Math.floor(sets)} فقط — المكوّن «${part}» لا يكفي`
  }
  return { meta: { bundle_components: components }, bundleSets: sets }
}
