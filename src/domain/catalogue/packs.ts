import type { UnitPack } from './records.ts'

type Pack = Pick<UnitPack, 'name' | 'factor'>
type PackedLine = { quantity: number; meta?: Readonly<Record<string, unknown>> | null | undefined }

const beforeFactor = ' × '

/** How a line of the cart names the pack whose price it has. */
export const packLabel = ({ name, factor }: Pack): string => `${name}${beforeFactor}${factor}`

/** What one unit costs in a pack that has a price of its own. */
export const packUnitPrice = ({ price, factor }: Pick<UnitPack, 'price' | 'factor'>): number | null =>
  price !== null && price > 0 && factor > 0 ? price / factor : null

/** Whether a line that was sold by the pack still has a whole one: the price of a carton is not that of a single piece. */
export function fillsPack({ quantity, meta }: PackedLine): boolean {
  const factor = Number(String(meta?.pack).split(beforeFactor).at(-1))
  return !(factor > quantity + 1e-9)
}

/** What one unit costs in the pack that a line was sold by; null for a line of single pieces. */
export function priceInPack(packs: readonly UnitPack[], line: PackedLine): number | null {
  const pack = packs.find((each) => packLabel(each) === line.meta?.pack)
  return pack && fillsPack(line) ? packUnitPrice(pack) : null
}
