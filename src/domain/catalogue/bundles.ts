import { isAlwaysThere, type PosProduct } from './records.ts'

/** A part of a bundle: so many units of another product in each one sold. */
export type BundleComponent = { product_id: string; qty: number; name?: string }

type Attributes = Readonly<Record<string, unknown>> | null | undefined
type Entry = Record<string, unknown>

const entriesOf = (value: unknown): Entry[] =>
  Array.isArray(value)
    ? value.filter((entry): entry is Entry => typeof entry === 'object' && entry !== null)
    : []

export function parseBundleComponents(attrs: Attributes): BundleComponent[] {
  return entriesOf(attrs?.bundle_components).flatMap(({ product_id, qty, name }) => {
    const amount = typeof qty === 'number' ? qty : Number(qty ?? Number.NaN)
    if (typeof product_id !== 'string' || product_id === '' || !Number.isFinite(amount) || amount <= 0)
      return []
    const named = typeof name === 'string' && name.trim() !== '' && { name: name.trim() }
    return { product_id, qty: amount, ...named }
  })
}

/** Of what these products consist, where they are bundles; each once. */
export const bundlePartIds = (products: readonly { attrs?: Attributes }[]): string[] => [
  ...new Set(products.flatMap(({ attrs }) => parseBundleComponents(attrs).map((part) => part.product_id))),
]

/** What the chosen modifiers of a sold line take from the shelf, for each unit of it. */
export function parseModifierComponents(meta: Attributes): { product_id: string; qty: number }[] {
  return entriesOf(meta?.modifiers).flatMap(({ component_product_id, component_qty }) => {
    const product_id = typeof component_product_id === 'string' ? component_product_id.trim() : ''
    const qty = Number(component_qty ?? 1)
    return product_id !== '' && Number.isFinite(qty) && qty > 0 ? { product_id, qty } : []
  })
}

export const isBundleProduct = (product: Pick<PosProduct, 'attrs'>): boolean =>
  parseBundleComponents(product.attrs).length > 0

/** How many whole bundles the stock allows; without end when they are made of services only. */
export function bundleAvailableSets(
  components: readonly BundleComponent[],
  lookUp: (
    productId: string,
  ) => Pick<PosProduct, 'stock_qty' | 'is_service' | 'has_recipe'> | null | undefined,
): number {
  let sets = Number.POSITIVE_INFINITY
  for (const { product_id, qty } of components) {
    const product = lookUp(product_id)
    if (!product) return 0
    // The hair keeps 2.9999999996 from counting as 2.
    if (!isAlwaysThere(product)) sets = Math.min(sets, Math.floor(product.stock_qty / qty + 1e-9))
  }
  return Math.max(0, sets)
}

/** Display pieces and samples are never sold. */
export const isTesterProduct = (product: Pick<PosProduct, 'attrs'>): boolean =>
  product.attrs.is_tester === true
