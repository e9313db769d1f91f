import type { UnitPack } from './records.ts'

type Pack = Pick<UnitPack, 'name' | 'factor'>

/** How a line of the cart names the pack whose price it has. */
export const packLabel = ({ name, factor }: Pack): string => `${name} × ${factor}`

/** What one unit costs in a pack that has a price of its own. */
export const packUnitPrice = ({ price, factor }: Pick<UnitPack, 'price' | 'factor'>): number | null =>
  price !== null && price > 0 && factor > 0 ? price / factor : null

/** What one unit costs in the pack that a line was sold by; null for a line of single pieces. */
export function priceInPack(packs: readonly UnitPack[], meta: Readonly<Record<string, unknown>>) {
  const pack = packs.find((each) => packLabel(each) === meta.pack)
  return pack ? packUnitPrice(pack) : null
}
