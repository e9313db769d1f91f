import { z } from 'zod'

/** An item of a restaurant order as a till has last seen it. `dish` is the merge key of its line in the cart. */
export const seenDish = z.object({ id: z.guid(), dish: z.string(), quantity: z.number() })
export type SeenDish = z.output<typeof seenDish>

/** So many pieces of a dish more, or fewer, than the till's lines say. */
export const dishChange = z.object({ dish: z.string(), by: z.number() })
export type DishChange = z.output<typeof dishChange>

type Dishes = readonly Pick<SeenDish, 'dish' | 'quantity'>[]

/**
 * What others have done meanwhile to the dishes that the till had seen: paid them, taken them back, or raised their number.
 * What the till itself has added or taken back since stays its own doing. `open` are those of its items that are unpaid.
 */
export function changesByOthers(lines: Dishes, seen: readonly SeenDish[], open: Dishes): DishChange[] {
  const seenPieces = piecesOf(seen)
  const openPieces = piecesOf(open)
  return [...piecesOf(lines)].flatMap(([dish, wanted]) => {
    const before = seenPieces.get(dish) ?? 0
    const now = openPieces.get(dish) ?? 0
    const due = Math.min(wanted, before, now) + Math.max(0, wanted - before) + Math.max(0, now - before)
    return Math.abs(due - wanted) > 0.0001 ? { dish, by: due - wanted } : []
  })
}

const piecesOf = (dishes: Dishes): Map<string, number> =>
  dishes.reduce(
    (sum, { dish, quantity }) => sum.set(dish, (sum.get(dish) ?? 0) + quantity),
    new Map<string, number>(),
  )

/** The lines with the changes in them; of several alike, the last ones go first. */
export function withDishChanges<Line extends { quantity: number }>(
  lines: readonly Line[],
  changes: readonly DishChange[],
  dishOf: (line: Line) => string,
): Line[] {
  const open = new Map(changes.map(({ dish, by }) => [dish, by]))
  const changed = lines.toReversed().flatMap((line) => {
    const dish = dishOf(line)
    const by = Math.max(-line.quantity, open.get(dish) ?? 0)
    if (by === 0) return line
    open.set(dish, (open.get(dish) ?? 0) - by)
    const quantity = line.quantity + by
    return quantity > 0.0001 ? { ...line, quantity } : []
  })
  return changed.reverse()
}
