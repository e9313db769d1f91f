import type { PosProduct } from '#src/domain/catalogue/records.ts'

type ProductEntry = { kind: 'single'; key: string; product: PosProduct }
export type VariantGroup = { kind: 'group'; key: string; name: string; variants: readonly PosProduct[] }

/** What takes one place in the catalogue: a product, or all colours and sizes of one. */
export type CatalogEntry = ProductEntry | VariantGroup

const singleEntry = (product: PosProduct): ProductEntry => ({
  kind: 'single',
  key: product.id,
  product,
})

/** Folds the colours and sizes of a product into one entry, where the first of them stood. */
export function groupVariantEntries(products: readonly PosProduct[]): CatalogEntry[] {
  const families = new Map<string, PosProduct[]>()
  for (const product of products) {
    if (!isVariant(product)) continue
    const name = variantBaseName(product)
    const family = families.get(name)
    if (family) family.push(product)
    else families.set(name, [product])
  }
  return products.flatMap((product) => {
    if (!isVariant(product)) return singleEntry(product)
    const name = variantBaseName(product)
    const variants = families.get(name) ?? []
    if (variants.length === 1) return singleEntry(product)
    return variants[0] === product ? { kind: 'group', key: `variants of ${name}`, name, variants } : []
  })
}

const isVariant = ({ color, size }: PosProduct) => Boolean(color || size)

/** "Shirt - Red - M" is called "Shirt". */
function variantBaseName({ name, color, size }: PosProduct): string {
  return withoutEnd(withoutEnd(name, size), color).trim()
}

const withoutEnd = (name: string, end: string | null) =>
  end && name.endsWith(` - ${end}`) ? name.slice(0, -` - ${end}`.length) : name
