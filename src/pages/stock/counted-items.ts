import { isScannedCode, normalizeDigits } from '#src/core/numbers.ts'
import { searched } from '#src/core/search-filter.ts'
import type { InventoryCountItemRow } from '#src/domain/stock/counts.ts'

type Item = Pick<InventoryCountItemRow, 'actual_qty' | 'difference'>

export const isCounted = ({ actual_qty }: Item): boolean => actual_qty !== null

/** What a count sheet can be narrowed to, in the order of its list. */
const parts = [
  { value: 'all', label: 'الكل', holds: () => true },
  { value: 'counted', label: 'تم جرده', holds: isCounted },
  { value: 'not_counted', label: 'لم يُجرد', holds: (item: Item) => !isCounted(item) },
  { value: 'match', label: 'مطابق', holds: (item: Item) => isCounted(item) && item.difference === 0 },
  { value: 'over', label: 'زيادة', holds: (item: Item) => isCounted(item) && item.difference > 0 },
  { value: 'short', label: 'نقص', holds: (item: Item) => isCounted(item) && item.difference < 0 },
] as const

export const countSheetParts = parts.map(({ value, label }) => ({ value, label }))

/** `writtenIn` is the item whose field has the cursor: its row stays, whatever its last quantity has made of it. */
export function itemsOfSheet<Row extends Item & { id?: string; product_name: string }>(
  items: readonly Row[],
  part: string,
  search: string,
  writtenIn: string | null = null,
): Row[] {
  const holds = parts.find(({ value }) => value === part)?.holds ?? isCounted
  const isFound = searched(search)
  return items.filter((item) => item.id === writtenIn || (holds(item) && isFound(item.product_name)))
}

/** Shorter codes could be quantities. */
const shortestCode = 6

/**
 * A scanner types into whatever field has the cursor, also behind a quantity that nobody has confirmed yet: `5` and
 * `6281000000012` arrive as one figure. `code` is what was scanned, known or not.
 */
export function readCountEntry(
  typed: string,
  isKnown: (code: string) => boolean,
): { quantity: string; code: string | null } {
  const text = normalizeDigits(typed.trim())
  for (let start = 0; start <= text.length - shortestCode; start += 1) {
    const code = text.slice(start)
    if (isKnown(code)) return { quantity: text.slice(0, start), code }
  }
  return isScannedCode(text, 8) ? { quantity: '', code: text } : { quantity: text, code: null }
}

/** The same of a code that was scanned beside the fields: a digit typed just before may still hang on to it. */
export const scannedCode = (typed: string, isKnown: (code: string) => boolean): string =>
  readCountEntry(typed, isKnown).code ?? typed
