import { type BundleComponent, parseBundleComponents } from '#src/domain/catalogue/bundles.ts'
import { isUuid } from '#src/domain/is-uuid.ts'
import type { Db } from '../../database/connection.ts'
import type { LeavingGoods } from './batches.ts'

/*
 * Things made of others. A kit keeps its parts with itself, a dish its ingredients in `product_components`; `takenFromShelf`
 * says what leaves the shelf for either, however deep: pieces that are there first, then what the rest is made of. Ingredients
 * move as `production`, and so no refund brings them back. The till never calls a product sold out that `isAlwaysThere`.
 */

/** What is inside one unit of a product. Most have neither. */
export interface Contents {
  /** Of a bundle: sold together, each still itself. */
  parts: readonly BundleComponent[]
  /** Of a dish: used up in making it. */
  recipe: readonly BundleComponent[]
}

export interface Wanted extends LeavingGoods {
  /** It goes into something else, and never comes back as what it was. */
  isUsedUp: boolean
}

interface OnShelf {
  stock_qty: number
  is_service: boolean
}

const nothing: Contents = { parts: [], recipe: [] }

/**
 * What leaves the shelf so that all of it can be handed over: a bundle's parts, and of what has a recipe the pieces that
 * were made before, then the ingredients of the rest. Services leave nothing.
 */
export function takenFromShelf(
  wanted: readonly Wanted[],
  products: ReadonlyMap<string, OnShelf>,
  contents: ReadonlyMap<string, Contents>,
): Wanted[] {
  const left = new Map([...products].map(([id, { stock_qty }]) => [id, stock_qty]))
  const take = (piece: Wanted, within: readonly string[]): Wanted[] => {
    const { productId: id, quantity } = piece
    const product = products.get(id)
    if (!product) return []
    const { parts, recipe } = within.includes(id) ? nothing : (contents.get(id) ?? nothing)
    const inside = (made: readonly BundleComponent[], amount: number, isUsedUp: boolean) =>
      made.flatMap(({ product_id, qty }) =>
        take({ ...piece, productId: product_id, quantity: qty * amount, isUsedUp }, [...within, id]),
      )
    if (parts.length > 0) return inside(parts, quantity, piece.isUsedUp)
    const held = product.is_service ? 0 : Math.max(0, left.get(id) ?? 0)
    const itself = recipe.length > 0 ? Math.min(quantity, held) : product.is_service ? 0 : quantity
    left.set(id, (left.get(id) ?? 0) - itself)
    return [
      ...(itself > 0 ? [{ ...piece, quantity: itself }] : []),
      ...(quantity > itself ? inside(recipe, quantity - itself, true) : []),
    ]
  }
  return wanted.flatMap((piece) => take(piece, []))
}

/**
 * What the customer gets with it: each product, and the parts of a bundle, however deep. What something was made of is used up,
 * and nobody is handed that.
 */
export function handedOver(
  wanted: readonly Wanted[],
  contents: ReadonlyMap<string, Contents>,
): LeavingGoods[] {
  const open = (piece: LeavingGoods, within: readonly string[]): LeavingGoods[] => {
    const { productId: id, quantity } = piece
    const parts = within.includes(id) ? [] : (contents.get(id)?.parts ?? [])
    return [
      piece,
      ...parts.flatMap(({ product_id, qty }) =>
        open({ ...piece, productId: product_id, quantity: qty * quantity }, [...within, id]),
      ),
    ]
  }
  return wanted.filter(({ isUsedUp }) => !isUsedUp).flatMap((piece) => open(piece, []))
}

/** Of these products, and of all that is inside them, however deep. */
export async function contentsOf(db: Db, ids: readonly string[]): Promise<Map<string, Contents>> {
  const contents = new Map<string, Contents>()
  let open = [...new Set(ids)].filter(isUuid)
  while (open.length > 0) {
    const rows = await db.rows<{ id: string; parts: unknown; recipe: BundleComponent[] | null }>`
      select id, attrs -> 'bundle_components' as parts,
             (select jsonb_agg(jsonb_build_object('product_id', component_product_id, 'qty', qty))
                from product_components where kind = 'recipe' and parent_product_id = p.id) as recipe
        from products p where id = any(${open}::uuid[])`
    const inside = rows.map(({ id, parts, recipe }) => {
      const own = { parts: parseBundleComponents({ bundle_components: parts }), recipe: recipe ?? [] }
      contents.set(id, own)
      return [...own.parts, ...own.recipe]
    })
    const named = new Set(inside.flat().map((part) => part.product_id))
    open = [...named].filter((id) => isUuid(id) && !contents.has(id) && !open.includes(id))
  }
  return contents
}
