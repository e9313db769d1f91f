/*
 * Builds the small text under a product's name out of the line's price label, options, batches,
 * serials, promotions and note. Each part is a pair: the till's own words, which go through
 * inLanguage, and what was typed or chosen, which is added untouched.
 */
import { inLanguage, withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact, toNumber } from '#src/core/numbers.ts'
import type { CartLine } from '#src/domain/cart/line.ts'

/** What stands under a product's name: words of the till, each with what somebody typed or chose. */
export function cartLineSummary(line: CartLine): string {
  const { dosage, pack } = line.meta
  // Without picks this is empty. A line that tracks batches then shows the words for automatic
  // picking; on any other line the batch part is filtered out.
  const batches = line.batchPicks.map((pick) => pick.batchNumber).join('، ')
  // Shows how many numbers are entered, not the numbers.
  const serials = line.trackSerial && line.serials.length > 0 ? String(line.serials.length) : ''
  const parts: [words: string, typed: string][] = [
    [line.priceLabel ?? '', ''],
    ['', typeof pack === 'string' ? pack : ''],
    ['', modifierNames(line.meta.modifiers)],
    ['الجرعة: ', typeof dosage === 'string' ? dosage.trim() : ''],
    batches || !line.trackBatch ? ['دفعة: ', batches] : ['دفعات: صرف تلقائي (الأقرب انتهاءً)', ''],
    ['سيريال: ', serials],
    ...line.ruleDiscounts.map(({ label }): [string, string] => [withEnglish('عرض: ', 'Promotion: '), label]),
    ['', line.note ?? ''],
  ]
  return (
    parts
      // Words that end in a colon say nothing without what belongs behind it.
      .filter(([words, typed]) => typed !== '' || (words !== '' && !words.endsWith(': ')))
      .map(([words, typed]) => inLanguage(words) + typed)
      .join(' · ')
  )
}

/**
 * The meta comes untyped, so anything but an array gives an empty text, and entries that are null
 * or have no name are left out. A modifier that costs extra, say by 2, gets a plus and its price
 * in brackets; with 0 or less the bare name stands.
 */
function modifierNames(modifiers: unknown): string {
  if (!Array.isArray(modifiers)) return ''
  return modifiers
    .flatMap((modifier: { name?: unknown; price_delta?: unknown } | null) => {
      const name = String(modifier?.name ?? '').trim()
      const delta = toNumber(modifier?.price_delta as number)
      if (name === '') return []
      return delta > 0 ? `+${name} (+${formatQtyCompact(delta)})` : name
    })
    .join('، ')
}
