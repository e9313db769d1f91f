import { z } from 'zod'

/** So many pieces of one dish of an order; of an equal split also which part they are, and of how many pieces. */
export const soldDish = z.object({
  id: z.guid(),
  pieces: z.number().positive(),
  /** What it cost when the cart took it over: other options have changed that since. */
  price: z.number().optional().catch(undefined),
  share: z
    .object({ part: z.number().int().min(1), parts: z.number().int().min(2), of: z.number().positive() })
    .optional()
    .catch(undefined),
})
export type SoldDish = z.output<typeof soldDish>

/**
 * Which dishes a line of a cart or of a sale pays for, as its `meta.dishes` names them. Pieces beyond those were added at
 * the till.
 */
export function dishesOfMeta(meta: Readonly<Record<string, unknown>> | null | undefined): SoldDish[] {
  const named: unknown[] = Array.isArray(meta?.dishes) ? meta.dishes : []
  return named.flatMap((dish) => soldDish.safeParse(dish).data ?? [])
}

/** Fewer pieces than this are left over from division. */
export const crumb = 0.0001

/** The named pieces that a line of this quantity still holds: the cashier may have taken some out. */
export function dishesInLine(
  meta: Readonly<Record<string, unknown>> | null | undefined,
  quantity: number,
): SoldDish[] {
  let left = quantity
  return dishesOfMeta(meta).flatMap((dish) => {
    const pieces = Math.min(dish.pieces, left)
    left -= pieces
    return pieces > crumb ? { ...dish, pieces } : []
  })
}
