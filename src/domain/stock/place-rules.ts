import { formatQtyCompact } from '#src/core/numbers.ts'

export interface PlaceStock {
  inPlace: number
  /** In all places of the store. */
  total: number
  isMain: boolean
}

/** Why so much can't be taken out of a place, or nothing. What lies elsewhere has to be moved there first. */
export function placeRefusal(quantity: number, { inPlace, total, isMain }: PlaceStock): string | null {
  if (quantity <= inPlace + 0.0001) return null
  const held = formatQtyCompact(inPlace)
  if (total - inPlace < 0.0001) {
    return isMain ? `الكمية أكبر من المخزون المتاح (${held})` : `الكمية أكبر من رصيد هذا الفرع (${held})`
  }
  const elsewhere = formatQtyCompact(total - inPlace)
  return isMain
    ? `الكمية أكبر من رصيد الفرع الرئيسي (${held}) — في الفروع الأخرى ${elsewhere}، حوّلها إليه أولاً`
    : `الكمية أكبر من رصيد هذا الفرع (${held}) — في الفروع الأخرى ${elsewhere}، حوّلها إليه أولاً`
}
