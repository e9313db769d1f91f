/**
 * Recognises Arabic text, evens out its spaces and cuts off the punctuation around it. The
 * patterns used with test carry no g flag, so no position is kept between calls.
 */
const arabic = /[\u0600-\u06FF]/
const spaces = /\s/
const leadCharacters = '•·-–—+*«"\'('
const trailCharacters = ':：*!؟?.,،»"\')←→…'

export const containsArabic = (text: string): boolean => arabic.test(text)

export const normaliseSpaces = (text: string): string => text.replace(/\s+/g, ' ').trim()

/** Parts the punctuation around a text from its words; the ending comes back in its English form. */
export function splitAffixes(text: string): { lead: string; core: string; trail: string } {
  let start = 0
  while (start < text.length && belongsTo(leadCharacters, text.charAt(start))) start += 1
  let end = text.length
  // Stopping at start keeps the pieces from overlapping: "((" is all lead, with core and trail
  // empty.
  while (end > start && belongsTo(trailCharacters, text.charAt(end - 1))) end -= 1
  return {
    lead: text.slice(0, start),
    core: text.slice(start, end).trim(),
    trail: text.slice(end).replaceAll('،', ',').replaceAll('؟', '?').replaceAll('←', '→'),
  }
}

const belongsTo = (characters: string, character: string) =>
  spaces.test(character) || characters.includes(character)
