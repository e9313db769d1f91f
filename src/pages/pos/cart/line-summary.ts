import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact, toNumber } from '#src/core/numbers.ts'
import type { CartLine } from '#src/domain/cart/line.ts'

/** A piece of what stands under a product's name: words of the till, then what somebody typed or chose. */
export type SummaryPart = { key: string; words: string; typed: string }

export function lineSummaryParts(line: CartLine): SummaryPart[] {
  const { dosage, pack } = line.meta
  const batches = line.batchPicks.map((pick) => pick.batchNumber).join('، ')
  const serials = line.trackSerial && line.serials.length > 0 ? String(line.serials.length) : ''
  const parts: SummaryPart[] = [
    { key: 'price', words: line.priceLabel ?? '', typed: '' },
    { key: 'pack', words: '', typed: typeof pack === 'string' ? pack : '' },
    { key: 'modifiers', words: '', typed: modifierNames(line.meta.modifiers) },
    { key: 'dosage', words: 'الجرعة: ', typed: typeof dosage === 'string' ? dosage.trim() : '' },
    batches || !line.trackBatch
      ? { key: 'batches', words: 'دفعة: ', typed: batches }
      : { key: 'batches', words: 'دفعات: صرف تلقائي (الأقرب انتهاءً)', typed: '' },
    { key: 'serials', words: 'سيريال: ', typed: serials },
    ...line.ruleDiscounts.map(({ ruleId, label }) => ({
      key: `rule ${ruleId}`,
      words: withEnglish('عرض: ', 'Offer: '),
      typed: label,
    })),
    { key: 'note', words: '', typed: line.note ?? '' },
  ]
  // Words that end in a colon say nothing without what belongs behind it.
  return parts.filter(({ words, typed }) => typed !== '' || (words !== '' && !words.endsWith(': ')))
}

export const cartLineSummary = (line: CartLine): string | null =>
  lineSummaryParts(line)
    .map(({ words, typed }) => words + typed)
    .join(' · ') || null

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
