import type { CartLine } from '#src/domain/cart/line.ts'

/** Scanned while the sale was on its way: the goods of the next customer. */
export function linesAddedSince(sold: readonly CartLine[], items: readonly CartLine[]): CartLine[] {
  const soldPieces = new Map(sold.map((line) => [line.lineId, line.quantity]))
  return items.flatMap((line) => {
    const quantity = line.quantity - (soldPieces.get(line.lineId) ?? 0)
    return quantity > 0.0001 ? [{ ...line, quantity, serials: [], serialIds: [], batchPicks: [] }] : []
  })
}
